// The settings, lines and scrolling of an edit, and what it loads and saves.
#include "gui/widgets/edit.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "gfx/drawer.h"
#include "gfx/font.h"
#include "gui/dialogs/menu.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/key_glyphs.h"
#include "gui/widgets/keyboard.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

ZEdit::ZEdit(ZControl* parent, const ZString& name, const ZString& text, bool withKeyButton)
    : ZControl(parent, name),
      model(text),
      verticalBar(AddLayout<ZLayoutRight>().Add<ZScrollBar>("VScrollBar", ZOrientation::Vertical)),
      horizontalBar(AddLayout<ZLayoutBottom>().Add<ZScrollBar>("HScrollBar", ZOrientation::Horizontal)) {
  InitializeControlType(*this, ZControlType::Edit);
  ShowsPressed = true;
  LayoutRatio.y = 0;
  for (ZScrollBar* bar : {&verticalBar, &horizontalBar}) {
    bar->SetVisible(false);
    bar->OnNotify.AddHandler(this, [this](auto&) {
      // Takes over the bars' positions. Wrapped lines have no horizontal offset, whatever the
      // hidden bar holds.
      scroll = {wrapLines ? 0 : horizontalBar.Position, verticalBar.Position};
      Invalidate();
    });
  }
  if (withKeyButton) {
    auto& button = AddLayout<ZLayoutRight>().Add<ZButton>("Key", MakeGlyphContent(*this, ZKeyGlyph::Keyboard));
    button.SetControlType(ZControlType::NoBackground);
    // Keeps the button out of the tab order, so Tab does not stop between this edit and the next
    // control.
    button.TabStop = false;
    button.OnClicked.AddHandler(this, [this](auto&) { ShowKeyboardWindow(); });
    keyButton = &button;
  }
}

ZEdit::~ZEdit() = default;

ZMultiLineEdit::ZMultiLineEdit(ZControl* parent, const ZString& name, const ZString& text, bool withKeyButton)
    : ZEdit(parent, name, text, withKeyButton) {
  SetMultiLine(true);
  LayoutRatio.y = 100;
}

void ZEdit::SetText(const ZString& text) {
  // An equal text leaves cursor, selection and lines untouched. No path through here notifies.
  if (text == model.GetText()) return;
  model.SetText(text);
  RecomputeLines();
  Invalidate();
}

void ZEdit::SetMaxLength(int length) {
  maxLength = length;
  // A negative length cuts nothing and 0 empties the text. Snapping keeps the cut from splitting a
  // character that takes two UTF-16 units.
  if (length >= 0) SetText(GetText().Mid(0, SnapToCharacter(GetText(), length)));
}

void ZEdit::SetReadOnly(bool on) {
  readOnly = on;
  if (keyButton) keyButton->SetVisible(!on);
}

void ZEdit::SetMultiLine(bool on) {
  if (std::exchange(multiLine, on) != on) UpdateShape();
}

void ZEdit::SetWrapLines(bool on) {
  if (std::exchange(wrapLines, on) != on) UpdateShape();
}

void ZEdit::SetCenterText(bool on) {
  if (std::exchange(centerText, on) != on) Invalidate();
}

void ZEdit::UpdateShape() {
  // The old offset must go, because its unit depends on the mode: scroll.x counts pixels in a
  // multi-line edit, but is an index into the text in a single-line one.
  scroll = {};
  verticalBar.SetVisible(multiLine);
  horizontalBar.SetVisible(multiLine && !wrapLines);
  if (keyButton) {  // stands beside the first line
    ZContentData& glyph = keyButton->GetContentHolder().Edit();
    glyph.alignment = multiLine ? ZAlignment::CenterTop : ZAlignment::CenterCenter;
    glyph.imageLayout = multiLine ? ZImageFlags::Top : 0;
    keyButton->LayoutBorder.y = multiLine ? ScaleY(3) : 0;
  }
  RecomputeLines();
  Invalidate();
}

void ZEdit::SetCursor(int position) {
  model.SetCursor(position);
  Invalidate();
}

void ZEdit::SetSelection(int anchor, int end) {
  model.SetSelection(anchor, end);
  Invalidate();
}

void ZEdit::ClearSelection() {
  model.ClearSelection();
  Invalidate();
}

void ZEdit::CopyFrom(const ZEdit& source) {
  // The fields are written directly, past the setters, so that lines and bars are rebuilt once, by
  // UpdateShape at the end. The read-only state is not copied. ShowKeyboardWindow uses this in
  // both directions: to fill its preview and to take the result back.
  model = source.model;
  SetFont(source.GetStandardFont());
  maxLength = source.maxLength;
  filter = source.filter;
  MaskCharacter = source.MaskCharacter;
  Hint = source.Hint;
  ContentLines = source.ContentLines;
  multiLine = source.multiLine;
  wrapLines = source.wrapLines;
  centerText = source.centerText;
  ClipboardCommands = source.ClipboardCommands;
  MinClientSize = source.MinClientSize;
  UpdateShape();
}

ZRect ZEdit::GetTextRect() const {
  const int margin = ScaleX(5);  // keeps text and cursor clear of the frame
  return {ClientRect.left + margin, ClientRect.top, ClientRect.right - margin, ClientRect.bottom};
}

ZTextRuler ZEdit::GetRuler() const {
  // Holds the font by reference, so a ruler is for immediate use and is made anew for each
  // measurement. With a mask every character gets the mask's width; otherwise clicks and cursor
  // would not match what is shown.
  return {model.GetText(), [&font = GetFont(), mask = IsMasked() ? MaskCharacter : u'\0'](char32_t character) {
            return font.GetAdvance(mask ? mask : character);
          }};
}

int ZEdit::GetLineHeight() const {
  // At least 1, because the result is used as a divisor.
  return std::max(GetFont().GetLineHeight(), 1);
}

int ZEdit::GetVisibleLineCount() const {
  // At least 1 even in a very low edit: with 0, EnsureCursorVisible would give clamp a lower bound
  // above the upper one.
  return std::max(GetTextRect().Height() / GetLineHeight(), 1);
}

ZTextRange ZEdit::GetCursorLine() const {
  if (!multiLine) return {0, model.GetText().Length()};
  // Without a line table, as when there is no width yet, the result is an empty range at the
  // cursor.
  return lines.Count() > 0 ? lines.lines[lines.FindLine(model.GetCursor())] : ZTextRange{model.GetCursor(), 0};
}

ZPoint ZEdit::GetMinimalContentSize() {
  return {0, ContentLines * GetLineHeight()};
}

void ZEdit::UpdatePlacement() {
  ZControl::UpdatePlacement();
  // The width may be new, and wrapped lines depend on it.
  RecomputeLines();
  if (TopLevel.GetFocusedControl() == this && TopLevel.IsShown() && !TimerRunning) SetBlinking(true);  // shown again
}

void ZEdit::RecomputeLines() {
  const int width = GetTextRect().Width();
  // Cleared first, so that a single-line edit or one without width ends up with no lines. Other
  // methods recognise that state by a count of 0.
  lines = {};
  if (!multiLine || width <= 0) return;
  lines = ZEditLines(GetRuler(), wrapLines ? std::optional(width - 1) : std::nullopt);
  UpdateScrollBars();
}

void ZEdit::UpdateScrollBars() {
  if (!wrapLines) {
    // Horizontally the bar counts pixels, vertically whole lines. Each position is read back after
    // SetRange, so that `scroll` agrees with what the bar has made of the new range.
    horizontalBar.SetRange(0, lines.widestLine, scroll.x, GetTextRect().Width() - 1);
    scroll.x = horizontalBar.Position;
  }
  verticalBar.SetRange(0, lines.Count() - 1, scroll.y, GetVisibleLineCount());
  scroll.y = verticalBar.Position;
}

// A single-line edit has no line table; it scrolls while it is painted.
void ZEdit::EnsureCursorVisible() {
  if (lines.Count() == 0) return;
  const int line = lines.FindLine(model.GetCursor());
  scroll.y = std::clamp(scroll.y, line - GetVisibleLineCount() + 1, line);
  if (!wrapLines) {
    const int start = lines.lines[line].start;
    const int x = GetRuler().MeasureTextWidth({start, model.GetCursor() - start});
    // The same in pixels: a cursor at x = 300 in a text area 200 wide needs an offset from 101 to
    // 300.
    scroll.x = std::clamp(scroll.x, x - GetTextRect().Width() + 1, x);
  }
  UpdateScrollBars();
}

int ZEdit::PositionFromPoint(ZPoint point) const {
  // Centred text is not searched: any point yields the present cursor position.
  if (centerText) return model.GetCursor();
  const ZTextRuler ruler = GetRuler();
  const ZRect rect = GetTextRect();
  const int x = point.x - rect.left;
  if (multiLine) {
    if (lines.Count() == 0) return 0;
    const int index = (scroll.y * GetLineHeight() + point.y - rect.top) / GetLineHeight();
    const ZTextRange line = lines.lines[std::clamp(index, 0, lines.Count() - 1)];
    return line.start + ruler.FitTextChars(line, x + scroll.x);
  }
  // In a single line the offset is the index of the first visible character, snapped so that
  // measuring does not begin inside one.
  const int first = SnapToCharacter(GetText(), scroll.x);
  // A point left of the text area lies among the characters scrolled out of view, so it is
  // measured backwards from the first visible one.
  if (x < 0) return SnapToCharacter(GetText(), ruler.FitTextBackward(0, first, -x - 1) - 1);
  return first + ruler.FitTextChars({first, GetText().Length() - first}, x);
}

void ZEdit::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  SetWrapLines(ReadFlag(item, "wraplines", wrapLines));
  SetReadOnly(ReadFlag(item, "readonly", readOnly));
  SetMultiLine(ReadFlag(item, "multiline", multiLine));
  SetCenterText(ReadFlag(item, "centertext", centerText));
  if (item.HasAttribute("maxlength")) SetMaxLength(ReadInt(item, "maxlength", 0));
  SetText(item.GetAttribute("text", GetText()));
  // Cursor and selection are indices into the text, so they follow SetText. Attributes that are
  // missing keep the present state.
  SetCursor(ReadInt(item, "cursorpos", model.GetCursor()));
  if (const char16_t mask = item.GetAttribute("showchar")[0]) MaskCharacter = mask;
  SetSelection(ReadInt(item, "selectionstart", model.GetSelectionAnchor()),
               ReadInt(item, "selectionend", model.GetSelectionEnd()));
  if (const ZString* name = item.FindAttribute("filter")) {
    // An unknown name selects AllFilter, whereas a missing attribute leaves the filter as it is.
    SetFilter(EqualNoCase(*name, "int")     ? ZCharFilter::IntegerFilter
              : EqualNoCase(*name, "float") ? ZCharFilter::FloatFilter
                                            : ZCharFilter::AllFilter);
  }
}

bool ZEdit::SaveState(ZXMLItem& item) {
  const bool written = ZControl::SaveState(item);
  if (MaskCharacter != 0) return written;  // hidden input never goes into a file
  item.SetAttribute("text", GetText());
  return true;
}

void ZEdit::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  // A state without "text", such as a masked edit writes, keeps the present text. The callback is
  // fired directly either way, without PostNotify.
  SetText(item.GetAttribute("text", GetText()));
  NotifyCallback.Fire(this);
}

void ZEdit::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(
      item, "Edit",
      "Edit control provides standard way to specify any kind of text string. It can have limited length or limited "
      "set of allowed characters. ",
      {"<control>Shift+arrows/home/end</control> modifies selection.",
       "<control>Ctrl+C</control> copies selected text to clipboard.",
       "<control>Ctrl+V</control> pastes text from clipboard replacing selected text or inserting it into current "
       "cursor position.",
       "<control>Ctrl+A</control> selects the whole text.",
       "<control>Ctrl+Tab</control> inserts a tabulator character. This combination is provided because tab key alone "
       "moves keyboard focus to the next control."});
}

ZKeyboardControl& ZEdit::CreateKeyboard(ZControl& parent) {
  auto& keyboard = parent.Add<ZKeyboardControl>("Keyboard", filter, multiLine);
  keyboard.Target = this;
  return keyboard;
}

void ZEdit::ShowKeyboardWindow() {
  // Replaces, and thereby destroys, a window left from an earlier call.
  keyboardWindow = std::make_unique<ZKeyboardControl>(nullptr, "Keyboard", filter, multiLine);
  ZKeyboardControl& window = *keyboardWindow;
  // The keys type into this copy, and the edit itself stays unchanged until the window is hidden.
  // Passing false leaves out the key button, so the preview cannot open a keyboard of its own.
  auto& preview = window.TopLayout.Add<ZEdit>("Edit", ZString(), false);
  preview.CopyFrom(*this);
  window.Target = &preview;
  window.BottomLayout.Add<ZButton>("closebutton", ZStdButton::Close).TabStop = false;
  window.TopLevel.InitializeWindow(this, Translate("Keyboard"));
  window.TopLevel.AutoSaveState = false;  // a saved text would replace the one that is being edited
  window.TopLevel.MoveToScreenCenter = false;
  window.TopLevel.PrepareForDisplay();
  // Centred under the edit's middle, which can fall outside the screen: an edit at x = 100 and 200
  // wide with a window of 600 gives 100 + 100 - 300 = -100. The work area is passed along for that
  // reason.
  MoveInsideArea(window, GetScreenPosition() + ZPoint{GetSize().x / 2 - window.GetSize().x / 2, 0},
                 Window->GetWorkArea());
  // `before` is the text at opening. If the edit has another text by the time the window is
  // hidden, that one wins and the preview is dropped.
  window.OnHidden.AddHandler(this, [this, &preview, before = GetText()](auto&) {
    if (GetText() != before) return;  // typed here, or loaded, meanwhile
    CopyFrom(preview);
    PostNotify();
  });
  preview.SetFocus();
  window.TopLevel.ShowModeless(this);
}
