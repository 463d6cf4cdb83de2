#include "gui/base/gui_timer.h"

#include <vector>

#include "core/base/never_destroyed.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "platform/clock.h"
#include "platform/window.h"

// Shared, so that it outlives a timer that its own function destroys.
struct ZGuiTimer::Schedule {
  Repeat repeat;
  uint32_t period;
  std::function<void()> function;
  ZGuiTimer* timer;  // null once stopped
  uint32_t due = 0;
  bool calling = false;
  bool failing = false;

  /// In the order in which they were started.
  static std::vector<std::shared_ptr<Schedule>>& All() {
    static NeverDestroyed<std::vector<std::shared_ptr<Schedule>>> all;
    return *all;
  }

  int GetRemaining(uint32_t now) const { return static_cast<int32_t>(due - now); }
  // Ticks fall on multiples of their period, so that all of them come at once.
  void SetDue(uint32_t now) { due = now + period - (repeat == Repeat::Tick ? now % period : 0); }

  void Call() {
    calling = true;
    // Of failures in a row only the first is shown, or the user would never get past the error boxes.
    const bool wasFailing = std::exchange(failing, true);
    ZWindows::RunGuarded([&] {
      try {
        function();
        failing = false;
      } catch (...) {
        if (!wasFailing) throw;
      }
    });
    calling = false;
  }
};

uint32_t GuiMilliseconds() {
  return ZWindows::Get() ? WindowSystem().GetDisplay().Now() : GetMilliseconds();
}

void ZGuiTimer::Every(int milliseconds, std::function<void()> function) {
  Start(Repeat::Period, std::max(milliseconds, 1), std::move(function));
}

void ZGuiTimer::After(int milliseconds, std::function<void()> function) {
  Start(Repeat::Never, std::max(milliseconds, 0), std::move(function));
}

void ZGuiTimer::EveryTick(std::function<void()> function) {
  Start(Repeat::Tick, TickMilliseconds, std::move(function));
}

void ZGuiTimer::Start(Repeat repeat, int milliseconds, std::function<void()> function) {
  Stop();
  schedule = std::make_shared<Schedule>(Schedule{repeat, uint32_t(milliseconds), std::move(function), this});
  schedule->SetDue(GuiMilliseconds());
  Schedule::All().push_back(schedule);
}

void ZGuiTimer::Stop() {
  if (const auto stopped = std::exchange(schedule, nullptr)) {
    stopped->timer = nullptr;
    std::erase(Schedule::All(), stopped);
    // A list that is never destroyed must hold no memory when the library is unloaded.
    if (Schedule::All().empty()) Schedule::All().shrink_to_fit();
  }
}

bool ZGuiTimer::RunDue() {
  const uint32_t now = GuiMilliseconds();
  const auto isDue = [now](const auto& s) { return s->timer && !s->calling && s->GetRemaining(now) <= 0; };
  std::vector<std::shared_ptr<Schedule>> due;
  std::ranges::copy_if(Schedule::All(), std::back_inserter(due), isDue);
  bool ticked = false;
  for (const auto& schedule : due) {
    if (!isDue(schedule)) continue;  // an earlier function has stopped it, or run it in a nested loop
    ticked |= schedule->repeat == Repeat::Tick;
    if (schedule->repeat == Repeat::Never)
      schedule->timer->Stop();
    else
      schedule->SetDue(now);
    schedule->Call();
  }
  return ticked;
}

int ZGuiTimer::GetMillisecondsToNext() {
  const uint32_t now = GuiMilliseconds();
  int next = NativeDisplay::Forever;
  for (const auto& schedule : Schedule::All()) {
    if (schedule->calling) continue;
    const int remaining = std::max(schedule->GetRemaining(now), 0);
    if (next == NativeDisplay::Forever || remaining < next) next = remaining;
  }
  return next;
}
