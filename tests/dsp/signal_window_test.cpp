/*
 * Compares generated windows with values worked out from their formulas, their stored sums with
 * closed forms, and the Bessel function that the Kaiser figures rest on with known values.
 */
#include "dsp/math/signal_window.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/base/exception.h"

namespace {

TEST(SignalWindow, HasItsShape) {
  using enum ZSignalWindowType;
  // First value, value a quarter in, middle one; five values, for the Kaiser window four.
  const struct {
    ZSignalWindowType type;
    int length;
    double first, quarter, middle;
  } cases[] = {
      {Rectangular, 5, 1, 1, 1},
      {Hamming, 5, 0.07672, 0.53836, 1},
      {Hann, 5, 0, 0.5, 1},
      {Blackman, 5, 0, 0.34, 1},
      {Cosine, 5, 0, std::sqrt(0.5), 1},
      {Lanczos, 5, std::sin(1), std::sin(0.5) / 0.5, 1},
      {Bartlett, 5, 0, 0.5, 1},
      {Gauss, 5, std::exp(-3.125), std::exp(-0.78125), 1},
      {Kaiser, 4, 1 / BesselI0(17.77526), BesselI0(17.77526 * std::sqrt(0.75)) / BesselI0(17.77526), 1},
  };
  // Five values span four steps, so indices 1 and 2 lie at 1/4 and 2/4. The Kaiser figures divide
  // by the length itself, so there four values put index 2 in the middle.
  for (const auto& c : cases) {
    ZSignalWindow window;
    GenerateSignalWindow(window, c.length, c.type);
    ASSERT_EQ(window.values.size(), size_t(c.length));
    EXPECT_NEAR(window.values[0], c.first, 1e-6) << int(c.type);
    EXPECT_NEAR(window.values[1], c.quarter, 1e-6) << int(c.type);
    EXPECT_NEAR(window.values[2], c.middle, 1e-6) << int(c.type);
  }
}

TEST(SignalWindow, KnowsItsSums) {
  ZSignalWindow window;
  GenerateSignalWindow(window, 4096, ZSignalWindowType::Hann);
  // The cosine cancels over 4095 steps and the last sample is 0, so the mean 1/2 and the mean
  // square 3/8 count 4095 times, not 4096.
  EXPECT_NEAR(window.sum, 4095 / 2.0, 1e-3);
  EXPECT_NEAR(window.energy, 4095 * 3 / 8.0, 1e-3);
  // The shortest windows have no shape: they let their samples pass.
  for (const int length : {0, 1, 2})
    for (int type = 0; type < 8; ++type) {
      GenerateSignalWindow(window, length, ZSignalWindowType(type));
      // By its formula a Hann window of two would be 0, 0 and silence both samples.
      EXPECT_EQ(window.sum, length) << type;
    }
  EXPECT_THROW(GenerateSignalWindow(window, 10, ZSignalWindowType(9)), ZException);
}

TEST(SignalWindow, BesselFunction) {
  EXPECT_NEAR(BesselI0(0), 1, 1e-15);
  EXPECT_NEAR(BesselI0(1), 1.2660658777520084, 1e-14);
  EXPECT_NEAR(BesselI0(10) / 2815.716628466254, 1, 1e-13);
}

}  // namespace
