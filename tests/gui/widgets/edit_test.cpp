/*
 * Checks text editing from the inside out: line breaking and the text model without a window, then
 * the edit field under simulated keys, mouse and clipboard, and at last the on-screen keyboard,
 * glyph drawing and the combo field. Tests of the field share a fixture whose Open fills it,
 * counts its notifications and shows the window; input goes in after that. Text positions count
 * UTF-16 units, so a character beyond 16 bits takes two. Changes made by the user notify, while
 * SetText from code stays silent.
 */
#include "gui/widgets/edit.h"

#include "core/io/clipboard.h"
#include "core/xml/xml_item.h"
#include "gfx/font.h"
#include "gfx/text_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/combo_edit.h"
#include "gui/widgets/keyboard.h"
#include "gui/widgets/static_controls.h"
#include "tests/support/gui/gui_test.h"

namespace {

using namespace ZKeyCode;

const ZString Clef = ZString::FromWide(u"\U0001D11E");  // a surrogate pair

/// Every character is one pixel wide.
ZTextRuler UnitRuler(const ZString& text) {
  return {text, [](char32_t) { return 1; }};
}

TEST(EditLines, BreakAtLineFeedsBlanksAndInsideLongWords) {
  // A range is a start and a length. In "ab" plus a line feed, the feed at 2 belongs to no line,
  // and the text ends with an empty line at 3. At width 8, "hello world" breaks at the blank,
  // which is dropped, so the second line starts at 6.
  const struct {
    ZString text;
    // No value means no wrapping. Zero is a real limit, under which a line still takes one
    // character, or breaking would never advance; a surrogate pair then stays whole with length 2.
    std::optional<int> width;
    std::vector<ZTextRange> lines;
  } cases[] = {
      {"", {}, {{0, 0}}},
      {"ab\n", {}, {{0, 2}, {3, 0}}},
      {"a\n\nb", {}, {{0, 1}, {2, 0}, {3, 1}}},
      {"ab\n", 8, {{0, 2}, {3, 0}}},
      {"hello world", 8, {{0, 5}, {6, 5}}},
      {"12345678 9", 8, {{0, 8}, {9, 1}}},
      {"abcdefghijkl", 8, {{0, 8}, {8, 4}}},
      {"ab", 0, {{0, 1}, {1, 1}}},
      {Clef + Clef, 0, {{0, 2}, {2, 2}}},
  };
  for (const auto& c : cases) EXPECT_EQ(ZEditLines(UnitRuler(c.text), c.width).lines, c.lines) << c.text.ToUTF8();
  // Position 8 is both the end of the first line and the start of the second; the earlier line
  // wins.
  EXPECT_EQ(ZEditLines(UnitRuler("abcdefghijkl"), 8).FindLine(8), 0);
  EXPECT_EQ(ZEditLines(UnitRuler("a\nlong\nb"), {}).widestLine, 4);
}

TEST(EditText, EmptySelectionAtTheEndHoldsNoCharacter) {
  ZEditText text("abc");
  text.SetCursor(3);
  // Both ends equal the text length, so Insert has nothing to replace and appends.
  text.SetSelection(3, 3);
  text.Insert("d");
  EXPECT_EQ(text.GetText(), "abcd");
}

TEST(EditText, WordsAreLettersWithAccentsAndDigits) {
  // The escape takes exactly four digits, so "bc" after it are letters of their own. The word
  // starts at 2 and ends before the comma at 8, which gives length 6.
  ZEditText text(ZString::FromWide(u"x \u00E9bc123,def"));
  text.SetCursor(6);
  text.SelectWord();
  EXPECT_EQ(text.GetSelection(), (ZTextRange{2, 6}));
  EXPECT_EQ(text.GetCursor(), 6);
}

struct Edit : GuiTest {
  void Open(const ZString& text = "") {
    edit.SetText(text);
    edit.OnNotify.AddHandler(&window, [this](auto&) { notifies++; });
    edit.LayoutRatio.y = 100;
    window.SetClientControl(&edit);
    Show(window, {200, 120});
  }
  // Right-clicking makes the menu the active window. The cast to a reference throws if another
  // kind of window is active, so a menu that failed to open is not missed.
  void ChooseFromContextMenu(int index) {
    RightClick(edit);
    auto& menu = dynamic_cast<ZMenu&>(*GetActiveWindow());
    Click({menu, {10, menu.GetItemRect(index).top + 3}});
  }

  ZWindow window;
  // The reference is set up from the window, so it has to be declared after it.
  ZEdit& edit = window.Add<ZEdit>("edit");
  int notifies = 0;
};

TEST_F(Edit, KeysMoveSelectAndDelete) {
  Open("abcdef");
  Key(End);
  Key(Left);
  // The cursor goes from 5 to 3 and selects "de", which the typed X replaces.
  Key(Left, ZKeys::Shift);
  Key(Left, ZKeys::Shift);
  Type("X");
  EXPECT_EQ(edit.GetText(), "abcXf");
  // This selects "abcX" from the cursor at 4. Right only drops the selection and stays at its end,
  // so Backspace removes X and Delete removes f.
  Key(Home, ZKeys::Shift);
  Key(Right);
  Key(Backspace);
  Key(Delete);
  EXPECT_EQ(edit.GetText(), "abc");
  // One each for the typed character, Backspace and Delete; moving and selecting do not notify.
  EXPECT_EQ(notifies, 3);
  edit.SetText("ABC");
  Settle();
  EXPECT_EQ(edit.GetText(), "ABC");
  EXPECT_EQ(notifies, 3);
}

TEST_F(Edit, ArrowsUpAndDownKeepTheFocusInASingleLine) {
  auto& other = window.AddLayout<ZLayoutBottom>().Add<ZButton>("other");
  Open();
  // In a single line, Up and Down must neither move the focus nor the cursor in a way that shows:
  // typing goes on at the end each time.
  for (const uint32_t key : {Up, Down}) {
    Type("12");
    Key(key);
  }
  Type("3");
  EXPECT_EQ(edit.GetText(), "12123");
  Key(Tab);
  EXPECT_TRUE(other.HasFocus());
}

TEST_F(Edit, SurrogatePairIsOneCharacter) {
  Open();
  // The limit counts UTF-16 units. The letter and one clef take 3, and the second clef would need
  // 5, so it is refused whole instead of being cut in half.
  edit.SetMaxLength(4);
  Type("a" + Clef + Clef);
  EXPECT_EQ(edit.GetText(), "a" + Clef);
  Key(Left);
  EXPECT_EQ(edit.GetModel().GetCursor(), 1);
  Key(Delete);
  // After Delete one unit is used and three are free, so only the first of the two pasted clefs
  // fits.
  ZClipboard::SetText(Clef + Clef);
  Key('V', ZKeys::Ctrl);
  EXPECT_EQ(edit.GetText(), "a" + Clef);
  Key(Backspace);
  EXPECT_EQ(edit.GetText(), "a");
}

TEST_F(Edit, PasteObeysShapeFilterAndLength) {
  Open();
  const struct {
    bool multiLine;
    const ZCharFilter& filter;
    int maxLength;
    // The pasted text is "a-1", a carriage return with line feed, and "2". The pair becomes one
    // blank in a single line and one line feed in several. The integer filter drops the letter and
    // the break, and a limit of 2 then leaves "-1".
    const char* text;
  } cases[] = {{false, ZCharFilter::AllFilter, 100, "a-1 2"},
               {true, ZCharFilter::AllFilter, 100, "a-1\n2"},
               {false, ZCharFilter::IntegerFilter, 100, "-12"},
               {false, ZCharFilter::IntegerFilter, 2, "-1"},
               {false, ZCharFilter::AllFilter, 0, ""}};
  ZClipboard::SetText("a-1\r\n2");
  for (const auto& c : cases) {
    edit.SetMultiLine(c.multiLine);
    edit.SetFilter(c.filter);
    edit.SetMaxLength(c.maxLength);
    edit.SetText("old");
    // Reset after the setters, so that only the paste is counted. Replacing the selection is one
    // change, not a deletion and an insertion.
    notifies = 0;
    Key('A', ZKeys::Ctrl);
    Key('V', ZKeys::Ctrl);
    EXPECT_EQ(edit.GetText(), c.text);
    EXPECT_EQ(notifies, 1) << c.text;
  }
}

TEST_F(Edit, PasteScrollsToTheCursor) {
  edit.SetMultiLine(true);
  Open();
  // Bare carriage returns have to count as line breaks too; otherwise there would be no twelve
  // lines to scroll.
  ZClipboard::SetText("1\r2\r3\r4\r5\r6\r7\r8\r9\r10\r11\r12");
  Key('V', ZKeys::Ctrl);
  EXPECT_GT(edit.GetScrollPosition().y, 0);
}

TEST_F(Edit, ReadOnlyEditCopiesButDoesNotChange) {
  edit.SetReadOnly(true);
  Open("keep");
  // Selecting and copying still work. The clipboard then holds the same text, so the check of the
  // text alone would not show whether pasting is refused, but the count of notifications does.
  Key('A', ZKeys::Ctrl);
  Key('C', ZKeys::Ctrl);
  Key(Delete);
  Key('V', ZKeys::Ctrl);
  Type("x");
  EXPECT_EQ(edit.GetText(), "keep");
  EXPECT_EQ(ZClipboard::GetText(), "keep");
  EXPECT_EQ(notifies, 0);
}

TEST_F(Edit, CutCopiesBeforeItRemoves) {
  Open("one two");
  // The double click selects the word "one", which item 2 of the menu then cuts.
  DoubleClick({edit, {edit.ClientRect.left + 5, 8}});
  ChooseFromContextMenu(2);
  EXPECT_EQ(edit.GetText(), " two");
  EXPECT_EQ(ZClipboard::GetText(), "one");
  // Item 3 leaves the field empty, and counts as the second notification.
  ChooseFromContextMenu(3);
  EXPECT_EQ(edit.GetText(), "");
  EXPECT_EQ(notifies, 2);
  Type("three");
  Key('X', ZKeys::Ctrl);
  EXPECT_EQ(edit.GetText(), "three") << "nothing is selected";
  Key('A', ZKeys::Ctrl);
  Key('X', ZKeys::Ctrl);
  EXPECT_EQ(edit.GetText(), "");
  EXPECT_EQ(ZClipboard::GetText(), "three");
}

TEST_F(Edit, HiddenInputReachesNeitherClipboardNorState) {
  edit.MaskCharacter = '*';
  Open("secret");
  ZXMLItem state;
  edit.SaveState(state);
  EXPECT_FALSE(state.HasAttribute("text"));
  // Filled with a known text first, so any copy of the hidden text would be seen. Cutting still
  // deletes the text but leaves the clipboard alone.
  ZClipboard::SetText("before");
  Key('A', ZKeys::Ctrl);
  Key('C', ZKeys::Ctrl);
  ChooseFromContextMenu(2);
  EXPECT_EQ(edit.GetText(), "");
  EXPECT_EQ(ZClipboard::GetText(), "before");
}

TEST_F(Edit, LongLineScrollsToTheCursor) {
  Open();
  ZClipboard::SetText(ZString::FromNarrow(std::string(100000, 'm')));
  Key('V', ZKeys::Ctrl);
  const ZRect rect = edit.ClientRect;
  // The horizontal scroll position counts characters here, not pixels, as it comes near 100000
  // with that many characters.
  EXPECT_GT(edit.GetScrollPosition().x, 99950);
  EXPECT_EQ(edit.PositionFromPoint({rect.right, rect.top}), 100000);
  EXPECT_EQ(edit.PositionFromPoint({rect.left, rect.top}), edit.GetScrollPosition().x - 1);
  const int hidden = edit.GetScrollPosition().x;
  for (int i = 0; i < 3; i++) Key(Backspace);
  // Three characters fewer move the view back by three, so no empty space opens at the right end.
  EXPECT_EQ(edit.GetScrollPosition().x, hidden - 3) << "what is left of the text fills the edit";
  Key(Home);
  EXPECT_EQ(edit.GetScrollPosition().x, 0);
}

TEST_F(Edit, LinesAreWalkedAndScrolledIntoView) {
  edit.SetMultiLine(true);
  Open();
  for (int line = 0; line < 20; line++) {
    Type(line == 18 ? "0" : "000");
    if (line < 19) Key(Enter);
  }
  EXPECT_GT(edit.GetScrollPosition().y, 10);
  Key(Up);
  EXPECT_EQ(edit.GetModel().GetCursor(), 18 * 4 + 1);
  Key(Up);
  EXPECT_EQ(edit.GetModel().GetCursor(), 17 * 4 + 1);
  for (int i = 0; i < 10; i++) Key(PageUp);
  EXPECT_EQ(edit.GetScrollPosition().y, 0);
  Wheel(edit, -2);
  Click({edit, {edit.ClientRect.left, edit.ClientRect.top}});
  EXPECT_EQ(edit.GetModel().GetCursor(), 6 * 4);
}

TEST_F(Edit, LoadedTextLimitsTheCursorAndNotifiesAtOnce) {
  edit.SetMultiLine(true);
  Open("a long\ntext of\nthree lines");
  // Cursor and selection reach far beyond the three characters loaded next. They have to be
  // brought back into the text, or typing would work on positions that no longer exist.
  Key('A', ZKeys::Ctrl);
  int calls = 0;
  edit.NotifyCallback.AddHandler(&window, [&](auto&) { calls++; });
  ZXMLItem state;
  state.SetAttribute("text", "abc");
  edit.LoadState(state);
  // Checked without Settle in between, so the callback must run inside LoadState.
  EXPECT_EQ(calls, 1);
  Type("d");
  EXPECT_EQ(edit.GetText(), "abcd");
}

TEST_F(Edit, CursorBlinksOnlyWhileTheWindowIsShownAndActive) {
  Open();
  const ZBitmap on = GetPixels(edit);
  // The cursor changes every 200 milliseconds: one step must alter the picture and a second one
  // must restore it.
  Advance(200);
  EXPECT_FALSE(on.GetPixels() == GetPixels(edit).GetPixels());
  Advance(200);
  EXPECT_TRUE(on.GetPixels() == GetPixels(edit).GetPixels());
  ClickOutside();
  Advance(200);
  // In an inactive window two pictures 200 milliseconds apart have to be equal, as a blinking
  // cursor would differ.
  const ZBitmap off = GetPixels(edit);
  Advance(200);
  EXPECT_TRUE(off.GetPixels() == GetPixels(edit).GetPixels());
  window.TopLevel.HideWindow();
  EXPECT_FALSE(edit.TimerRunning);
  Show(window);
  EXPECT_TRUE(edit.TimerRunning);
}

TEST_F(Edit, KeyboardWindowTypesIntoACopyAndHandsItBack) {
  Open();
  for (const char* before : {"", "Hi. "}) {  // the second window must not bring the first one's text back
    edit.SetText(before);
    // The position lies beyond the text and puts the cursor at its end, so the keys append.
    edit.SetCursor(100);
    Click(Find(edit, "Key"));
    ZControl& keyboard = *FindWindow("Keyboard");
    // Both texts are at the start of a sentence, so W comes out as a capital and E does not. X is
    // removed again, and CapsLock raises B, which gives "WeB".
    for (const char* key : {"W", "E", "X", "BackSpace", "CapsLock", "B"}) Click(Find(keyboard, key));
    EXPECT_EQ(edit.GetText(), before);
    Click(Find(keyboard, "closebutton"));
    EXPECT_EQ(edit.GetText(), ZString(before) + "WeB");
  }
  EXPECT_EQ(notifies, 2);

  // The field changes while the keyboard is open and nothing is typed there. Closing it must not
  // hand back the older copy.
  Click(Find(edit, "Key"));
  edit.SetText("loaded");  // with a project, or typed by hand
  Click(Find(*FindWindow("Keyboard"), "closebutton"));
  EXPECT_EQ(edit.GetText(), "loaded");
}

TEST(Keyboard, SentencesStartAfterAStopInAnyScript) {
  // An empty text starts a sentence, and so does a stop followed by a blank. Accented and Cyrillic
  // letters count as words, not as stops. A dash after a digit goes on with the sentence, while a
  // dash with no word before it does not count.
  for (const auto& [text, starts] : {std::pair{"", true},
                                     {"Hi. ", true},
                                     {"Hi", false},
                                     {"voilà ", false},
                                     {"Ж", false},
                                     {"Жук! ", true},
                                     {"3 – ", false},
                                     {" – ", true}}) {
    const ZString before = ZString::FromUTF8(text);
    EXPECT_EQ(StartsSentence(before, before.Length()), starts) << text;
  }
}

TEST_F(Edit, KeyboardShowsThePanelsOfItsFilter) {
  const struct {
    const ZCharFilter& filter;
    const char* panels;
  } cases[] = {{ZCharFilter::AllFilter, "SpecKeys1 Letters spacer Numbers spacer SpecKeys2 spacer SpecChar "},
               {ZCharFilter::FloatFilter, "Numbers spacer SpecKeys2 "},
               {ZCharFilter::IntegerHexaFilter, "SpecKeys1 Letters spacer Numbers spacer SpecKeys2 "}};
  for (const auto& c : cases) {
    edit.SetFilter(c.filter);
    ZKeyboardControl& keyboard = edit.CreateKeyboard(window);
    std::string panels;
    for (const ZControl* panel : keyboard.Children) panels += panel->Name.ToUTF8() + " ";
    EXPECT_EQ(panels, c.panels);
    // Filters are told apart by address, which works because the cases refer to the shared filter
    // objects and not to copies. The hexadecimal keyboard has no use for a point.
    EXPECT_EQ(Find(keyboard, ".").IsEnabled(), &c.filter != &ZCharFilter::IntegerHexaFilter);
  }
}

TEST_F(GuiTest, CharactersBeyond16BitsAreDrawnWithTheirOwnGlyphs) {
  ZWindow window;
  // The edit field, plain content and styled content are drawn separately, as one could handle
  // surrogate pairs while another fails.
  auto& edit = window.AddLayout<ZLayoutTop>().Add<ZEdit>();
  auto& plain = window.AddLayout<ZLayoutTop>().Add<ZStatic>("plain", ZString("x"), true);
  auto& styled = window.AddLayout<ZLayoutTop>().Add<ZStatic>("styled", ZString("x"), true);
  Show(window);
  if (edit.GetFont().GetDescriptor().faceName != "Inter") GTEST_SKIP() << "needs a font with the squared letters";
  const auto draw = [&](const char16_t* units) {
    const ZString text = ZString::FromWide(units);
    edit.SetText(text);
    plain.SetContent(text);
    styled.SetContent(StyledContent(text));
    Settle();
    return std::array{GetPixels(edit), GetPixels(plain), GetPixels(styled)};
  };
  // The two letters share their first UTF-16 unit. If that unit alone or a replacement box were
  // drawn, the pictures would be equal.
  const auto a = draw(u"\U0001F130"), b = draw(u"\U0001F131");
  for (size_t i = 0; i < a.size(); i++) EXPECT_FALSE(std::ranges::equal(a[i].GetPixels(), b[i].GetPixels())) << i;
  // The field still holds the second letter. Its width has to be the advance of one glyph, not the
  // sum for two units.
  EXPECT_EQ(MeasureText(edit.GetFont(), edit.GetText()).x, std::lround(edit.GetFont().GetAdvance(U'\U0001F131')));
}

TEST_F(GuiTest, ComboEditTakesAChoiceSilently) {
  ZWindow window;
  auto& combo = window.AddLayout<ZLayoutTop>().Add<ZComboEdit>();
  // Items may stand directly in the definition or inside "items"; both kinds end up in one list,
  // in this order.
  ZXMLItem definition;
  definition.SetAttribute("text", "bass");
  definition.AddSubItem("item").SetAttribute("text", "Bass");
  definition.GetOrAddSubItem("items").AddSubItem("item").SetAttribute("text", "<Lead>");
  combo.LoadFromXml(definition);
  combo.OnNotify.AddHandler(&window, [](auto&) { ADD_FAILURE(); });
  Show(window);
  // The first key opens the list and Enter takes the first item, which differs from the initial
  // text only in its capital.
  for (const uint32_t key : {Down, Enter}) Key(key);
  EXPECT_EQ(combo.GetText(), "Bass");
  for (const uint32_t key : {Down, Down, Escape}) Key(key);
  EXPECT_EQ(combo.GetText(), "Bass");
  // Up opens the list as well, End goes to the last item and Space takes it. The angle brackets
  // are plain text, not markup.
  for (const uint32_t key : {Up, End, Space}) Key(key);
  EXPECT_EQ(combo.GetText(), "<Lead>");
}

}  // namespace
