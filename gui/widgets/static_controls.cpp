/*
 * Sets up and paints controls that mainly show something: labels, a coloured box and gradient
 * panels. The constructors store colours, shades and ratios, and Paint looks up style colours in
 * the drawer at each call. Backgrounds are drawn first, then ZControlContent::Paint puts the
 * content over them. An own colour with an alpha of 0 counts as unset. AddLabeledControl stands
 * apart and pairs a control with a label in a layout.
 */
#include "gui/widgets/static_controls.h"

#include "gfx/drawer.h"
#include "gfx/span_ops.h"
#include "gui/layouts/grid_layout.h"

namespace {

ZColor GetShadeColor(const ZDrawer& drawer, ZPanelGradient::Shade shade) {
  const ZColor color = drawer.GetStyleColor(shade.color);
  const auto scale = [&](uint8_t channel) {
    // The limit comes before the cast, since a float outside the range of uint8_t has no defined
    // result there: 200 times 1.5 becomes 255.
    return static_cast<uint8_t>(std::clamp(channel * shade.factor, 0.f, 255.f));
  };
  return {scale(color.red), scale(color.green), scale(color.blue), color.alpha};
}

constexpr ZColor White(255, 255, 255);

}  // namespace

ZStatic::ZStatic(ZControl* parent, const ZString& name, const ZSharedContent& content, bool keepRatio)
    : ZControlContent(parent, name, content) {
  InitializePassiveControl(*this, ZControlType::Static);
  if (!keepRatio) LayoutRatio.x = 0;
}

ZStaticMultiLine::ZStaticMultiLine(ZControl* parent, const ZString& name, const ZString& text, uint8_t textFlags)
    : ZStaticMultiLine(parent, name, ZSharedContent(text, textFlags & ~ZTextFlags::SingleLine)) {}

ZStaticMultiLine::ZStaticMultiLine(ZControl* parent, const ZString& name, const ZSharedContent& content)
    : ZStatic(parent, name, content, true) {}

ZColorBox::ZColorBox(ZControl* parent, const ZString& name) : ZColorBox(parent, name, "", true) {}

ZColorBox::ZColorBox(ZControl* parent, const ZString& name, const ZSharedContent& content, bool keepRatio)
    : ZControlContent(parent, name, content) {
  InitializePassiveControl(*this, ZControlType::NoBackground);
  if (!keepRatio) LayoutRatio.x = 0;
}

ZPoint ZColorBox::GetMinimalContentSize() {
  return Content->IsEmpty() ? ZPoint{1, 1} : ZControlContent::GetMinimalContentSize();
}

void ZColorBox::Paint(ZDrawer& drawer) {
  const ZRect rect = BorderRect.Grown(-Inset);
  const ZColor base = OwnColor.alpha != 0 ? OwnColor : drawer.GetStyleColor(StyleColor);
  // Opacity also applies to the style colour, and the drawer's state alpha comes on top.
  const ZColor color = Faded(Faded(base, Opacity), static_cast<int>(drawer.GetStateAlpha()));
  if (CornerRadius != 0)
    drawer.FillRoundRectangle(rect, CornerRadius, color, ZColorOp::Alphablend);
  else
    drawer.FillRectangle(rect, color, ZColorOp::Alphablend);
  if (!Content->IsEmpty()) ZControlContent::Paint(drawer);
}

ZPanelGradient::ZPanelGradient(ZControl* parent, const ZString& name, const ZSharedContent& content)
    : ZStatic(parent, name, content, true) {
  SetControlType(ZControlType::NoBackground);
}

void ZPanelGradient::Paint(ZDrawer& drawer) {
  ZRect rect = ClientRect;
  // The line is the outermost row or column of pixels on its side, and the rectangle then shrinks
  // past it. For x from 0 to 99, a left edge takes column 0 at full height and a top edge then
  // runs from 1 to 99, so corners aren't blended twice and the gradient doesn't cover the lines.
  const auto drawEdge = [&](const std::optional<Shade>& edge, int ZRect::*side, int ZRect::*opposite, int inward) {
    if (!edge) return;
    ZRect line = rect;
    line.*opposite = rect.*side;
    drawer.FillRectangle(line, GetShadeColor(drawer, *edge), ZColorOp::Alphablend);
    rect.*side += inward;
  };
  drawEdge(LeftEdge, &ZRect::left, &ZRect::right, 1);
  drawEdge(TopEdge, &ZRect::top, &ZRect::bottom, 1);
  drawEdge(RightEdge, &ZRect::right, &ZRect::left, -1);
  drawEdge(BottomEdge, &ZRect::bottom, &ZRect::top, -1);

  ZColor top = OwnTop.alpha != 0 ? OwnTop : GetShadeColor(drawer, Top);
  ZColor bottom = OwnBottom.alpha != 0 ? OwnBottom : GetShadeColor(drawer, Bottom);
  // This has to follow the tests above, which read the alpha as a mark for unset colours. The
  // gradient is opaque whatever the alpha of its colours.
  top.alpha = bottom.alpha = 255;
  constexpr int Vertical = 2;
  drawer.FillRectangleGradient(rect, top, bottom, Vertical, ZColorOp::Alphablend);
  ZControlContent::Paint(drawer);
}

bool ZPanelGradient::ProcessInput(const ZSystemEvent& event) {
  if (event.Type != ZSystemEvent::LeftDown) return ZStatic::ProcessInput(event);
  Click();
  return false;  // the parent gets the press too
}

ZCursorChoice ZPanelGradient::GetCursor(ZPoint point) {
  return Transparent ? ZStatic::GetCursor(point) : ZStdCursor::Link;
}

ZPanelGradientBlack::ZPanelGradientBlack(ZControl* parent, const ZString& name, const ZSharedContent& content)
    : ZPanelGradient(parent, name, content) {
  // Equal shades make the gradient a flat colour.
  Top = Bottom = {ZStdColor::Dark};
  Content.Edit().ownTextColor = White;
}

ZPanelGradientRed::ZPanelGradientRed(ZControl* parent, const ZString& name, const ZSharedContent& content)
    : ZPanelGradient(parent, name, content) {
  // These colours are fixed, so the panel stays red whatever the style.
  OwnTop = {128, 32, 32};
  OwnBottom = {64, 0, 0};
  Content.Edit().ownTextColor = White;
  Content.Edit().border = {ScaleX(5), ScaleY(5)};
}

ZStatic& AddLabeledControl(ZControl& parent, const ZSharedContent& content, ZControl& control) {
  // Repeated calls go on filling the same layout, pair by pair.
  ZLayout& layout = parent.Layouts.empty() ? parent.AddLayout<ZLayoutGrid>(2) : *parent.Layouts.back();
  // The label has to enter the layout before the control to come first in the pair.
  auto& label = layout.Add<ZStatic>(control.Name + "Label", content);
  label.LayoutRatio = {};
  control.LayoutRatio.x = 100;
  control.LinkedControl = &label;
  layout.PrepareControl(control);
  return label;
}
