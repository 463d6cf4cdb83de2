#pragma once

#include <cstdint>
#include <functional>
#include <memory>

/// The clock of the GUI's timers. Use it for whatever the GUI times, since tests advance it. It wraps after 49 days:
/// compare differences only. GUI thread.
uint32_t GuiMilliseconds();

/// Calls a function on the GUI thread, also inside modal loops, until the timer is stopped or destroyed. The function
/// may stop, restart or destroy its timer, and is never called while it still runs. Missed calls are not made up for.
///
///     ZGuiTimer blink;    // a member
///     blink.Every(500, [this] { ToggleCaret(); });
class ZGuiTimer {
 public:
  static constexpr int TickMilliseconds = 50;

  ZGuiTimer() = default;
  ~ZGuiTimer() { Stop(); }
  ZGuiTimer(const ZGuiTimer&) = delete;
  ZGuiTimer& operator=(const ZGuiTimer&) = delete;

  // Each of these replaces what the timer did before.

  void Every(int milliseconds, std::function<void()> function);
  /// Once.
  void After(int milliseconds, std::function<void()> function);
  /// At the tick that all editors and ZControlInvalidator share. What the function invalidates, directly or through an
  /// invalidator, is painted in the same tick.
  void EveryTick(std::function<void()> function);

  void Stop();
  bool IsRunning() const { return schedule != nullptr; }

  // For the message loop.

  /// Calls the timers that are due. Answers whether a tick was among them.
  static bool RunDue();
  /// Until the next timer is due; -1 without timers.
  static int GetMillisecondsToNext();

 private:
  enum class Repeat { Never, Period, Tick };
  struct Schedule;

  void Start(Repeat repeat, int milliseconds, std::function<void()> function);

  std::shared_ptr<Schedule> schedule;
};
