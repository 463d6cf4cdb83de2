/*
 * Drives a list box with keys, wheel and mouse and checks what it selects, scrolls, checks and
 * moves. Fill gives the list numbered items, fixed rows and a client area of an exact height, so a
 * test can tell in whole rows what must be visible. Row and CheckBox turn an index into a point to
 * click, and Texts turns the state of the list into a string of digits to compare.
 */
#include "gui/lists/list_box.h"

#include "core/xml/xml_item.h"
#include "gui/widgets/button.h"
#include "gui/widgets/scroll_bar.h"
#include "tests/support/gui/gui_test.h"

namespace {

constexpr int RowHeight = 20;

/// A list whose rows have given heights when they are measured.
struct SizedList : ZStringListBox {
  using ZStringListBox::ZStringListBox;
  // Counts only after SetItemHeight(0), since the fixed height that Fill sets goes first.
  int GetItemHeight(int index) const override { return index % 2 ? 40 : 20; }
};

struct ListBox : GuiTest {
  /// Items "0", "1", ... in a client area of this height.
  void Fill(int count, int clientHeight = 5 * RowHeight) {
    list.SetItemHeight(RowHeight);
    for (int i = 0; i < count; i++) list.Emplace(ZString::FromInteger(i));
    window.AutoDetectMinimalSize = false;
    Show(window);
    // Replaces just the client part of the height and keeps the frame's share, so the client area
    // gets exactly clientHeight.
    list.SetSize({300, list.Size.y - list.ClientRect.Height() + clientHeight});
    list.SetFocus();
    // The handlers come last, so the selection that the list already has after filling isn't
    // counted.
    list.OnSelect.AddHandler(&window, [this](auto&) { selects++; });
    list.OnCheck.AddHandler(&window, [this](auto& params) { checked += params.item->Text.ToUTF8(); });
  }
  Spot Row(int index) {
    const ZRect rect = list.GetItemRect(index);
    // Near the right edge, so that the click meets the row and not its check box.
    return {list, {rect.right - 5, rect.top + 5}};
  }
  Spot CheckBox(int index) {
    const ZRect rect = list.GetCheckBoxRect(index);
    return {list, {rect.left + 2, rect.top + 2}};
  }
  /// The texts of the items that pass.
  std::string Texts(std::function<bool(const ZListItem&)> pass = [](auto&) { return true; }) {
    std::string texts;
    for (int i = 0; i < list.Count(); i++)
      if (pass(list.GetItem(i))) texts += list.GetItem(i).Text.ToUTF8();
    return texts;
  }
  std::string Selection() { return Texts(&ZListItem::Selected); }
  std::string Checks() {
    return Texts([](auto& item) { return item.GetCheck() == ZCheckBoxState::On; });
  }

  // Must be declared before the list, which is created in it.
  ZWindow window;
  SizedList& list = window.Add<SizedList>("list");
  int selects = 0;
  std::string checked;
};

TEST_F(ListBox, KeysMoveTheSelectionAndScrollAsLittleAsNeeded) {
  Fill(30, 110);
  EXPECT_EQ(list.GetPageCount(), 5);
  EXPECT_EQ(list.GetVisibleCount(), 6);
  using namespace ZKeyCode;
  // The height of 110 shows five whole rows and half of a sixth. The page keys move by six, from 1
  // to 7 and from 29 to 23, while PageUp at 1 would pass the start and stays. Showing row 7 whole
  // takes a first row of 3. Five of the nine keys change the current row, hence five selects.
  const struct {
    uint32_t key;
    int current, first;
  } steps[] = {{Up, 0, 0},    {Down, 1, 0},   {PageUp, 1, 0},   {PageDown, 7, 3}, {Right, 7, 3},
               {End, 29, 25}, {Down, 29, 25}, {PageUp, 23, 23}, {Home, 0, 0}};
  for (const auto& step : steps) {
    Key(step.key);
    EXPECT_EQ(list.GetCurrentIndex(), step.current) << step.key;
    EXPECT_EQ(list.GetFirstVisible(), step.first) << step.key;
  }
  EXPECT_EQ(selects, 5);
}

TEST_F(ListBox, WheelScrollsOrWithoutABarSelects) {
  Fill(30);
  Wheel(Row(1), -3);
  // Three notches of three rows each. Scrolling leaves the current item alone.
  EXPECT_EQ(list.GetFirstVisible(), 9);
  EXPECT_EQ(list.GetCurrentIndex(), 0);
  list.GetScrollBar().SetVisible(false);
  Wheel(Row(10), -1);
  EXPECT_EQ(list.GetCurrentIndex(), 1);
}

TEST_F(ListBox, ColumnsStayAlignedWhileScrolling) {
  list.SetColumnCount(3);
  Fill(30, 3 * RowHeight);
  EXPECT_EQ(list.GetItemRect(7).top, list.ClientRect.top + 2 * RowHeight);
  EXPECT_EQ(list.GetItemRect(7).left, list.GetItemRect(1).left);
  EXPECT_TRUE(list.GetItemRect(9).IsEmpty());
  // The first visible item is always the first of its row, so 7 becomes 6. Three rows of three
  // items fill the view, which makes 30 - 9 = 21 the last possible start.
  list.SetFirstVisible(7);
  EXPECT_EQ(list.GetFirstVisible(), 6);
  list.SetFirstVisible(1000);
  EXPECT_EQ(list.GetFirstVisible(), 21);
  Click(Row(26));
  Key(ZKeyCode::Up);
  Key(ZKeyCode::Left);
  EXPECT_EQ(list.GetCurrentIndex(), 22);
}

TEST_F(ListBox, MeasuredRowsAreHitWhereTheyAreDrawn) {
  Fill(10);
  list.SetItemHeight(0);
  EXPECT_EQ(list.GetVisibleCount(), 4);  // 20 + 40 + 20, and half of the next
  EXPECT_EQ(list.GetPageCount(), 3);
  const ZRect client = list.ClientRect;
  // Inside the client area the measured heights decide. Below it, 105 gives item 4, the one after
  // the cut off row, although row 3 would reach down to 119.
  for (const auto& [y, index] : {std::pair{-5, 0}, {19, 0}, {20, 1}, {79, 2}, {99, 3}, {105, 4}})
    EXPECT_EQ(list.ItemFromPoint({client.left, client.top + y}), index) << y;
  Key(ZKeyCode::End);
  EXPECT_EQ(list.GetFirstVisible(), 7);
  EXPECT_EQ(list.GetItemRect(9).bottom, client.bottom);

  // Measured items run down one column before the next begins. The last column holds 40 + 20 + 40
  // = 100 pixels; the one before it holds 20 + 40 + 20 = 80, and item 3 with its 40 no longer
  // fits.
  list.SetColumnCount(2);  // the view fills up backwards: 4, 5, 6 and 7, 8, 9
  EXPECT_EQ(list.GetFirstVisible(), 4);
  EXPECT_EQ(list.GetItemRect(7).top, client.top);
  Key(ZKeyCode::Left);
  EXPECT_EQ(list.GetCurrentIndex(), 6);
}

TEST_F(ListBox, ShiftAndCtrlBuildAMultiSelection) {
  list.MultiSelect = true;
  Fill(8, 8 * RowHeight);
  EXPECT_EQ(Selection(), "0");
  // Shift selects from the row of the last plain click, so the second range replaces 2345 by 12
  // instead of adding to it. Ctrl toggles one row and keeps the others.
  const struct {
    int row;
    uint8_t keys;
    const char* selection;
  } clicks[] = {
      {2, 0, "2"}, {5, ZKeys::Shift, "2345"}, {1, ZKeys::Shift, "12"}, {4, ZKeys::Ctrl, "124"}, {2, ZKeys::Ctrl, "14"},
      {7, 0, "7"}};
  for (const auto& click : clicks) {
    Click(Row(click.row), click.keys);
    EXPECT_EQ(Selection(), click.selection);
  }
  Key('A', ZKeys::Ctrl);
  EXPECT_EQ(Selection(), "01234567");
}

TEST_F(ListBox, CheckBoxTogglesTheSelectedEnabledItems) {
  list.MultiSelect = list.ItemChecks = true;
  Fill(5);
  // The range includes this item, but a click on the box of a selected item passes over it. Box 4
  // lies outside the selection, so its click toggles that item alone and leaves the selection as
  // it is.
  list.GetItem(2).Enabled = false;
  Click(Row(1));
  Click(Row(3), ZKeys::Shift);
  Click(CheckBox(1));
  EXPECT_EQ(Checks(), "13");
  Click(CheckBox(4));
  EXPECT_EQ(checked, "134");
  EXPECT_EQ(Selection(), "123");
}

TEST_F(ListBox, DeletedItemPostsNoCheck) {
  Fill(3);
  list.ToggleCheck(0, true);
  list.ToggleCheck(1, true);
  // Checks are reported later, while Settle handles the messages. The pending report for this item
  // has to go with it, or the handler would get a deleted item.
  list.RemoveItem(&list.GetItem(0));
  Settle();
  EXPECT_EQ(checked, "1");
}

TEST_F(ListBox, DragReordersAndKeepsTheOrderOfASelection) {
  list.ItemsMovable = true;
  Fill(5);
  int steps = 0, drags = 0;
  list.OnItemMove.AddHandler(&window, [&](auto&) { steps++; });
  list.OnItemsMoved.AddHandler(&window, [&](auto&) { drags++; });
  Drag(Row(1), {0, 2 * RowHeight});
  EXPECT_EQ(Texts(), "02314");
  EXPECT_EQ(steps, 2);
  EXPECT_EQ(drags, 1);

  list.MultiSelect = true;
  // The list now reads 02314, so the indexes 1 and 3 stand for the items 2 and 1. Dragged up
  // together they keep that order and arrive as 21.
  list.SetItemSelected(1, true, false);
  list.SetItemSelected(3, true, false);
  Drag(Row(3), {0, -3 * RowHeight}, 0, 1);
  EXPECT_EQ(Texts(), "21034");
}

TEST_F(ListBox, UnsteadyClickMovesNoItem) {
  list.ItemsMovable = list.ItemChecks = true;
  Fill(5);
  Drag(CheckBox(3), {1, 0});
  EXPECT_EQ(Checks(), "3");
  EXPECT_EQ(Texts(), "01234");
  // Starts 18 pixels into the row and ends at 22, just two pixels into the next one, which is too
  // little to swap them.
  Drag({list, Row(1).point + ZPoint{0, RowHeight - 7}}, {0, 4});
  EXPECT_EQ(Texts(), "01234") << "beside the next row";
}

TEST_F(ListBox, DoubleClickMeansTheRowOfItsFirstClick) {
  list.ItemChecks = true;
  Fill(12, 5 * RowHeight + 10);
  std::string activated;
  list.OnItemDoubleClick.AddHandler(&window, [&](auto&) { activated += list.GetCurrentItemText().ToUTF8() + " "; });
  DoubleClick(Row(1));
  DoubleClick(CheckBox(2));
  DoubleClick(Row(5));  // cut off: the first click scrolls the next row under the pointer
  EXPECT_EQ(activated, "1 5 ");
  EXPECT_EQ(Checks(), "");
  while (list.Count() > 2) list.RemoveItem(&list.GetItem(2));
  DoubleClick({list, {list.ClientRect.right - 5, list.ClientRect.bottom - 5}});
  EXPECT_EQ(activated, "1 5 ");
}

TEST_F(ListBox, LostReleaseEndsTheDragAndReportsTheNewOrder) {
  list.ItemsMovable = true;
  Fill(5);
  int drags = 0;
  list.OnItemsMoved.AddHandler(&window, [&](auto&) { drags++; });
  Press(Row(0));
  MoveTo(Row(1));
  // Ends the drag without a release. The swap made so far stays and is reported once, and the
  // later movement changes nothing.
  list.SetEnabled(false);
  list.SetEnabled(true);
  MoveTo(Row(4));
  EXPECT_EQ(Texts(), "10234");
  EXPECT_EQ(drags, 1);
}

TEST_F(ListBox, EnterGoesToTheDefaultButtonUnlessTheListUsesIt) {
  auto& ok = window.Add<ZButton>("ok");
  ok.Pos = {0, 200};
  ok.SetDefault();
  Fill(3);
  int clicks = 0, enters = 0;
  ok.OnClicked.AddHandler(&window, [&](auto&) { clicks++; });
  // The same key goes to three users in turn: to the default button while the list has no use for
  // it, then to the handler, and at last to the item's check, which goes before both.
  Key(ZKeyCode::Enter);
  list.OnEnterKey.AddHandler(&window, [&](auto&) { enters++; });
  Key(ZKeyCode::Enter);
  list.ItemChecks = true;
  Key(ZKeyCode::Enter);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(enters, 1);
  EXPECT_EQ(Checks(), "0");
}

TEST_F(ListBox, StateFollowsTheTextsOfTheItems) {
  list.MultiSelect = list.ItemChecks = true;
  Fill(5);
  Click(Row(1));
  Click(Row(3), ZKeys::Ctrl);
  Click(CheckBox(4));
  ZXMLItem state;
  EXPECT_TRUE(list.SaveState(state));

  list.RemoveAllItems();
  // The items come back in another order and all checked, so only their texts can link them to the
  // state. Loading must also clear the checks that the state doesn't hold.
  for (const char* text : {"4", "x", "3", "1"}) list.Emplace(text).SetCheck(ZCheckBoxState::On);
  list.LoadState(state);
  EXPECT_EQ(list.GetCurrentItemText(), "3");
  EXPECT_EQ(Selection(), "31");
  EXPECT_EQ(Checks(), "4");

  list.SavesItemState = false;
  // With saving off, even an empty state changes nothing.
  list.LoadState(ZXMLItem());
  EXPECT_EQ(Selection(), "31");
  EXPECT_EQ(Checks(), "4");
}

TEST_F(ListBox, ExactTextIsFoundBeforeOneInAnotherCase) {
  for (const char* text : {"", "Lead", "lead"}) list.Emplace(text);
  EXPECT_EQ(list.FindItemByText("lead"), 2);
  EXPECT_EQ(list.FindItemByText("LEAD"), 1);
  EXPECT_EQ(list.FindItemByText(""), -1);
}

TEST_F(ListBox, DefinitionWithZeroSizesStillPaints) {
  ZXMLItem definition("listbox");
  for (const char* name : {"itemheight", "columncount", "columnwidth"}) definition.SetAttribute(name, 0);
  definition.SetAttribute("selected", 1);
  definition.AddSubItem("item").SetAttribute("check", 3);
  definition.AddSubItem("item").SetAttribute("text", "b");
  auto& loaded = window.Add<ZListBox>();
  loaded.LoadFromXml(definition);
  window.SetClientControl(&loaded);
  list.SetVisible(false);
  Show(window);
  EXPECT_EQ(loaded.GetCurrentItemText(), "b");
  EXPECT_EQ(loaded.GetItem(0).GetCheck(), ZCheckBoxState::On);
  Click({loaded, {loaded.ClientRect.left, loaded.ClientRect.top}});
  EXPECT_EQ(loaded.GetCurrentIndex(), 0);
}

TEST_F(ListBox, PartialRepaintsGiveThePictureOfAFullOne) {
  list.ItemChecks = true;
  Fill(30);
  Click(Row(2));
  Click(CheckBox(4));
  Click(Row(0));
  const ZBitmap shown = GetPixels(list);
  window.Invalidate();
  Settle();
  // The clicks repainted only what they touched, so a difference here means that one of them left
  // something stale.
  EXPECT_TRUE(shown.GetPixels() == GetPixels(list).GetPixels());
}

TEST_F(ListBox, OnlyTheRowUnderThePointerIsShaded) {
  Fill(2);
  const Spot ground{list, {list.ClientRect.left + 5, list.ClientRect.bottom - 2}};  // below the last row
  const auto picture = [this](Spot spot) {
    MoveTo(spot);
    return GetPixels(list).GetPixels();
  };
  const auto plain = picture(ground);
  EXPECT_FALSE(picture(Row(1)) == plain);
  EXPECT_TRUE(picture(ground) == plain);
}

TEST_F(ListBox, DefaultRowsAreScaledOnce) {
  const int height = list.GetRowHeight();
  SetScale(2);
  EXPECT_EQ(list.GetRowHeight(), 2 * height);
}

}  // namespace
