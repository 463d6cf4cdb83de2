/*
 * Checks that NaN, infinite and too loud samples become 0, or add nothing, while their neighbours
 * stay as they are.
 */
#include "dsp/math/sanitize.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// The odd sample takes every place, in the SIMD loop and in its remainder.
TEST(Sanitize, ReplacesOnlyNaNAndHugeSamples) {
  const struct {
    float sample;
    bool passes;
  } cases[] = {{-0.5f, true}, {1e9f, true}, {-1.1e9f, false}, {INFINITY, false}, {NAN, false}};
  // No multiple of 4, 8 or 16, so vectors of these widths leave a remainder.
  constexpr int Count = 27;
  for (const auto& c : cases)
    for (int place = 0; place < Count; place++) {
      SCOPED_TRACE(testing::Message() << c.sample << " at " << place);
      std::vector<float> source(Count, 0.25f), expected = source, result(Count);
      source[place] = c.sample;
      expected[place] = c.passes ? c.sample : 0;
      EXPECT_EQ(vec::isWithin(source.data(), vec::LoudestSample, Count), c.passes);
      vec::sanitize(result.data(), source.data(), Count);
      EXPECT_EQ(result, expected);

      // A refused sample leaves the 2 that was there; the ones beside it give 2.25.
      for (float& sample : expected) sample += 2;
      result.assign(Count, 2);
      vec::addSanitized(result.data(), source.data(), Count);
      EXPECT_EQ(result, expected);
    }
}

}  // namespace
