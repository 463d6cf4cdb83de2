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

/// A number that glides through blocks of any length. The first target after a start is taken at once. Four short
/// averages in a row leave less above 1 kHz than two long ones: what a high-pass takes off the sound would bare it. For
/// the same reason the ticks are joined by a quartic B-spline, which makes the averages as smooth as if they were taken
/// of every frame.
///
///     amount.Run(target, frames, [&](int first, int count, const GlidingNumber::Curve& curve) { ... });
class GlidingNumber {
 public:
  /// The number in a stretch of frames.
  struct Curve {
    std::array<double, 5> terms{};  // of a polynomial
    double place = 0, step = 0;     // 0 to 1 from tick to tick

    bool IsLevel() const { return step == 0; }
    double At(int frame) const {
      const double u = place + step * (frame + 1);
      return terms[0] + u * (terms[1] + u * (terms[2] + u * (terms[3] + u * terms[4])));
    }
  };

  explicit GlidingNumber(double sampleRate = 48000) : ticks(sampleRate) { ticks.frames /= 2; }

  void Restart() { hasStarted = false; }
  /// Stands at the value at once.
  void Jump(double next) {
    for (Glide& glide : glides) glide.Jump(next);
    points.fill(next);
    left = 0;
    hasStarted = true;
  }
  double Get() const { return left > 0 ? curve.At(-1) : points.back(); }
  /// Calls `play` for each stretch.
  template <class Function>
  void Run(double target, int frames, Function&& play) {
    if (!hasStarted) Jump(target);
    for (int first = 0, count; first < frames; first += count) {
      if (left == 0) {
        if (IsAt(target)) return play(first, frames - first, Curve{.terms = {target}});
        StartTick(target);
      }
      count = std::min(left, frames - first);
      play(first, count, curve);
      curve.place += curve.step * count;
      left -= count;
    }
  }

 private:
  bool IsAt(double target) const {
    return std::ranges::all_of(glides, &Glide::IsResting) &&
           std::ranges::all_of(points, [=](double point) { return point == target; });
  }
  void StartTick(double target);

  GlideTicks ticks;
  std::array<Glide, 2> glides;
  bool hasStarted = false;
  std::array<double, 5> points{};  // of the last ticks, the newest last
  Curve curve;
  int left = 0;  // frames of the tick
};
