#include "gui/graphs/line_graph.h"

#include "core/values/relative_edit.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"

bool ZLineGraphVertical::IsAtEnd() const {
  const double value = Value->Get();
  return value <= Ranges.MinX || value >= Ranges.MaxX;
}

double ZLineGraphVertical::GetUserValue() const {
  const ZRelativeEdit edit;
  return Value->Get();
}

int ZLineGraphVertical::GetColumn(const ZGraphEditor& editor) const {
  return GetMapping(editor).ToNearestPixel({std::clamp(Value->Get(), Ranges.MinX, Ranges.MaxX), 0}).x;
}

bool ZLineGraphVertical::IsNear(const ZGraphEditor& editor, ZPoint point) const {
  const ZRect& area = editor.GetGraphArea();
  const int column = GetColumn(editor);
  if (column < area.left || column > area.right || std::abs(column - point.x) >= editor.ScaleX(4)) return false;
  return !(IsAtEnd() && HasOther && HasOther(editor, point));
}

bool ZLineGraphVertical::IsClicked(const ZGraphEditor& editor, ZPoint point) const {
  return !IsAtEnd() && !(HasOtherToClick && HasOtherToClick(editor, point)) && IsNear(editor, point);
}

// The second of two quick presses is meant for the line, too, and not for the empty graph below.
bool ZLineGraphVertical::IsPressedBy(const ZGraphEditor& editor, const ZSystemEvent& event) const {
  const ZPoint point = editor.ToControl(event);
  return event.Type == ZSystemEvent::LeftDoubleClick ? IsClicked(editor, point)
                                                     : event.Type == ZSystemEvent::LeftDown && IsNear(editor, point);
}

bool ZLineGraphVertical::IsLit(const ZGraphEditor& editor) const {
  return dragging || (editor.GetPointer() && IsNear(editor, *editor.GetPointer()));
}

void ZLineGraphVertical::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  if (!Value) return;
  if (dragging) editor.SetMessage(editor.FormatValueX(Value->Get()));
  const ZRect& area = editor.GetGraphArea();
  const int column = GetColumn(editor), thickness = GetLineWidth(drawer);
  if (column < area.left || column > area.right) return;

  const int left = column - thickness / 2;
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
  if (IsPressedBy(editor, event)) {
    dragging = true;
    pressX = point.x;
    startValue = GetUserValue();
    beforeClick.Store(event, startValue);
  } else if (event.Type == ZSystemEvent::LeftUp && dragging) {
    dragging = false;
  } else if (event.Type == ZSystemEvent::MouseMove && dragging) {
    const ZGraphMapping mapping = GetMapping(editor);
    const double moved = mapping.ToValueX(point.x) - mapping.ToValueX(pressX);
    Value->Set(std::clamp(startValue + moved, Ranges.MinX, Ranges.MaxX));
    OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
  } else {
    if (IsLit(editor) != lit) Invalidate();
    // Both halves of this double click are for something else.
    const double* const before = event.Type == ZSystemEvent::LeftDoubleClick ? beforeClick.Find(event) : nullptr;
    if (before && *before != GetUserValue()) {
      Value->Set(*before);
      OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
      Invalidate();
    }
    // A right click does nothing to the line, nor to what lies below.
    return event.Type == ZSystemEvent::RightDown && IsClicked(editor, point);
  }
  Invalidate();
  return true;
}

void ZLineGraphVertical::CancelPress(ZGraphEditor&) {
  if (std::exchange(dragging, false)) Invalidate();
}

std::optional<ZStdCursor> ZLineGraphVertical::GetCursor(ZGraphEditor& editor, ZPoint point) {
  if (Value && (dragging || IsNear(editor, point))) return ZStdCursor::ArrowLR;
  return {};
}
