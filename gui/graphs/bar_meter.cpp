/*
 * Shows value ranges as rows of equal segments, with an optional text label that is a flat button.
 * SetRanges and SetText store new contents only when they differ. Paint first draws the faint
 * ground over the whole scale, then each range in up to two colours; all of it goes through
 * DrawSegments, so that the coloured segments lie exactly on those of the ground.
 */
#include "gui/graphs/bar_meter.h"

#include "core/base/rounding.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/widget_support.h"

namespace {

ZColor Resolve(const ZBarMeter::Color& color, const ZDrawer& drawer) {
  // Looked up at each paint, so a style colour follows the drawer's present style.
  const ZStdColor* index = std::get_if<ZStdColor>(&color);
  return index ? drawer.GetStyleColor(*index) : std::get<ZColor>(color);
}

}  // namespace

ZSharedContent MeterText(const ZString& text) {
  return ZContentData{.text = text, .textFlags = CenteredLine, .border = ZPoint{}};
}

ZBarMeter::ZBarMeter(ZControl* parent, const ZString& name, LabelPlace place, ZStdFont labelFont, int labelSize)
    : ZControl(parent, name) {
  SetControlType(ZControlType::NoBackground);
  TabStop = false;
  // The label stays null here, which SetText checks.
  if (place == LabelPlace::None) return;

  const bool beside = place == LabelPlace::Beside;
  ZLayout& layout = beside ? static_cast<ZLayout&>(AddLayout<ZLayoutRight>()) : AddLayout<ZLayoutBottom>();
  label = &layout.Add<ZButton>("text", MeterText(" "));
  label->SetButtonLook(false);
  label->SetFont(labelFont);
  label->ShrinkToMinimalSize = label->UseParentHelp = true;
  (beside ? label->MinClientSize.x : label->MinClientSize.y) = labelSize;
  label->OnClicked.AddHandler(this, [this](auto&) { OnLabelClick.Fire(this); });
}

void ZBarMeter::SetRanges(std::vector<Range> next) {
  if (next == ranges) return;
  ranges = std::move(next);
  InvalidateRectangle(BorderRect);
}

void ZBarMeter::SetText(const ZString& text) {
  if (label && label->GetContent()->GetText() != text) label->SetContent(MeterText(text));
}

void ZBarMeter::Paint(ZDrawer& drawer) {
  const ZClipScope clip(drawer, BorderRect);
  DrawSegments(drawer, Minimum, Maximum, Faded(drawer.GetStyleColor(ZStdColor::Shape), 32));
  for (const Range& range : ranges) {
    // A range from 0 to 0.9 with threshold 0.75 is split at 0.75. One that lies wholly above its
    // threshold gets `from` greater than `to` here, and DrawSegments then draws nothing.
    DrawSegments(drawer, range.from, std::min(range.to, range.threshold), Resolve(range.color, drawer));
    if (range.to > range.threshold)
      DrawSegments(drawer, std::max(range.from, range.threshold), range.to, Resolve(range.colorAbove, drawer));
  }
}

void ZBarMeter::DrawSegments(ZDrawer& drawer, double from, double to, ZColor color) const {
  const double first = (from - Minimum) / (Maximum - Minimum), last = (to - Minimum) / (Maximum - Minimum);
  // Equal ends pass, for peak markers, but a range that ends at Minimum lights no segment. NaN
  // fails the test too.
  if (!(from <= to && first <= 1 && last > 0)) return;

  // Whole pixels for every unit keep all segments equally thick at any scale.
  const ZRect& bar = BorderRect;
  const bool upright = bar.Height() >= bar.Width();
  // At least 2 units, one for the segment and one for the gap.
  const int unit = GetLineWidth(drawer), size = std::max(SegmentSize, 2), pitch = size * unit;
  // This is the index of the last segment, not their number: 100 pixels with size 4 and unit 1
  // give (100 - 3) / 4 = 24, so segments 0 to 24. A bar too short for one segment gives 0, and the
  // clipping in Paint cuts that segment off.
  const int count = ((upright ? bar.Height() : bar.Width()) - (size - 1) * unit) / pitch;
  const auto segmentRect = [&](int index) {
    const int start = index * pitch, end = start + (size - 1) * unit - 1;
    return upright ? ZRect{bar.left, bar.bottom - end, bar.right, bar.bottom - start}
                   : ZRect{bar.left + start, bar.top, bar.left + end, bar.bottom};
  };

  // Both ends are included. With `count` 24 a marker at 0.5 lights segment 12 alone, and the
  // segment at a threshold is drawn in both colours, the second on top.
  for (int i = RoundHalfUp(count * std::max(first, 0.0)); i <= RoundHalfUp(count * std::min(last, 1.0)); ++i)
    drawer.FillRectangle(segmentRect(i), color, ZColorOp::Alphablend);
}
