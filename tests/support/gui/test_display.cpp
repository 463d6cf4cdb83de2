/*
 * Plays the window system in memory. User actions wait in one queue as closures, and DispatchOne
 * runs one at a time, so the target window, pointer and held buttons are those of the moment of
 * delivery. Windows enter themselves in the display's list and are looked up by handle, which
 * gives null once they are destroyed.
 */
#include "tests/support/gui/test_display.h"

namespace {

constexpr uint8_t Buttons = RawInput::Left | RawInput::Middle | RawInput::Right;

}  // namespace

// Counting up first makes 1 the first handle, which leaves 0 to mean no window.
TestWindow::TestWindow(TestDisplay& display, WindowEvents& events, NativeBox box)
    : display(display), events(events), handle(++display.lastHandle), box(box) {
  display.windows.push_back(this);
}

TestWindow::~TestWindow() {
  std::erase(display.windows, this);
}

void TestWindow::Hide() {
  shown = false;
  screen.Clear();
  if (display.pointerWindow == handle) display.pointerWindow = 0;
}

void TestWindow::SetBox(NativeBox newBox) {
  // A child keeps its position and takes only the size: at 10,20 and asked for 0,0,300,200 it
  // becomes 10,20,300,200.
  box = parent ? NativeBox{box.x, box.y, newBox.width, newBox.height} : newBox;
}

NativePoint TestWindow::GetPointer() {
  return {display.pointer.x - box.x, display.pointer.y - box.y};
}

void TestWindow::Put(NativePixels pixels, NativeBox area) {
  screen.Create({pixels.width, pixels.height});
  for (int y = area.y; y < area.y + area.height; y++) {
    // Rows follow each other without padding. Nothing clips the area, so it must lie within the
    // pixels.
    const ZColor* row = static_cast<const ZColor*>(pixels.data) + y * pixels.width;
    for (int x = area.x; x < area.x + area.width; x++) screen.GetRow(y)[x] = {row[x].red, row[x].green, row[x].blue};
  }
  putPixels += area.width * area.height;
}

void TestWindow::TakeFocus() {
  display.focusWindow = handle;
}

std::unique_ptr<NativeWindow> TestDisplay::NewWindow(WindowEvents& windowEvents, NativeBox box) {
  return std::make_unique<TestWindow>(*this, windowEvents, box);
}

std::unique_ptr<NativeCursor> TestDisplay::NewCursor(NativePixels, NativePoint, int) {
  return std::make_unique<NativeCursor>();
}

bool TestDisplay::DispatchOne() {
  if (queue.empty()) return false;
  // Taken off the queue before it runs, so a loop nested in the handler goes on with the next
  // event instead of repeating this one.
  const std::function<void()> event = std::move(queue.front());
  queue.pop_front();
  event();
  return true;
}

bool TestDisplay::MovePointer(NativePoint onScreen) {
  if (allowsWarp) pointer = onScreen;
  return allowsWarp;
}

std::string TestDisplay::GetTitleUnderPointer() {
  const TestWindow* window = Find(pointerWindow);
  return window ? window->title : foreignTitle;
}

TestWindow* TestDisplay::Find(uintptr_t handle) const {
  const auto found = std::ranges::find(windows, handle, &TestWindow::handle);
  return found != windows.end() ? *found : nullptr;
}

void TestDisplay::QueueMoveTo(uintptr_t handle, NativePoint point, uint8_t modifiers) {
  queue.push_back([=, this] {
    const TestWindow* window = Find(handle);
    // Point 5,5 of a window at 100,50 is 105,55 on the screen.
    pointer = window ? NativePoint{window->box.x + point.x, window->box.y + point.y} : point;
    if (keys & Buttons || pointerWindow == handle) return;  // a held button keeps the events with its window
    // The new window is set before the old one hears that the pointer left.
    if (TestWindow* left = Find(std::exchange(pointerWindow, handle))) left->events.PointerLeft();
  });
  QueueMouse({.type = RawInput::Type::Move, .keys = modifiers});
}

void TestDisplay::QueueMoveBy(NativePoint distance, uint8_t modifiers) {
  queue.push_back([=, this] { pointer = {pointer.x + distance.x, pointer.y + distance.y}; });
  QueueMouse({.type = RawInput::Type::Move, .keys = modifiers});
}

void TestDisplay::QueueMouse(RawInput input) {
  if (input.type == RawInput::Type::Press || input.type == RawInput::Type::DoubleClick) {
    // A separate entry ahead of the press: Deliver looks the window up again, so one that is
    // destroyed in AnyPress gets no press.
    queue.push_back([this] {
      TestWindow* window = Find(pointerWindow);
      events->AnyPress(window ? &window->events : nullptr);
    });
  }
  queue.push_back([=, this] { Deliver(input); });
  queue.push_back([this] { LeaveIfOutside(); });
}

void TestDisplay::Deliver(RawInput input) {
  // Held buttons stay and the modifiers are replaced. With Left held, a press of Right makes both
  // held, and releasing Right leaves Left.
  keys = (keys & Buttons) | input.keys;
  keys = input.type == RawInput::Type::Release ? keys & ~input.button : keys | input.button;
  TestWindow* window = Find(pointerWindow);
  if (!window) return;
  input.keys = keys;
  input.position = {pointer.x - window->box.x, pointer.y - window->box.y};
  window->events.Input(input);
}

void TestDisplay::LeaveIfOutside() {
  TestWindow* window = Find(pointerWindow);
  // A drag that ends outside leaves its window only here, after the release has cleared the last
  // button.
  if (!window || keys & Buttons || window->box.Contains(pointer)) return;
  pointerWindow = 0;
  window->events.PointerLeft();
}

void TestDisplay::QueueKey(RawInput input) {
  queue.push_back([=, this]() mutable {
    keys = input.keys |= keys & Buttons;
    TestWindow* window = Find(focusWindow);
    if (window) input.position = {pointer.x - window->box.x, pointer.y - window->box.y};
    const bool used = window && window->events.Input(input);
    // Without a focused window, a key press counts as unused too.
    if (!used && input.type == RawInput::Type::KeyDown) unusedKeys.push_back(input.keyCode);
  });
}
