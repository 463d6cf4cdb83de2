// The loops of the window system. All of them are made of the same two steps: deliver the native events that wait, then
// run the timers and paint.

#include "gui/base/control_invalidator.h"
#include "gui/base/loop_stack.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/window_procedure.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"

namespace {

constexpr int PumpLimit = 1024;
constexpr int InputsBetweenPaints = 64;  // a flood of input must not freeze the picture
constexpr int RepaintMilliseconds = 16;  // for a control that invalidates itself while it paints

void DeliverPostedEvents() {
  const auto deliver = [] {
    do GlobalEventProcessor.ProcessEvents();
    while (ZOpenDialogs::FinishClosed());
  };
  while (!ZWindows::RunGuarded(deliver)) {
  }
}

bool DeliverNativeEvent(ZWindowSystemState& state) {
  state.presentInput = 0;
  bool delivered = true;
  ZWindows::RunGuarded([&] { delivered = state.display.load()->DispatchOne(); });
  DeliverPostedEvents();
  return delivered;
}

void RunTimers() {
  const bool ticked = ZGuiTimer::RunDue();
  DeliverPostedEvents();
  if (ticked) ZControlInvalidator::ServeAll();
}

/// Answers whether a window wants to be painted again.
bool PaintWindows(ZWindowSystemState& state) {
  const auto& windows = state.windows.Windows;
  for (size_t i = 0; i < windows.size(); i++) {
    try {
      WindowSystem().UpdateWindow(*windows[i]);
    } catch (...) {  // an error box would cause the next paint, and the same error
    }
  }
  return std::ranges::any_of(windows, [](ZControl* window) { return ZWindowDescriptor::Of(*window)->WantsPaint(); });
}

/// `isDone` is asked before each event is fetched, so that none is lost.
void RunUntil(ZWindowSystemState& state, const std::function<bool()>& isDone) {
  const auto ends = [&] { return state.quit || IsEventThreadStopping() || isDone(); };
  while (!ends()) {
    int inputs = 0;
    while (inputs < InputsBetweenPaints && !ends() && DeliverNativeEvent(state)) inputs++;
    if (ends()) return;
    RunTimers();
    const bool paintsAgain = PaintWindows(state);
    if (ends() || inputs == InputsBetweenPaints) continue;
    int wait = ZGuiTimer::GetMillisecondsToNext();
    if (paintsAgain && (wait == NativeDisplay::Forever || wait > RepaintMilliseconds)) wait = RepaintMilliseconds;
    state.display.load()->Wait(wait);
  }
}

}  // namespace

int ZWindowSystem::ProcessMessages() {
  const ZLoopScope scope;
  int count = 0;
  while (count < PumpLimit && DeliverNativeEvent(*state)) count++;
  RunTimers();
  PaintWindows(*state);
  return count;
}

void ZWindowSystem::RunModalLoop(ZControl& window) {
  const ZControlRef<> alive = &window;
  const auto descriptor = [&] { return alive ? ZWindowDescriptor::Of(window) : nullptr; };
  if (!descriptor()) return;
  descriptor()->inModalLoop = true;
  descriptor()->endModalLoop = false;
  const ZControlRef<> outer = std::exchange(state->modalWindow, alive);
  const auto cancel = [&] {
    if (alive) window.TopLevel.CloseWithOwnedWindows();
  };
  const ZLoopScope scope(&window, cancel, ZLoopScope::Kind::Loop);
  RunUntil(*state,
           [&] { return !descriptor() || descriptor()->endModalLoop || window.TopLevel.ModalResult != ZResult::None; });
  state->modalWindow = outer;
  if (descriptor()) descriptor()->inModalLoop = false;
}

void ZWindowSystem::EndModal(ZControl& window, int result) {
  if (window.TopLevel.ModalResult != ZResult::None) return;
  window.TopLevel.ModalResult = result;
  if (auto* descriptor = ZWindowDescriptor::Of(window)) descriptor->endModalLoop = true;
}

ZControl* ZWindowSystem::GetModalWindow() {
  return state->modalWindow;
}

void ZWindowSystem::RunMessageLoop() {
  RunUntil(*state, [] { return false; });
  state->quit = false;
}

void ZWindowSystem::PostQuit() {
  state->quit = true;
}
