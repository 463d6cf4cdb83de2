/*
 * Edits a 2D direction with the mouse and draws it as a radius of a circle. Mouse input,
 * definitions and saved states go through SetValue, which scales the vector to unit length and
 * repaints. Mouse input also posts a notification, while loading does not. InvertY has to be
 * applied alike where a point is read and where the line is drawn, or the line would not follow
 * the pointer.
 */
#include "gui/widgets/vector_editor.h"

#include <cmath>

#include "core/text/text_scanner.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

namespace {

using Vector = ZVector2DEditor::Vector;

/// A vector without a direction becomes zero.
Vector Normalized(Vector vector) {
  // (3, 4) has length 5 and becomes (0.6, 0.8). NaN fails the first test, and finite parts so
  // large that the length overflows fail the second; both give zero.
  const double length = std::hypot(vector.x, vector.y);
  return length > 0 && std::isfinite(length) ? Vector{vector.x / length, vector.y / length} : Vector{};
}

}  // namespace

ZVector2DEditor::ZVector2DEditor(ZControl* parent, const ZString& name, const ZValueStorage<Vector>& vector)
    : ZControl(parent, name), vector(vector) {
  LayoutRatio = {0, 0};
  ShowsPressed = true;
  LayoutPlacement = ZAlignment::CenterCenter;
}

// An unbound vector with an infinite or NaN part is dropped and the old one kept. Bound storage
// skips that test, but Normalized turns such parts into zero. Normalizing follows Assign because
// it works on what the editor then holds.
void ZVector2DEditor::SetValue(const ZValueStorage<Vector>& next) {
  if (!next.IsBound() && !(std::isfinite(next.Get().x) && std::isfinite(next.Get().y))) return;
  if (!vector.Assign(next)) return;
  vector.Set(Normalized(vector.Get()));
  Invalidate();
}

ZPoint ZVector2DEditor::GetCenter() const {
  return {(BorderRect.left + BorderRect.right) / 2, (BorderRect.top + BorderRect.bottom) / 2};
}

void ZVector2DEditor::SetFromPoint(ZPoint point) {
  const ZPoint offset = ToControl(point) - GetCenter();
  // An offset of (30, 40) becomes (0.6, 0.8), or (0.6, -0.8) with InvertY. At the centre the
  // offset has no direction and would wipe the vector to zero, so it is left out.
  if (offset != ZPoint{}) SetValue(Vector{double(offset.x), double(InvertY ? -offset.y : offset.y)});
  PostNotify();
}

bool ZVector2DEditor::ProcessInput(const ZSystemEvent& event) {
  if (event.Type != ZSystemEvent::LeftDown && event.Type != ZSystemEvent::MouseMove)
    return ZControl::ProcessInput(event);
  // Moves without the button held change nothing, yet are consumed like the others and do not
  // reach the base class.
  if (LeftPressed) SetFromPoint(event.Pos());
  return true;
}

ZPoint ZVector2DEditor::GetMinimalContentSize() {
  return {ScaleX(64), ScaleY(64)};
}

void ZVector2DEditor::Paint(ZDrawer& drawer) {
  const ZColor color = drawer.GetStyleColor(ZStdColor::Shape), faint = Faded(color, 120);
  const ZPoint center = GetCenter();
  const int radius = std::min(BorderRect.Width(), BorderRect.Height()) / 2;
  drawer.FillCircle(center, ScaleX(3), faint, ZColorOp::Alphablend);
  const int lineWidth = std::max(ScaleX(1), 1);
  // The ring grows inwards, one circle a pixel, so a thicker line stays within the border.
  for (int i = 0; i < lineWidth; i++) drawer.Circle(center, radius - i, faint, ZColorOp::Alphablend);
  const Vector direction = vector.Get();
  std::array<Vector, 2> line = {
      {{0.0 + center.x, 0.0 + center.y},
       {center.x + radius * direction.x, center.y + radius * (InvertY ? -direction.y : direction.y)}}};
  // Keeps the points in order of rising x. With centre x 50, radius 40 and direction x -0.6 the
  // tip lies at 26 and has to come before the centre.
  if (direction.x < 0) std::swap(line[0], line[1]);
  drawer.StrokeCurve(line, lineWidth, color, ZColorOp::Alphablend);
}

void ZVector2DEditor::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  if (const ZString* text = item.FindAttribute("value")) SetValue(ParseVectorText(*text));
}

bool ZVector2DEditor::SaveState(ZXMLItem& item) {
  ZControl::SaveState(item);
  item.SetAttribute("x", vector.Get().x);
  item.SetAttribute("y", vector.Get().y);
  return true;
}

void ZVector2DEditor::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  // A missing part keeps its current value, and the pair is then normalized together: x = 1 loaded
  // over (0, 1) gives (1, 1), stored as about (0.707, 0.707).
  SetValue(Vector{ReadNumber(item, "x", vector.Get().x), ReadNumber(item, "y", vector.Get().y)});
}

void ZVector2DEditor::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Vector editor", "Vector editor is a simple control used to specify a 2D vector.",
                 {"<control>Click/drag using left mouse button</control> to set the vector direction."});
}
