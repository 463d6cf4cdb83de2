// Scroll bar, zoomer, tab set, selector, splitter, and the two small displays.

#include <climits>

#include "core/values/value_list.h"
#include "gui/dialogs/menu.h"
#include "gui/widgets/button.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/splitter.h"
#include "gui/widgets/tab_set.h"
#include "gui/widgets/vector_editor.h"
#include "gui/widgets/zoomer.h"
#include "tests/gui/widgets/widget_test.h"
#include "tests/support/gui/test_display.h"

namespace {

using ScrollBar = WidgetTest;
using Zoomer = WidgetTest;
using TabSet = WidgetTest;
using Selector = WidgetTest;
using ProgressBar = WidgetTest;
using VectorEditor = WidgetTest;

// The rectangle is in the control's own coordinates, and so is the resulting spot.
Spot Middle(ZControl& control, const ZRect& rect) {
  return {control, {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}};
}

TEST_F(ScrollBar, RangeIsClamped) {
  auto& bar = Add<ZScrollBar>();
  // The last position is maximum - page + 1, so 99 and 10 give 90. A page larger than the range
  // shrinks to it and leaves nothing to scroll, which disables the bar. A maximum below the
  // minimum counts as an empty range at the minimum.
  const struct {
    int minimum, maximum, position, page, expectedPosition, expectedPage;
    bool enabled;
  } cases[] = {
      {0, 99, 95, 10, 90, 10, true},
      {0, 9, 3, 20, 0, 10, false},
      {5, 2, 3, 4, 5, 0, false},
      {INT_MIN, INT_MAX, INT_MAX, INT_MAX, 1, INT_MAX, true},
  };
  for (const auto& c : cases) {
    bar.SetRange(c.minimum, c.maximum, c.position, c.page);
    // The position is already the last one, so paging must not move it. In the final case, 1 plus
    // a page of INT_MAX would overflow an int.
    bar.PageForward();
    EXPECT_EQ(std::tuple(bar.Position, bar.Page, bar.IsEnabled()),
              std::tuple(c.expectedPosition, c.expectedPage, c.enabled));
  }
}

TEST_F(ScrollBar, WheelKeysAndThumbMoveIt) {
  auto& bar = Add<ZScrollBar>(ZOrientation::Horizontal, 0, 99, 40, 20, 3);
  bar.TabStop = true;
  Show();
  // One notch is three line steps of 3, so 40 becomes 49.
  Wheel(bar, 1);
  EXPECT_EQ(bar.Position, 49) << "three steps a notch";
  Drag(bar, {1000, 0});
  // The drag goes far beyond the end and stops at 99 - 20 + 1 = 80. From there Up takes off a line
  // step, giving 77, and PageUp a page, giving 57.
  EXPECT_EQ(bar.Position, 80);
  for (auto [key, position] : {std::pair{ZKeyCode::Up, 77}, {ZKeyCode::PageUp, 57}, {ZKeyCode::Home, 0}}) {
    Key(key);
    EXPECT_EQ(bar.Position, position);
  }
  TakeNotified();
  // The bar is already at 0, and a key that changes nothing must not notify.
  Key(ZKeyCode::Home);
  EXPECT_EQ(TakeNotified(), 0);

  Press({bar, {(bar.LocatorStart + bar.LocatorEnd) / 2, 3}});
  // Stands for losing the mouse during a drag. The move that follows would shift the thumb if the
  // drag were still on.
  window.OnMouseLeave();
  MoveTo(bar);
  Release();
  EXPECT_EQ(bar.Position, 0) << "a lost capture ends the drag";
}

TEST_F(ScrollBar, PagesUntilTheThumbIsUnderThePointer) {
  auto& bar = Add<ZScrollBar>(ZOrientation::Horizontal, 0, 99, 0, 10);
  Show();
  // A click beside the thumb moves one page towards the pointer, not all the way to it.
  Click({bar, {bar.Size.x - 3, 3}});
  EXPECT_EQ(bar.Position, 10);
  const int middle = bar.Size.x / 2 + 20;  // of the thumb at 50
  Press({bar, {middle, 3}});
  EXPECT_EQ(bar.Position, 20);
  for (int i = 0; i < 4; i++) MoveBy({1, 0});
  EXPECT_EQ(bar.Position, 20) << "an unsteady click is one click";
  // Swings of 12 pixels are more than an unsteady hand, so paging goes on. The first ten moves
  // give the thumb time to arrive; after that it must stay under the pointer and not jump to and
  // fro.
  for (int i = 0; i < 20; i++) {
    MoveBy({i % 2 ? 12 : -12, 0});
    if (i < 10) continue;
    EXPECT_LE(bar.LocatorStart, middle);
    EXPECT_GE(bar.LocatorEnd, middle);
  }
}

TEST_F(Zoomer, ButtonsZoomAroundTheCentreAndFollowTheLimits) {
  // The last number is the smallest page the zoomer may show.
  auto& zoomer = Add<ZZoomer>(ZOrientation::Horizontal, 0, 1, ZZoomerButtons::All, 0.7);
  double start = -1, end = -1;
  zoomer.BoundStart = &start;
  zoomer.BoundEnd = &end;
  Show();
  ZControl &in = Find(zoomer, "ZoomIn"), &out = Find(zoomer, "ZoomOut");
  EXPECT_FALSE(out.IsEnabled());
  Click(in);
  // Zooming in takes the page from 1 to 0.8 around the centre 0.5, so the view runs from 0.1 to
  // 0.9.
  EXPECT_NEAR(start, 0.1, 1e-12);
  EXPECT_NEAR(end, 0.9, 1e-12);
  Click(in);
  // Another step would give 0.64, which is below the limit. The page stops at 0.7 and the button
  // is disabled.
  EXPECT_EQ(zoomer.GetPageSize(), 0.7);
  EXPECT_FALSE(in.IsEnabled());
  Click(Find(zoomer, "ZoomDefault"));
  EXPECT_EQ(std::pair(start, end), std::pair(0.0, 1.0));
  EXPECT_EQ(TakeNotified(), 3);
}

TEST_F(Zoomer, ViewAndScrollBarFollowEachOther) {
  auto& zoomer = Add<ZZoomer>(ZOrientation::Horizontal, 10, 20, ZZoomerButtons::None, 1e-8);
  auto* target = &Add<ZControl>();
  zoomer.RepaintTarget = target;
  // The target goes before the first repaint, so the zoomer must notice the deletion and not use
  // the old pointer.
  delete target;
  Show();
  zoomer.SetRange(10, 20, 15, 2.5);
  const ZScrollBar& bar = zoomer.GetScrollBar();
  // The bar divides the range into about 2^30 steps. Position 15 is half way, a page of 2.5 is a
  // quarter, and a line step is 0.15 of the page.
  EXPECT_EQ(std::tuple(bar.Position, bar.Page, bar.LineStep), std::tuple(536870911, 268435456, 40265318));
  Wheel(zoomer, 1);
  // The wheel moves by one line step here: 0.15 * 2.5 = 0.375.
  EXPECT_NEAR(zoomer.GetPosition(), 15.375, 1e-6);
  zoomer.LineStepBack();
  zoomer.ZoomInAt(16);
  // The page shrinks to 2.5 * 0.8 = 2. The point 16 lay 0.4 of a page from the start and stays
  // there: 16 - 0.4 * 2 = 15.2.
  EXPECT_NEAR(zoomer.GetPosition(), 15.2, 1e-6);

  // Values that are not numbers must leave a usable view: the position falls back to the start,
  // and the huge page is limited to the range of 10.
  zoomer.SetZoomRatio(NAN);
  zoomer.LoadState(Item({{"pos", "nan"}, {"pagesize", "1e308"}}));
  EXPECT_EQ(std::pair(zoomer.GetPosition(), zoomer.GetPageSize()), std::pair(10.0, 10.0));
}

TEST_F(TabSet, ShowsOnlyTheSelectedPage) {
  int selected = 2;
  auto& tabs = Add<ZTabSet>(true);
  tabs.SetSelected(&selected);
  ZControl* pages[3];
  // The assignment inside the call stores the page in the array and passes it to the tab at once.
  for (auto& page : pages) tabs.AddTab("Tab", page = &Add<ZButton>("Page"));
  Show();
  EXPECT_EQ(selected, 2) << "binding before there are tabs keeps the setting";
  EXPECT_EQ(std::tuple(pages[0]->IsVisible(), pages[1]->IsVisible(), pages[2]->IsVisible()),
            std::tuple(false, false, true));
  EXPECT_EQ(tabs.GetTabRect(2).right, tabs.BorderRect.right);

  delete pages[2];
  Click(Middle(tabs, tabs.GetTabRect(1)));
  EXPECT_TRUE(pages[1]->IsShowing());
  // Needed because a click has just ended keyboard mode, in which alone a tab set takes plain
  // arrow keys.
  window.TopLevel.SetWorksByKeyboard(true);
  Key(ZKeyCode::Left);
  // The first Left goes from tab 1 to 0 and the second has nowhere to go. Together with the click
  // that makes two notifications.
  Key(ZKeyCode::Left);
  EXPECT_EQ(std::tuple(selected, pages[0]->IsVisible(), pages[1]->IsVisible()), std::tuple(0, true, false));
  EXPECT_EQ(TakeNotified(), 2);
  // Out of range, so the last tab is taken. It can be selected although its page is deleted, and
  // loading does not notify.
  tabs.LoadState(Item({{"selected", "7"}}));
  EXPECT_EQ(selected, 2);
  EXPECT_EQ(TakeNotified(), 0);
}

TEST_F(TabSet, ScrollsByArrowsAndToTheTabChosenFromItsMenu) {
  auto& tabs = Add<ZTabSet>();
  // Eight tabs of 100 pixels are too wide for the window, which brings up the arrows.
  for (int i = 0; i < 8; ++i) tabs.AddTab("Tab", nullptr, 100);
  Show();
  ZControl &left = Find(tabs, "Down"), &right = Find(tabs, "Up");
  EXPECT_EQ(std::pair(left.IsEnabled(), right.IsEnabled()), std::pair(false, true));
  Press(right);
  // A held arrow repeats until the row ends, and is disabled there.
  Advance(3000);
  Release();
  EXPECT_EQ(std::pair(left.IsEnabled(), right.IsEnabled()), std::pair(true, false));
  EXPECT_EQ(tabs.GetTabRect(7).right, tabs.BorderRect.right) << "the arrow reaches the end of the row";
  Press(left);
  Advance(3000);
  Release();
  EXPECT_EQ(tabs.GetTabRect(0).left, tabs.BorderRect.left);
  // Scrolling moves the row only; the selection stays where it was.
  EXPECT_EQ(tabs.GetSelected(), 0);

  RightClick(tabs);
  dynamic_cast<ZMenu&>(*GetActiveWindow()).SetSelected(6, false);
  Key(ZKeyCode::Enter);
  EXPECT_EQ(tabs.GetSelected(), 6);
  // The row scrolls just far enough to bring the chosen tab in, so it ends flush with the right
  // border.
  EXPECT_EQ(tabs.GetTabRect(6).right, tabs.BorderRect.right);
  EXPECT_EQ(TakeNotified(), 1);
}

TEST_F(TabSet, CheckMarkTogglesWithoutSelecting) {
  bool enabled = false;
  // No tab has this number, so the handler must have run for the value to become 1.
  int toggled = -1;
  auto& tabs = Add<ZTabSet>(true);
  tabs.AddTab("First");
  tabs.AddTab("Second").Check = &enabled;
  tabs.OnItem.AddHandler(&window, [&](auto& params) { toggled = params.item; });
  Show();
  // The mark sits at the right end of the last tab, four pixels inside the part kept free by the
  // style.
  Click({tabs, {tabs.BorderRect.right - tabs.GetMetric(ZStyleMetric::TabSetRightSize) - 4, tabs.Size.y / 2}});
  EXPECT_EQ(std::tuple(enabled, toggled, tabs.GetSelected()), std::tuple(true, 1, 0));
}

TEST_F(TabSet, ForwardsShortcutsToTheSelectedPage) {
  auto& tabs = Add<ZTabSet>();
  std::vector<int> reached;
  for (int i : {0, 1}) {
    auto& page = Add<ZButton>("Page");
    // The index is captured by value, as the loop variable is gone when the key arrives. Both
    // pages listen to the same key, so the result shows which one was reached.
    page.OnKeyboardShortcut.AddHandler(&window, {.keyCode = 'R'}, [&, i](auto&) { reached.push_back(i); });
    tabs.AddTab("Tab", &page);
  }
  Show();
  Click(Middle(tabs, tabs.GetTabRect(1)));
  Key('R');
  EXPECT_EQ(reached, std::vector{1});
}

TEST_F(Selector, LongerCellsComeLast) {
  auto& selector = Add<ZSelector>();
  for (int i = 0; i < 3; ++i) selector.AddItem("");
  selector.BorderRect = {0, 0, 9, 10};
  // Gaps of one pixel part the cells. Of 9 pixels 7 remain, split as 2, 2 and 3. Vertically 8 of
  // 10 remain, split as 2, 3 and 3, so the middle cell runs from 3 to 6.
  EXPECT_EQ(selector.GetItemRect(1), (ZRect{3, 0, 5, 10}));
  EXPECT_EQ(selector.GetItemRect(2), (ZRect{6, 0, 9, 10}));
  selector.Vertical = true;
  EXPECT_EQ(selector.GetItemRect(1), (ZRect{0, 3, 9, 6}));
  // An index past the last item gives an empty rectangle instead of an error.
  EXPECT_TRUE(selector.GetItemRect(3).IsEmpty());
}

TEST_F(Selector, FollowsAndEditsItsValue) {
  static constexpr const char* names[] = {"Left", "Both", "Right"};
  int channels = 1;
  auto& selector = Add<ZSelector>(std::make_unique<ZValueList>(&channels, ZEnumNames(names)));
  Show();
  Click(Middle(selector, selector.GetItemRect(2)));
  Key(ZKeyCode::Right);
  EXPECT_EQ(channels, 2);
  // The variable is changed behind the selector's back. Actualise takes it over without notifying,
  // so the click's single notification remains.
  channels = 0;
  selector.Actualise();
  EXPECT_EQ(selector.GetSelected(), 0);
  EXPECT_EQ(TakeNotified(), 1);
}

TEST_F(Selector, BoundNumberIsClampedOnlyWhenThereAreItems) {
  int early = 1, late = 7;
  auto& selector = Add<ZSelector>();
  // Without items there is no range to clamp to, so the bound 1 survives both the binding and the
  // loaded state until items arrive.
  selector.SetValueReference(&early);
  selector.LoadState(Item({{"selected", "0"}}));
  selector.AddItem("A");
  selector.AddItem("B");
  EXPECT_EQ(selector.GetSelected(), 1);
  // With two items the highest index is 1, so 7 is corrected in the variable itself. The number
  // bound before is left alone.
  selector.SetValueReference(&late);
  EXPECT_EQ(std::pair(early, late), std::pair(1, 1));
}

class Splitter : public WidgetTest {
 protected:
  // The body can use the splitter declared below, because member initializers run before it. Cells
  // are filled row by row: 0 and 1 on top, 2 and 3 beneath.
  Splitter() {
    window.SetClientControl(&splitter);
    splitter.SetGrid(2, 2);
    for (int i = 0; i < 4; ++i) {
      auto& cell = splitter.Add<ZPanel>("");
      cell.MinClientSize = {40, 20};
      splitter.SetCellControl(i % 2, i / 2, &cell);
    }
    Show();
  }
  ZControl& Cell(int index) { return *splitter.Children[index]; }
  // One pixel past the lower right corner of the first cell lies on both separators. It is worked
  // out anew at each call, since a drag moves it.
  Spot Crossing() { return {splitter, Cell(0).Pos + Cell(0).Size + ZPoint{1, 1}}; }

  ZSplitter& splitter = window.Add<ZSplitter>("splitter");
};

TEST_F(Splitter, CrossingMovesBothSeparatorsDownToTheMinimalSizes) {
  const ZPoint size = Cell(0).Size;
  EXPECT_EQ(splitter.GetCursor(Crossing().point).standard, ZStdCursor::Size);
  Drag(Crossing(), {30, -20});
  EXPECT_EQ(Cell(0).Size, (size + ZPoint{30, -20}));
  EXPECT_NEAR(Cell(3).GetRectInParent().right, splitter.ClientRect.right, 1);
  // Dragging far left squeezes the first column and far down the second row, so each of the two
  // cells reaches its limit in one direction.
  Drag(Crossing(), {-1000, 1000});
  EXPECT_EQ(Cell(0).Size.x, Cell(0).MinSize.x + 1);
  EXPECT_EQ(Cell(3).Size.y, Cell(3).MinSize.y + 1);

  Press(Crossing());
  // The mouse is lost in mid-drag, so the move that follows must not widen the cell.
  window.OnMouseLeave();
  MoveBy({50, 0});
  EXPECT_EQ(Cell(0).Size.x, Cell(0).MinSize.x + 1) << "a lost capture ends the drag";
}

TEST_F(Splitter, OnlyTheSeparatorUnderThePointerLightsUp) {
  const ZPoint middle = Crossing().point + ZPoint{1, 1};
  // Each spot lies on one separator only, well away from the crossing, where both would light up.
  const Spot vertical{splitter, {middle.x, 10}}, horizontal{splitter, {10, middle.y}};
  const ZColor idle = GetPixel(vertical);
  MoveTo(vertical);
  EXPECT_NE(GetPixel(vertical), idle);
  EXPECT_EQ(GetPixel(horizontal), idle);
  MoveTo(Cell(0));
  EXPECT_EQ(GetPixel(vertical), idle);
}

TEST_F(Splitter, StateKeepsProportionsAndDamagedStateKeepsTheMinimalSizes) {
  // The columns are sound and give the proportion 1 to 3. The rows hold a huge value, a negative
  // one and one for a row that the grid does not have.
  splitter.LoadState(Item({{"columns0", "1"}, {"columns1", "3"}, {"row0", "1e300"}, {"row1", "-5"}, {"row2", "9"}}));
  window.Resize({800, 400});
  window.UpdateLayout();
  // The tolerance is 3 because a rounding error of one pixel in the first column counts three
  // times.
  EXPECT_NEAR(Cell(1).Size.x, 3 * Cell(0).Size.x, 3);
  EXPECT_GE(Cell(2).Size.y, Cell(2).MinSize.y);
  ZXMLItem state;
  splitter.SaveState(state);
  EXPECT_NEAR(state.GetDouble("columns1", 0, 0, 1000), Cell(1).Size.x, 1);
  // An emptied cell must not upset the next layout.
  delete &Cell(0);
  window.UpdateLayout();
}

TEST_F(ProgressBar, RepaintsOnlyAStripWhileThePercentageStays) {
  auto& bar = Add<ZProgressBar>();
  bar.SetPosition(10.1);
  Show();
  // Returns how many pixels reached the window for one change. Settle has to come before the
  // reading, as painting happens later than SetPosition.
  const auto repainted = [&](double position) {
    GetNative(window).putPixels = 0;
    bar.SetPosition(position);
    Settle();
    return GetNative(window).putPixels;
  };
  // Both 10.1 and 10.3 show as 10 percent, so only a strip up to three pixels wide changes. At
  // 10.6 the text becomes 11 and the whole bar is painted.
  EXPECT_LE(repainted(10.3), 3 * bar.Size.y);
  EXPECT_GE(repainted(10.6), bar.Size.x * bar.Size.y);
  EXPECT_EQ(repainted(NAN), 0);
}

TEST_F(VectorEditor, PointsAtTheMouseAndStaysNormalized) {
  using Vector = ZVector2DEditor::Vector;
  Vector bound;
  auto& editor = Add<ZVector2DEditor>(&bound);
  // The vector 3, 4 has length 5 and is scaled to 0.6, 0.8.
  editor.LoadFromXml(Item({{"value", "3,4"}}));
  Show();
  const Spot center = Middle(editor, editor.BorderRect);
  // The exact centre gives no direction, so the press must keep the vector instead of dividing by
  // a length of zero.
  Press(center);
  EXPECT_EQ(bound, (Vector{0.6, 0.8}));
  MoveBy({0, -200});
  Release();
  // The pointer is straight above the centre, and y grows downwards.
  EXPECT_EQ(bound, (Vector{0, -1}));
  // A vector with a part that is not a number is refused, and moving the mouse without a pressed
  // button changes nothing either.
  editor.SetValue(Vector{NAN, 1});
  MoveTo({editor, {60, 30}});
  EXPECT_EQ(bound, (Vector{0, -1}));
}

}  // namespace
