/*
 * Shows one value as a vertical line over a graph editor and lets the user drag it sideways.
 * Painting, cursor and input all ask HitTest, so the highlight and the arrow cursor appear just
 * where a press would take the line. A press notes the pixel and the value, moves add the distance
 * travelled to that start, and each write goes through SetValue, which clamps, notifies and
 * repaints. GetColumn and HitTest read Value without a test, so their callers check it first.
 */
#include "gui/graphs/line_graph.h"

#include "core/values/relative_edit.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

bool ZLineGraphVertical::IsAtEnd() const {
  const double value = Value->Get();
  return value <= Ranges.MinX || value >= Ranges.MaxX;
}

double ZLineGraphVertical::GetUserValue() const {
  // Value is read while this object is alive, so it has to stay a named local.
  const ZRelativeEdit edit;
  return Value->Get();
}

int ZLineGraphVertical::GetColumn(const ZGraphEditor& editor) const {
  // A value outside the range is drawn at the nearer end; y plays no part in the column.
  return GetMapping(editor).ToNearestPixel({std::clamp(Value->Get(), Ranges.MinX, Ranges.MaxX), 0}).x;
}

bool ZLineGraphVertical::IsDragging() const {
  return GetEditor() && GetEditor()->GetHeldGraph() == this && GetEditor()->LeftPressed;
}

bool ZLineGraphVertical::HitTest(const ZGraphEditor& editor, ZPoint point, bool isClick) const {
  const ZRect& area = editor.GetGraphArea();
  const int column = GetColumn(editor);
  if (column < area.left || column > area.right || std::abs(column - point.x) >= editor.ScaleX(4)) return false;
  const Other other = FindOther ? FindOther(editor, point) : Other::Nothing;
  // At an end, clicks never take the line and presses only where nothing else lies. Elsewhere a
  // plain press takes it even over a point, while a double or right click yields to a point but
  // not to a handle.
  return IsAtEnd() ? !isClick && other == Other::Nothing : !isClick || other != Other::Point;
}

bool ZLineGraphVertical::IsLit(const ZGraphEditor& editor) const {
  return IsDragging() || (editor.GetPointer() && HitTest(editor, *editor.GetPointer(), false));
}

void ZLineGraphVertical::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  if (!Value) return;
  if (IsDragging()) editor.SetMessage(editor.FormatValueX(Value->Get()));
  const ZRect& area = editor.GetGraphArea();
  const int column = GetColumn(editor), thickness = GetLineWidth(drawer);
  if (column < area.left || column > area.right) return;

  const int left = column - thickness / 2;
  // Both edges are inclusive: at column 100 a thickness of 3 covers 99 to 101, and Wide adds 96 to
  // 98 and 102 to 104.
  const ZRect line{left, area.top, left + thickness - 1, area.bottom};
  lit = IsLit(editor);
  // At an end the line has no effect, and would frame the graph like a warning.
  const ZColor own = GetColor(drawer);
  const ZColor color = IsAtEnd() && !lit ? Mix(own, drawer.GetStyleColor(ZStdColor::Light), 164) : Faded(own, 160);
  drawer.FillRectangle(line, color, ZColorOp::Alphablend);
  if (Wide)
    for (const int offset : {-thickness, thickness})
      drawer.FillRectangle(line.Moved(offset, 0), Faded(color, 128), ZColorOp::Alphablend);
}

bool ZLineGraphVertical::ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) {
  if (!Value) return false;
  const ZPoint point = editor.ToControl(event);
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
    case ZSystemEvent::LeftDoubleClick:  // two quick presses on the line are for it, and not for the empty graph below
      if (!HitTest(editor, point, event.IsDoubleClick())) {
        // Both halves of this double click are for something else.
        const double* const before = beforeClick.Find(event);
        // A first press may have taken the line and shifted it slightly before the second one
        // missed it, so the stored value is put back.
        if (before && *before != GetUserValue()) SetValue(*before);
        return false;
      }
      pressX = point.x;
      startValue = GetUserValue();
      beforeClick.Store(event, startValue);
      Invalidate();
      return true;
    case ZSystemEvent::MouseMove: {
      // Compares with what was last painted, so hovering repaints only when the highlight changes.
      if (IsLit(editor) != lit) Invalidate();
      if (!IsDragging()) return false;
      const ZGraphMapping mapping = GetMapping(editor);
      // Adding a difference keeps the line from jumping to a pointer that grabbed it a few pixels
      // off. The start stays unclamped by overshoot: with a maximum of 4.3, a start of 4.0 moved
      // by 0.5 shows 4.3, and moving back to 0.2 gives 4.2.
      SetValue(startValue + (mapping.ToValueX(point.x) - mapping.ToValueX(pressX)));
      return true;
    }
    case ZSystemEvent::RightDown:  // does nothing to the line, nor to what lies below
      return HitTest(editor, point, true);
    default:
      return false;
  }
}

void ZLineGraphVertical::SetValue(double value) {
  Value->Set(std::clamp(value, Ranges.MinX, Ranges.MaxX));
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
  Invalidate();
}

std::optional<ZStdCursor> ZLineGraphVertical::GetCursor(ZGraphEditor& editor, ZPoint point) {
  if (Value && (IsDragging() || HitTest(editor, point, false))) return ZStdCursor::ArrowLR;
  return {};
}
