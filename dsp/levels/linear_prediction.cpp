// Burg's method. A lattice of 16 stages takes out of the sound, stage by stage, what the samples before foretell, and
// the same backwards in time. What remains is `forward` and `backward`. Each stage has one coefficient, the one that
// leaves the least of both. Its magnitude is below 1, so that the foretold sound never grows without end.

#include "dsp/levels/linear_prediction.h"

#include <algorithm>
#include <cmath>

#include "dsp/math/clones.h"
#include "dsp/math/lanes.h"
#include "dsp/math/vector_ops.h"

namespace {

/// Added to the power of each stage, as a share of the sound's own: what would only just not grow dies away instead.
/// Longer sounds need less.
double Damping(int count) {
  constexpr double ShortSound = 960;
  return 2e-5 * std::min(1.0, std::pow(ShortSound / count, 2));
}

struct Products {
  double cross = 0, power = 0;
};

/// Sums in four lanes, since the compiler keeps the order of a sum.
[[gnu::always_inline]] inline Products Multiply(const double* a, const double* b, int n) {
  using lanes::Double4;
  Double4 cross{}, power{};
  int i = 0;
  for (; i + 4 <= n; i += 4) {
    const auto x = lanes::load<Double4>(a + i), y = lanes::load<Double4>(b + i);
    cross += x * y;
    power += x * x + y * y;
  }
  Products sum{cross[0] + cross[1] + cross[2] + cross[3], power[0] + power[1] + power[2] + power[3]};
  for (; i < n; i++) {
    sum.cross += a[i] * b[i];
    sum.power += a[i] * a[i] + b[i] * b[i];
  }
  return sum;
}

BRENVIK_CLONES void FindWeights(const float* samples, int count, double soundPower,
                                std::array<double, ZLinearPrediction::Order>& weights) {
  double forward[ZLinearPrediction::MaximumSamples], backward[ZLinearPrediction::MaximumSamples];
  std::copy_n(samples, count, forward);
  std::copy_n(samples, count, backward);
  const double floor = Damping(count) * soundPower;
  for (int stage = 0; stage < std::min(ZLinearPrediction::Order, count - 1); stage++) {
    double* const ahead = forward + stage + 1;
    const int n = count - stage - 1;
    const Products sum = Multiply(ahead, backward, n);
    const double k = 2 * sum.cross / (sum.power + floor);
    const auto old = weights;
    for (int j = 0; j < stage; j++) weights[j] -= k * old[stage - 1 - j];
    weights[stage] = k;
    for (int i = 0; i < n; i++) {
      const double x = ahead[i], y = backward[i];
      ahead[i] = x - k * y;
      backward[i] = y - k * x;
    }
  }
}

}  // namespace

void ZLinearPrediction::Learn(const float* samples, int count) {
  constexpr double Silence = 1e-12;
  if (count > MaximumSamples) samples += count - MaximumSamples;
  count = std::clamp(count, 0, MaximumSamples);
  weights = {};
  past = {};
  newest = 0;
  loudest = vec::maxAbs(samples, count);
  const double power = vec::dot(samples, samples, count);
  if (power < Silence) return;
  FindWeights(samples, count, power, weights);
  for (int i = 0; i < std::min(Order, count); i++) past[i] = samples[count - 1 - i];
}

float ZLinearPrediction::Next() {
  double next = 0;
  for (int i = 0; i < Order; i++) next += weights[i] * past[(newest + i) % Order];
  newest = (newest + Order - 1) % Order;
  past[newest] = next;
  return static_cast<float>(std::clamp(next, -loudest, loudest));
}
