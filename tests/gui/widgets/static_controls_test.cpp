/*
 * Shows static controls, a scroller and a viewer in a window and checks what reaches the screen:
 * positions, pixels and the effect of simulated input. The fixture's window usually holds one
 * control as its client control. Sizes and positions are read after Show, and pointer and wheel
 * input is aimed at the layout that results from it.
 */
#include "gui/widgets/static_controls.h"

#include "core/values/value_units.h"
#include "gfx/font.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/scroller.h"
#include "gui/widgets/tracker.h"
#include "tests/support/gui/gui_test.h"

namespace {

struct StaticControls : GuiTest {
  template <class T, class... Arguments>
  T& AddClient(Arguments&&... arguments) {
    T& control = window.Add<T>(std::forward<Arguments>(arguments)...);
    window.SetClientControl(&control);
    window.TopLevel.KeepWindowSize = true;
    return control;
  }
  // The channel differences are summed and must stay below 12: {3, 3, 250} matches {0, 0, 255}
  // with 11, while 4 off in each channel already fails.
  bool IsNear(ZColor a, ZColor b) { return abs(a.red - b.red) + abs(a.green - b.green) + abs(a.blue - b.blue) < 12; }

  ZWindow window;
};

TEST_F(StaticControls, LabeledControlsFillTheRowsOfOneGrid) {
  auto &gain = window.Add<ZColorBox>("Gain"), &width = window.Add<ZColorBox>("Width");
  ZStatic& first = AddLabeledControl(window, "A long label", gain);
  ZStatic& second = AddLabeledControl(window, "Short", width);
  Show(window);
  EXPECT_EQ(first.Name, "GainLabel");
  EXPECT_GT(first.Size.x, second.Size.x);
  EXPECT_GT(second.Pos.y, first.Pos.y);
  EXPECT_GT(gain.Pos.x, first.Pos.x + first.Size.x);
  // The labels differ in width, yet both boxes start at the same x, so the two calls must share
  // the columns of one grid.
  EXPECT_EQ(width.Pos.x, gain.Pos.x);
  gain.SetVisible(false);
  EXPECT_FALSE(first.IsVisible());
}

TEST_F(StaticControls, NewContentIsRepainted) {
  auto& label = AddClient<ZStatic>("label", "before", true);
  Show(window);
  const ZBitmap before = GetPixels(label);
  label.SetContent("after");
  Settle();
  EXPECT_NE(GetPixels(label).GetPixels(), before.GetPixels());
}

TEST_F(StaticControls, ColorBoxFillsInsideItsInset) {
  auto& box = AddClient<ZColorBox>("box");
  box.OwnColor = {0, 0, 255};
  box.Inset = 5;
  Show(window);
  EXPECT_EQ(box.GetMinimalContentSize(), (ZPoint{1, 1}));
  EXPECT_TRUE(IsNear(GetPixel({box, {5, 5}}), box.OwnColor));
  EXPECT_FALSE(IsNear(GetPixel({box, {4, 5}}), box.OwnColor));
}

TEST_F(StaticControls, GradientLiesInsideItsEdgesAndNotifiesOnPress) {
  auto& panel = AddClient<ZPanelGradientRed>("panel");
  panel.LeftEdge = {ZStdColor::Text, 0};
  int notifications = 0;
  panel.OnNotify.AddHandler(&window, [&](auto&) { ++notifications; });
  Show(window);
  EXPECT_TRUE(IsNear(GetPixel({panel, {0, 0}}), {0, 0, 0}));
  EXPECT_TRUE(IsNear(GetPixel({panel, {1, 0}}), panel.OwnTop));
  EXPECT_TRUE(IsNear(GetPixel({panel, {1, panel.Size.y - 1}}), panel.OwnBottom));
  Click(panel);
  EXPECT_EQ(notifications, 1);
}

TEST_F(StaticControls, ScrollerMovesItsContainerWithinTheContent) {
  auto& scroller = AddClient<ZScroller>("scroller");
  auto& content = scroller.Container.AddLayout<ZLayoutTop>().Add<ZSpacer>("content", ZPoint{50, 900});
  Show(window);
  EXPECT_LT(window.Size.y, 900);
  const ZScrollBar& idle = scroller.HorizontalScrollBar;
  EXPECT_FALSE(idle.IsEnabled());
  // The range includes both of its ends, so a page that covers all of it is one more than their
  // difference: 0 to 99 gives 100.
  EXPECT_EQ(idle.Page, idle.Maximum - idle.Minimum + 1);
  EXPECT_EQ(scroller.Container.Size.x, scroller.ClientRect.Width());

  const int top = content.AbsPos.y;
  for (const ZStdFont font : {ZStdFont::Normal, ZStdFont::Large4}) {
    scroller.SetFont(font);
    scroller.Actualise();
    scroller.VerticalScrollBar.GoToStart(true);
    Wheel(scroller, -2);
    // Two notches move the content by six lines, three for each, and the line height is that of
    // the font just set.
    EXPECT_EQ(content.AbsPos.y, top - 6 * scroller.GetFont().GetLineHeight());
  }
  scroller.VerticalScrollBar.GoToEnd(true);
  Settle();
  // At the end, the bottom of the content meets the bottom of the view: a view 300 high puts the
  // content 600 above its start.
  EXPECT_EQ(content.AbsPos.y + 900, top + scroller.ClientRect.Height());

  content.MinClientSize.y = content.Size.y = 10;
  scroller.Actualise();
  EXPECT_EQ(content.AbsPos.y, top);
  EXPECT_FALSE(scroller.VerticalScrollBar.IsEnabled());
}

TEST_F(StaticControls, ScrollingByWheelChangesNoValueThatComesUnderThePointer) {
  auto& scroller = AddClient<ZScroller>("scroller");
  auto& column = scroller.Container.AddLayout<ZLayoutTop>();
  column.Add<ZSpacer>("above", ZPoint{50, 100});
  auto& rows = scroller.Container.AddLayout<ZLayoutTop>().Add<ZContainer>("rows");
  auto& value = rows.AddLayout<ZLayoutVertical>().Add<ZTracker>("value", std::make_unique<ZValuePercents>(0.5));
  value.MinClientSize.y = 200;
  value.TabStop = false;  // else the focus scrolls there
  scroller.Container.AddLayout<ZLayoutTop>().Add<ZSpacer>("below", ZPoint{50, 900});
  Show(window);
  // The spot starts over the spacer, at 90 of its 100 pixels. Once more than 100 pixels are
  // scrolled, it points at about 190 or beyond in the content, where the tracker spans 100 to 300.
  const Spot spot{scroller, {30, 90}};
  for (int i = 0; i < 3; i++) Wheel(spot, -1);
  const int scrolled = scroller.VerticalScrollBar.Position;
  EXPECT_GT(scrolled, 100);
  EXPECT_EQ(value.GetValue()->GetNormalized(), 0.5);
  // Wheel steps in quick succession belong to the scroller that took the first one. Only after a
  // pause does the tracker under the pointer get them.
  Advance(1000);
  Wheel(spot, -1);
  EXPECT_EQ(scroller.VerticalScrollBar.Position, scrolled);
  EXPECT_LT(value.GetValue()->GetNormalized(), 0.5) << "a new turn";
}

TEST_F(StaticControls, FocusThatMovesOutOfViewScrollsAfterIt) {
  auto& scroller = AddClient<ZScroller>("scroller");
  auto& column = scroller.Container.AddLayout<ZLayoutTop>().Add<ZContainer>("column");
  auto& rows = column.AddLayout<ZLayoutVertical>();
  std::vector<ZButton*> buttons;
  for (int i = 0; i < 100; ++i) buttons.push_back(&rows.Add<ZButton>(ZString::FromInteger(i), "Button"));
  Show(window);
  const auto isInView = [&](const ZControl& control) {
    const ZRect& view = scroller.ClientRect;
    const int top = scroller.ToControl(control.AbsPos).y;
    // The bounds are inclusive: a control at 80 with a height of 20 ends at 99 and still fits a
    // view whose bottom is 99.
    return top >= view.top && top + control.Size.y - 1 <= view.bottom;
  };
  buttons.front()->SetFocus();
  for (int i = 1; i < 100; ++i) {
    window.TopLevel.GetFocusedControl()->PassFocus();
    ASSERT_EQ(window.TopLevel.GetFocusedControl(), buttons[i]);
    ASSERT_TRUE(isInView(*buttons[i])) << i;
  }
  // Wrapping round takes the longest jump, from one end of the content to the other, and is tried
  // in both directions.
  buttons[99]->PassFocus();  // to the first again
  EXPECT_TRUE(isInView(*buttons[0]));
  buttons[0]->PassFocusBack();
  EXPECT_TRUE(isInView(*buttons[99]));
}

TEST_F(StaticControls, ViewerCanScrollToTheEndOfWrappedText) {
  ZString text;
  for (int i = 0; i < 6000; ++i) text += "word ";
  for (const double scale : {1., 2.}) {
    SetScale(scale);
    ZWindow large;
    auto& viewer = large.Add<ZViewer>("viewer", ZSharedContent(text, 0), true);
    large.SetClientControl(&viewer);
    Show(large, {10, 10});
    auto& label = Find(viewer, "static");
    EXPECT_NEAR(viewer.ClientRect.Width(), large.GetWorkArea().Width() / 2, 30) << scale;
    // The label has to be as high as the text needs when wrapped at the label's actual width. If
    // it were lower, the last lines would lie beyond what scrolling can reach.
    EXPECT_GE(label.Size.y, label.ComputePlasticSizeWithBorder(false, label.Size.x));
    EXPECT_TRUE(viewer.VerticalScrollBar.IsEnabled());
  }
}

}  // namespace
