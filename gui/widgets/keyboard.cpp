/*
 * Builds a keyboard out of buttons and turns each click into input events for the edit in Target.
 * The constructor picks the panels from the filter's character classes, and the panel functions
 * fill them through AddKey. A click then runs OnCharacterKey or OnSpecialKey, which complete an
 * event from MakeEvent and hand it to the edit. The keys take no focus, so the edit keeps its
 * selection, from which the automatic capitals are worked out.
 */
#include "gui/widgets/keyboard.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/key_glyphs.h"
#include "gui/widgets/panel.h"

namespace {

/// Of any script: all but the Latin and the Greek one lie between the accents and the punctuation marks, or above them.
bool IsLetterOrDigit(char16_t character) {
  constexpr char16_t Greek = 0x370, Punctuation = 0x2000, Kana = 0x3040;
  // U+0416 passes by the second test and U+3042 by the third, while U+2026 lies in the gap between
  // them and is left to the first.
  return ZCharFilter::AlphaStrictFilter.Accept(GetBaseLetter(character)) ||
         (character >= Greek && character < Punctuation) || character >= Kana;
}

}  // namespace

// Walks back from the character before `position` and skips spaces, quotes and the like until an
// end mark or a letter decides. In "Hi. " at 4 it skips the space and meets the full stop: true.
// In "Hi " at 3 it meets the "i": false. A text with neither before the position counts as a
// start.
bool StartsSentence(const ZString& text, int position) {
  while (--position >= 0) {
    const char16_t character = text[position];
    if (character == '.' || character == '!' || character == '?') return true;
    if (IsLetterOrDigit(character)) return false;
  }
  return true;
}

// The filter is kept by reference, so the one passed in must live as long as the keyboard.
ZKeyboardControl::ZKeyboardControl(ZControl* parent, const ZString& name, const ZCharFilter* charFilter,
                                   bool withTabKey)
    : ZControl(parent, name),
      TopLayout(AddLayout<ZLayoutTop>()),
      BottomLayout(AddLayout<ZLayoutBottom>()),
      panels(AddLayout<ZLayoutHorizontal>()),
      filter(charFilter ? *charFilter : ZCharFilter::AllFilter) {
  SetControlType(ZControlType::Empty);
  TabStop = false;
  using enum ZCharFilter::CharacterClass;
  const uint8_t classes = filter.GetCharacterClasses();
  // Hexadecimal letters alone also bring the whole letter panel, where AddKeyRow disables the keys
  // that the filter refuses. Without letters, autoCaps and capsLock stay null.
  const bool hasLetters = classes & (Letters | HexadecimalLetters);
  if (hasLetters) {
    AddCapitalsPanel();
    AddLettersPanel();
    AddSpacer();
  }
  if (classes & Digits) {
    ZLayout& numbers = AddPanel("Numbers", 3);
    for (const char* row : {"789", "456", "123", ".0-"}) AddKeyRow(numbers, row);
    if (!hasLetters) numbers.Owner.MinClientSize.x = 150;
  }
  AddSpacer();
  AddSpecialKeysPanel(withTabKey);
  // Needs all three classes, not just one: a filter for decimal numbers without symbols gets the
  // number panel only.
  if (constexpr uint8_t all = Digits | DecimalPoint | Symbols; (classes & all) == all) {
    AddSpacer();
    ZLayout& symbols = AddPanel("SpecChar", 0);
    for (const char* row : {"+-/*=", ".,!?:", "`@#$%", "<>()~"}) AddKeyRow(symbols, row);
  }
}

ZLayout& ZKeyboardControl::AddPanel(const ZString& name, int ratio) {
  auto& panel = panels.Add<ZContainer>(name);
  panel.LayoutRatio.x = ratio;
  return panel.AddLayout<ZLayoutVertical>();
}

void ZKeyboardControl::AddSpacer() {
  panels.Add<ZSpacer>("spacer", ZPoint{8, 8});
}

void ZKeyboardControl::AddCapitalsPanel() {
  ZLayout& panel = AddPanel("SpecKeys1", 0);
  panel.Add<ZContainer>("Filler");
  ZCheckBoxGroup group;
  const auto add = [&](const char* name, const char* text, bool on) {
    auto& box = panel.Add<ZCheckBox>(name, Translate(text), on);
    box.TabStop = false;
    group.Add(box);
    return &box;
  };
  autoCaps = add("AutoCapsLock", " Auto Caps ", true);
  capsLock = add("CapsLock", " Caps Lock ", false);
  // No pointer is kept for this box: with neither of the other two checked, OnCharacterKey types
  // lower case.
  add("NoCapsLock", " Disabled ", false);
}

void ZKeyboardControl::AddLettersPanel() {
  ZLayout& panel = AddPanel("Letters", 10);
  AddKeyRow(panel, "QWERTYUIOP");
  AddKeyRow(panel, "ASDFGHJKL", 10, 10);
  AddKeyRow(panel, "ZXCVBNM", 20, 30);
  AddKey(AddRow(panel, "SpacebarContainer", 30, 40), "Spacebar", ZString(), [this] { OnCharacterKey(' '); });
}

void ZKeyboardControl::AddSpecialKeysPanel(bool withTabKey) {
  ZLayout& panel = AddPanel("SpecKeys2", 0);
  const auto add = [&](const char* name, const ZSharedContent& content, uint32_t keyCode) {
    // The inner lambda copies keyCode, since it runs on a click, long after this function has
    // returned.
    AddKey(panel, name, content, [this, keyCode] { OnSpecialKey(keyCode); });
  };
  add("BackSpace", MakeGlyphContent(*this, ZKeyGlyph::Backspace, Translate("Backspace")), ZKeyCode::Backspace);
  add("Delete", Translate("Delete"), ZKeyCode::Delete);
  if (withTabKey) add("Tab", Translate("Tab"), ZKeyCode::Tab);
  add("Enter", MakeGlyphContent(*this, ZKeyGlyph::Enter, Translate("Enter")), ZKeyCode::Enter);
}

ZLayout& ZKeyboardControl::AddRow(ZLayout& panel, const ZString& name, int leftMargin, int rightMargin) {
  auto& row = panel.Add<ZContainer>(name);
  row.AddLayout<ZLayoutOccupyBorder>(ScaleX(leftMargin), 0, ScaleX(rightMargin), 0);
  return row.AddLayout<ZLayoutHorizontal>();
}

void ZKeyboardControl::AddKeyRow(ZLayout& panel, const char* characters, int leftMargin, int rightMargin) {
  ZLayout& row = AddRow(panel, characters, leftMargin, rightMargin);
  // Takes one byte as one character, so the rows must be plain ASCII.
  for (const char16_t character : std::string_view(characters)) {
    const ZString text = ZString::FromChar(character);
    ZSharedContent letter(text);
    letter.Edit().border = ZPoint();  // on a narrow screen, the letter needs all of the key
    ZControl& key = AddKey(row, text, letter, [this, character] { OnCharacterKey(character); });
    key.SetFont(ZStdFont::Large1);
    // A refused key keeps its place and is only disabled, so the row keeps its shape.
    key.SetEnabled(filter.Accept(character));
  }
}

ZControl& ZKeyboardControl::AddKey(ZLayout& layout, const ZString& name, const ZSharedContent& content,
                                   std::function<void()> action) {
  auto& key = layout.Add<ZButton>(name, content);
  key.TabStop = false;  // the focus stays in the edit
  key.OnClicked.AddHandler(this, [action = std::move(action)](auto&) { action(); });
  return key;
}

// Takes the pointer and the modifier keys as they are now, so a Shift held on a real keyboard goes
// along. The caller adds the character or the key code.
ZSystemEvent ZKeyboardControl::MakeEvent(ZSystemEvent::Kind type) const {
  const ZPoint pointer = GetCursorPosition();
  return {.Type = type, .X = pointer.x, .Y = pointer.y, .Keys = GetModifierKeys()};
}

void ZKeyboardControl::OnCharacterKey(char16_t character) {
  if (!Target) return;
  // Auto Caps goes before Caps Lock. It looks at the start of the selection, because that is where
  // the typed character will stand.
  const bool capital = autoCaps && autoCaps->IsChecked()
                           ? StartsSentence(Target->GetText(), Target->GetModel().GetSelection().start)
                           : capsLock && capsLock->IsChecked();
  ZSystemEvent event = MakeEvent(ZSystemEvent::Character);
  // Only ever lowers: a capital passed in is kept or made small, while a small letter stays small
  // even with Caps Lock.
  event.Char = capital ? character : ZString::FromChar(character).ToLower()[0];
  Target->ProcessInput(event);
}

void ZKeyboardControl::OnSpecialKey(uint32_t keyCode) {
  for (const auto type : {ZSystemEvent::KeyDown, ZSystemEvent::KeyUp}) {
    ZSystemEvent event = MakeEvent(type);
    event.KeyCode = keyCode;
    if (keyCode == ZKeyCode::Tab) event.Keys |= ZKeys::Ctrl;
    // Target is tested on each pass, since handling the press may have cleared it before the
    // release is sent.
    if (!Target || Target->ProcessInput(event) || keyCode != ZKeyCode::Enter) continue;
    // As on a real keyboard, an Enter that the edit does not use goes to the default button.
    for (ZControl* button : Target->TopLevel.DefaultButtons)
      if (button->ProcessUnhandledInput(event)) break;
  }
}
