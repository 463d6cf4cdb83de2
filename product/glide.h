#pragma once

#include <algorithm>
#include <array>

/// The steps in which settings glide: about 0.7 ms long.
struct GlideTicks {
  explicit GlideTicks(double sampleRate = 48000);

  int frames;   // of one tick
  int average;  // ticks in 5 ms
};

/// A number that follows another one in a smooth curve: two moving averages of 5 ms in a row. So a jump becomes a
/// movement of 10 ms without a corner.
///
///     glide.Jump(6);                     // it stands at 6
///     value = glide.Advance(12, ticks);  // once a tick
class Glide {
 public:
  /// Stands at the value at once.
  void Jump(double next);
  /// The value at the end of the next tick.
  double Advance(double target, const GlideTicks& ticks) {
    return isResting && target == value ? value : Move(target, ticks.average);
  }
  double Get() const { return value; }
  bool IsResting() const { return isResting; }

 private:
  static constexpr int Longest = 12;
  friend struct GlideTicks;

  double Move(double target, int length);

  double value = 0;
  bool isResting = true;
  int quietTicks = 0;  // with the same target
  int place = 0;
  std::array<double, Longest> targets{}, means{};  // the newest ones, in turns
  double targetSum = 0, meanSum = 0, lastTarget = 0;
};

/// A number that glides through blocks of any length, without a corner between the ticks. The first target after a
/// start is taken at once. Four short averages in a row leave less above 1 kHz than two long ones: what a high-pass
/// takes off the sound would bare it.
///
///     amount.Run(target, frames, [&](int first, int count, double value, double step, double bend) { ... });
class GlidingNumber {
 public:
  explicit GlidingNumber(double sampleRate = 48000) : ticks(sampleRate) { ticks.frames /= 2; }

  void Restart() { hasStarted = false; }
  /// Calls `play` for each stretch of frames in which the number goes on from `value` by `step` with each frame, while
  /// the step grows by `bend`.
  template <class Function>
  void Run(double target, int frames, Function&& play) {
    if (!std::exchange(hasStarted, true)) {
      for (Glide& glide : glides) glide.Jump(target);
      points.fill(target);
      left = 0;
    }
    for (int first = 0, count; first < frames; first += count) {
      if (left == 0) {
        if (glides[0].IsResting() && glides[1].IsResting() && points[0] == target && points[1] == target &&
            points[2] == target)
          return play(first, frames - first, target, 0.0, 0.0);
        // A curve that touches the lines between the ends of the ticks in their middles.
        points = {points[1], points[2], glides[1].Advance(glides[0].Advance(target, ticks), ticks)};
        value = (points[0] + points[1]) / 2;
        bend = (points[2] - 2 * points[1] + points[0]) / ticks.frames / ticks.frames;
        step = (points[1] - points[0]) / ticks.frames + bend / 2;
        left = ticks.frames;
      }
      count = std::min(left, frames - first);
      play(first, count, value, step, bend);
      value += step * count + bend * count * (count - 1) / 2;
      step += bend * count;
      left -= count;
    }
  }

 private:
  GlideTicks ticks;
  std::array<Glide, 2> glides;
  bool hasStarted = false;
  std::array<double, 3> points{};  // ends of ticks, the newest last
  double value = 0, step = 0, bend = 0;
  int left = 0;  // frames of the tick
};
