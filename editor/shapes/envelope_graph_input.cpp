// Every event begins with a fresh copy of the envelope; whatever changes the copy ends with Write.

#include <cmath>
#include <numeric>

#include "editor/shapes/envelope_geometry.h"
#include "editor/shapes/envelope_graph.h"
#include "editor/shapes/envelope_graph_menu.h"
#include "gui/graphs/graph_editor.h"

namespace {

using ControlPoint = ZEnvelope::ControlPoint;

// Dragging over 100 pixels in fine steps covers 1 % of the range.
constexpr double FineStep = 0.0001;      // of the range, for a pixel
// It takes 200 pixels to get from 0 to either extreme.
constexpr double CurvatureStep = 0.005;  // for a pixel
constexpr double SmoothingStep = 0.05;   // for a notch of the wheel
constexpr double PointDistance = 1e-10;  // between points that meet

bool IsLocked(const ControlPoint& point) {
  return point.Has(ZEnvelope::Locked);
}

bool CanMove(const ControlPoint& point, ZEnvelope::Flag fixed) {
  return !IsLocked(point) && !point.Has(fixed);
}

// One free direction is enough. A point without any lets FindDrag go on to the handles around it.
bool CanBeDragged(const ControlPoint& point) {
  return CanMove(point, ZEnvelope::XFixed) || CanMove(point, ZEnvelope::YFixed);
}

/// Where `value` lies from `from` to `to`, 0 to 1. Nothing when the two are equal.
std::optional<double> GetFraction(double value, double from, double to) {
  // Without this, points that share a coordinate would cause a division by zero; callers keep
  // their old value instead. `from` may be the larger one: 3 on the way from 4 to 2 gives 0.5.
  if (from == to) return {};
  return std::clamp((value - from) / (to - from), 0.0, 1.0);
}

/// How far the pointer has moved to the right and upwards, in pixels at 100 %.
ZGraphPoint GetMovement(const ZGraphEditor& editor, ZPoint from, ZPoint to) {
  // Rows count downwards, hence the swapped operands for y.
  return {(to.x - from.x) / editor.GetScale(), (from.y - to.y) / editor.GetScale()};
}

}  // namespace

bool ZEnvelopeGraph::Drag::Encloses(const ControlPoint& point) const {
  // The rectangle may be drawn in any direction, so its corners come in no fixed order.
  const auto between = [](double value, double a, double b) {
    return value >= std::min(a, b) && value <= std::max(a, b);
  };
  return kind == DragKind::Rectangle && between(point.X, start.x, end.x) && between(point.Y, start.y, end.y);
}

bool ZEnvelopeGraph::ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) {
  Read();
  const ZPoint pixel = editor.ToControl(event);
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      if (!Press(editor, event)) return false;
      break;
    case ZSystemEvent::LeftDoubleClick:
      if (!editor.VisibleRect.Contains(pixel.x, pixel.y)) return false;
      DoubleClick(editor, event);
      break;
    case ZSystemEvent::RightDown:
      // A press is a stroke without length, so the previous column is the pointer's own.
      if (event.Ctrl()) Erase(editor, pixel.x, pixel.x);
      break;
    case ZSystemEvent::MiddleDown:
      Draw(editor, pixel, pixel.x);
      break;
    case ZSystemEvent::MouseMove:
      Move(editor, event);
      break;
    case ZSystemEvent::LeftUp:
      return Release();
    case ZSystemEvent::MiddleUp:
      // Drawing with the middle button starts no drag, so there is just the waiting notification
      // to send.
      return PostPendingChange();
    case ZSystemEvent::RightUp:
      // With Alt the click is the first half of the editor's double click that zooms in.
      if (event.ClickKeys()) return PostPendingChange();
      RequestMenu(editor, pixel);
      return true;
    case ZSystemEvent::MouseWheel:
      return Wheel(editor, event);
    case ZSystemEvent::KeyDown:
    case ZSystemEvent::KeyUp:
      return ProcessKey(event);
    default:
      return false;
  }
  // Set after the handlers, which measure the movement from the previous position.
  lastPointer = pixel;
  return true;
}

void ZEnvelopeGraph::CancelPress(ZGraphEditor&) {
  // Changes already written by the drag stay; a rectangle is dropped without selecting anything.
  if (std::exchange(drag, std::nullopt)) Invalidate();
  PostPendingChange();
}

// The order of the tests decides what wins where parts overlap. A smoothing bar runs through its
// own point, so the point has to come first. A locked hit falls through to the next kind.
ZEnvelopeGraph::Drag ZEnvelopeGraph::FindDrag(const ZGraphEditor& editor, ZPoint pixel) {
  const EnvelopeGeometry geometry = GetGeometry(editor);
  const auto& points = envelope.Points;
  // The whole selection moves if the point is one of several selected ones; otherwise the point
  // moves alone.
  if (const auto i = geometry.HitTestPoint(pixel); i && CanBeDragged(points[*i]))
    return {points[*i].Has(ZEnvelope::Selected) && envelope.CountSelected() > 1 ? DragKind::Selection : DragKind::Point,
            *i};
  if (const auto i = geometry.HitTestCurvatureHandle(pixel); i && !IsLocked(points[*i]))
    return {DragKind::Curvature, *i};
  if (const auto i = geometry.HitTestSmoothingHandle(pixel); i && !IsLocked(points[*i]))
    return {pixel.x < geometry.GetPixel(points[*i]).x ? DragKind::SmoothingLeft : DragKind::SmoothingRight, *i};
  if (const auto i = geometry.HitTestSegment(pixel); i && !IsLocked(points[*i]) && !IsLocked(points[*i + 1]))
    return {DragKind::Segment, *i};
  // Both corners start at the pointer. They are values, not pixels, as Encloses compares them with
  // points.
  return {DragKind::Rectangle, 0, geometry.mapping.ToValue(pixel), geometry.mapping.ToValue(pixel)};
}

bool ZEnvelopeGraph::Press(const ZGraphEditor& editor, const ZSystemEvent& event) {
  if (ImmediateNotification) NotifyChange();
  drag.reset();
  const ZPoint pixel = editor.ToControl(event);
  if (!editor.VisibleRect.Contains(pixel.x, pixel.y)) return false;
  if (event.Ctrl() || envelope.DrawingMode) {
    Draw(editor, pixel, pixel.x);
    return true;
  }
  // Stored before the selection changes, so DoubleClick can take back what the first click did.
  beforeClick.Store(event, envelope);
  drag = FindDrag(editor, pixel);
  if (drag->kind == DragKind::Rectangle && !event.Shift()) envelope.DeselectAll();
  // The selection is kept in the flags of the points, so it is written like any other change.
  Write();
  return true;
}

void ZEnvelopeGraph::DoubleClick(const ZGraphEditor& editor, const ZSystemEvent& event) {
  drag.reset();
  const ZPoint pixel = editor.ToControl(event);
  // Looked up before the first click is undone, because the user aimed at the point where it
  // stands now. The equal counts required below keep the index usable.
  const auto point = GetGeometry(editor).HitTestPoint(pixel);
  const ZEnvelope* const before = beforeClick.Find(event);
  // Undoes the first click, for instance a small move of the point, unless the envelope has
  // changed since the button was released.
  if (before && envelope == afterClick && before->Points.size() == afterClick.Points.size()) {
    envelope = *before;
    // Also rebuilds the computer, which the hit tests on curvature handles below depend on.
    Write();
  }
  const EnvelopeGeometry geometry = GetGeometry(editor);
  auto& points = envelope.Points;
  const auto curvature = geometry.HitTestCurvatureHandle(pixel), smoothing = geometry.HitTestSmoothingHandle(pixel);

  // A protected point, or one that the minimum count needs, is not deleted; the click then goes to
  // a handle at this place, if there is one.
  if (point && !IsProtected(points[*point]) && std::ssize(points) > MinimumPointCount) {
    points.erase(points.begin() + *point);
    envelope.ClampPoints();
  } else if (curvature && !IsLocked(points[*curvature])) {
    points[*curvature].Curvature = points[*curvature].CurvatureX = 0;
  } else if (smoothing && !IsLocked(points[*smoothing])) {
    points[*smoothing].SmoothX1 = points[*smoothing].SmoothX2 = 0;
  } else {
    envelope.DeselectAll();
    // The selection has been cleared, which still has to be written.
    if (std::ssize(points) >= MaximumPointCount) return Write();
    // The new point is held at once, so it can be dragged before the button is released.
    if (const auto added = geometry.AddPoint(envelope, pixel)) drag = Drag{DragKind::Point, *added};
  }
  Write();
  NotifyChange();
}

void ZEnvelopeGraph::Move(const ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint pixel = editor.ToControl(event);
  if (!drag) {
    // A stroke with the pencil or the eraser has no drag. It continues from the column of the last
    // event.
    if (editor.MiddlePressed || (editor.LeftPressed && (envelope.DrawingMode || event.Ctrl())))
      Draw(editor, pixel, lastPointer.x);
    else if (editor.RightPressed && event.Ctrl())
      Erase(editor, pixel.x, lastPointer.x);
    return;
  }

  switch (drag->kind) {
    case DragKind::Rectangle:
      drag->end = GetMapping(editor).ToValue(pixel);
      // The envelope stays as it is until Release selects the points, so there is nothing to
      // write.
      return Invalidate();
    case DragKind::Point:
    case DragKind::Selection:
      DragPoints(editor, event);
      break;
    case DragKind::Curvature:
      DragCurvature(editor, pixel);
      break;
    case DragKind::Segment:
      DragSegment(editor, event);
      break;
    case DragKind::SmoothingLeft:
    case DragKind::SmoothingRight:
      DragSmoothing(editor, pixel);
      break;
  }
  Write();
  NotifyChange();
}

void ZEnvelopeGraph::DragPoints(const ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint pixel = editor.ToControl(event);
  const ZGraphPoint snapped = GetGeometry(editor).GetSnappedValue(pixel + drag->lag),
                    moved = GetMovement(editor, lastPointer, pixel);
  // A reference into the vector, not to be used after ClampAndFollow, which can remove points.
  ControlPoint& held = envelope.Points[drag->index];

  const auto moves = [&](const ControlPoint& point, ZEnvelope::Flag fixed) {
    const bool isMeant = drag->kind == DragKind::Selection ? point.Has(ZEnvelope::Selected) : &point == &held;
    return isMeant && CanMove(point, fixed);
  };
  // The held point goes to its target, and the rest of a selection keeps its distance.
  const auto moveAlong = [&](double ControlPoint::*axis, ZEnvelope::Flag fixed, double minimum, double maximum,
                             double atPointer, double pixels) {
    // If the held point is fixed in this direction, the rest of the selection stays too.
    if (!CanMove(held, fixed)) return;
    // A fine step starts from where the point is: 5 pixels in a range of 10 move it by 0.005.
    const double wanted = event.Shift() ? held.*axis + pixels * FineStep * (maximum - minimum) : atPointer;
    const double target = std::max(std::min(wanted, maximum), minimum), distance = target - held.*axis;
    for (ControlPoint& point : envelope.Points)
      if (moves(point, fixed)) point.*axis += distance;
    // Set directly, because adding the distance may miss the target by a rounding error.
    held.*axis = target;
  };
  moveAlong(&ControlPoint::X, ZEnvelope::XFixed, envelope.MinX, envelope.MaxX, snapped.x, moved.x);
  moveAlong(&ControlPoint::Y, ZEnvelope::YFixed, envelope.MinY, envelope.MaxY, snapped.y, moved.y);

  // ClampPoints stops points at their right neighbours, but would push the left ones ahead and off the edge.
  double leftmost = envelope.MinX;
  // Goes from left to right and keeps moved points in order. With a minimum of 0, points moved to
  // -0.1 and 0 end at 0 and 1e-10. Points that do not move keep their place but still limit those
  // after them.
  for (ControlPoint& point : envelope.Points) {
    if (moves(point, ZEnvelope::XFixed)) point.X = std::max(point.X, leftmost);
    leftmost = point.X + PointDistance;
  }
  // Clamping may shift the index or remove the held point, which ends the drag.
  const auto index = ClampAndFollow(envelope, drag->index);
  if (!index) return drag.reset();
  drag->index = *index;
  // Fine steps leave the point behind the pointer. The lag is added to later positions, so the
  // point does not jump when Shift is released.
  if (event.Shift()) drag->lag = GetGeometry(editor).GetPixel(envelope.Points[*index]) - pixel;
}

void ZEnvelopeGraph::DragCurvature(const ZGraphEditor& editor, ZPoint pixel) {
  ControlPoint& from = envelope.Points[drag->index];
  const ControlPoint& to = envelope.Points[drag->index + 1];
  const ZEnvelope::TypeInfo& type = ZEnvelope::GetTypeInfo(from.Type);

  // A handle on the curve bends it bit by bit; any other stands where the pointer is.
  ZGraphPoint next{from.CurvatureX, from.Curvature};
  if (type.handleOnCurve) {
    const ZGraphPoint moved = GetMovement(editor, lastPointer, pixel);
    // Upward movement lowers the curvature of a rising segment and raises that of any other, by
    // 0.2 for 40 pixels.
    next = next + ZGraphPoint{-moved.x * CurvatureStep, (to.Y > from.Y ? -moved.y : moved.y) * CurvatureStep};
  } else {
    const ZGraphPoint value = GetMapping(editor).ToValue(pixel);
    // Reverses GetCurvatureHandle: a pointer at 0.75 of the way gives 0.5. Points at the same X
    // leave the old value.
    if (const auto fraction = GetFraction(value.x, from.X, to.X)) next.x = 2 * *fraction - 1;
    if (const auto fraction = GetFraction(value.y, from.Y, to.Y)) next.y = 2 * *fraction - 1;
  }
  if (type.usesCurvatureX) from.CurvatureX = std::clamp(next.x, -1.0, 1.0);
  if (type.usesCurvature) from.Curvature = std::clamp(next.y, -1.0, 1.0);
}

void ZEnvelopeGraph::DragSegment(const ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint pixel = editor.ToControl(event);
  const ZGraphPoint snapped = GetGeometry(editor).GetSnappedValue(pixel);
  // Without Ctrl the distance is what brings the curve to the pointer. It is taken before the
  // points change, while the computer still matches them.
  const double distance = event.Ctrl()
                              ? GetMovement(editor, lastPointer, pixel).y * FineStep * (envelope.MaxY - envelope.MinY)
                              : snapped.y - computer.GetValueAt(snapped.x);
  // Both ends move by the same distance; one that is fixed stays, and the segment tilts.
  for (ControlPoint& point : std::span(envelope.Points).subspan(drag->index, 2))
    if (CanMove(point, ZEnvelope::YFixed)) point.Y += distance;
  const size_t count = envelope.Points.size();
  envelope.ClampPoints();
  // Once points have been removed, the index may name another segment.
  if (envelope.Points.size() != count) drag.reset();
}

void ZEnvelopeGraph::DragSmoothing(const ZGraphEditor& editor, ZPoint pixel) {
  ControlPoint& point = envelope.Points[drag->index];
  const ZEnvelope::Range limits = envelope.GetSmoothingRange(drag->index);
  const bool left = drag->kind == DragKind::SmoothingLeft, both = point.Has(ZEnvelope::LockSides);
  // The fraction runs from the point to the limit on the dragged side: with the point at 4 and a
  // left limit of 2, a pointer at 3 gives 0.5. Beyond the point it is 0, and without room the
  // amount stays as it was.
  const auto amount = GetFraction(GetMapping(editor).ToValueX(pixel.x), point.X, left ? limits.left : limits.right);
  if (amount && (left || both)) point.SmoothX1 = *amount;
  if (amount && (!left || both)) point.SmoothX2 = *amount;
}

bool ZEnvelopeGraph::Release() {
  const std::optional<Drag> ended = std::exchange(drag, std::nullopt);
  if (ended && ended->kind == DragKind::Rectangle)
    for (ControlPoint& point : envelope.Points)
      if (ended->Encloses(point)) point.Flags |= ZEnvelope::Selected;
  if (ended) Write();
  // Taken after Write, so it holds what a following double click will find if nothing else
  // changes.
  afterClick = envelope;
  // The call stands first, because `||` would skip it after a drag.
  return PostPendingChange() || ended;
}

void ZEnvelopeGraph::Draw(const ZGraphEditor& editor, ZPoint pixel, int previousColumn) {
  drag.reset();
  GetGeometry(editor).DrawColumns(envelope, pixel, previousColumn, MaximumPointCount);
  Write();
  NotifyChange();
}

void ZEnvelopeGraph::Erase(const ZGraphEditor& editor, int column, int previousColumn) {
  drag.reset();
  GetGeometry(editor).EraseColumns(envelope, column, previousColumn);
  // Columns without points to erase cause no notification.
  if (envelope == stored) return;
  Write();
  NotifyChange();
}

bool ZEnvelopeGraph::Wheel(const ZGraphEditor& editor, const ZSystemEvent& event) {
  const auto hit = GetGeometry(editor).HitTestSmoothingHandle(editor.ToControl(event));
  if (!hit || envelope.DrawingMode) return false;
  const auto stepped = [&](double amount) {
    return std::clamp(amount + GetWheelSteps(event) * SmoothingStep, 0.0, 1.0);
  };
  // Over a selected point the wheel turns the whole selection, otherwise that point alone.
  for (const int index : envelope.Points[*hit].Has(ZEnvelope::Selected) ? GetSelectedPoints() : std::vector{*hit}) {
    ControlPoint& point = envelope.Points[index];
    point.SmoothX1 = stepped(point.SmoothX1);
    point.SmoothX2 = point.Has(ZEnvelope::LockSides) ? point.SmoothX1 : stepped(point.SmoothX2);
  }
  Write();
  // No button release follows a wheel event, so this is posted whatever ImmediateNotification
  // says.
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
  return true;
}

bool ZEnvelopeGraph::ProcessKey(const ZSystemEvent& event) {
  // Both are used, also when nothing is selected: in a host they would select or delete tracks.
  const bool down = event.Type == ZSystemEvent::KeyDown;
  if (event.KeyCode == 'A' && event.Ctrl()) {
    if (down) Edit(&ZEnvelope::SelectAll, false);  // Ctrl may be released first
    return true;
  }
  if (event.KeyCode == ZKeyCode::Delete) {
    // Tested here because Edit would notify even if nothing was deleted.
    if (!down && envelope.CountSelected() > 0) Edit(&ZEnvelope::DeleteSelected);
    return true;
  }
  return false;
}

std::vector<int> ZEnvelopeGraph::GetSelectedPoints() const {
  std::vector<int> selected;
  for (int i = 0; i < std::ssize(envelope.Points); ++i)
    if (envelope.Points[i].Has(ZEnvelope::Selected)) selected.push_back(i);
  return selected;
}

void ZEnvelopeGraph::RequestMenu(ZGraphEditor& editor, ZPoint pixel) {
  // Starts from the selection. A hit on an unselected point, a handle or a segment replaces it; a
  // hit on a selected point keeps it.
  ZOnEnvelopeMenuParams request{{nullptr, this}, &editor, pixel, GetSelectedPoints(), true};
  if (!envelope.DrawingMode) {
    const EnvelopeGeometry geometry = GetGeometry(editor);
    if (const auto point = geometry.HitTestPoint(pixel)) {
      if (!envelope.Points[*point].Has(ZEnvelope::Selected)) request.points = {*point};
      request.offerInsert = false;
    } else if (const auto curvature = geometry.HitTestCurvatureHandle(pixel)) {
      request.points = {*curvature};
    } else if (const auto smoothing = geometry.HitTestSmoothingHandle(pixel)) {
      request.points = {*smoothing};
    } else if (const auto segment = geometry.HitTestSegment(pixel)) {
      request.points = {*segment, *segment + 1};
    }
  }
  // With neither a hit nor a selection, the menu works on the whole envelope.
  if (request.points.empty()) {
    request.points.resize(envelope.Points.size());
    std::iota(request.points.begin(), request.points.end(), 0);
  }
  if (OnMenu.HasHandlers()) return OnMenu.Fire(std::move(request));
  // Posted, because a load under the open menu may delete the editor that is handling this click.
  GlobalEventProcessor.Post(*this, [this, request] {
    // Compares the pointers without using the old one, as that editor may be gone by now.
    if (GetEditor() == request.editor) ZEnvelopeGraphMenu::Open(*this, request);
  });
}

std::optional<ZStdCursor> ZEnvelopeGraph::GetCursor(ZGraphEditor& editor, ZPoint pixel) {
  const uint8_t keys = ZControl::GetModifierKeys();
  if (!drag && keys & ZKeys::Alt) return {};
  if (!drag && envelope.DrawingMode) return ZStdCursor::Pen;
  // A running drag keeps its cursor even when the pointer leaves the part it holds. Otherwise the
  // cursor shows what a press would drag.
  switch (drag ? drag->kind : FindDrag(editor, pixel).kind) {
    case DragKind::Point:
    case DragKind::Selection:
      return ZStdCursor::Move;
    case DragKind::Curvature:
      return ZStdCursor::Link;
    case DragKind::Segment:
      return ZStdCursor::ArrowUD;
    case DragKind::SmoothingLeft:
    case DragKind::SmoothingRight:
      return ZStdCursor::ArrowLR;
    default:
      return !drag && keys & ZKeys::Ctrl ? ZStdCursor::Pen : ZStdCursor::Arrow;
  }
}
