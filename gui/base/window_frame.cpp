// A window's place on the screen. Windows have no decorations of the window manager, so moving and resizing are ours.

#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"

namespace {

/// Moves one end of the range from `first` to `last` to the pointer, as far as the limits of the length allow.
void DragEdge(int& first, int& last, int pointer, bool atStart, bool atEnd, int least, int most) {
  const int wanted = atStart ? last + 1 - pointer : atEnd ? pointer - first : last - first + 1;
  const int length = std::max({std::min(wanted, most), least, 1});
  if (atStart)
    first = last + 1 - length;
  else
    last = first + length - 1;
}

}  // namespace

void ZControl::SetWindowRect(const ZRect& rect) {
  ZControl& window = *Window;
  const ZPoint oldSize = window.GetSize();
  window.Pos = {rect.left, rect.top};
  window.SetSize({rect.Width(), rect.Height()});
  if (!window.Native) return;
  WindowSystem().SetWindowRect(window, window.GetRectInParent());
  if (window.GetSize() != oldSize) window.OnSizeChanged(oldSize, window.GetSize());
}

void ZControl::SetWindowPosition(ZPoint pos) {
  Window->Pos = pos;
  if (Window->Native) WindowSystem().SetWindowRect(*Window, Window->GetRectInParent());
}

void ZControl::ReadNativeRect(bool apply) {
  const ZRect rect = WindowSystem().GetWindowRect(*this);
  Pos = {rect.left, rect.top};
  const ZPoint size{rect.Width(), rect.Height()};
  if (!apply || size == GetSize()) return;
  if (!Collapsed) return Resize({std::max(size.x, MinSize.x), std::max(size.y, MinSize.y)});
  CollapsedSize = size;
  UpdateLayout();
}

void ZControl::CenterOnScreen() {
  if (Embedded || !Native) return;
  const ZRect area = Owner ? Owner->GetWorkArea() : WindowSystem().GetWorkArea(GetScreenCursorPosition());
  ZRect middle = area;
  if (Owner && Owner->Window->Shown)  // over the window that it belongs to, wherever the host has put that
    middle = ZRect::FromSize(Owner->Window->GetScreenPosition(), Owner->Window->GetSize());
  // Of a window larger than the screen, the caption stays within reach.
  const auto place = [](int first, int last, int length, int areaFirst, int areaLast) {
    return std::max(std::min((first + last) / 2 - length / 2, areaLast + 1 - length), areaFirst);
  };
  const ZPoint size = GetSize();
  SetWindowPosition({place(middle.left, middle.right, size.x, area.left, area.right),
                     place(middle.top, middle.bottom, size.y, area.top, area.bottom)});
}

bool ZControl::IsWindowMaximized() const {
  return Window->Native && WindowSystem().IsMaximized(*Window);
}

void ZControl::Maximize() {
  if (!Window->ResizableX && !Window->ResizableY) return;
  Window->CancelPress();
  WindowSystem().Maximize(*Window);
}

void ZControl::Restore() {
  if (!Window->ResizableX && !Window->ResizableY) return;
  Window->CancelPress();
  WindowSystem().Restore(*Window);
}

void ZControl::ToggleMaximize() {
  IsWindowMaximized() ? Restore() : Maximize();
}

bool ZControl::CanMinimize() const {
  const ZControl* window = Window;
  while (!window->Embedded && window->Dialog && window->Owner) window = window->Owner;
  return !window->Embedded;
}

void ZControl::Minimize() {
  if (!CanMinimize()) return;
  for (ZControl* window = Window; window; window = window->Dialog ? window->Owner : nullptr) {
    window->CancelPress();
    WindowSystem().Minimize(*window);
  }
}

uint8_t ZControl::HitTestFrame(ZPoint point) const {
  if (Collapsed || WindowShape || IsWindowMaximized()) return 0;
  const ZPoint size = GetSize();
  const int cornerGrip = 4 * FrameGripSize;
  const bool nearCorner =
      std::min(point.x, size.x - point.x) <= cornerGrip && std::min(point.y, size.y - point.y) <= cornerGrip;
  const int grip = nearCorner ? cornerGrip : FrameGripSize;
  const auto edge = [&](int position, int length, uint8_t first, uint8_t last) -> uint8_t {
    if (position > length - grip) return last;
    return position < grip && !Embedded ? first : 0;
  };
  const uint8_t edges = (ResizableX ? edge(point.x, size.x, ZFrameEdge::Left, ZFrameEdge::Right) : 0) |
                        (ResizableY ? edge(point.y, size.y, ZFrameEdge::Top, ZFrameEdge::Bottom) : 0);
  return edges && !FindChildAt(point) ? edges : 0;
}

bool ZControl::ProcessUnhandledInput(const ZSystemEvent& event) {
  if (event.Type != ZSystemEvent::LeftDown || !IsWindow()) return false;
  if (const uint8_t edges = HitTestFrame(event.Pos())) {
    BeginResize(event.Pos(), edges);
    return true;
  }
  if (!IsMovable() || (DragByCaptionOnly && !GetStyle().IsOnCaption(*this, event.Pos()))) return false;
  BeginMove(event.Pos());
  return true;
}

void ZControl::BeginResize(ZPoint point, uint8_t edges) {
  BeginDrag(point, edges);
}

void ZControl::BeginMove(ZPoint point) {
  BeginDrag(point, 0);
}

void ZControl::BeginDrag(ZPoint point, uint8_t edges) {
  if (IsWindowMaximized()) return;
  ReleaseMouseCapture();
  ReadNativeRect(false);
  frameDrag = {edges, point, GetRectInParent()};
  Tracking = true;
  SetMouseCapture();
}

// The position in an event is of no use here: the window may have moved since the event was made.
void ZControl::TrackDrag() {
  const ZPoint pointer = GetScreenCursorPosition();
  const uint8_t edges = frameDrag.edges;
  if (!edges) return SetWindowPosition(pointer - frameDrag.grab);
  ZRect rect = frameDrag.start;
  DragEdge(rect.left, rect.right, pointer.x, edges & ZFrameEdge::Left, edges & ZFrameEdge::Right, MinSize.x, MaxSize.x);
  DragEdge(rect.top, rect.bottom, pointer.y, edges & ZFrameEdge::Top, edges & ZFrameEdge::Bottom, MinSize.y, MaxSize.y);
  if (Embedded)
    Resize({rect.Width(), rect.Height()});
  else
    SetWindowRect(rect);
}
