/*
 * Checks the fast logarithm, exponential, power and phase functions against the standard library
 * in double precision, and with inputs for which plain arithmetic would give NaN or infinity.
 */
#include "dsp/math/vector_math.h"

#include <gtest/gtest.h>

#include "dsp/math/real_fft.h"
#include "tests/dsp/signals.h"

namespace {

TEST(VectorMath, LogarithmAndExponentialAreRightToTheLastDigits) {
  std::vector<float> x;
  // Grows by a factor, so that all magnitudes of normal floats get equal attention, in about ten
  // thousand values.
  for (float v = 1.2e-38f; v < 3.3e38f; v *= 1.0173f) x.push_back(v);
  std::vector<float> result = x;
  vec::log(result.data(), int(result.size()));
  for (size_t i = 0; i < x.size(); ++i) {
    const double expected = std::log(double(x[i]));
    // Near x = 1 the logarithm approaches zero and a relative limit alone would leave no room,
    // hence the small absolute part.
    ASSERT_NEAR(result[i], expected, std::abs(expected) * 1.5e-7 + 1e-12) << x[i];
  }

  x.clear();
  // Beyond these ends the result would no longer be a normal float: exp(-87.3) is 1.2e-38 and
  // exp(88.7) is 3.3e38.
  for (float v = -87.3f; v < 88.7f; v += 0.0173f) x.push_back(v);
  result = x;
  vec::exp(result.data(), int(result.size()));
  for (size_t i = 0; i < x.size(); ++i) {
    const double expected = std::exp(double(x[i]));
    ASSERT_NEAR(result[i], expected, expected * 2e-7) << x[i];
  }
}

TEST(VectorMath, NeverGivesNaNOrInfinity) {
  const std::vector<float> odd = {0, -0.0f, -1, 1e-45f, INFINITY, -INFINITY, NAN, 3.4e38f, -3.4e38f, 1e4f, -1e4f};
  const int n = int(odd.size());
  std::vector<float> logarithm = odd, exponential = odd, power = odd, inverse = odd;
  vec::log(logarithm.data(), n);
  vec::exp(exponential.data(), n);
  vec::power(power.data(), 4, n);
  vec::power(inverse.data(), -1, n);
  for (int i = 0; i < n; ++i) {
    EXPECT_TRUE(std::isfinite(logarithm[i]) && std::isfinite(exponential[i])) << odd[i];
    EXPECT_TRUE(std::isfinite(power[i]) && std::isfinite(inverse[i])) << odd[i];
  }
  // Zero must give a very low but finite number, so that later arithmetic on it stays finite.
  EXPECT_LT(logarithm[0], -50);
  EXPECT_LT(exponential[10], 1e-30);
  EXPECT_EQ(power[0], 0);
}

TEST(VectorMath, PhasesCoverTheCircle) {
  const std::vector<float> pairs = {1,  0, 1,  1, 0,  1, -1, 1,    -1,   0,       -1,
                                    -1, 0, -1, 1, -1, 0, 0,  0.3f, 0.1f, -1e-20f, 1e-21f};
  const int n = int(pairs.size() / 2);
  std::vector<float> phases(n);
  vec::phases(phases.data(), pairs.data(), n);
  // Each pair is a real part followed by an imaginary one. The first eight go round in steps of 45
  // degrees; 0, 0 must give 0, and the squares of the last pair are too small for normal floats.
  for (int i = 0; i < n; ++i) EXPECT_NEAR(phases[i], std::atan2(pairs[2 * i + 1], pairs[2 * i]), 5e-7) << i;
}

}  // namespace
