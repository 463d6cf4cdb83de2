// How an event finds its control. Keys follow FocusChild down from the window, the mouse follows CaptureChild or else
// the child under the pointer. What a child doesn't use is offered to its parent on the way back.
//
// Any handler may delete the control that it was called for, so each step checks that it still lives.

#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/wheel_turn.h"
#include "gui/base/window_system.h"

namespace {

ZSystemEvent PointerEvent(const ZControl& control, ZSystemEvent::Kind type) {
  const ZPoint point = control.GetCursorPosition();
  return {.Type = type, .X = point.x, .Y = point.y, .Keys = ZControl::GetModifierKeys()};
}

bool TakesMouse(const ZControl* control) {
  return control && control->Focusable && control->IsEnabledInTree() && control->IsShowing();
}

/// Hosts play by Enter, move the playhead by arrows and go to markers by digits. In their window, such keys must not
/// work what was clicked last: nobody sees the focus there.
bool IsForHost(const ZControl& window, const ZSystemEvent& event) {
  const ZControl* const focused = window.TopLevel.GetFocusedControl();
  if (!event.IsKey() || !window.IsWindow() || !window.TopLevel.IsEmbedded() || !focused ||
      focused->GetDrawState() & ZDrawState::Focused)
    return false;
  const uint32_t key = event.KeyCode;
  if (key >= ZKeyCode::Left && key <= ZKeyCode::Down) return !focused->StepsByArrows();
  return event.Type == ZSystemEvent::Character || key == ZKeyCode::Enter ||
         (key >= ZKeyCode::PageUp && key <= ZKeyCode::Home);
}

/// Else scrolling would bring a slider under the pointer, and the next notch would change its value.
struct HeldWheelTurn {
  const ZControl* holder;  // only compared: it may be deleted
  WheelTurn turn;

  bool IsHeldAbove(const ZControl& control, const ZSystemEvent& event) const {
    if (!turn.GoesOnWith(event)) return false;
    const ZControl* above = control.Parent;
    while (above && above != holder) above = above->Parent;
    return above;
  }
};
std::optional<HeldWheelTurn> wheelTurn;  // GUI thread

}  // namespace

bool ZControl::DispatchInput(const ZSystemEvent& event) {
  return event.IsMouse() ? DispatchMouse(event) : DispatchKey(event);
}

bool ZControl::DispatchKey(const ZSystemEvent& event) {
  const ZControlRef<> self = this;
  if (GetStyle().PreviewInput(*this, event)) return true;
  if (event.IsKey() && (PreviewInput(FocusChild, event) || !self)) return true;
  // A focused control that was hidden or disabled with nobody to pass the focus to gets no keys.
  const bool toChild =
      event.IsKey() && FocusChild && FocusChild->visible && FocusChild->IsEnabledInTree() && !IsForHost(*this, event);
  if (toChild ? FocusChild->DispatchInput(event) : HandleInput(event)) return true;
  return !self || HandleUnusedInput(event);
}

bool ZControl::DispatchMouse(const ZSystemEvent& event) {
  const ZControlRef<> self = this;
  if (IsWindow() && (event.IsPress() || event.IsDoubleClick())) TopLevel.SetWorksByKeyboard(false);
  // Entering and leaving are told to each control by itself.
  const bool crossing = event.Type == ZSystemEvent::MouseEnter || event.Type == ZSystemEvent::MouseLeave;
  const ZControlRef<> child = crossing ? nullptr : FindChildAt(event.Pos());
  if (!crossing) UpdateHover(child);
  if (!self || GetStyle().PreviewInput(*this, event)) return true;
  if (PreviewInput(child, event)) return !self || HandleUnusedInput(event);

  bool used = false;
  if (CaptureChild && !crossing) {
    used = CaptureChild->DispatchInput(event);
  } else {
    const bool toChild = TakesMouse(child) && !HasMouseCapture();
    if ((toChild && child->DispatchInput(event)) || !self) return true;
    // Two quick clicks on a button are no double click on what holds it: the second comes again as a press.
    if (child && child->Focusable && event.IsDoubleClick()) return false;
    if (!event.IsRelease() || PressedFlag(event)) used = HandleInput(event);
    if (self && !toChild && !crossing) UpdateCursor(ToControl(event));
  }
  if (!self) return true;
  if (event.IsRelease() && IsWindow()) RefreshHover(event.Pos());  // hovering stood still during the capture
  return used || !self || HandleUnusedInput(event);
}

bool ZControl::HandleInput(const ZSystemEvent& event) {
  const bool isWheel = event.Type == ZSystemEvent::MouseWheel;
  if (isWheel && wheelTurn && wheelTurn->IsHeldAbove(*this, event)) return false;
  const ZControlRef<> self = this;
  ProcessMousePress(event);
  const bool used = !self || ProcessInput(event);
  if (isWheel && used) wheelTurn = {this, WheelTurn(event)};
  if (self) ProcessMouseRelease(event, used);
  return used || !self;
}

bool ZControl::HandleUnusedInput(const ZSystemEvent& event) {
  if (ProcessShortcut(OnKeyboardShortcut, event, false)) return true;
  if (IsWindow()) {
    for (size_t i = 0; i < TopLevel.DefaultButtons.size(); i++)
      if (TopLevel.DefaultButtons[i]->ProcessUnhandledInput(event)) return true;
    if (TopLevel.F1Help && event.Type == ZSystemEvent::KeyDown && event.KeyCode == ZKeyCode::F1) {
      ZControl& control = *FindDeepestChildAt(event.Pos());
      control.ShowContextHelp(0, control);
      return true;
    }
  }
  // Only presses on a caption travel up to the window, which then starts to move.
  return event.IsPress() && !CaptionElement && TopLevel.DragByCaptionOnly;
}

bool ZControl::ProcessShortcut(ZOnKeyboardShortcut& shortcuts, const ZSystemEvent& event, bool preview) {
  if (event.Type != ZSystemEvent::KeyDown && event.Type != ZSystemEvent::KeyUp) return false;
  const ZOnKeyboardShortcutParams params{{nullptr, this}, event.KeyCode, event.Keys, event.X, event.Y, preview};
  return event.Type == ZSystemEvent::KeyDown ? shortcuts.Post(GlobalEventProcessor, params) : shortcuts.IsTaken(params);
}

bool ZControl::PreviewInput(ZControl* child, const ZSystemEvent& event) {
  switch (event.Type) {
    case ZSystemEvent::MouseMove:
    case ZSystemEvent::LeftUp:
      if (!TopLevel.IsTracking()) return false;
      TopLevel.TrackDrag();
      if (event.Type == ZSystemEvent::LeftUp) CancelPress();
      return true;
    case ZSystemEvent::KeyDown:
    case ZSystemEvent::KeyUp:
      if (IsWindow()) RefreshCursor();  // modifiers change what a click would do
      return ProcessShortcut(OnKeyboardShortcut, event, true);
    default:
      return false;
  }
}

bool ZControl::TranslateEvent(ZControl& target, ZSystemEvent event) const {
  if (event.IsMouse()) {
    const ZPoint shift = GetScreenPosition() - target.GetScreenPosition();
    event.X += shift.x;
    event.Y += shift.y;
  }
  return target.DispatchInput(event);
}

void ZControl::NotifyHidden() {
  const ZControlRef<> self = this;
  DispatchInput({.Type = ZSystemEvent::Hidden});
  for (size_t i = 0; self && i < Children.size(); i++)
    if (Children[i]->visible) Children[i]->NotifyHidden();
}

ZControl* ZControl::FindDropTarget() {
  if (TopLevel.GetBlockingDialog()) return nullptr;
  ZControl* control = FindDeepestChildAt(GetCursorPosition());
  while (control && !control->AcceptFiles) control = control->Parent;
  return control;
}

bool ZControl::DropFiles(const std::vector<ZString>& paths) {
  ZControl* target = FindDropTarget();
  return target && target->OnDropFiles(paths);
}

bool ZControl::OnDropFiles(const std::vector<ZString>& paths) {
  return Parent && Parent->OnDropFiles(paths);
}

// Capture and hover.

void ZControl::SetMouseCapture() {
  CaptureChild = nullptr;
  for (ZControl* child = this; child->Parent; child = child->Parent) {
    child->Parent->SetMouseChild(child);
    child->Parent->CaptureChild = child;
  }
  if (TopLevel.Native) WindowSystem().SetMouseCapture(*Window, true);
}

void ZControl::ReleaseMouseCapture() {
  for (ZControl* control = Window; control;) control = std::exchange(control->CaptureChild, nullptr);
  if (TopLevel.Native) WindowSystem().SetMouseCapture(*Window, false);
}

void ZControl::SetMouseChild(ZControl* child) {
  if (MouseChild == child) return;
  const ZControlRef<> self = this, next = child;
  if (MouseChild) MouseChild->CancelMouse();
  if (self) MouseChild = next;
}

void ZControl::UpdateHover(ZControl* child) {
  if (CaptureChild || TopLevel.IsTracking() || HasMouseCapture()) return;
  const ZControlRef<> self = this;
  SetMouseChild(child);
  if (self && !Hovered) OnMouseEnter();
}

void ZControl::RefreshHover(ZPoint point) {
  if (CaptureChild || TopLevel.IsTracking() || !IsShowing()) return;
  if (!StyleHitTest(point)) return CancelMouse();
  const ZControlRef<> child = FindChildAt(point);
  UpdateHover(child);
  if (TakesMouse(child)) child->RefreshHover(point);
}

void ZControl::OnMouseEnter() {
  Hovered = true;
  if (Parent) Parent->MouseChild = this;
  DispatchInput(PointerEvent(*this, ZSystemEvent::MouseEnter));
}

void ZControl::OnMouseLeave() {
  const ZControlRef<> self = this;
  if (ZControl* holder = std::exchange(CaptureChild, nullptr)) holder->OnMouseLeave();
  if (self) CancelMouse();
}

void ZControl::CancelMouse() {
  const ZControlRef<> self = this;
  // Asking for the pointer takes round trips to the display, for which a host that closes the editor would wait.
  const bool hadPointer = Parent || Hovered || MouseChild || CaptureChild || HasMouseCapture();
  SetMouseChild(nullptr);
  if (!self) return;
  Hovered = false;
  CaptureChild = nullptr;
  if (Parent && Parent->MouseChild == this) Parent->MouseChild = nullptr;
  DispatchInput(hadPointer ? PointerEvent(*this, ZSystemEvent::MouseLeave)
                           : ZSystemEvent{.Type = ZSystemEvent::MouseLeave, .X = -1, .Y = -1});
}
