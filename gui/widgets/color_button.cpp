/*
 * Paints a framed swatch in the button's area and keeps its colour in the "color" attribute, as
 * hexadecimal text that the XML definition and the saved state share.
 */
#include "gui/widgets/color_button.h"

#include "gui/widgets/widget_support.h"

ZColorButton::ZColorButton(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& color)
    : ZButton(parent, name), color(color) {}

void ZColorButton::SetColor(const ZValueStorage<ZColor>& next) {
  // Repaints only when Assign reports a change.
  if (color.Assign(next)) Invalidate();
}

ZPoint ZColorButton::GetMinimalContentSize() {
  return {ScaleX(32), ScaleY(16)};
}

void ZColorButton::Paint(ZDrawer& drawer) {
  const ZRect frame = GetStyle().OffsetContentRect(*this, BorderRect).Grown(-ScaleY(4));
  if (frame.IsEmpty()) return;
  const ZColor outline = GetColor(ZStdColor::Shape), swatch = color.Get();
  drawer.Rectangle(frame, outline, ZColorOp::Alphablend);
  // The stored alpha is ignored: the swatch takes the outline's, so both blend alike. Shrinking by
  // 1 keeps the outline uncovered.
  drawer.FillRectangle(frame.Grown(-1), ZColor(swatch.red, swatch.green, swatch.blue, outline.alpha),
                       ZColorOp::Alphablend);
}

void ZColorButton::ReadColor(const ZXMLItem& item) {
  // Without the attribute the present colour stays.
  if (const ZString* text = item.FindAttribute("color")) SetColor(ParseHexadecimal(*text));
}

void ZColorButton::LoadFromXml(const ZXMLItem& item) {
  ZButton::LoadFromXml(item);
  ReadColor(item);
}

bool ZColorButton::SaveState(ZXMLItem& item) {
  ZButton::SaveState(item);
  item.SetAttribute("color", ToHexadecimal(color.Get()));
  return true;
}

void ZColorButton::LoadState(const ZXMLItem& item) {
  ZButton::LoadState(item);
  ReadColor(item);
}
