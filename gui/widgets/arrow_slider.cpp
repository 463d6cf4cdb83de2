/*
 * Paints a small triangle whose tip marks the normalized value along one edge of the control, and
 * supplies its help text. Orientation picks the edge, and DragsHorizontally derives the axis from
 * it, which decides both the painting and the direction in which the control expands. Holding and
 * dragging the value is left to ZDraggedValue.
 */
#include "gui/widgets/arrow_slider.h"

#include "gui/widgets/usage_help.h"
#include "gui/widgets/value_help.h"
#include "gui/widgets/widget_support.h"

namespace {

constexpr int ArrowSize = 6;

}  // namespace

ZArrowSlider::ZArrowSlider(ZControl* parent, const ZString& name, ZValueHolder value)
    : ZDraggedValue(parent, name, ZControlType::NoBackground, {}, std::move(value)) {
  MinClientSize = {ArrowSize, ArrowSize};
}

void ZArrowSlider::Paint(ZDrawer& drawer) {
  // Without a value there is no position to show, so not even the focus outline is painted.
  if (!GetValue()) return;
  const double position = GetValue()->GetNormalized();
  const ZRect& area = ClientRect;
  const ZColor color = drawer.GetStyleColor(ZStdColor::Shape);
  const uint8_t state = GetDrawState();
  if (state & (ZDrawState::Highlighted | ZDrawState::Clicked))  // the track shows only while it is in use
    drawer.FillRectangle(area, Faded(color, 30), ZColorOp::Alphablend);
  if (state & ZDrawState::Focused) PaintFocusOutline(*this, drawer, color, false);

  // At the ends of the range the arrow leans inwards, so that it is seen whole.
  const auto leanInwards = [](int at, int half, int first, int last) {
    // With an area from 0 to 100 and a half width of 3, a centre at 0 moves to 3 and one at 100 to
    // 97. If the area is narrower than the arrow, the outer max wins and the near end is
    // respected.
    return std::max(std::min(at, last - half), first + half);
  };
  ZPoint tip, base, halfBase;
  if (DragsHorizontally()) {
    const int size = drawer.ScaleY(ArrowSize), half = size / 2;
    const bool atTop = Orientation == Edge::Top;
    // The tip keeps the exact position; only the base leans inwards, so the arrow becomes slanted
    // near the ends.
    tip = {PixelAt(position, area.left, area.right), atTop ? area.top : area.bottom};
    base = {leanInwards(tip.x, half, area.left, area.right), tip.y + (atTop ? size : -size)};
    halfBase = {half, 0};
  } else {
    const int size = drawer.ScaleX(ArrowSize), half = size / 2;
    const bool atLeft = Orientation == Edge::Left;
    // Pixels count downwards but values grow upwards, hence the reversal: position 0 maps to the
    // bottom and 1 to the top.
    tip = {atLeft ? area.left : area.right, PixelAt(1 - position, area.top, area.bottom)};
    base = {tip.x + (atLeft ? size : -size), leanInwards(tip.y, half, area.top, area.bottom)};
    halfBase = {0, half};
  }
  const ZPoint arrow[] = {tip, base - halfBase, base + halfBase};
  drawer.FillPolygon(arrow, color, ZColorOp::Alphablend);
}

void ZArrowSlider::GetUsageHelp(ZXMLItem& item) const {
  using namespace ZValueHelp;
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Arrow slider",
                 "Arrow slider is an alternative to the tracker and its main advantage is that it is very small. "
                 "Therefore it is used in some graphs next to an unit axis for example.",
                 {Change, Reset,
                  "<control>Mouse wheel</control>, <control>arrow keys</control> and drag using <control>middle mouse "
                  "button</control> or using <control>left mouse button while holding Ctrl</control> modifies the "
                  "value more accurately.",
                  Ends, IfTextEntry(TextEntry)});
}
