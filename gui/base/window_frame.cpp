// A window's place on the screen. Windows have no decorations of the window manager, so moving and resizing are ours.

#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"

namespace {

/// Moves one end of the range from `first` to `last` by a distance, as far as the limits of the length allow.
void DragEdge(int& first, int& last, int distance, bool atStart, bool atEnd, int least, int most) {
  // Both ends are inclusive. For 100 to 299 with the start dragged by 30 and a least length of
  // 180, wanted is 170, length 180 and the new start 120, while 299 stays.
  const int wanted = last - first + 1 + (atStart ? -distance : atEnd ? distance : 0);
  // The least length is applied last and wins if the limits contradict each other. An axis that is
  // not dragged is fitted to its limits too.
  const int length = std::max({std::min(wanted, most), least, 1});
  if (atStart)
    first = last + 1 - length;
  else
    last = first + length - 1;
}

/// The place nearest to `pos` where a window lies in the area. Of one that is larger, the title stays within reach.
ZPoint MoveInside(ZPoint pos, ZPoint size, const ZRect& area) {
  // The left and top limits are applied last, so they win for a window that is too large. In an
  // area from 0 to 999, a width of 1200 gives min(pos, -200) and then 0; a width of 300 allows up
  // to 700.
  return {std::max(std::min(pos.x, area.right + 1 - size.x), area.left),
          std::max(std::min(pos.y, area.bottom + 1 - size.y), area.top)};
}

}  // namespace

void ZTopLevel::SetWindowRect(const ZRect& rect) {
  const ZPoint oldSize = root.GetSize();
  root.Pos = {rect.left, rect.top};
  root.SetSize({rect.Width(), rect.Height()});
  if (!Native) return;
  WindowSystem().SetWindowRect(root, root.GetRectInParent());
  // Comes last, when the native window already has its new rectangle.
  if (root.GetSize() != oldSize) root.OnSizeChanged(oldSize, root.GetSize());
}

void ZTopLevel::SetWindowPosition(ZPoint pos) {
  root.Pos = pos;
  if (Native) WindowSystem().SetWindowRect(root, root.GetRectInParent());
}

// The position is taken over in any case, the size only with apply, and then not below MinSize.
void ZTopLevel::ReadNativeRect(bool apply) {
  const ZRect rect = WindowSystem().GetWindowRect(root);
  root.Pos = {rect.left, rect.top};
  const ZPoint size{rect.Width(), rect.Height()};
  if (!apply || size == root.GetSize()) return;
  if (!root.collapsed) return root.Resize({std::max(size.x, root.MinSize.x), std::max(size.y, root.MinSize.y)});
  // A collapsed window keeps this size apart, so that the size it expands to is not overwritten.
  root.CollapsedSize = size;
  root.UpdateLayout();
}

ZRect ZTopLevel::GetHomeArea() const {
  return owner ? owner->GetWorkArea() : WindowSystem().GetWorkArea(ZControl::GetScreenCursorPosition());
}

// Shrinks the window to the area if need be, then uses the place the user chose or else centers
// it, and finally steps off other windows.
void ZTopLevel::PlaceOnScreen() {
  if (embedded || !Native || IsWindowMaximized()) return;
  const ZRect area = GetHomeArea();
  const ZPoint before = root.GetSize();
  // Never enlarges. In an area 1000 wide, a width of 1500 becomes 1000, or 1200 if MinSize asks
  // for that.
  const ZPoint size{std::min(before.x, std::max(area.Width(), root.MinSize.x)),
                    std::min(before.y, std::max(area.Height(), root.MinSize.y))};
  if (size != before) SetWindowRect(ZRect::FromSize(root.Pos, size));
  // A chosen place that does not touch the area, such as one on another screen, is passed over.
  if (chosenPos && !ZRect::FromSize(*chosenPos, size).Intersect(area).IsEmpty())
    SetWindowPosition(MoveInside(*chosenPos, size, area));
  else
    CenterOnScreen();
  StepAside();
}

// Called for moves by the user, not by the automatic placing, which therefore is not mistaken for
// a choice.
void ZTopLevel::KeepPlace() {
  chosenPos = root.Pos;
}

// Steps diagonally by the height of a title bar until no other shown window has exactly the same
// position. From (100, 100) with a height of 30 it tries (100, 100), (130, 130) and so on. If all
// places are taken, the window stays where it is.
void ZTopLevel::StepAside() {
  constexpr int MostSteps = 20;
  const auto isTaken = [this](ZPoint pos) {
    return std::ranges::any_of(ZWindows::Get()->Windows, [&](const ZControl* other) {
      return other != &root && other->TopLevel.shown && !other->TopLevel.embedded && other->Pos == pos;
    });
  };
  const ZPoint start = root.Pos;
  const ZRect area = GetHomeArea();
  const int titleBar = root.GetStyle().GetCollapsedSize(root).y;
  for (const int step : {titleBar, -titleBar}) {  // down and to the right or, in the screen's corner, back
    for (int i = 0; i < MostSteps; i++) {
      // At the edge of the area, MoveInside turns further steps into the same place; the second
      // direction leads out of there.
      const ZPoint pos = MoveInside(start + ZPoint{i * step, i * step}, root.GetSize(), area);
      if (!isTaken(pos)) return SetWindowPosition(pos);
    }
  }
}

void ZTopLevel::CenterOnScreen() {
  if (embedded || !Native) return;
  const ZRect area = GetHomeArea();
  ZRect middle = area;
  if (owner && owner->TopLevel.shown)  // over the window that it belongs to, wherever the host has put that
    middle = ZRect::FromSize(owner->GetScreenPosition(), owner->GetSize());
  const ZPoint size = root.GetSize();
  const ZPoint pos{(middle.left + middle.right) / 2 - size.x / 2, (middle.top + middle.bottom) / 2 - size.y / 2};
  // An owner may hang over the edge of the screen, but the window centered on it must not.
  SetWindowPosition(MoveInside(pos, size, area));
}

bool ZTopLevel::IsWindowMaximized() const {
  return Native && WindowSystem().IsMaximized(root);
}

void ZTopLevel::Maximize() {
  if (!ResizableX && !ResizableY) return;
  root.CancelPress();
  WindowSystem().Maximize(root);
}

void ZTopLevel::Restore() {
  if (!ResizableX && !ResizableY) return;
  root.CancelPress();
  WindowSystem().Restore(root);
}

void ZTopLevel::ToggleMaximize() {
  IsWindowMaximized() ? Restore() : Maximize();
}

bool ZTopLevel::CanMinimize() const {
  // A window manager takes the host's window away together with a window that belongs to it.
  const ZTopLevel* window = this;
  while (!window->embedded && window->owner) window = &window->owner->TopLevel;
  return !window->embedded;
}

// A dialog takes its owner along, and so on up to the first window that is not a dialog. Left
// behind, the owner would be blocked by a dialog that is out of sight.
void ZTopLevel::Minimize() {
  if (!CanMinimize()) return;
  for (ZControl* window = &root; window; window = window->TopLevel.dialog ? window->TopLevel.owner : nullptr) {
    window->CancelPress();
    WindowSystem().Minimize(*window);
  }
}

// Returns the edges to drag as bits, or 0. Near a corner the grip is four times as wide: with a
// FrameGripSize of 5, the point (15, 3) gives Left and Top, but (100, 3) in a window of 400 by 300
// gives Top alone.
uint8_t ZTopLevel::HitTestFrame(ZPoint point) const {
  if (root.collapsed || WindowShape || IsWindowMaximized()) return 0;
  const ZPoint size = root.GetSize();
  const int cornerGrip = 4 * FrameGripSize;
  const bool nearCorner =
      std::min(point.x, size.x - point.x) <= cornerGrip && std::min(point.y, size.y - point.y) <= cornerGrip;
  const int grip = nearCorner ? cornerGrip : FrameGripSize;
  const auto edge = [&](int position, int length, uint8_t first, uint8_t last) -> uint8_t {
    // The far edge is tested first, so it wins where a small window has overlapping grips. An
    // embedded window has no near edges, since FollowPointer changes only its size.
    if (position > length - grip) return last;
    return position < grip && !embedded ? first : 0;
  };
  const uint8_t edges = (ResizableX ? edge(point.x, size.x, ZFrameEdge::Left, ZFrameEdge::Right) : 0) |
                        (ResizableY ? edge(point.y, size.y, ZFrameEdge::Top, ZFrameEdge::Bottom) : 0);
  // A child that reaches to the border keeps its clicks.
  return edges && !root.FindChildAt(point) ? edges : 0;
}

bool ZControl::ProcessUnhandledInput(const ZSystemEvent& event) {
  if (event.Type != ZSystemEvent::LeftDown || !IsWindow()) return false;
  // Edges come before moving, or a press on the frame of a movable window would move it.
  if (const uint8_t edges = TopLevel.HitTestFrame(event.Pos())) {
    TopLevel.BeginResize(event.Pos(), edges);
    return true;
  }
  if (!TopLevel.IsMovable()) return false;
  if (TopLevel.DragByCaptionOnly && !GetStyle().IsOnCaption(*this, event.Pos())) return false;
  TopLevel.BeginMove(event.Pos());
  return true;
}

void ZTopLevel::BeginResize(ZPoint point, uint8_t edges) {
  BeginDrag(point, edges);
}

void ZTopLevel::BeginMove(ZPoint point) {
  BeginDrag(point, 0);
}

void ZTopLevel::BeginDrag(ZPoint point, uint8_t edges) {
  if (IsWindowMaximized()) return;
  root.ReleaseMouseCapture();
  // The position may be out of date if the window manager moved the window, and the whole drag is
  // reckoned from it. The size is left alone.
  ReadNativeRect(false);
  frameDrag = {edges, point, root.GetRectInParent()};
  tracking = true;
  root.SetMouseCapture();
}

// The position in an event is of no use here: the window may have moved since the event was made.
void ZTopLevel::TrackDrag() {
  FollowPointer();
  // A mere click on the title must not turn an automatic place into a chosen one.
  if (root.Pos != ZPoint{frameDrag.start.left, frameDrag.start.top}) KeepPlace();
}

// The corner is where the top left would be if the grabbed point had followed the pointer.
// Resizing starts from the rectangle at the press each time, so nothing adds up, and an edge held
// back by a limit meets the pointer again on the way back.
void ZTopLevel::FollowPointer() {
  const ZPoint corner = ZControl::GetScreenCursorPosition() - frameDrag.grab;
  const uint8_t edges = frameDrag.edges;
  if (!edges) return SetWindowPosition(corner);
  ZRect rect = frameDrag.start;
  const ZPoint least = root.MinSize, most = root.MaxSize, moved = corner - ZPoint{rect.left, rect.top};
  DragEdge(rect.left, rect.right, moved.x, edges & ZFrameEdge::Left, edges & ZFrameEdge::Right, least.x, most.x);
  DragEdge(rect.top, rect.bottom, moved.y, edges & ZFrameEdge::Top, edges & ZFrameEdge::Bottom, least.y, most.y);
  if (embedded)
    root.Resize({rect.Width(), rect.Height()});
  else
    SetWindowRect(rect);
}
