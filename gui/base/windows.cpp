/*
 * Creates, publishes and tears down the GUI object, and runs handlers so that what they throw ends
 * in an error box. The constructor stores the object in an atomic pointer, Create fills it and
 * hands it to the event loop, and the destructor clears the pointer again. The free functions at
 * the end dereference that pointer unchecked, so they need a GUI that exists.
 */
#include "gui/base/windows.h"

#include "core/base/exception.h"
#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "platform/window.h"

namespace {

std::atomic<ZWindows*> theWindows{nullptr};

/// The message of what `handler` throws.
std::optional<ZString> Catch(const std::function<void()>& handler) {
  try {
    handler();
    return {};
  } catch (const ZException& exception) {
    return exception.message;
  } catch (const std::bad_alloc&) {
    return Translate("Out of memory.");
  } catch (const std::exception& exception) {
    return "SYSTEM EXCEPTION! " + ZString::FromUTF8(exception.what());
  } catch (...) {
    return "SYSTEM EXCEPTION!";
  }
}

}  // namespace

ZWindows::ZWindows() {
  theWindows = this;
}

ZWindows::~ZWindows() {
  // Both go while Get() still answers this object, so code that runs during their destruction can
  // reach it.
  DefaultStyle.reset();
  WindowSystem.reset();
  // After Adopt the pointer names the host's object, which the exchange then leaves in place.
  ZWindows* self = this;
  theWindows.compare_exchange_strong(self, nullptr);
}

ZWindows* ZWindows::Create(std::unique_ptr<ZStyle> style) {
  return Get() ? Get() : Create(std::move(style), OpenNativeDisplay());
}

ZWindows* ZWindows::Create(std::unique_ptr<ZStyle> style, std::unique_ptr<NativeDisplay> display) {
  if (Get() || !display) return Get();
  std::unique_ptr<ZWindows> windows(new ZWindows);
  windows->WindowSystem = std::make_unique<ZWindowSystem>(*windows, std::move(display));
  windows->DefaultStyle = std::move(style);
  // When Load throws, `windows` still owns the object, and its destructor clears the pointer, so
  // Create can be called again.
  windows->DefaultStyle->Load(windows.get());
  SetEventLoop(std::move(windows));
  return Get();
}

ZWindows* ZWindows::Get() {
  return theWindows;
}

void ZWindows::Adopt(ZWindows* windows) {
  theWindows = windows;
}

bool ZWindows::RunGuarded(const std::function<void()>& handler, ZControl* owner) {
  // Read before the call, because the handler may delete `owner`.
  const ZControlRef<> window = owner ? owner->Window : nullptr;
  const std::optional<ZString> message = Catch(handler);
  if (!message) return true;
  ZWindows* windows = Get();
  // One box at a time: a handler that keeps failing would otherwise nest boxes until the stack is full.
  if (windows && windows->ShowError && !std::exchange(windows->showsError, true)) {
    ZWindowSystem& system = *windows->WindowSystem;
    ZControl* above = window && system.IsVisible(*window) ? window.Get() : system.GetForegroundControl();
    // What the box itself throws is dropped, so that showsError is reset in any case.
    Catch([&] { windows->ShowError(above, *message); });
    windows->showsError = false;
  }
  return false;
}

// The clock wraps, so a moment that is weeks old can look like one in the future.
bool ZWindows::IgnoresMouse() const {
  // With a deadline of 50, a clock at 4294967290 leaves 56 ms; a clock at 60 wraps to 4294967286,
  // which is over the limit and so counts as past.
  const uint32_t remaining = IgnoreMouseUntil ? *IgnoreMouseUntil - WindowSystem->GetDisplay().Now() : 0;
  return remaining > 0 && remaining <= IgnoreMouseMilliseconds;
}

void ZWindows::Run() {
  WindowSystem->RunMessageLoop();
}

void ZWindows::WakeUp() {
  WindowSystem->GetDisplay().WakeUp();
}

ZWindowSystem& WindowSystem() {
  return *ZWindows::Get()->WindowSystem;
}

ZStyle& DefaultStyle() {
  return *ZWindows::Get()->DefaultStyle;
}
