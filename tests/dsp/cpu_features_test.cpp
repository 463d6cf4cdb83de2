/*
 * Checks the SSE flags against CPUID leaf 1, where d and c carry one feature per bit.
 */
#include "dsp/math/cpu_features.h"

#include <cpuid.h>
#include <gtest/gtest.h>

TEST(CpuFeatures, EqualTheFlagsOfTheCPU) {
  unsigned a, b, c, d;
  ASSERT_TRUE(__get_cpuid(1, &a, &b, &c, &d));
  using namespace CpuFeatures;
  const bool known[] = {HasSSE, HasSSE2, HasSSE3, HasSSSE3, HasSSE41, HasSSE42};
  // The shift brings each flag to bit 0, in the order of known.
  const unsigned flags[] = {d >> 25, d >> 26, c, c >> 9, c >> 19, c >> 20};
  for (int i = 0; i < 6; i++) EXPECT_EQ(known[i], (flags[i] & 1) != 0) << i;
}
