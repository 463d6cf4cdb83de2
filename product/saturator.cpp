#include "product/saturator.h"

#include <cmath>
#include <numbers>

#include "dsp/math/clones.h"

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

/// Each rises by 1 at 0 and is level at its end, x = 1, once it has been scaled.
struct CurveRow {
  float scale, gain;
};
constexpr CurveRow Rows[] = {
    {Pi / 2, 2 / Pi},    {1.1941918983186133f, 0.837386354243376f},
    {1, 0.5f},           {1, 1},
    {Pi, 1 / Pi},        {3, 1.0f / 3},
    {2 * Pi, 0.5f / Pi}, {1, 1},
};

float Bend(SoftSaturator::Curve curve, float x) {
  switch (curve) {
    case SoftSaturator::Curve::Sine:
      return std::sin(x);
    case SoftSaturator::Curve::Cubic:
      return x - 0.15f * x * x - 0.15f * x * x * x;
    case SoftSaturator::Curve::Parabola:
      return 1 - (x - 1) * (x - 1);
    case SoftSaturator::Curve::Hyperbola:
      return x / (x * x + 1);
    case SoftSaturator::Curve::Tanh:
      return std::tanh(x);
    case SoftSaturator::Curve::Rational:
      return x * (x * x + 27) / (9 * x * x + 27);
    case SoftSaturator::Curve::Arctangent:
      return std::atan(x);
    case SoftSaturator::Curve::Identity:
      break;
  }
  return x;
}

/// The sine from 0 to pi / 2, accurate to 6e-8. Free of calls and branches, so that the loop compiles to SIMD.
[[gnu::always_inline]] inline float QuarterSine(float x) {
  const float u = x * x;
  return x * (1 - u / 6 * (1 - u / 20 * (1 - u / 42 * (1 - u / 72 * (1 - u / 110)))));
}

}  // namespace

void SoftSaturator::Configure(Curve nextCurve, double nextKnee) {
  curve = nextCurve < Curve::Sine || nextCurve > Curve::Identity ? Curve::Identity : nextCurve;
  const CurveRow& row = Rows[static_cast<int>(curve)];
  knee = static_cast<float>(nextKnee);
  const float range = 1 - knee;
  scale = row.scale / (range > 0 ? range : 1);
  // The hyperbola is bent, but not scaled.
  gain = curve == Curve::Hyperbola ? 1 / scale : row.gain * range;
  normalization = 1 / (gain * Bend(curve, scale * range) + knee);
}

template <class Function>
[[gnu::always_inline]] inline void SoftSaturator::Run(float* samples, int count, Function bend) const {
  for (int i = 0; i < count; i++) {
    const float x = samples[i], level = std::abs(x);
    const float held = level < 1 ? level : 1;
    const float below = held * normalization;
    const float above = (gain * bend(scale * (held > knee ? held - knee : 0)) + knee) * normalization;
    const float y = std::copysign(level >= 1 ? 1 : held < knee ? below : above, x);
    const float share = wet + wetStep * static_cast<float>(i);
    // Far above full scale the square would grow faster than the sound.
    const float distortion = (y - x) * (y - x), even = distortion < 1 ? distortion : 1;
    samples[i] = (even * evenHarmonics + y) * share + x * (1 - share);
  }
}

BRENVIK_CLONES void SoftSaturator::Process(float* samples, int count) const {
  if (curve == Curve::Sine)
    Run(samples, count, [](float x) { return QuarterSine(x); });
  else
    Run(samples, count, [this](float x) { return Bend(curve, x); });
}
