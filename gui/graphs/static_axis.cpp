/*
 * Draws the labels and ticks of an axis from a renderer that it does not own. Paint divides the
 * control into a strip for the ticks and the remaining area for the texts, lets the renderer place
 * the labels in that area, and then draws a tick and a text for each label it gets back. Without a
 * renderer the control asks for no room and paints nothing.
 */
#include "gui/graphs/static_axis.h"

#include "core/base/rounding.h"
#include "gfx/font.h"
#include "gfx/text_layout.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/graph_drawing.h"

ZStaticAxis::ZStaticAxis(ZControl* parent, const ZString& name, const ZAxisRenderer* renderer)
    : ZControl(parent, name), Renderer(renderer) {
  SetControlType(ZControlType::Static);
  SetFont(ZStdFont::Small);
  MinClientSize = {12, 12};
  TabStop = false;
  Transparent = true;
}

ZPoint ZStaticAxis::GetMinimalContentSize() {
  if (!Renderer) return {};
  // Room for any one label and its tick, whichever way the axis will run.
  ZPoint size;
  for (const ZAxisLabel& label : Renderer->Labels) size.x = std::max(size.x, MeasureText(GetFont(), label.text).x);
  size.y = GetFont().GetLineHeight();
  // Tick length is added in both directions because the orientation is not known until the control
  // has its final size.
  return size + ZPoint{ScaleX(TickLength + 1), ScaleY(TickLength)};
}

void ZStaticAxis::Paint(ZDrawer& drawer) {
  if (!Renderer) return;
  using Orientation = ZAxisRenderer::Orientation;
  const ZRect& rect = BorderRect;
  // A square counts as vertical.
  const bool horizontal = rect.Width() > rect.Height();
  const int tickLength = ShowTicks ? ScaleX(TickLength) : 0;

  // Edges are inclusive, hence the steps of one: with rows 0 to 19 and ticks of 2 at the bottom,
  // ticks take 18 and 19 and texts end at 17. Without ticks the strip is empty, its top lying one
  // past its bottom, and the texts reach row 19. A vertical axis leaves a further scaled pixel
  // between text and tick.
  ZRect ticks = rect, texts = rect;
  if (horizontal && TicksOnOtherSide)
    texts.top = (ticks.bottom = rect.top + tickLength - 1) + 1;
  else if (horizontal)
    texts.bottom = (ticks.top = rect.bottom - tickLength + 1) - 1;
  else if (TicksOnOtherSide)
    texts.left = (ticks.right = rect.left + tickLength - 1) + 1 + ScaleX(1);
  else
    texts.right = (ticks.left = rect.right - tickLength + 1) - 1 - ScaleX(1);
  // Texts stand next to their ticks.
  const uint8_t flags = ZTextFlags::SingleLine | (horizontal ? ZTextFlags::Left : ZTextFlags::Middle) |
                        (TicksOnOtherSide ? ZTextFlags::Left
                         : horizontal     ? ZTextFlags::Bottom
                                          : ZTextFlags::Right);

  const ZAxisLayout layout = Renderer->LayoutLabels(
      GetFont(), texts, horizontal ? Orientation::Horizontal : Orientation::Vertical, ScaleX(LabelSpacing));
  for (const ZAxisLayout::Label& label : layout.labels) {
    // The renderer's position may be fractional; rounding it once gives a tick exactly one pixel
    // thick.
    const int at = RoundHalfUp(label.pixel);
    drawer.FillRectangle(horizontal ? ZRect{at, ticks.top, at, ticks.bottom} : ZRect{ticks.left, at, ticks.right, at},
                         Faded(drawer.GetStyleColor(ZStdColor::Shape), 128), ZColorOp::Alphablend);
    drawer.AlignedTextOut(GetFont(), label.rect, label.text, flags, drawer.GetStyleColor(ZStdColor::Text),
                          ZColorOp::Alphablend);
  }
}
