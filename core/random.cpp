#include "core/random.h"

#include <chrono>
#include <ctime>

namespace {

// One step for both generators. Each draw is whole: two threads never get the same number from one state.
template <class T>
T Draw(std::atomic<T>& state) {
  T old = state.load(std::memory_order_relaxed);
  T next;
  do next = old * 214013 + 2531011;
  while (!state.compare_exchange_weak(old, next, std::memory_order_relaxed));
  return next;
}

std::atomic<uint32_t>& RandomState() {
  using namespace std::chrono;
  static std::atomic<uint32_t> state(
      static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count()));
  return state;
}

// From the local time of day, so that libraries loaded in one process at different moments differ.
uint64_t FirstSeed() {
  using namespace std::chrono;
  const auto now = system_clock::now();
  const time_t seconds = system_clock::to_time_t(now);
  tm local{};
  localtime_r(&seconds, &local);
  const auto zone = std::chrono::seconds(local.tm_gmtoff);
  const auto milliseconds = floor<std::chrono::milliseconds>(now.time_since_epoch() + zone);
  constexpr auto yearOne = sys_days(year(1) / 1 / 1).time_since_epoch();
  const auto s = static_cast<uint64_t>((milliseconds - yearOne).count()) * 1000;
  return (s + 1) * (s * 0xABCDEF12u);
}

}  // namespace

int NextRandom() {
  return static_cast<int>(NextRandomState() >> 16 & 0x7FFF);
}

uint32_t NextRandomState() {
  return Draw(RandomState());
}

void SetRandomState(uint32_t state) {
  RandomState() = state;
}

uint64_t NextSeed() {
  static std::atomic<uint64_t> state(FirstSeed());
  return Draw(state);
}
