/*
 * Feeds peaks into two level stores and checks what their meters show in bars, readouts and the
 * channel menu. Peaks don't reach the screen by themselves: the group must update its meters, then
 * the window must settle and paint. Build places the axis and both meters in one strip and joins
 * the meters in the group, through which they share resetting and the choice of channels.
 */
#include "dsp/levels/meter_levels.h"
#include "gui/dialogs/menu.h"
#include "gui/graphs/bar_meter.h"
#include "gui/graphs/peak_meter.h"
#include "gui/graphs/static_axis.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/test_display.h"

namespace {

class Meters : public GuiTest {
 protected:
  void Build(MeterLayout layout) {
    auto& strip = window.AddLayout<ZLayoutClient>(layout == MeterLayout::Rows);
    strip.Add<PeakMeterAxis>(layout, ZAxisRendererVolumedB(0));
    group.Add(strip.Add<PeakMeter>("Level", level, layout));
    group.Add(strip.Add<PeakMeter>("Gain", gain, layout));
    Show(window);
  }
  void Update() {
    group.UpdateDisplay();
    Settle();
  }
  std::string Readout(const std::string& path) { return Find<ZButton>(window, path).GetContent()->GetText().ToUTF8(); }

  /// One letter for each segment of an upright bar, from the bottom: the ground, the shape colour, or red.
  std::string SegmentsOf(ZBarMeter& bar) {
    Settle();
    std::string segments;
    // One sample every 4 pixels, starting at the bottom: a bar 43 high gives 11 letters.
    for (int y = bar.BorderRect.bottom; y >= bar.BorderRect.top; y -= 4) {
      const ZColor pixel = GetPixel({bar, {bar.BorderRect.left, y}});
      segments += pixel == bar.GetColor(ZStdColor::Shape) ? '#' : pixel == bar.GetColor(ZStdColor::Red) ? 'r' : '.';
    }
    return segments;
  }

  MeterLevels level, gain{MeterLevels::Scale::GainRange};
  MeterGroup group;
  ZWindow window;
};

TEST_F(Meters, BarShowsRangesAsSegments) {
  auto& bar = window.Add<ZBarMeter>("bar");
  window.TopLevel.KeepWindowSize = true;
  Show(window);
  bar.Size = {10, 43};
  bar.UpdateLayout();
  const struct {
    ZBarMeter::Range range;
    const char* segments;
  } cases[] = {{{0, 0.5}, "######....."},
               {{0.3, 0.3}, "...#......."},
               {{.to = 1, .threshold = 0.9}, "#########rr"},
               {{.to = 0.2, .threshold = 0.9}, "###........"},
               {{0.8, INFINITY}, "........###"},
               {{0, 0}, "..........."},
               {{1.1, 2}, "..........."},
               {{0, NAN}, "..........."}};
  for (const auto& c : cases) {
    bar.SetRanges({c.range});
    EXPECT_EQ(SegmentsOf(bar), c.segments) << c.range.from << " to " << c.range.to;
  }
}

TEST_F(Meters, ShowLevelsAndResetTogetherUnlessCtrlIsHeld) {
  Build(MeterLayout::Rows);
  EXPECT_EQ(Readout("Level/Channel0/text"), "silence");
  const auto feed = [&] {
    level.AddPeak(0, 0.5, 64);
    gain.AddPeak(1, -6, 64);
    Update();
  };
  feed();
  EXPECT_EQ(Readout("Level/Channel0/text"), "-6.02");
  // The readout is 20 * log10(0.5) = -6.02, but the bar grows with the square root of the peak,
  // 0.707.
  EXPECT_NEAR(Find<ZBarMeter>(window, "Level/Channel0").GetRanges()[0].to, 0.707, 0.001);
  const ZBarMeter::Range cut = Find<ZBarMeter>(window, "Gain/Channel1").GetRanges()[0];
  // Gain bars start from the middle, which stands for 0. A cut of 6 reaches down to (-6 + 24) / 48
  // = 0.375, as on a scale from -24 to 24.
  EXPECT_EQ(std::pair(cut.from, cut.to), std::pair(0.375, 0.5));

  // With Ctrl the other meter keeps its value. The plain click further down resets the whole
  // group, including channels other than the one clicked.
  Click(Find(window, "Level/Channel0/text"), ZKeys::Ctrl);
  EXPECT_EQ(Readout("Level/Channel0/text") + Readout("Gain/Channel1/text"), "silence-6.00");
  feed();
  Click(Find(window, "Level/Channel1/text"));
  EXPECT_EQ(Readout("Level/Channel0/text") + Readout("Gain/Channel1/text"), "silence0.00");
}

TEST_F(Meters, SilenceCostsNoPainting) {
  Build(MeterLayout::Columns);
  // Counted after the first painting, so that any increase comes from the silent blocks, whatever
  // their length.
  const int64_t painted = GetNative(window).putPixels;
  for (int frames : {17, 512, 64}) {
    level.AddPeak(0, 0, frames);
    Update();
  }
  EXPECT_EQ(GetNative(window).putPixels, painted);
}

TEST_F(Meters, AxisLinesUpWithTheBars) {
  for (const MeterLayout layout : {MeterLayout::Rows, MeterLayout::Columns}) {
    window.DeleteChildren();
    Build(layout);
    window.ComputeMinimalSize();
    window.UpdateLayout();
    const auto extentOf = [&](const ZControl& control) {
      // Border rectangles are relative to their own control and must be moved to window
      // coordinates before two controls can be compared.
      const ZRect rect = control.BorderRect.Moved(control.AbsPos.x, control.AbsPos.y);
      return layout == MeterLayout::Rows ? std::pair(rect.left, rect.right) : std::pair(rect.top, rect.bottom);
    };
    EXPECT_EQ(extentOf(Find(window, "dB")), extentOf(Find(window, "Gain/Channel0")));
  }
}

TEST_F(Meters, RightClickChoosesAmongMoreChannelsThanThereAreBars) {
  Build(MeterLayout::Rows);
  RightClick(Find(window, "Level/Channel0"));
  // With no more channels than bars there is nothing to choose, and no menu opens.
  EXPECT_EQ(GetActiveWindow(), &window);

  group.SetChannelCount(4);
  level.AddPeak(3, 0.1, 64);
  RightClick(Find(window, "Level/Channel0"));
  auto& menu = dynamic_cast<ZMenu&>(*GetActiveWindow());
  // Two neighbouring bars over four channels can start at channel 0, 1 or 2. Choosing the last
  // puts channel 3 on the second bar, and its peak of 0.1 reads -20.
  ASSERT_EQ(menu.Count(), 3);
  menu.SetSelected(2, false);
  menu.ChooseCurrent();
  Update();
  EXPECT_EQ(Readout("Level/Channel1/text"), "-20.0");

  group.SetChannelCount(1);
  // The chosen start no longer exists with a single channel, so it falls back to 0 and the spare
  // bar is hidden.
  EXPECT_EQ(group.GetFirstChannel(), 0);
  EXPECT_FALSE(Find(window, "Level/Channel1").IsVisible());
}

}  // namespace
