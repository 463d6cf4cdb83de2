/*
 * Checks that FindInterval gives the index of the last bound not above the value, clamped at both
 * ends, or -1 for a single bound.
 */
#include "core/base/interval.h"

#include <gtest/gtest.h>

TEST(Interval, HoldsTheValue) {
  constexpr double numbers[] = {0, 0.25, 0.5, 1};
  const struct {
    double value;
    int index;
  } cases[] = {{-3, 0}, {0, 0}, {0.25 - 1e-9, 0}, {0.25, 1}, {0.3, 1}, {0.5, 2}, {0.75, 2}, {1, 2}, {7, 2}};
  for (const auto& c : cases) EXPECT_EQ(FindInterval(numbers, c.value), c.index) << c.value;
  EXPECT_EQ(FindInterval(std::span(numbers).first(1), 0), -1);
}
