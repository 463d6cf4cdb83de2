/*
 * Opens popup menus, a window used as a menu, and a menu bar on a simulated display, works them
 * with pointer, keys and wheel, and reads the outcome mostly from a log. The handlers append to
 * that log as they run, so its text proves the order of events as well as the choice. A modeless
 * menu is shown first and then receives its input, while a modal one needs the input registered
 * with InModal before ShowModal blocks. The menu bar tests find the open menu through the active
 * window.
 */
#include "gui/dialogs/menu.h"

#include "core/xml/xml_item.h"
#include "gui/dialogs/menu_bar.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/scroll_bar.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/test_display.h"

namespace {

using namespace ZKeyCode;

// The rectangle is read at the time of the call, so a spot taken before scrolling or a new layout
// points at another row afterwards.
Spot Row(ZMenu& menu, int index) {
  const ZRect rect = menu.GetItemRect(index);
  return {menu, {rect.left + 8, rect.top + 3}};
}

// The menu has the rows 0 "More" with a submenu, 1 a separator, 2 a disabled entry and 3 "Last";
// the submenu has 0 "Inner" and 1 "Command". The tests address rows by these indexes, so a new
// entry belongs at the end.
struct Menu : GuiTest {
  Menu() {
    window.SetClientControl(&button);
    button.OnClicked.AddHandler(&window, [this](auto&) { log += "button "; });
    Show(window);
    MoveTo(button);
    submenu = &menu->Emplace("More", std::nullopt, 10).CreateSubmenu();
    submenu->Emplace("Inner", ZStdIcon::Ok, 20);
    // The log tells whether the top menu was still open when the command ran. The command has no
    // id of its own, and choosing it leaves 0 as the result.
    submenu->AddCommand("Command", std::nullopt, [this] { log += menu->TopLevel.IsShown() ? "open " : "command "; });
    menu->AddSeparator();
    menu->Emplace("Disabled", std::nullopt, 11).Enabled = false;
    menu->Emplace("Last", "with a hint", ZStdIcon::Delete, 12);
    // Writes the result at the moment of hiding, so "hidden:" also shows that the choice was known
    // by then.
    menu->OnHidden.AddHandler(&window, [this](auto&) { log += "hidden:" + std::to_string(menu->Result) + " "; });
  }
  void Open() {
    menu->TopLevel.ShowModeless(&window);
    Settle();
  }

  ZWindow window;
  // A reference into the window, which must be declared before it.
  ZButton& button = window.Add<ZButton>("button");
  // Held by pointer so that a command can delete the menu while it is in use.
  std::unique_ptr<ZMenu> menu = std::make_unique<ZMenu>();
  // Does not own the submenu; it is invalid once the menu is gone.
  ZMenu* submenu;
  std::string log;
};

TEST_F(Menu, PictureWiderThanTheIconColumnIsShownWhole) {
  const ZColor magenta(255, 0, 255);
  ZBitmap picture(54, 25);
  std::ranges::fill(picture.GetPixels(), magenta);
  menu->Emplace("Picture", picture, 30);
  Open();
  const ZBitmap shown = GetPixels(*menu);
  // The full count of 1350 pixels is reached only if the picture is neither cropped, scaled nor
  // partly covered.
  EXPECT_EQ(std::ranges::count(shown.GetPixels(), magenta), 54 * 25);
}

TEST_F(Menu, RowsOfASingleColumnHaveTheirOwnHeights) {
  // Shown twice, because the row heights must also be right when the menu is opened again.
  for (int showing = 0; showing < 2; showing++) {
    Open();
    const auto heightOf = [&](int index) { return menu->GetItemRect(index).Height(); };
    EXPECT_LT(heightOf(1), heightOf(0)) << "a separator";
    EXPECT_GT(heightOf(3), heightOf(0)) << "with a hint";
    // The last row ends exactly at the client edge, so the different heights add up to the height
    // of the window.
    EXPECT_EQ(menu->GetItemRect(3).bottom, menu->ClientRect.bottom);
    Key(Escape);
  }
}

TEST_F(Menu, MouseSkipsDisabledItemsAndChoosesOnRelease) {
  Open();
  // Neither the separator nor the disabled row reacts, so the menu is still open and its current
  // item has not moved there.
  Click(Row(*menu, 1));
  Click(Row(*menu, 2));
  EXPECT_EQ(menu->GetCurrentIndex(), 0);
  Press(Row(*menu, 3));
  // Pressing alone chooses nothing. The release does, and it returns the activation to the window.
  EXPECT_EQ(log, "");
  Release();
  EXPECT_EQ(log, "hidden:12 ");
  EXPECT_EQ(GetActiveWindow(), &window);
}

TEST_F(Menu, SubmenuFollowsThePointerAndReportsToTheTop) {
  Open();
  MoveTo(Row(*menu, 0));
  ASSERT_TRUE(submenu->TopLevel.IsWindowVisible());
  // The submenu opens flush with the right edge of its parent.
  EXPECT_EQ(submenu->Pos.x, menu->Pos.x + menu->Size.x);
  MoveTo(Row(*menu, 3));
  EXPECT_FALSE(submenu->TopLevel.IsWindowVisible());
  MoveTo(Row(*menu, 0));
  Click(Row(*submenu, 1));
  // The command runs when the top menu is no longer shown but before its hidden handler. The
  // choice made in the submenu arrives as the result of the top menu.
  EXPECT_EQ(log, "command hidden:0 ");
  EXPECT_FALSE(submenu->TopLevel.IsWindowVisible());
}

TEST_F(Menu, KeysWalkTheChain) {
  // In the second case one Escape in the submenu ends the whole chain. In the third the first Left
  // closes the submenu and the second does nothing, so End and Space still find the open menu. In
  // the last case neither Enter chooses an entry, and the final Escape cancels.
  const struct {
    std::vector<uint32_t> keys;
    const char* log;
  } cases[] = {{{Home, Right, Home, Enter}, "hidden:20 "},
               {{Home, Right, Escape}, "hidden:-1 "},
               {{Home, Right, Left, Left, End, Space}, "hidden:12 "},
               {{End, Up, Enter, Up, Enter, Escape}, "hidden:-1 "}};
  for (const auto& c : cases) {
    // The menu is used again for each case, so the log of the previous one has to go.
    log.clear();
    Open();
    for (const uint32_t key : c.keys) Key(key);
    EXPECT_EQ(log, c.log);
    EXPECT_FALSE(submenu->TopLevel.IsWindowVisible());
    EXPECT_EQ(GetActiveWindow(), &window);
  }
}

TEST_F(Menu, ClickElsewhereCancelsAndWorksNoControl) {
  Open();
  Key(Right);
  // This click hits a real button, yet the log gets no "button " entry: a click that closes the
  // menu is used up by it.
  Click({button, {5, 5}});
  Open();
  ClickOutside();
  EXPECT_EQ(log, "hidden:-1 hidden:-1 ");
  EXPECT_FALSE(submenu->TopLevel.IsWindowVisible());
}

TEST_F(Menu, ModalMenuAnswersOkForIdZero) {
  InModal([&](ZControl&) {
    for (const uint32_t key : {Right, Down, Enter}) Key(key);
  });
  // The id 0 is a valid choice. The modal result therefore tells only whether something was
  // chosen, and the id is read from Result.
  EXPECT_EQ(menu->TopLevel.ShowModal(&window), ZResult::Ok);
  EXPECT_EQ(menu->Result, 0);
  // The log has no "hidden:" entry, so the handler for hiding does not run for a modal menu.
  EXPECT_EQ(log, "command ");
  EXPECT_EQ(GetActiveWindow(), &window);
  InModal([&](ZControl&) { Key(Escape); });
  EXPECT_EQ(menu->TopLevel.ShowModal(&window), ZResult::Cancel);
  EXPECT_EQ(menu->Result, ZMenu::NoChoice);
}

TEST_F(Menu, CommandMayDeleteTheMenu) {
  // Enter has to return safely into a menu that no longer exists, so no member may be used once
  // the command has run. The hidden handler is not called either, as the log shows.
  submenu->AddCommand("Rebuild", std::nullopt, [this] { menu.reset(); });
  Open();
  for (const uint32_t key : {Right, End, Enter}) Key(key);
  EXPECT_FALSE(menu);
  Click(button);
  EXPECT_EQ(log, "button ");
}

TEST_F(Menu, OpensWholeInTheWorkAreaWithAsManyColumnsAsNeeded) {
  GetDisplay().workArea = {1920, 30, 1200, 600};
  // The pointer is 10 pixels from the lower right corner of a work area that does not start at
  // zero. The last pixels inside are 1920 + 1200 - 1 = 3119 and 30 + 600 - 1 = 629, and the menu
  // must be moved to end there.
  GetDisplay().pointer = {3110, 620};
  // One entry needs one column, 60 fit only with several, and 2000 do not fit even so, which
  // leaves the page smaller than the number of entries.
  for (const int count : {1, 60, 2000}) {
    ZMenu wide;
    for (int i = 0; i < count; i++) wide.Emplace("Entry", std::nullopt, i);
    wide.TopLevel.ShowModeless(&window);
    const ZRect rect = wide.GetRectInParent();
    EXPECT_EQ(rect.right, 3119) << count;
    EXPECT_EQ(rect.bottom, 629) << count;
    EXPECT_GE(rect.left, 1920) << count;
    EXPECT_GE(rect.top, 30) << count;
    EXPECT_EQ(wide.GetColumnCount() > 1, count > 1);
    EXPECT_EQ(wide.GetPageCount() >= count, count < 2000);
  }
}

TEST_F(Menu, ItemsThatDoNotFitAreScrolledByWheelAndBar) {
  GetDisplay().workArea = {0, 0, 400, 300};
  ZMenu high;
  // Long texts on a narrow screen leave no room for more columns, so the menu has to scroll.
  for (int i = 0; i < 100; i++) high.Emplace("A rather long entry of this menu", std::nullopt, i);
  high.TopLevel.ShowModeless(&window);
  Settle();
  ASSERT_TRUE(high.GetScrollBar().IsShowing());
  EXPECT_LE(high.Size.x, 400);
  EXPECT_EQ(high.GetPageCount(), high.GetVisibleCount()) << "whole rows";
  MoveTo(Row(high, 2));
  // Five notches move three rows each, so the first visible row is 15. The pointer rests on the
  // third visible row, which makes 15 + 2 = 17 the current one without a mouse move.
  Wheel(Row(high, 2), -5);
  EXPECT_EQ(high.GetFirstVisible(), 15);
  EXPECT_EQ(high.GetCurrentIndex(), 17) << "the item that is under the pointer now";
  // A click near the lower end of the bar scrolls on and must not count as a click outside that
  // closes the menu.
  Click({high.GetScrollBar(), {4, high.GetScrollBar().Size.y - 12}});
  EXPECT_TRUE(high.TopLevel.IsShown());
  EXPECT_GT(high.GetFirstVisible(), 15);
  // Far more than the rows that are left: scrolling stops at the end, where row 99 can be clicked.
  Wheel(high, -100);
  Click(Row(high, 99));
  EXPECT_EQ(high.Result, 99);

  GetDisplay().workArea = {0, 0, 1920, 1080};  // the same menu on a larger screen
  while (high.Count() > 20) high.RemoveItem(&high.GetItem(20));
  // The layout is worked out again at each showing, so the bar disappears once the remaining 20
  // entries fit.
  high.TopLevel.ShowModeless(&window);
  Settle();
  EXPECT_FALSE(high.GetScrollBar().IsShowing());
}

TEST_F(Menu, ArrowKeysReachEveryColumn) {
  ZMenu wide;
  for (int i = 0; i < 7; i++) wide.Emplace("Entry", std::nullopt, i);
  // The rows run across: 0 1 2, then 3 4 5, then 6. Right and Down from 0 thus lead to 4. At the
  // edges Right and Left stay where they are, so three times Right ends at 2 and not in the next
  // row.
  wide.SetColumnCount(3);
  for (const auto& [keys, result] : {std::pair{std::vector<uint32_t>{Home, Right, Down, Enter}, 4},
                                     {{Home, Right, Right, Right, Enter}, 2},
                                     {{Home, Left, Right, Left, Enter}, 0},
                                     {{End, Right, Enter}, 6}}) {
    wide.TopLevel.ShowModeless(&window);
    Settle();
    for (const uint32_t key : keys) Key(key);
    EXPECT_EQ(wide.Result, result);
  }
}

TEST_F(Menu, WindowMenuClosesWithItsButtonOrAClickOutside) {
  ZWindowMenu popup("Menu");
  auto& choice = popup.AddLayout<ZLayoutTop>().Add<ZButton>("choice", "Choice");
  // The value of the button becomes the result of the modal call.
  choice.ModalValue = 101;
  popup.MoveToPointer(&window);
  // The upper left corner is placed at the pointer.
  EXPECT_EQ(popup.Pos, ZControl::GetScreenCursorPosition());
  InModal([&](ZControl&) { Click(choice); });
  EXPECT_EQ(popup.TopLevel.ShowModal(&window), 101);
  InModal([&](ZControl&) { ClickOutside(); });
  EXPECT_EQ(popup.TopLevel.ShowModal(&window), ZResult::Cancel);
}

// The bar has two entries with a one-row menu each, whose ids are 1 and 2, and a third entry
// without a menu that acts as a button.
struct MenuBar : GuiTest {
  MenuBar() {
    ZXMLItem definition;
    for (const int id : {1, 2}) {
      ZXMLItem& entry = definition.AddSubItem("item");
      entry.SetAttribute("text", "Menu");
      entry.AddSubItem("item").SetAttribute("id", id);
    }
    definition.AddSubItem("item").SetAttribute("text", "Button");
    bar.LoadFromXml(definition);
    bar.OnMenu.AddHandler(&window, [this](ZOnMenuParams& choice) {
      // A choice from a menu is logged by its id. An entry that has no menu reports itself, with a
      // null menu, and is logged by its text.
      log += choice.menu ? std::to_string(choice.item->Id) : choice.item->GetText().ToUTF8();
    });
    Show(window);
  }
  Spot Entry(int index) { return {bar, {(bar.GetItemRect(index).left + bar.GetItemRect(index).right) / 2, 5}}; }
  // Null if the active window is no menu, so it also serves as the test whether a menu is open.
  ZMenu* OpenMenu() { return dynamic_cast<ZMenu*>(GetActiveWindow()); }

  ZWindow window;
  ZMenuBar& bar = window.AddLayout<ZLayoutTop>().Add<ZMenuBar>();
  std::string log;
};

TEST_F(MenuBar, PointerSwitchesBetweenMenus) {
  // Pointing alone opens nothing. Only after a click has opened one menu does the pointer switch
  // to the next.
  MoveTo(Entry(1));
  EXPECT_FALSE(OpenMenu());
  Click(Entry(0));
  MoveTo(Entry(1));
  ASSERT_TRUE(OpenMenu());
  // The menu hangs directly below the bar, aligned with the left edge of its entry.
  EXPECT_EQ(OpenMenu()->Pos, bar.GetScreenPosition() + (ZPoint{bar.GetItemRect(1).left, bar.Size.y}));
  Click(Row(*OpenMenu(), 0));
  Click(Entry(2));
  EXPECT_EQ(log, "2Button");
  EXPECT_FALSE(OpenMenu());
}

TEST_F(MenuBar, KeysSwitchBetweenMenus) {
  // Enter opens entry 0, twice Right leads over 1 to the button at 2, Left returns to 1, and
  // Escape closes the menu but keeps 1 current. The next Enter therefore opens menu 1, and Left
  // goes to menu 0, whose row has the id 1.
  for (const uint32_t key : {Enter, Right, Right, Left, Escape}) Key(key);
  EXPECT_EQ(bar.GetCurrent(), 1);
  EXPECT_FALSE(OpenMenu());
  for (const uint32_t key : {Enter, Left, Enter}) Key(key);
  EXPECT_EQ(log, "1");
}

TEST_F(MenuBar, ClickOnTheBarOrElsewhereEndsMenuMode) {
  for (const bool outside : {false, true}) {
    Click(Entry(0));
    // Taken while the menu is open, because OpenMenu gives null afterwards; the object itself must
    // still exist for the check below.
    ZMenu* menu = OpenMenu();
    ASSERT_TRUE(menu);
    outside ? ClickOutside() : Click(Entry(0));
    // If the bar were still in menu mode, this move would open the second menu.
    MoveTo(Entry(1));
    EXPECT_FALSE(menu->TopLevel.IsWindowVisible());
    EXPECT_FALSE(OpenMenu());
  }
}

}  // namespace
