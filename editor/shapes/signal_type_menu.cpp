/*
 * Fills a menu with one row per built-in shape, each with a small drawing of its wave, and two
 * commands for presets. A shape's row has the shape's index as its id, so SignalShapeCount must
 * not exceed 100, where the commands begin.
 */
#include "editor/shapes/signal_type_menu.h"

#include "core/base/exception.h"
#include "dsp/generator/shape_position.h"
#include "gui/graphs/graph_drawing.h"

namespace {

ZBitmap DrawShapeIcon(const ZSignalShape& shape, const ZControl& owner) {
  const int width = owner.ScaleX(54), middle = owner.ScaleY(12);
  ZBitmap icon(width, 2 * middle + 1);
  ZDrawer drawer = owner.CreateDrawer(icon);
  const ZColor color = drawer.GetStyleColor(ZStdColor::Shape);
  icon.Fill(ZColor(color.red, color.green, color.blue, 0));

  const double lineWidth = GetLineWidth(drawer);
  std::vector<ZVector2DT<double>> points;
  for (int x = 0; x < width; x++)
    points.push_back({double(x), middle - (middle - (lineWidth - 1) / 2) * shape[x * shape.size() / width]});
  drawer.FillCurve(points, middle, Inverted(color), ZColorOp::Overlay);
  drawer.StrokeCurve(points, lineWidth, ZColor(color.red, color.green, color.blue), ZColorOp::Overlay);
  return icon;
}

}  // namespace

ZSignalTypeMenu::ZSignalTypeMenu(ZControl& owner) : ZMenu(&owner, "SignalTypeMenu") {
  SetColumnCount(2);
  for (int i = 0; i < SignalShapeCount; i++) {
    // Kept in a member because the row refers to its picture by pointer.
    icons[i] = DrawShapeIcon(GetSignalShape(i), owner);
    const ZContentData row{.text = EnumText(static_cast<ZSignalGeneratorShape>(i)),
                           .image = &icons[i],
                           .spacing = owner.ScaleX(8),
                           .alignment = ZAlignment::LeftCenter};
    Emplace(ZSharedContent(row), i);
  }
  AddSeparator();
  AddSeparator();
  Emplace(Translate("Presets"), Translate("Shows preset manager window."), ZStdIcon::Directory, Presets);
  Emplace(Translate("Randomize"), Translate("Generates random settings using presets."), ZStdIcon::Process, Randomize);
}
