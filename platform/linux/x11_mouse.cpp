#include "platform/linux/x11_mouse.h"

#include <X11/extensions/XInput2.h>

#include <cstdlib>

namespace {

constexpr uint32_t DoubleClickMilliseconds = 500;
constexpr int DoubleClickPixels = 4;
constexpr int WheelNotch = 120;
constexpr int TrialPixels = 200;
constexpr uint8_t Buttons = RawInput::Left | RawInput::Middle | RawInput::Right;

uint8_t ToRawButton(unsigned button) {
  return button == Button1   ? RawInput::Left
         : button == Button2 ? RawInput::Middle
         : button == Button3 ? RawInput::Right
                             : 0;
}

bool HasAbsoluteMotion(const XIDeviceInfo& device) {
  return std::ranges::any_of(std::span(device.classes, device.num_classes), [](const XIAnyClassInfo* info) {
    const auto& valuator = *reinterpret_cast<const XIValuatorClassInfo*>(info);
    return info->type == XIValuatorClass && valuator.number == 0 && valuator.mode == XIModeAbsolute;
  });
}

/// Whether the pointer follows a device that tells places, such as a pen, or that of a virtual machine or of a Wayland
/// session.
bool IsPointerAbsolute(Display* display) {
  int pointer = 0, count = 0;
  XIGetClientPointer(display, None, &pointer);
  const std::unique_ptr<XIDeviceInfo, void (*)(XIDeviceInfo*)> devices(XIQueryDevice(display, XIAllDevices, &count),
                                                                       XIFreeDeviceInfo);
  return devices && std::ranges::any_of(std::span(devices.get(), count), [&](const XIDeviceInfo& device) {
           // Wayland's has a second device beside it, whose motions are said to be relative.
           return std::string_view(device.name).starts_with("xwayland-pointer") ||
                  (device.deviceid == pointer && HasAbsoluteMotion(device));
         });
}

/// Whether the queue holds a motion event from the given request or later. The queue stays as it is.
bool IsMotionQueued(Display* display, unsigned long serial) {
  struct Search {
    unsigned long serial;
    bool found = false;
  } search{serial};
  const auto inspect = [](Display*, XEvent* event, XPointer argument) -> Bool {
    auto& state = *reinterpret_cast<Search*>(argument);
    state.found |= event->type == MotionNotify && event->xmotion.serial >= state.serial;
    return False;
  };
  XEvent unused;
  XCheckIfEvent(display, &unused, inspect, reinterpret_cast<XPointer>(&search));
  return search.found;
}

void Shift(auto& event, NativePoint distance) {
  event.x += distance.x, event.x_root += distance.x;
  event.y += distance.y, event.y_root += distance.y;
}

}  // namespace

uint8_t ToRawKeys(unsigned state) {
  constexpr std::pair<unsigned, uint8_t> Bits[] = {{Button1Mask, RawInput::Left},  {Button2Mask, RawInput::Middle},
                                                   {Button3Mask, RawInput::Right}, {ControlMask, RawInput::Ctrl},
                                                   {Mod1Mask, RawInput::Alt},      {ShiftMask, RawInput::Shift}};
  uint8_t keys = 0;
  for (const auto& [mask, key] : Bits)
    if (state & mask) keys |= key;
  return keys;
}

X11Mouse::X11Mouse(X11Connection& x) : x(x) {
  int extension = 0, firstEvent = 0, firstError = 0;
  int major = 2, minor = 2;  // from 2.1 on, raw events also come while another program has grabbed the pointer
  if (!XQueryExtension(x.display, "XInputExtension", &extension, &firstEvent, &firstError) ||
      XIQueryVersion(x.display, &major, &minor) != Success)
    return;
  rawExtension = extension;
  unsigned char bits[XIMaskLen(XI_RawButtonPress)] = {};
  XISetMask(bits, XI_RawButtonPress);
  XIEventMask mask{XIAllMasterDevices, sizeof bits, bits};
  XISelectEvents(x.display, x.root, &mask, 1);
}

std::optional<Time> X11Mouse::ReadRawPress(XEvent& event) {
  XGenericEventCookie& cookie = event.xcookie;
  if (cookie.extension != rawExtension || cookie.evtype != XI_RawButtonPress || !XGetEventData(x.display, &cookie))
    return {};
  const auto& raw = *static_cast<XIRawEvent*>(cookie.data);
  const auto time = ToRawButton(raw.detail) ? std::optional(raw.time) : std::nullopt;
  XFreeEventData(x.display, &cookie);
  return time;
}

Window X11Mouse::FindQueuedPress(Time time) {
  struct Search {
    Time time;
    Window found;
  } search{time, 0};
  const auto look = [](Display*, XEvent* event, XPointer data) -> Bool {
    auto& search = *reinterpret_cast<Search*>(data);
    if (!search.found && event->type == ButtonPress && event->xbutton.time == search.time)
      search.found = event->xbutton.window;
    return False;  // the event stays in the queue
  };
  XEvent unused;
  XCheckIfEvent(x.display, &unused, look, reinterpret_cast<XPointer>(&search));
  return search.found;
}

Window X11Mouse::TakeFirstClick(const XButtonEvent& event) {
  const std::optional<XButtonEvent> first = std::exchange(firstClick, event);
  const bool isDouble = first && first->button == event.button &&
                        static_cast<uint32_t>(event.time - first->time) <= DoubleClickMilliseconds &&
                        std::abs(event.x_root - first->x_root) <= DoubleClickPixels &&
                        std::abs(event.y_root - first->y_root) <= DoubleClickPixels;
  if (!isDouble) return 0;
  firstClick.reset();  // a third press starts anew
  return first->window;
}

// A drag is no first half of a double click. Its place doesn't tell: a warp may have put the pointer back.
bool X11Mouse::Follow(NativePoint pointer) {
  const NativePoint from = std::exchange(delivered, pointer);
  dragged = {dragged.x + pointer.x - from.x, dragged.y + pointer.y - from.y};
  if (heldIn && std::max(std::abs(dragged.x), std::abs(dragged.y)) > DoubleClickPixels) firstClick.reset();
  return pointer != from;
}

void X11Mouse::DeliverButton(XButtonEvent event, WindowEvents& events) {
  if (event.type == ButtonRelease && heldIn == event.window && !DeliverOvertakenMotion(event, events)) return;
  if (event.type == ButtonPress) PlaceLatePress(event);
  RawInput input{.position = {event.x, event.y}, .keys = ToRawKeys(event.state), .button = ToRawButton(event.button)};
  if (event.type == ButtonPress && (event.button == Button4 || event.button == Button5)) {
    input.type = RawInput::Type::Wheel;
    input.wheel = event.button == Button4 ? WheelNotch : -WheelNotch;
  } else if (!input.button) {
    return;
  } else if (event.type == ButtonPress) {
    const Window first = TakeFirstClick(event);
    // The first half of this double click has opened or closed a window. The second isn't meant for what is here now.
    if (first && first != event.window) return;
    input.type = first ? RawInput::Type::DoubleClick : RawInput::Type::Press;
    input.keys |= input.button;
    heldIn = event.window;
    delivered = {event.x_root, event.y_root};
    dragged = {};
    isAbsolute.reset();
  } else {
    input.type = RawInput::Type::Release;
    input.keys &= ~input.button;
    if (!(input.keys & Buttons)) Forget(heldIn);
  }
  events.Input(input);
}

// On a busy machine, a warp may come when the next stroke has already begun. That belongs where the pointer was put
// back, unless the user has moved on meanwhile: then the pointer returns to what was aimed at.
void X11Mouse::PlaceLatePress(XButtonEvent& press) {
  const NativePoint shift = GetShiftSince(press.serial);
  if (shift == NativePoint{}) return;
  const NativePoint moved{press.x_root + shift.x - delivered.x, press.y_root + shift.y - delivered.y};
  if (heldIn || std::max(std::abs(moved.x), std::abs(moved.y)) <= DoubleClickPixels)
    Shift(press, shift);
  else
    MoveBy({-shift.x, -shift.y});
}

// A button that goes up while the pointer is being moved back overtakes the warp's motion event, and with it the last
// moves of the drag.
bool X11Mouse::DeliverOvertakenMotion(XButtonEvent& release, WindowEvents& events) {
  if (!trial && release.serial >= GetLastWarp()) return true;
  const auto pending = std::exchange(trial, {});
  if (pending && (release.serial < pending->serial || pending->HasMoved(release.x_root))) TakeBack(*pending);
  Shift(release, GetShiftSince(release.serial));
  const NativePoint last{release.x_root, release.y_root};
  if (!Follow(last)) return true;
  events.Input({.type = RawInput::Type::Move, .position = {release.x, release.y}, .keys = ToRawKeys(release.state)});
  Shift(release, {delivered.x - last.x, delivered.y - last.y});  // the move may have caused another warp
  return heldIn == release.window;
}

void X11Mouse::DeliverMotion(XEvent event, WindowEvents& events) {
  for (XEvent next; XEventsQueued(x.display, QueuedAfterReading) > 0; XNextEvent(x.display, &event)) {
    XPeekEvent(x.display, &next);
    if (next.type != MotionNotify || next.xmotion.window != event.xmotion.window) break;
  }
  XMotionEvent& motion = event.xmotion;
  if (motion.serial < GetLastWarp()) return;
  warps.clear();
  if (trial && !JudgeTrial(motion)) return;
  Follow({motion.x_root, motion.y_root});
  events.Input({.type = RawInput::Type::Move, .position = {motion.x, motion.y}, .keys = ToRawKeys(motion.state)});
}

bool X11Mouse::HasLeft(const XCrossingEvent& event) {
  // A window manager's grab for click-to-focus makes the pointer "leave" just before each press.
  if (event.mode == NotifyGrab || (event.mode == NotifyNormal && heldIn == event.window)) return false;
  Forget(event.window);
  return true;
}

// Pens, and the pointers of Wayland sessions, virtual machines and remote desktops, go on from where they really are,
// though the server reports each warp as done. The next motion would then count all earlier ones again.
bool X11Mouse::CanWarpInDrag() {
  if (!isAbsolute) isAbsolute = IsPointerAbsolute(x.display);
  if (*isAbsolute) return false;
  if (!warpsLast && !trial) StartTrial();  // remote desktops don't say what their device is
  return warpsLast.value_or(false);
}

// The way is longer than any motion, and stays inside the window.
void X11Mouse::StartTrial() {
  XWindowAttributes window;
  if (!XGetWindowAttributes(x.display, heldIn, &window)) return;
  const int way = x.QueryPointer(heldIn).position.x < window.width / 2 ? TrialPixels : -TrialPixels;
  const unsigned long serial = NextRequest(x.display);
  XWarpPointer(x.display, None, None, 0, 0, 0, 0, way, 0);
  trial = {serial, way, x.QueryPointer(x.root).position.x};
}

bool X11Mouse::JudgeTrial(XMotionEvent& motion) {
  if (motion.serial < trial->serial) return true;
  if (motion.serial == trial->serial) return false;  // the warp's own event
  const Trial done = *std::exchange(trial, {});
  warpsLast = done.HasMoved(motion.x_root);
  if (!*warpsLast) return true;
  TakeBack(done);
  Shift(motion, {-done.way, 0});
  return true;
}

void X11Mouse::TakeBack(const Trial& done) {
  warps.push_back({done.serial, {done.way, 0}});
  MoveBy({-done.way, 0});
}

void X11Mouse::MoveBy(NativePoint distance) {
  warps.push_back({NextRequest(x.display), distance});
  XWarpPointer(x.display, None, None, 0, 0, 0, 0, distance.x, distance.y);
}

NativePoint X11Mouse::GetShiftSince(unsigned long serial) const {
  NativePoint sum{};
  for (const PointerWarp& warp : warps)
    if (serial < warp.serial) sum = {sum.x + warp.distance.x, sum.y + warp.distance.y};
  return sum;
}

bool X11Mouse::Warp(NativePoint onScreen) {
  if (heldIn && !CanWarpInDrag()) return false;
  const unsigned long firstSerial = NextRequest(x.display);
  const NativePoint before = x.QueryPointer(x.root).position;
  // In a drag the warp is relative to the last move delivered. What the user has moved since then is kept, and arrives
  // with the warp's own motion event.
  const NativePoint from = heldIn ? delivered : before;
  const NativePoint shift{onScreen.x - from.x, onScreen.y - from.y};
  if (shift == NativePoint{}) return true;
  const unsigned long serial = NextRequest(x.display);
  XWarpPointer(x.display, None, None, 0, 0, 0, 0, shift.x, shift.y);
  const NativePoint after = x.QueryPointer(x.root).position;
  // The user may move between these requests, so in a drag an inexact result does not prove that the display has
  // refused.
  const bool exact = after == NativePoint{before.x + shift.x, before.y + shift.y};
  if (!exact && !(heldIn && IsMotionQueued(x.display, firstSerial))) return false;
  warps.push_back({serial, shift});
  delivered = onScreen;
  return true;
}

void X11Mouse::ReleaseGrabUnlessIn(Window window) {
  if (!heldIn || heldIn == window) return;
  Forget(heldIn);
  XUngrabPointer(x.display, CurrentTime);
}

void X11Mouse::Forget(Window window) {
  if (heldIn != window) return;
  heldIn = 0;
  if (trial) TakeBack(*std::exchange(trial, {}));
}
