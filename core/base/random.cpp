#include "core/base/random.h"

#include <chrono>

#include "platform/clock.h"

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
  static std::atomic<uint32_t> state(GetMilliseconds());
  return state;
}

// From the time of day, so that libraries loaded at different moments differ.
uint64_t FirstSeed() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const auto s = static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::microseconds>(now).count());
  return (s + 1) * (s * 0xABCDEF12u);
}

}  // namespace

int NextRandom() {
  return static_cast<int>(NextRandomWord() & 0x7FFF);
}

double NextRandom01() {
  return NextRandom() / 32767.0;
}

uint32_t NextRandomWord() {
  return Draw(RandomState()) >> 16;
}

void SetRandomState(uint32_t state) {
  RandomState() = state;
}

uint64_t NextSeed() {
  static std::atomic<uint64_t> state(FirstSeed());
  return Draw(state);
}
