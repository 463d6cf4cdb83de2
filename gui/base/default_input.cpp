// What every control does with input: the click protocol around ProcessInput, focus keys, and the cursor.

#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"

namespace {

/// 0 left, 1 right, 2 middle: presses, releases and double clicks are each numbered in this order.
int ButtonOf(const ZSystemEvent& event) {
  return event.Type % 3;
}

// The test uses the control's own coordinates, while the click carries those of the event. A
// button released outside the control therefore gives no click.
void PostIfInside(ZControl& control, ZEvent<ZOnClickParams>& click, const ZSystemEvent& event) {
  const ZPoint point = control.ToControl(event);
  if (control.BorderRect.Contains(point.x, point.y))
    click.Post(GlobalEventProcessor, {{nullptr, &control}, event.X, event.Y});
}

void ShowFeedback(ZControl& control) {
  if (control.ShowsPressed && !control.Transparent) control.Invalidate();
}

}  // namespace

// Returns a reference, so that press and release can set and clear the flag of whichever button
// the event names.
bool& ZControl::PressedFlag(const ZSystemEvent& event) {
  return *std::array{&LeftPressed, &RightPressed, &MiddlePressed}[ButtonOf(event)];
}

void ZControl::ProcessMousePress(const ZSystemEvent& event) {
  if (event.IsPress() || event.IsDoubleClick()) {
    // SetFocus sends focus events, whose handlers may destroy this control. Nothing of it may be
    // touched before the check below.
    const ZControlRef<> self = this;
    if (event.IsPress()) SetFocus();
    if (!self) return;
    const bool leftPress = event.Type == ZSystemEvent::LeftDown;
    if (leftPress && Clickable) PostIfInside(*this, OnPress, event);
    // NoCapture concerns the left button only; the others capture the mouse regardless.
    if (!leftPress || !NoCapture) SetMouseCapture();
    PressedFlag(event) = true;
    ShowFeedback(*this);
  } else if (event.Type == ZSystemEvent::MouseEnter) {
    ShowFeedback(*this);
  } else if (event.Type == ZSystemEvent::FocusGained || event.Type == ZSystemEvent::FocusLost) {
    if (!Transparent) Invalidate();
  } else if (event.Type == ZSystemEvent::WindowFocus) {
    TopLevel.active = event.Activated;
    if (TopLevel.IsActive()) {
      RefreshCursor();
    } else {  // the release of a held key goes to another window
      const auto cancelKey = [](ZControl* control) {
        // A control that holds the mouse capture is pressed by the mouse, not by a key, and keeps
        // its press.
        if (control && !control->HasMouseCapture()) control->CancelPress();
      };
      cancelKey(TopLevel.GetFocusedControl());
      for (size_t i = 0; i < TopLevel.DefaultButtons.size(); i++)
        if (TopLevel.DefaultButtons[i] != this) cancelKey(TopLevel.DefaultButtons[i]);
    }
  }
}

void ZControl::ProcessMouseRelease(const ZSystemEvent& event, bool used) {
  const auto letGo = [&] {
    PressedFlag(event) = false;
    // The capture lasts until the last button is up: with left and right held, releasing the right
    // one keeps it.
    if (!LeftPressed && !RightPressed && !MiddlePressed) ReleaseMouseCapture();
    ShowFeedback(*this);
  };
  if (event.IsRelease()) {
    // Read before letGo clears it. Without a recorded press, the release posts no click.
    const bool pressed = PressedFlag(event);  // not when a window that opened meanwhile has cancelled the press
    letGo();
    if (pressed) PostIfInside(*this, *std::array{&OnClick, &OnRightClick, &OnMiddleClick}[ButtonOf(event)], event);
  } else if (event.IsDoubleClick()) {
    PostIfInside(*this, *std::array{&OnDoubleClick, &OnRightDoubleClick, &OnMiddleDoubleClick}[ButtonOf(event)], event);
    if (!used) letGo();  // it comes again as a press, and only the control that takes that one is pressed
  } else if (event.Type == ZSystemEvent::MouseLeave) {
    // Clears the flags, so that a later release posts no click.
    CancelPress();
    ShowFeedback(*this);
  } else if (event.Type == ZSystemEvent::FocusLost || event.Type == ZSystemEvent::Hidden) {
    CancelPress();
  }
}

void ZControl::CancelPress() {
  // Only a window has its frame drag ended here; for other controls the exchange is not even
  // evaluated.
  const bool endsFrameDrag = IsWindow() && std::exchange(TopLevel.tracking, false);
  if (HasMouseCapture() || endsFrameDrag) ReleaseMouseCapture();
  // Must come before the flags are cleared, as they tell whether there was a press to redraw.
  if (LeftPressed || RightPressed || MiddlePressed) ShowFeedback(*this);
  LeftPressed = RightPressed = MiddlePressed = false;
}

void ZControl::CancelPressesInTree() {
  CancelPress();
  for (size_t i = 0; i < Children.size(); i++) Children[i]->CancelPressesInTree();
}

bool ZControl::ProcessInput(const ZSystemEvent& event) {
  if (event.Type == ZSystemEvent::WindowFocus) {
    // A dialog that has itself opened another dialog stays open when it loses activation to that
    // one.
    if (!event.Activated && TopLevel.CloseOnDeactivate && TopLevel.IsDialog() && !TopLevel.FindShownDialog())
      TopLevel.Close(TopLevel.ResultWhenLeft);
    return false;
  }
  if (event.Type != ZSystemEvent::KeyDown && event.Type != ZSystemEvent::KeyUp) return false;
  const bool down = event.Type == ZSystemEvent::KeyDown;
  const auto moveFocus = [&](bool back) {
    // The key's release counts as used too, but moves nothing; only the press switches to keyboard
    // operation and passes the focus on.
    if (!down) return true;
    TopLevel.SetWorksByKeyboard(true);
    back ? PassFocusBack() : PassFocus();
    return true;
  };
  switch (event.KeyCode) {
    case ZKeyCode::Tab:
      return moveFocus(event.Shift());
    case ZKeyCode::Left:
    case ZKeyCode::Up:
    case ZKeyCode::Right:
    case ZKeyCode::Down:
      // In hosts these keys move the playhead or choose a track.
      if (!TopLevel.IsDialog() && !TopLevel.TakesHostKey(event.Keys)) return false;
      return moveFocus(event.KeyCode == ZKeyCode::Left || event.KeyCode == ZKeyCode::Up);
    case ZKeyCode::Escape:
      if (!TopLevel.CloseOnEscape) return false;
      if (!down) return true;
      // With a drag or a left press under way, Escape cancels the presses in the whole window and
      // leaves it open. Only the next one can close it.
      if (Window->CaptureChild || Window->LeftPressed || TopLevel.IsTracking())
        Window->CancelPressesInTree();  // it ends only the drag
      else
        TopLevel.CloseIfAllowed();
      return true;
    default:
      return false;
  }
}

ZCursorChoice ZControl::GetCursor(ZPoint point) {
  if (IsWindow()) {
    // Left or right together with top or bottom is a corner and gets the Size cursor; a single
    // edge gets the arrow along its axis.
    const uint8_t edges = TopLevel.HitTestFrame(point);
    const bool across = edges & (ZFrameEdge::Left | ZFrameEdge::Right);
    if (edges & (ZFrameEdge::Top | ZFrameEdge::Bottom)) return across ? ZStdCursor::Size : ZStdCursor::ArrowUD;
    return across ? ZStdCursor::ArrowLR : ZStdCursor::Arrow;
  }
  if (Clickable) return ZStdCursor::Link;
  // A transparent control shows its parent's cursor. The point goes to window coordinates first:
  // with AbsPos 30, 40 the point 5, 5 becomes 35, 45, which is then converted for the parent.
  return Transparent ? Parent->GetCursor(Parent->ToControl(point + AbsPos)) : ZStdCursor::Arrow;
}

void ZControl::UpdateCursor(ZPoint point) {
  if (!TopLevel.Native) return;
  ZCursorChoice choice;
  // A negative override means none. Without one, an inactive window gets the default choice,
  // unless it takes input when inactive.
  if (const int forced = WindowSystem().GetCursorOverride(); forced >= 0)
    choice = static_cast<ZStdCursor>(forced);
  else if (TopLevel.IsActive() || Window->InputWhenInactive)
    choice = GetCursor(point);
  // A cursor of the control's own goes before the standard one of the style.
  if (const ZCursor* cursor = choice.own ? choice.own : GetStyle().GetCursor(choice.standard))
    WindowSystem().SetCursor(*Window, *cursor);
}

void ZControl::RefreshCursor() {
  if (!TopLevel.Native || !TopLevel.IsShown()) return;
  const ZPoint point = GetCursorPosition();
  if (!StyleHitTest(point)) return;
  ZControl* control = this;
  while (control->CaptureChild) control = control->CaptureChild;
  if (!control->HasMouseCapture()) control = FindDeepestChildAt(point);
  control->UpdateCursor(control->ToControl(point));
}

// Without a native window the answer is -1, -1.
ZPoint ZControl::GetCursorPosition() const {
  return TopLevel.Native ? WindowSystem().GetCursorPosition(*Window) : ZPoint{-1, -1};
}

// Takes a point relative to this control and answers false, moving nothing, in tablet mode or
// without a native window.
bool ZControl::SetCursorPosition(ZPoint point) {
  return !TabletMode && TopLevel.Native && WindowSystem().SetCursorPosition(*Window, point + AbsPos);
}

ZPoint ZControl::GetScreenCursorPosition() {
  return WindowSystem().GetScreenCursorPosition();
}

uint8_t ZControl::GetModifierKeys() {
  return WindowSystem().GetKeyState();
}
