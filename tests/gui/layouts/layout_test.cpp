/*
 * Checks in exact pixels how layouts divide a window's area. A test makes a layout on the
 * fixture's window, adds boxes with a chosen size and stretch ratio, calls Arrange with an area
 * and compares the boxes' rectangles and the rest that Arrange returns for the next layout.
 * GetMinimalSize asks the opposite question, how much room the same layouts need. Some tests feed
 * its answer back into Arrange, because both passes must agree on gaps and weights.
 */
#include "gui/layouts/corner_layout.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/switch_layout.h"
#include "tests/support/failure_message.h"
#include "tests/support/gui/gui_test.h"

namespace {

// Stretch ratios for Box. A zero keeps the box at its own size in that direction; a positive
// number is its weight when the free pixels are shared out.
constexpr ZPoint Fixed{0, 0}, Wide{100, 0}, Tall{0, 100}, Free{100, 100};

struct Box : ZControl {
  Box(ZControl* parent, ZPoint size, ZPoint ratio) : ZControl(parent) {
    SetControlType(ZControlType::Empty);
    // Arrange overwrites Size, so the minimum is kept apart and can be asked for again after an
    // arrangement.
    Size = MinSize = size;
    LayoutRatio = ratio;
    LayoutPlacement = ZAlignment::LeftTop;
  }
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  /// Like wrapped text, it keeps an area of 1200 pixels.
  int ComputePlasticSize(bool, int size) override { return 1200 / std::max(size, 1); }
  // Corners are inclusive, hence the minus one: a box 20 wide at 0 ends at 19. GetSize() gives the
  // height in use, which differs from Size in a collapsed box.
  ZRect Rect() const { return {Pos.x, Pos.y, Pos.x + GetSize().x - 1, Pos.y + GetSize().y - 1}; }
};

struct Layout : GuiTest {
  /// With a spacing of 4, whatever the style.
  template <class T, class... Arguments>
  T& Make(Arguments... arguments) {
    T& layout = owner.AddLayout<T>(arguments...);
    layout.Space = 4 - owner.GetMetric(ZStyleMetric::DefLayoutSpace);
    return layout;
  }
  static Box& Add(ZLayout& layout, ZPoint size, ZPoint ratio) { return layout.Add<Box>(size, ratio); }
  /// What all layouts need when no client control follows.
  ZPoint GetMinimalSize() {
    // One object collects the needs of the layouts in turn. The result has no gap behind the last
    // strip: a top strip of 30 needs 30, though Arrange lets the rest begin at 34.
    ZLayoutSizes sizes;
    for (auto& layout : owner.Layouts) layout->ComputeMinimalSize(sizes);
    return sizes.sum + sizes.rest - sizes.spare;
  }

  ZWindow owner;
};

TEST_F(Layout, SideLayoutsTakeStripsAndHandTheRestOn) {
  using Side = ZLayoutSide::Side;
  // The area is 200 by 100. At the left, the strip is as wide as its widest box, 20, and the rest
  // starts at 24 after a gap of 4. The fixed box keeps its 30 rows and the free one gets 34 to 99.
  // The minimal height is 30 + 4 + 10 = 44.
  const struct {
    Side side;
    ZRect fixed, free, rest;
    ZPoint minimal;
  } cases[] = {
      {Side::Left, {0, 0, 19, 29}, {0, 34, 19, 99}, {24, 0, 199, 99}, {20, 44}},
      {Side::Right, {180, 0, 199, 29}, {180, 34, 199, 99}, {0, 0, 175, 99}, {20, 44}},
      {Side::Top, {0, 0, 19, 29}, {24, 0, 199, 29}, {0, 34, 199, 99}, {34, 30}},
      {Side::Bottom, {0, 70, 19, 99}, {24, 70, 199, 99}, {0, 0, 199, 65}, {34, 30}},
  };
  for (const auto& c : cases) {
    // GetMinimalSize adds up all layouts of the window, so those of the previous case must be
    // gone.
    owner.DeleteChildren();
    auto& layout = Make<ZLayoutSide>(c.side);
    Add(layout, {500, 500}, Free).SetVisible(false);
    EXPECT_EQ(layout.Arrange({0, 0, 199, 99}), (ZRect{0, 0, 199, 99}));
    Box &fixed = Add(layout, {20, 30}, Fixed), &free = Add(layout, {10, 10}, Free);
    EXPECT_EQ(layout.Arrange({0, 0, 199, 99}), c.rest);
    EXPECT_EQ(fixed.Rect(), c.fixed);
    EXPECT_EQ(free.Rect(), c.free);
    EXPECT_EQ(GetMinimalSize(), c.minimal);  // not the size that the last arrangement gave
    EXPECT_EQ(layout.GetExpandFlags(), c.side == Side::Left || c.side == Side::Right ? ZExpand::Y : ZExpand::X);
  }
}

TEST_F(Layout, StripsAtOppositeSidesKeepTheirDistanceAtTheMinimalSize) {
  Box &bottom = Add(Make<ZLayoutBottom>(), {20, 10}, Free), &top = Add(Make<ZLayoutTop>(), {20, 30}, Free);
  const ZPoint size = GetMinimalSize();
  // The height is 10 + 4 + 30 = 44. The bottom strip was added first and takes 34 to 43, which
  // leaves exactly 0 to 29 for the top one.
  ZRect rest{0, 0, size.x - 1, size.y - 1};
  for (auto& layout : owner.Layouts) rest = layout->Arrange(rest);
  EXPECT_EQ(top.Rect(), (ZRect{0, 0, 19, 29}));
  EXPECT_EQ(bottom.Rect(), (ZRect{0, 34, 19, 43}));
}

TEST_F(Layout, WeightsShareAllPixelsAndGiveEachItsMinimum) {
  auto& row = Make<ZLayoutHorizontal>();
  Box &a = Add(row, {30, 5}, {1, 1}), &b = Add(row, {5, 5}, {1, 1}), &c = Add(row, {5, 5}, {1, 1});
  // Widens just the gap behind this box, to 14. The 118 pixels less 14 and 4 leave 100 for three
  // equal weights: 33, 33 and 34, so rounding loses no pixel.
  a.LayoutSpace = 10;
  EXPECT_TRUE(row.Arrange({0, 0, 117, 9}).IsEmpty());
  EXPECT_EQ(a.Rect(), (ZRect{0, 0, 32, 9}));
  EXPECT_EQ(b.Rect(), (ZRect{47, 0, 79, 9}));
  EXPECT_EQ(c.Rect(), (ZRect{84, 0, 117, 9}));
  // Equal weights mean equal widths, so the 30 that the first box needs counts for all three.
  EXPECT_EQ(GetMinimalSize().x, 3 * 30 + 18);
}

TEST_F(Layout, BordersOfFixedControlsKeepTheirPlace) {
  auto& row = Make<ZLayoutHorizontal>();
  Box &fixed = Add(row, {30, 10}, Fixed), &free = Add(row, {5, 10}, Free);
  fixed.LayoutBorder.x = 6;
  EXPECT_EQ(GetMinimalSize().x, 6 + 30 + 6 + 4 + 5);
  row.Arrange({0, 0, 99, 9});
  EXPECT_EQ(fixed.Rect(), (ZRect{6, 0, 35, 9}));
  EXPECT_EQ(free.Rect(), (ZRect{46, 0, 99, 9}));
  fixed.Plastic = true;  // 120 wide at this height
  row.Arrange({0, 0, 199, 9});
  EXPECT_EQ(fixed.Rect(), (ZRect{6, 0, 125, 9}));
  EXPECT_EQ(free.Rect(), (ZRect{136, 0, 199, 9}));
}

TEST_F(Layout, ColumnMeasuresPlasticControlsAndKeepsCollapsedOnesLow) {
  auto& column = Make<ZLayoutVertical>();
  Box &text = Add(column, {5, 5}, Wide), &collapsed = Add(column, {5, 50}, Free), &rest = Add(column, {5, 5}, Free);
  text.Plastic = true;
  collapsed.SetCollapsed(true);
  collapsed.CollapsedSize = {0, 8};
  // The text takes 1200 / 60 = 20 rows at the width of the column. The collapsed box takes the 8
  // rows of CollapsedSize and no share of the free space in spite of its ratio, while Size.y keeps
  // the 50 of the open box.
  column.Arrange({0, 0, 59, 99});
  EXPECT_EQ(text.Rect(), (ZRect{0, 0, 59, 19}));
  EXPECT_EQ(collapsed.Rect(), (ZRect{0, 24, 59, 31}));
  EXPECT_EQ(collapsed.Size.y, 50);
  EXPECT_EQ(rest.Rect(), (ZRect{0, 36, 59, 99}));
}

TEST_F(Layout, LonePlasticControlDecidesTheThicknessOfItsStrip) {
  auto& top = Make<ZLayoutTop>();
  Add(top, {5, 5}, Free).Plastic = true;
  EXPECT_EQ(top.Arrange({0, 0, 39, 99}).top, 34);
  EXPECT_EQ(top.Arrange({0, 0, 119, 99}).top, 14);
}

TEST_F(Layout, ControlBelongsToOneLayoutAndLeavesItWhenDeleted) {
  auto &first = Make<ZLayoutTop>(), &second = Make<ZLayoutTop>();
  second.DefaultBorder.x = 3;
  Box& box = Add(first, {5, 5}, Fixed);
  second.PrepareControl(box);
  EXPECT_EQ(box.LayoutBorder, (ZPoint{3, 0}));
  EXPECT_EQ(MessageOf([&] { first.RemoveControl(box); }), "Index out of range.");
  EXPECT_EQ(box.OwnerLayout, &second);
  // Deletion must also take the box out of its layout, or the layout would keep a dangling
  // pointer.
  delete &box;
  EXPECT_TRUE(second.GetControls().empty());
}

TEST_F(Layout, GridSharesWidthAndSpans) {
  auto& grid = Make<ZLayoutGrid>(2);
  Box &label = Add(grid, {50, 10}, Fixed), &value = Add(grid, {20, 12}, Wide), &wide = Add(grid, {100, 8}, Wide);
  grid.SetSpan(wide, 2);
  Box& last = Add(grid, {10, 10}, Tall);
  // Each row is as high as its highest box: 12 + 4 + 8 + 4 + 10 = 38. Without VerticalFill the
  // rows keep these heights, so the rest starts at 42 although the last box has a vertical weight.
  EXPECT_EQ(GetMinimalSize(), (ZPoint{104, 38}));
  EXPECT_EQ(grid.Arrange({0, 0, 199, 99}), (ZRect{0, 42, 199, 99}));
  EXPECT_EQ(label.Rect(), (ZRect{0, 0, 49, 9}));
  EXPECT_EQ(value.Rect(), (ZRect{54, 0, 199, 11}));
  EXPECT_EQ(wide.Rect(), (ZRect{0, 16, 199, 23}));
  EXPECT_EQ(grid.GetExpandFlags(), ZExpand::X);

  grid.VerticalFill = true;
  grid.Arrange({0, 0, 199, 99});
  EXPECT_EQ(last.Rect(), (ZRect{0, 28, 9, 99}));
  EXPECT_EQ(grid.GetExpandFlags(), ZExpand::Both);
}

TEST_F(Layout, GridAtItsMinimalWidthHasRoomForEachSpanningControl) {
  auto& grid = Make<ZLayoutGrid>(6);
  for (const int width : {40, 70, 50}) grid.SetSpan(Add(grid, {width, 10}, Wide), 2);
  grid.Arrange({0, 0, GetMinimalSize().x - 1, 99});
  for (const ZControl* control : grid.GetControls()) EXPECT_GE(control->Size.x, control->MinSize.x);
}

// The same rows and columns must have weights in both passes.
TEST_F(Layout, GridAtItsMinimalSizeHasRoomForEachControl) {
  // In the second case the empty column weighs as much as the wide one: 100 + 4 + 50 + 4 + 100 =
  // 258. In the last, 10 rows for a weight of 3 mean 16.7 for a weight of 5, rounded up: 10 + 4 +
  // 17 = 31.
  struct {
    int columns;
    std::vector<std::pair<ZPoint, ZPoint>> controls;  // size and ratio
    ZPoint minimal;
  } cases[] = {
      {2, {{{50, 10}, Fixed}, {{100, 10}, Wide}}, {154, 10}},
      {3, {{{100, 10}, Wide}, {{50, 10}, Fixed}}, {258, 10}},  // an empty column after them takes its share
      {1, {{{20, 10}, Tall}, {{20, 40}, Tall}, {{20, 10}, Fixed}}, {20, 98}},
      {1, {{{20, 10}, {0, 3}}, {{20, 3}, {0, 5}}}, {20, 31}},
  };
  for (const auto& c : cases) {
    owner.DeleteChildren();
    auto& grid = Make<ZLayoutGrid>(c.columns);
    grid.VerticalFill = true;
    for (const auto& [size, ratio] : c.controls) Add(grid, size, ratio);
    const ZPoint minimal = GetMinimalSize();
    EXPECT_EQ(minimal, c.minimal);
    grid.Arrange({0, 0, minimal.x - 1, minimal.y - 1});
    for (const ZControl* control : grid.GetControls()) {
      EXPECT_GE(control->Size.x, control->MinSize.x);
      EXPECT_GE(control->Size.y, control->MinSize.y);
    }
  }
}

TEST_F(Layout, GridShowsTextsAloneAndMeasuresThemAtTheWidthThatTheyGet) {
  // The text is measured at this width and not at its own minimum: 1200 / 400 = 3 rows, where a
  // width of 5 would give 240.
  owner.MinClientSize.x = 400;
  for (const bool withButton : {false, true}) {
    owner.DeleteChildren();
    auto& grid = Make<ZLayoutGrid>(1);
    Box& text = Add(grid, {5, 5}, Free);
    text.Plastic = true;
    if (withButton) Add(grid, {20, 10}, Wide);
    EXPECT_EQ(GetMinimalSize(), (ZPoint{withButton ? 20 : 5, withButton ? 17 : 3}));
    grid.Arrange({0, 0, 399, 99});
    EXPECT_EQ(text.Rect(), (ZRect{0, 0, 399, 2}));
  }
}

TEST_F(Layout, GridGroupsColumnsAndMeasuresPlasticRows) {
  auto& grid = Make<ZLayoutGrid>(3);
  // Columns two apart share one width. The first is fixed at 30, so the third gets 30 although its
  // box could stretch, and the middle one takes 120 - 60 - 8 = 52.
  grid.ColumnSpanCount = 2;
  Add(grid, {30, 10}, Fixed);
  Box &middle = Add(grid, {5, 10}, Wide), &third = Add(grid, {5, 10}, Wide), &text = Add(grid, {5, 5}, Free);
  text.Plastic = true;
  grid.SetSpan(text, 3);
  grid.Arrange({0, 0, 119, 99});
  EXPECT_EQ(third.Rect(), (ZRect{90, 0, 119, 9}));
  EXPECT_EQ(middle.Size.x, 52);
  EXPECT_EQ(text.Rect(), (ZRect{0, 14, 119, 23}));  // as high as all its columns make it
}

TEST_F(Layout, GridSurvivesRemovalsAndWildCounts) {
  EXPECT_EQ(Make<ZLayoutGrid>(0, 1 << 30).GetRowCount(), ZLayoutGrid::MaxRows);
  EXPECT_EQ(Make<ZLayoutGrid>(99).GetColumns(), ZLayoutGrid::MaxColumns);

  auto& grid = Make<ZLayoutGrid>(2);
  // Cells of deleted controls are filled again, so b lands in the second column and is dropped
  // when just one column remains. The new box then goes to the third row, at 2 * (5 + 4) = 18.
  delete &Add(grid, {5, 5}, Fixed);
  Box &a = Add(grid, {5, 5}, Fixed), &b = Add(grid, {5, 5}, Fixed);
  delete &Add(grid, {5, 5}, Fixed);
  Box& c = Add(grid, {5, 5}, Fixed);
  EXPECT_EQ(grid.GetControls(), (std::vector<ZControl*>{&a, &b, &c}));
  EXPECT_EQ(grid.GetRowCount(), 2);
  grid.SetColumns(1);
  EXPECT_FALSE(b.PlacedByParent);
  Box& d = Add(grid, {5, 5}, Fixed);
  grid.Arrange({0, 0, 99, 99});
  EXPECT_EQ(d.Pos, (ZPoint{0, 18}));
}

TEST_F(Layout, CornerLayoutFramesTheRest) {
  auto& frame = Make<ZLayoutCorner>();
  const auto place = [&](ZLayoutCornerTarget target, ZPoint size, ZPoint ratio) -> Box& {
    Box& box = owner.Add<Box>(size, ratio);
    frame.Place(box, target);
    return box;
  };
  // A target holds one control, so the next box for this corner releases the first. The corner
  // sets the thickness of both edges: right becomes 40 wide and bottom 30 high, although they ask
  // for 5.
  Box& replaced = place(ZLayoutCornerTarget::Corner3, {90, 90}, Free);
  Box& corner = place(ZLayoutCornerTarget::Corner3, {40, 30}, Free);
  Box &right = place(ZLayoutCornerTarget::Right, {5, 5}, Free),
      &bottom = place(ZLayoutCornerTarget::Bottom, {5, 5}, Free);
  EXPECT_FALSE(replaced.PlacedByParent);
  EXPECT_EQ(frame.Arrange({0, 0, 299, 199}), (ZRect{0, 0, 255, 165}));
  EXPECT_EQ(corner.Rect(), (ZRect{260, 170, 299, 199}));
  EXPECT_EQ(right.Rect(), (ZRect{260, 0, 299, 165}));
  EXPECT_EQ(bottom.Rect(), (ZRect{0, 170, 255, 199}));
  EXPECT_EQ(GetMinimalSize(), (ZPoint{49, 39}));
}

TEST_F(Layout, MarginsNeverInvertTheRest) {
  auto& margins = Make<ZLayoutOccupyBorder>(20, 5, 20, 5);
  EXPECT_EQ(margins.Arrange({0, 0, 99, 99}), (ZRect{20, 5, 79, 94}));
  // Margins of 20 + 20 don't fit into 30 pixels. The rest shrinks to one pixel instead of getting
  // a right edge before its left one.
  EXPECT_EQ(margins.Arrange({0, 0, 29, 7}), (ZRect{20, 5, 20, 5}));
  Add(Make<ZLayoutTop>(), {50, 30}, Fixed);
  EXPECT_EQ(GetMinimalSize(), (ZPoint{90, 40}));
}

TEST_F(Layout, SwitchShowsOneAndIsAsLargeAsAll) {
  auto& pages = Make<ZLayoutSwitch>();
  Box &wide = Add(pages, {80, 10}, Wide), &tall = Add(pages, {10, 60}, Free);
  pages.ShowOnly(&wide, false);
  EXPECT_FALSE(tall.IsVisible());
  // The hidden page counts too, 80 from one and 60 from the other, so the need doesn't depend on
  // the page on show.
  EXPECT_EQ(GetMinimalSize(), (ZPoint{80, 60}));
  EXPECT_EQ(pages.Arrange({0, 0, 99, 99}), (ZRect{0, 13, 99, 99}));
  pages.ShowOnly(&tall, false);
  EXPECT_TRUE(pages.Arrange({0, 0, 99, 99}).IsEmpty());
  EXPECT_EQ(tall.Rect(), (ZRect{0, 0, 99, 99}));
}

}  // namespace
