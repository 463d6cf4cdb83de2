/*
 * Checks cubic and linear resampling and the scaling to the range from 0 to 1 with values worked
 * out by hand.
 */
#include "dsp/math/resample.h"

#include <gtest/gtest.h>

namespace {

using Floats = std::vector<float>;

TEST(Resample, CubicGoesThroughTheSamples) {
  const Floats s = {0, 1, 4, 9, 16, 25, 36};  // a parabola: the curve through its samples is the parabola itself
  Floats out(8);
  // Starts at position 1 in steps of 0.5, so the last result is 4.5 squared, 20.25.
  vec::resampleCubic(out.data(), s.data(), 1, 0.5, 8, 4);
  for (int i = 0; i < 8; ++i) EXPECT_NEAR(out[i], (1 + i * 0.5) * (1 + i * 0.5), 1e-5) << i;
  const std::vector<int16_t> whole = {0, 16384, -32768, 0, 0};
  vec::resampleCubic(out.data(), whole.data(), 1, 1, 2, 2);
  EXPECT_EQ(out[0], 0.5f);
  EXPECT_EQ(out[1], -1);
}

TEST(Resample, LinearKeepsTheEnds) {
  const struct {
    Floats from, to;
  } cases[] = {{{1, 2, 4}, {1, 1.5f, 2, 3, 4}}, {{1, 1.5f, 2, 3, 4}, {1, 2, 4}}, {{1, 5, 9}, {1, 9}}, {{7}, {7, 7}}};
  // From 3 to 5 values the step is 2 / 4 = 0.5, hence the 1.5; a single value is repeated.
  for (const auto& c : cases) {
    Floats values = c.from;
    vec::resizeLinear(values, int(c.to.size()));
    EXPECT_EQ(values, c.to);
  }
  Floats values = {-2, 0, 2}, equal = {3, 3};
  vec::normalizeToUnitRange(values.data(), values.data(), 3);
  EXPECT_EQ(values, (Floats{0, 0.5f, 1}));
  // The range is zero and cannot be divided by, so equal values stay.
  vec::normalizeToUnitRange(equal.data(), equal.data(), 2);
  EXPECT_EQ(equal, (Floats{3, 3}));
}

}  // namespace
