/*
 * Checks the array operations against plain loops over the same noise. Lengths are chosen to
 * exercise both whole vectors and leftovers, and destinations are also used as inputs, since
 * callers may work in place. Where a spare element follows the data, it shows whether an operation
 * writes too far.
 */
#include "dsp/math/vector_ops.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

// Lengths around 4 and 8 hit the places where a vector loop hands over to single values; 0 must do
// nothing.
constexpr int Sizes[] = {0, 1, 3, 4, 7, 8, 9, 17, 64, 1023};

struct Arrays {
  std::vector<float> d, a, b;
};

// Each row: what is called, and what it does to one value. Once with three arrays, once in place.
TEST(VectorOps, SIMDMatchesTheScalarFormulas) {
  using namespace vec;
  // Lambdas without captures convert to these function pointers. All rows share one signature, so
  // operations that need fewer arrays ignore the rest.
  struct Case {
    const char* name;
    void (*run)(float* d, const float* a, const float* b, int n);
    float (*plain)(float d, float a, float b);
  };
  // Some rows fix edge cases: when the limits of clamp are crossed the upper one wins, so
  // everything becomes -0.5, and squareRoot gives 0 for negative input instead of NaN.
  const Case cases[] = {
      {"add", [](float* d, const float* a, const float*, int n) { add(d, a, n); },
       [](float d, float a, float) { return d + a; }},
      {"subtract", [](float* d, const float* a, const float*, int n) { subtract(d, a, n); },
       [](float d, float a, float) { return d - a; }},
      {"maximum", [](float* d, const float* a, const float*, int n) { maximum(d, a, n); },
       [](float d, float a, float) { return std::max(d, a); }},
      {"minimum", [](float* d, const float* a, const float*, int n) { minimum(d, a, n); },
       [](float d, float a, float) { return std::min(d, a); }},
      {"scaleCopy", [](float* d, const float* a, const float*, int n) { scaleCopy(d, a, 0.7f, n); },
       [](float, float a, float) { return a * 0.7f; }},
      {"addScaled", [](float* d, const float* a, const float*, int n) { addScaled(d, a, -3, n); },
       [](float d, float a, float) { return d - 3 * a; }},
      {"addProduct", [](float* d, const float* a, const float* b, int n) { addProduct(d, a, b, n); },
       [](float d, float a, float b) { return d + a * b; }},
      {"multiply", [](float* d, const float* a, const float* b, int n) { multiply(d, a, b, n, 2); },
       [](float, float a, float b) { return a * b * 2; }},
      {"mix", [](float* d, const float* a, const float* b, int n) { mix(d, a, 0.25f, b, 4, n); },
       [](float, float a, float b) { return a * 0.25f + b * 4; }},
      {"clamp", [](float* d, const float*, const float*, int n) { clamp(d, -0.5f, 0.25f, n); },
       [](float d, float, float) { return std::min(std::max(d, -0.5f), 0.25f); }},
      {"clamp, crossed limits", [](float* d, const float*, const float*, int n) { clamp(d, 0.5f, -0.5f, n); },
       [](float, float, float) { return -0.5f; }},
      {"squareRoot", [](float* d, const float*, const float*, int n) { squareRoot(d, n); },
       [](float d, float, float) { return d > 0 ? std::sqrt(d) : 0; }},
      {"ramp", [](float* d, const float* a, const float*, int n) { ramp(d, a, 0.5f, 0, n); },
       [](float, float a, float) { return a * 0.5f; }},
  };
  for (const Case& c : cases)
    for (const int n : Sizes)
      for (const bool inPlace : {false, true}) {
        // One more at the end: it must stay as it is. The offset of one spoils any alignment.
        Arrays x = {Noise(n + 2, 1), Noise(n + 2, 2), Noise(n + 2, 3)};
        // This copy keeps the input for the formula; the call itself then gets d as both
        // destination and source.
        if (inPlace) x.a = x.d;
        std::vector<float> expected = x.d;
        for (int i = 1; i <= n; ++i) expected[i] = c.plain(x.d[i], x.a[i], x.b[i]);
        c.run(x.d.data() + 1, (inPlace ? x.d : x.a).data() + 1, x.b.data() + 1, n);
        // The whole array is compared, so a write to the element before or after the n values
        // shows up as a difference.
        EXPECT_LT(LargestDifference(x.d, expected), 1e-6) << c.name << " " << n << " " << inPlace;
      }
}

TEST(VectorOps, ReduceArrays) {
  for (const int n : Sizes) {
    std::vector<float> s = Noise(n);
    double sum = 0, squares = 0;
    float most = 0;
    for (const float x : s) sum += x, squares += double(x) * x, most = std::max(most, std::abs(x));
    // For long arrays a sum kept in single precision would miss this limit, so the totals have to
    // be gathered in double.
    EXPECT_NEAR(vec::sum(s.data(), n), sum, 1e-9) << n;
    EXPECT_NEAR(vec::dot(s.data(), s.data(), n), squares, 1e-9) << n;
    EXPECT_EQ(vec::maxAbs(s.data(), n), most) << n;

    const auto lowest = std::min_element(s.begin(), s.end()), highest = std::max_element(s.begin(), s.end());
    EXPECT_EQ(vec::minimumAt(s.data(), n).index, lowest - s.begin()) << n;
    EXPECT_EQ(vec::maximumAt(s.data(), n).index, highest - s.begin()) << n;
    // An empty array gives index 0 and value 0, so a caller has to check the length before using
    // the index.
    EXPECT_EQ(vec::maximumAt(s.data(), n).value, n ? *highest : 0) << n;
  }
  const float twice[] = {1, 5, 2, 5};
  // Of equal values the first one counts.
  EXPECT_EQ(vec::maximumAt(twice, 4).index, 1);
}

TEST(VectorOps, RampGrowsWithEverySample) {
  std::vector<float> ones(100, 1.0f), out(100);
  // Sample i is multiplied by 1 - 0.01 * i: the first keeps the full gain, sample 50 gets 0.5 and
  // the last 0.01, one step short of zero.
  vec::ramp(out.data(), ones.data(), 1, -0.01f, 100);
  EXPECT_FLOAT_EQ(out[0], 1);
  EXPECT_NEAR(out[50], 0.5, 1e-6);
  EXPECT_NEAR(out[99], 0.01, 1e-6);
}

TEST(VectorOps, StereoMatrixReadsBothInputsFirst) {
  for (const int n : Sizes) {
    std::vector<float> left = Noise(n, 1), right = Noise(n, 2);
    const std::vector<float> l = left, r = right, gains = Noise(n, 3);
    // The outputs are the inputs themselves. With l = 1 and r = 0, writing left first would make
    // it 0.5, and right would then come out as 0.25 instead of 0.5, before the gain.
    vec::stereoMatrix(left.data(), right.data(), left.data(), right.data(), {0.5f, 0.5f, 0.5f, -0.5f}, n, gains.data());
    for (int i = 0; i < n; ++i) {
      EXPECT_NEAR(left[i], (l[i] + r[i]) / 2 * gains[i], 1e-6);
      EXPECT_NEAR(right[i], (l[i] - r[i]) / 2 * gains[i], 1e-6);
    }
  }
}

TEST(VectorOps, ZeroStuffSpreadsSamples) {
  const float in[] = {1, 2, 3, 4, 5};
  for (const int factor : {1, 2, 3, 4}) {
    std::vector<float> out(5 * factor + 1, 9.0f);
    vec::zeroStuff(out.data(), in, 5, factor);
    // Each sample is multiplied by the factor to make up for the zeros after it, which lower the
    // mean: with a factor of 3, the input 1, 2 becomes 3, 0, 0, 6, 0, 0.
    for (int i = 0; i < 5 * factor; ++i) EXPECT_NEAR(out[i], i % factor ? 0 : in[i / factor] * factor, 1e-6) << factor;
    EXPECT_EQ(out.back(), 9);
  }
}

TEST(VectorOps, WriteTwoDestinationsAndSumMagnitudes) {
  std::vector<float> a{1, -2, 3}, b{2, 2, -1}, other(3);
  EXPECT_EQ(vec::sumAbs(a.data(), 3), 6);
  // a is both source and first destination, so the value must be read before either array is
  // written.
  vec::scaleToTwo(a.data(), other.data(), a.data(), 2, 3);
  EXPECT_EQ(a, (std::vector<float>{2, -4, 6}));
  EXPECT_EQ(other, a);
  // Here b is an input and the second destination: 2 * 2 / 2 = 2, -4 * 2 / 2 = -4 and 6 * -1 / 2 =
  // -3.
  vec::multiplyToTwo(other.data(), b.data(), a.data(), b.data(), 3, 0.5f);
  EXPECT_EQ(b, (std::vector<float>{2, -4, -3}));
  EXPECT_EQ(other, b);
}

}  // namespace
