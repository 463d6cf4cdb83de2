#include "gui/base/window_procedure.h"

#include "core/io/path_text.h"
#include "gui/base/renderer.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"

// Any handler may destroy the window that it was called for, and the descriptor with it. So the functions below hold a
// ZControlRef across each dispatch, and touch no member unless the window still lives.

static_assert(+RawInput::Left == ZKeys::LeftButton && +RawInput::Middle == ZKeys::MiddleButton &&
              +RawInput::Right == ZKeys::RightButton && +RawInput::Ctrl == ZKeys::Ctrl &&
              +RawInput::Alt == ZKeys::Alt && +RawInput::Shift == ZKeys::Shift);

namespace {

using Type = RawInput::Type;

bool AcceptsFiles(const ZControl& control) {
  return control.AcceptFiles ||
         std::ranges::any_of(control.Children, [](const ZControl* child) { return AcceptsFiles(*child); });
}

bool IsActivating(const RawInput& input) {
  return input.type == Type::Press || input.type == Type::DoubleClick;
}

/// The right or middle button's counterpart of an event of the left button, where `button` is one of those.
ZSystemEvent::Kind ForButton(ZSystemEvent::Kind left, uint8_t button) {
  return ZSystemEvent::Kind(left + (button == RawInput::Right ? 1 : button == RawInput::Middle ? 2 : 0));
}

ZSystemEvent::Kind GetMouseKind(const RawInput& input) {
  switch (input.type) {
    case Type::Press:
      return ForButton(ZSystemEvent::LeftDown, input.button);
    case Type::Release:
      return ForButton(ZSystemEvent::LeftUp, input.button);
    case Type::DoubleClick:
      return ForButton(ZSystemEvent::LeftDoubleClick, input.button);
    case Type::Wheel:
      return ZSystemEvent::MouseWheel;
    default:
      return ZSystemEvent::MouseMove;
  }
}

/// In a window above the editor, such keys are meant for what is selected there. Passed on, they would delete regions
/// or tracks of the host.
bool Deletes(const RawInput& input) {
  return input.keyCode == ZKeyCode::Delete || input.keyCode == ZKeyCode::Backspace ||
         (input.keyCode == 'X' && input.keys & RawInput::Ctrl);
}

int CountPixelsInside(const ZRect& area, const ZRect& window) {
  const ZRect seen = window.Intersect(area);
  return seen.IsEmpty() ? 0 : seen.Width() * seen.Height();
}

}  // namespace

ZWindowSystemState::ZWindowSystemState(ZWindows& windows, std::unique_ptr<NativeDisplay> display) : windows(windows) {
  Use(std::move(display));
}

void ZWindowSystemState::Use(std::unique_ptr<NativeDisplay> opened) {
  opened->SetEvents(this);
  displays.push_back(std::move(opened));
  display = displays.back().get();
}

void ZWindowSystemState::SetActive(ZControl* window) {
  if (active == window) return;
  const ZControlRef<> next = window;
  if (ZControl* old = std::exchange(active, window))
    old->DispatchInput({.Type = ZSystemEvent::WindowFocus, .Activated = false, .OtherWindow = window});
  // The old window may have closed on hearing that, and activated yet another.
  if (next && active == next) next->DispatchInput({.Type = ZSystemEvent::WindowFocus, .Activated = true});
}

bool ZWindowSystemState::LeaveActiveWindow(ZControl* other) {
  userIsElsewhere = !other;
  // Some hosts move the focus to their mixer whenever the pointer is over it. Dialogs would never stay open there.
  if (active && active->TopLevel.IsDialog() && active->TopLevel.CloseOnDeactivate &&
      ZString::FromUTF8(display.load()->GetTitleUnderPointer()).FindNoCase("mixer") >= 0) {
    active->TopLevel.ActivateWindow();
    return false;
  }
  if (!other)
    for (ZControl* window : windows.Windows) window->TopLevel.SetWorksByKeyboard(false);
  if (!active) return true;
  const ZControlRef<> next = other;
  BreakCapture();
  if (ZControl* old = std::exchange(active, nullptr))
    old->DispatchInput({.Type = ZSystemEvent::WindowFocus, .Activated = false, .OtherWindow = next});
  return true;
}

bool ZWindowSystemState::HasActiveMenu(const ZControl* window) const {
  const ZControl* menu = active;
  while (menu && menu->GetControlType() == ZControlType::Menu && menu != window) menu = menu->TopLevel.GetOwner();
  return menu == window && menu != active;
}

void ZWindowSystemState::SetCaptured(ZControl* window) {
  captured = window;
  windows.OnMouseCapture.Fire(&windows);
}

void ZWindowSystemState::BreakCapture() {
  if (ZControl* window = captured) {
    SetCaptured(nullptr);
    window->OnMouseLeave();
  }
}

void ZWindowSystemState::Forget(ZControl& window) {
  if (active == &window) active = nullptr;
  if (captured == &window) SetCaptured(nullptr);
  window.TopLevel.active = false;
}

bool ZWindowSystemState::MayMeanHiddenWindow(ZWindowDescriptor& window, const RawInput& input) const {
  if (!windows.IgnoresMouse()) return false;
  const bool isOfItsOwn = lastHidden.closingInput && lastHidden.closingInput != presentInput;
  const NativeBox box = window.native->GetBox();
  return !isOfItsOwn || lastHidden.area.Contains(box.x + input.position.x, box.y + input.position.y);
}

bool ZWindowSystemState::HasPressedMovedFrom(ZPoint point) const {
  return pressed && pressed->IsShowing() && !pressed->StyleHitTest(point) && !pressed->StyleHitTest(pressPoint);
}

// The display often reports no loss of focus for a press on the host, so every press outside the active window counts.
void ZWindowSystemState::AnyPress(WindowEvents* underPointer) {
  ZControl* window = ZWindowDescriptor::WindowOf(underPointer);
  pressWasBlocked = window && window->TopLevel.GetBlockingDialog();
  lastInputWasKey = false;
  if (captured) return;           // a second button during a drag
  presentInput = inputCount + 1;  // the press itself comes next
  if (window && window == active) return;
  const bool worksWhatItHits = active && active->TopLevel.ResultWhenLeft != ZResult::Cancel;
  LeaveActiveWindow(window);
  if (!worksWhatItHits) return;
  pressWasBlocked = false;
  windows.IgnoreMouseUntil.reset();
}

void ZWindowSystemState::FocusMoved(WindowEvents* events) {
  const ZControlRef<> window = ZWindowDescriptor::WindowOf(events);
  if (window == active || (window && HasActiveMenu(window))) return;
  // A popup that closes now has handed the focus to its owner, which the user did not choose.
  if (LeaveActiveWindow(window) && window) window->TopLevel.ActivateWindow();
}

ZWindowDescriptor::ZWindowDescriptor(ZWindowSystemState& system, ZControl& window, bool application)
    : system(system),
      window(window),
      application(application),
      native(system.display.load()->NewWindow(*this, {window.Pos.x, window.Pos.y, window.Size.x, window.Size.y})) {}

bool ZWindowDescriptor::WantsPaint() {
  return shown && (paintRequested || !exposed.IsEmpty()) && window.TopLevel.IsPrepared() && window.TopLevel.Renderer &&
         native->CanBeSeen();
}

void ZWindowDescriptor::UpdateFileDrops() {
  // An editor builds controls long after it is shown, and any of them may take files.
  const bool accepts = window.TopLevel.PluginEditor || AcceptsFiles(window);
  if (std::exchange(acceptsFiles, accepts) != accepts) native->AcceptFiles(accepts);
}

void ZWindowDescriptor::PaintWindow() {
  paintRequested = false;
  UpdateFileDrops();
  const ZControlRef<> alive = &window;
  std::vector<ZRect> areas = window.TopLevel.Renderer->Paint();
  if (!alive) return;
  if (!exposed.IsEmpty()) {
    std::erase_if(areas, [this](const ZRect& area) { return area.Intersect(exposed) == area; });
    areas.push_back(std::exchange(exposed, {}));
  }
  const ZBitmap& bitmap = window.TopLevel.Renderer->GetBitmap();
  const NativePixels pixels{bitmap.GetPixels().data(), bitmap.GetWidth(), bitmap.GetHeight()};
  for (const ZRect& area : areas)
    if (const ZRect part = area.Intersect(bitmap.GetBounds()); !part.IsEmpty()) native->Put(pixels, ToBox(part));
}

bool ZWindowDescriptor::Input(const RawInput& input) {
  system.presentInput = ++system.inputCount;
  if (input.type == Type::KeyDown || IsActivating(input)) system.lastInputWasKey = input.type == Type::KeyDown;
  if (input.type != Type::Move) system.windows.NoteUserInput(window);
  bool used = true;  // input that a handler failed on is not the host's
  ZWindows::RunGuarded(
      [&] {
        if (input.type == Type::KeyDown)
          used = KeyDown(input);
        else if (input.type == Type::KeyUp)
          used = KeyUp(input);
        else
          used = MouseInput(input);
      },
      &window);
  return used;
}

bool ZWindowDescriptor::EditsText() {
  const ZControl* const focused = system.active ? system.active->TopLevel.GetFocusedControl() : nullptr;
  return system.keyboardInput && focused && focused->EditsText();
}

bool ZWindowDescriptor::MouseInput(const RawInput& input) {
  const ZControlRef<> alive = &window;
  // A tense hand presses the right button, too, while it drags with the left.
  if (input.button == RawInput::Right) {
    if (IsActivating(input)) system.rightIsMeant = !(input.keys & RawInput::Left);
    if (!system.rightIsMeant) return true;
  }
  if (IsActivating(input)) system.lastPress = {system.lastPress.number, input.button, input.keys};
  if (input.type == Type::Press) {
    system.lastPress.number = system.inputCount;  // also if it only closes a menu
    system.pressed = nullptr;
  }
  if (!AdmitsMouse(input)) {
    if (alive && shown) window.RefreshCursor();
    return false;
  }
  // The press that closed a dialog must not act on what lies below, however long the closing took. But a double click
  // on what opened the dialog opens it again.
  const bool wasBlocked = IsActivating(input) && std::exchange(system.pressWasBlocked, false);
  if (wasBlocked && input.type != Type::DoubleClick) return true;
  // A drag still gets its release.
  const bool mayBeIgnored = input.type != Type::Move && input.type != Type::DoubleClick && system.captured != &window;
  if (mayBeIgnored && system.MayMeanHiddenWindow(*this, input)) return true;
  const ZPoint point{input.position.x, input.position.y};
  if (input.type == Type::Press) {
    system.pressed = window.FindDeepestChildAt(point);
    system.pressPoint = point;
  }
  if (input.type == Type::DoubleClick && system.HasPressedMovedFrom(point)) return true;
  ZSystemEvent event{.Type = GetMouseKind(input),
                     .X = input.position.x,
                     .Y = input.position.y,
                     .Keys = input.keys,
                     .WheelDelta = input.wheel,
                     .Press = system.lastPress};
  if (window.DispatchInput(event)) return true;
  if (input.type != Type::DoubleClick || !alive || !shown) return false;
  event.Type = ForButton(ZSystemEvent::LeftDown, input.button);
  return window.DispatchInput(event);
}

// Activates the window where the input calls for that.
bool ZWindowDescriptor::AdmitsMouse(const RawInput& input) {
  if (!system.mouseInput || !shown) return false;
  const ZControlRef<> alive = &window;
  if (IsActivating(input)) system.userIsElsewhere = false;
  if (window.TopLevel.GetBlockingDialog()) {
    if (IsActivating(input)) window.TopLevel.ActivateWindow();  // the dialog, that is
    return false;
  }
  if (system.captured == &window) return true;
  if (window.TopLevel.IsActive()) {
    if (IsActivating(input)) native->TakeFocus();  // the display's focus may have followed the pointer elsewhere
    return true;
  }
  const ZControl* control = window.FindDeepestChildAt({input.position.x, input.position.y});
  if (control != &window && control->InputWhenInactive) return true;
  if (!IsActivating(input) && !window.TopLevel.ActivateOnAnyMouse) return window.InputWhenInactive;
  window.TopLevel.ActivateWindow();
  return alive && shown;
}

// Keys go to the active window, also while the display still sends them to the one that was active before.
bool ZWindowDescriptor::KeyDown(const RawInput& input) {
  ZWindowSystemState& state = system;
  const ZControlRef<> target = state.active;
  if (!state.keyboardInput || !target) return false;
  ZSystemEvent event = MakeKeyEvent(ZSystemEvent::KeyDown, input, *target);
  bool used = false;
  if (input.keyCode != 0) {
    // The key that opened a dialog must not go on to work it.
    auto& held = state.heldKeys[input.keyCode];
    if (!input.repeat) held = {target, input.keys};
    if (held.first != target) return true;
    used = target->DispatchInput(event);
  }
  event.Type = ZSystemEvent::Character;
  event.KeyCode = 0;
  for (const char16_t unit : input.text) {
    if (!target || target != state.active) return true;
    event.Char = unit;
    used |= target->DispatchInput(event);
  }
  // Who types a name must not work the host, but may start the song meanwhile, or record with the keypad.
  const bool types = target && target->TopLevel.IsDialog() && !input.text.empty() && input.text != u" " &&
                     input.keyCode < ZKeyCode::Keypad0;
  return used || types || (target && !target->TopLevel.IsEmbedded() && Deletes(input));
}

bool ZWindowDescriptor::KeyUp(const RawInput& input) {
  const auto entry = system.heldKeys.extract(input.keyCode);
  ZControl* target = entry ? entry.mapped().first.Get() : nullptr;
  if (!system.keyboardInput || !target || !WindowSystem().IsVisible(*target)) return false;
  ZSystemEvent event = MakeKeyEvent(ZSystemEvent::KeyUp, input, *target);
  event.Press.keys = entry.mapped().second;
  return target->DispatchInput(event);
}

ZSystemEvent ZWindowDescriptor::MakeKeyEvent(ZSystemEvent::Kind type, const RawInput& input, const ZControl& target) {
  const ZPoint pointer =
      &target == &window ? ZPoint{input.position.x, input.position.y} : WindowSystem().GetCursorPosition(target);
  return {.Type = type,
          .X = pointer.x,
          .Y = pointer.y,
          .Keys = input.keys,
          .KeyCode = input.keyCode,
          .Repeat = input.repeat};
}

void ZWindowDescriptor::PointerLeft() {
  const ZControlRef<> alive = &window;
  if (system.captured == &window) system.BreakCapture();  // no button is down, so its release went elsewhere
  if (alive && system.mouseInput) window.CancelMouse();
}

void ZWindowDescriptor::CloseRequest() {
  if (!window.TopLevel.IsDialog()) return window.TopLevel.CloseWithOwnedWindows();
  if (window.TopLevel.IsModeless()) return;
  if (!inModalLoop) return window.TopLevel.CloseIfAllowed();
  const ZControlRef<> alive = &window;
  if (window.QueryClose() && alive) endModalLoop = true;
}

void ZWindowDescriptor::Moved(NativeBox box) {
  // A window manager may correct the place of a new window. Later on, the user moves the window with its help.
  constexpr uint32_t PlacingMilliseconds = 1000;
  const bool isNew = system.display.load()->Now() - shownAt < PlacingMilliseconds;
  const ZPoint oldPos = std::exchange(window.Pos, {box.x, box.y});
  const ZPoint size{box.width, box.height};
  if (window.Pos != oldPos && !isNew) window.TopLevel.KeepPlace();
  if (isNew && !window.TopLevel.IsEmbedded()) {
    // i3 leaves room for a title bar that the window does not have, but follows when it is asked again.
    const ZRect area = window.GetWorkArea();
    if (CountPixelsInside(area, ZRect::FromSize(oldPos, size)) > CountPixelsInside(area, ToRect(box)))
      window.TopLevel.SetWindowPosition(oldPos);
  }
  if (size == window.GetSize() || window.IsCollapsed()) return;
  paintRequested = true;
  window.SetSize(size);
}

void ZWindowDescriptor::Exposed(NativeBox box) {
  exposed = ZRenderer::Union(exposed, ToRect(box));
}

void ZWindowDescriptor::Gone() {
  const ZControlRef<> alive = &window;
  const bool hadCapture = system.captured == &window;
  system.Forget(window);
  if (hadCapture) window.OnMouseLeave();
  if (alive && shown && window.TopLevel.IsDialog()) window.TopLevel.Close(ZResult::Cancel);  // the user no longer can
}

bool ZWindowDescriptor::Dropped(const std::vector<std::string>& paths) {
  std::vector<ZString> normalized;
  for (const std::string& path : paths) normalized.push_back(NormalizePath(PathFromSystem(path)));
  system.windows.NoteUserInput(window);
  bool taken = false;
  ZWindows::RunGuarded([&] { taken = window.DropFiles(normalized); }, &window);
  return taken;
}
