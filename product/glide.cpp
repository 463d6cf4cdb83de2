/*
 * Smooths a moving target tick by tick and joins the ticks into a curve. Move runs two moving
 * averages on ring buffers that share one place; StartTick chains two such glides and turns their
 * last five results into a polynomial for the frames between.
 */
#include "product/glide.h"

#include <algorithm>
#include <cmath>
#include <numeric>

GlideTicks::GlideTicks(double sampleRate) {
  // Whole multiples of the modulators' steps.
  frames = 32 * std::clamp(static_cast<int>(std::lround(sampleRate / 48000)), 1, 1024);
  // At 44100 Hz, 220.5 frames in ticks of 32 give 6.89, rounded to 7.
  average = std::clamp(static_cast<int>(std::lround(0.005 * sampleRate / frames)), 1, Glide::Longest);
}

void Glide::Jump(double next) {
  value = next;
  isResting = true;
}

double Glide::Move(double target, int length) {
  if (isResting) {
    targets.fill(value);
    means.fill(value);
    targetSum = meanSum = value * length;
    isResting = false;
    place = quietTicks = 0;
    lastTarget = value;
  }
  quietTicks = target == lastTarget ? quietTicks + 1 : 0;
  lastTarget = target;
  // By now both windows hold nothing but the target. With a length of 8, that is the 15th tick in
  // a row with it.
  if (quietTicks >= 2 * length - 2) {
    Jump(target);  // exactly
    return value;
  }
  targetSum += target - std::exchange(targets[place], target);
  const double mean = targetSum / length;
  meanSum += mean - std::exchange(means[place], mean);
  if (++place == length) {
    // Rounding errors don't add up.
    place = 0;
    targetSum = std::accumulate(targets.begin(), targets.begin() + length, 0.0);
    meanSum = std::accumulate(means.begin(), means.begin() + length, 0.0);
  }
  return value = meanSum / length;
}

void GlidingNumber::StartTick(double target) {
  std::ranges::copy(points.begin() + 1, points.end(), points.begin());
  points.back() = glides[1].Advance(glides[0].Advance(target, ticks), ticks);
  const auto [a, b, c, d, e] = points;
  // The newest point enters only with the fourth power, so each tick begins exactly where the last
  // one ended.
  curve.terms = {(a + 11 * (b + c) + d) / 24, (d - a + 3 * (c - b)) / 6, (a - b - c + d) / 4, (d - a + 3 * (b - c)) / 6,
                 (a - 4 * (b + d) + 6 * c + e) / 24};
  curve.place = 0;
  curve.step = 1.0 / ticks.frames;
  left = ticks.frames;
}
