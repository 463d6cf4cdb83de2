// Input goes first to the navigation gestures, then to the graphs, and what is left zooms and scrolls.

#include <cmath>

#include "gui/base/unsteady_hand.h"
#include "gui/graphs/graph_editor.h"
#include "gui/widgets/zoomer.h"

bool ZGraphEditor::ProcessInput(const ZSystemEvent& event) {
  if (event.IsMouse() && event.Type != ZSystemEvent::MouseLeave) {
    const std::optional<ZPoint> before = std::exchange(pointer, ToControl(event));
    if (HoverReadout && before != pointer) Invalidate();
  }
  // A click with the wheel lets the drag go on.
  const bool isMeanwhile = LeftPressed && event.Press.button == ZKeys::MiddleButton;
  if ((event.IsPress() || event.IsDoubleClick()) && !isMeanwhile) LetGo();
  if (Navigate(event)) return true;
  const bool isWheel = event.Type == ZSystemEvent::MouseWheel;
  const bool zoomsOn = isWheel && !LeftPressed && zoomTurn && zoomTurn->GoesOnWith(event);
  if (!zoomsOn && OfferToGraphs(event)) {
    if (event.IsMouse()) ZControl::ProcessInput(event);
    return true;
  }
  if (event.IsKey()) return ProcessKey(event);
  if (!isWheel) return ZControl::ProcessInput(event);
  if (LeftPressed) return true;  // what is dragged would jump
  ZoomAt(ToControl(event), GetWheelSteps(event) >= 0);
  zoomTurn.emplace(event);
  return true;
}

bool ZGraphEditor::Navigate(const ZSystemEvent& event) {
  const ZPoint point = ToControl(event);
  const ZGraphPoint at = GetViewMapping().ToValue(point);
  const bool mayBegin = ZoomerX.IsVisible() && ZoomerY.IsVisible() && event.Alt() && area.Contains(point.x, point.y);

  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      if (!mayBegin) return false;
      gesturePress = event.Press.number;
      gesture = event.Ctrl() ? Gesture::Pan : Gesture::ZoomRectangle;
      gestureStart = gestureEnd = at;
      break;

    case ZSystemEvent::LeftDoubleClick:
    case ZSystemEvent::RightDoubleClick:
      // The graphs don't see it: they would take it for the double click that adds a point.
      // Alt may be let go between its halves.
      if (!mayBegin && event.Press.number != gesturePress) return false;
      ZoomAt(point, event.Type == ZSystemEvent::RightDoubleClick);
      break;

    case ZSystemEvent::MouseMove:
      if (gesture == Gesture::None) return false;
      gestureEnd = at;
      if (gesture == Gesture::Pan) {  // what was pressed comes under the pointer, as far as the view's ends allow
        const ZGraphPoint shift = gestureStart - at;
        SetView({view.MinX + shift.x, view.MaxX + shift.x, view.MinY + shift.y, view.MaxY + shift.y});
      }
      break;

    case ZSystemEvent::LeftUp:
      if (gesture == Gesture::None) return false;
      if (std::exchange(gesture, Gesture::None) == Gesture::ZoomRectangle) {
        const auto [left, right] = std::minmax(gestureStart.x, gestureEnd.x);
        const auto [bottom, top] = std::minmax(gestureStart.y, gestureEnd.y);
        const ZGraphPoint size = GetViewMapping().ToPixel({right, bottom}) - GetViewMapping().ToPixel({left, top});
        const bool isClick = std::max(size.x, size.y) < ScaleX(UnsteadyHand) + 0.5;
        if (!isClick && left < right && bottom < top) SetView({left, right, bottom, top});
      }
      break;

    default:
      return false;
  }
  Invalidate();
  return true;
}

bool ZGraphEditor::OfferToGraphs(const ZSystemEvent& event) {
  if (area.IsEmpty()) return false;
  const bool isPress = event.IsPress() || event.IsDoubleClick();
  ZGraph* const holder = GetHeldGraph();
  if (event.IsRelease()) {
    // A hand that drags with the left button meanwhile asks for no menu.
    if (!holder || (event.Type == ZSystemEvent::RightUp && event.Press.button != ZKeys::RightButton)) return false;
    Invalidate();
  }
  if (holder && event.IsMouse() && !isPress) return holder->ProcessInput(*this, event);
  const ZPoint point = ToControl(event);
  if ((isPress || event.Type == ZSystemEvent::MouseWheel) && !GetInputArea().Contains(point.x, point.y)) return false;
  // By index: a graph may run a menu, during which the list can change.
  for (size_t i = 0; i < graphs.size(); ++i) {
    ZGraph* const graph = graphs[i];
    if (!graph->Active || !graph->Visible || !graph->ProcessInput(*this, event)) continue;
    if (isPress && std::ranges::count(graphs, graph)) held = graph;
    return true;
  }
  return false;
}

bool ZGraphEditor::ProcessKey(const ZSystemEvent& event) {
  // Hosts use these keys with a modifier, too.
  if (TopLevel.IsEmbedded() && (event.Ctrl() || event.Alt())) return ZControl::ProcessInput(event);
  if (event.Type == ZSystemEvent::Character) {
    if (event.Char < '0' || event.Char > '9' || !(ZoomerX.IsVisible() || ZoomerY.IsVisible())) return false;
    const double fraction = std::pow(0.75, event.Char == '0' ? 9 : event.Char - '1');
    for (ZZoomer* zoomer : {&ZoomerX, &ZoomerY})
      if (zoomer->IsVisible()) zoomer->SetZoomRatio(fraction, true);
    return true;
  }

  const uint32_t key = event.KeyCode;
  if (key < ZKeyCode::Left || key > ZKeyCode::Down) return ZControl::ProcessInput(event);
  if (event.Type == ZSystemEvent::KeyDown) {
    ZZoomer& zoomer = key == ZKeyCode::Left || key == ZKeyCode::Right ? ZoomerX : ZoomerY;
    if (key == ZKeyCode::Left || key == ZKeyCode::Up)
      zoomer.LineStepBack();
    else
      zoomer.LineStepForward();
  }
  return true;
}

void ZGraphEditor::LetGo() {
  if (ZGraph* const graph = std::exchange(held, nullptr)) graph->CancelPress(*this);
}

void ZGraphEditor::CancelPress() {
  if (std::exchange(gesture, Gesture::None) != Gesture::None || held) Invalidate();
  LetGo();
  ZControl::CancelPress();
}

void ZGraphEditor::CancelMouse() {
  if (std::exchange(pointer, std::nullopt)) Invalidate();  // graphs may show what was under it
  ZControl::CancelMouse();
}

ZCursorChoice ZGraphEditor::GetCursor(ZPoint point) {
  if (gesture != Gesture::None) return gesture == Gesture::Pan ? ZStdCursor::Move : ZStdCursor::Cross;
  const ZGraph* const holder = GetHeldGraph();
  for (ZGraph* graph : graphs) {
    if (!graph->Active || !graph->Visible || (holder && holder != graph)) continue;
    if (const auto cursor = graph->GetCursor(*this, point)) return *cursor;
  }
  const uint8_t keys = GetModifierKeys();
  if (keys & ZKeys::Alt && (ZoomerX.IsVisible() || ZoomerY.IsVisible()))
    return keys & ZKeys::Ctrl ? ZStdCursor::Move : ZStdCursor::Cross;
  return ZControl::GetCursor(point);
}
