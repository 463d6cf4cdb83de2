/*
 * One generator feeds all draws, so what a call returns depends on the seed and on the calls
 * before it.
 */
#pragma once

#include <random>

/// Random choices that a seed repeats.
class Chance {
 public:
  explicit Chance(unsigned seed) : random(seed) {}
  /// 0 to count - 1.
  int Draw(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
  bool OneIn(int count) { return Draw(count) == 0; }
  // Steps of 0.001, with both 0 and 1 possible.
  double Value() { return Draw(1001) / 1000.0; }
  template <class List>
  auto& Of(List& list) {
    return list[static_cast<size_t>(Draw(static_cast<int>(std::size(list))))];
  }

 private:
  std::mt19937 random;
};
