/*
 * Compares filter sections with known formulas and with simpler calculations. DesignBandFilter and
 * the pass filter functions make sections whose response is computed directly from their
 * coefficients. RunBiquadCascade then filters noise with such sections, keeping one FilterState
 * per section and channel from block to block. The rest covers extreme frequencies and levels, and
 * complex division.
 */
#include "dsp/filters/biquad.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "dsp/filters/biquad_design.h"
#include "dsp/filters/pass_filters.h"
#include "tests/dsp/signals.h"

using namespace ZAudioFilters;

namespace {

TEST(BiquadDesign, ChangesTheLevelAsDesigned) {
  // Designed for 1000 Hz at 48 kHz. Type, gain in dB, Q, measured at Hz, expected dB.
  const struct {
    FilterType type;
    // Some values follow from Q and the slope: a low pass has the gain Q at its corner, so Q = 2
    // gives 20 log10(2) = 6.02 dB. Shelves reach half their decibels at 1000 Hz. A decade below
    // the corner, a high pass is down 40 dB, or 20 dB for first order.
    double gain, Q, hertz, decibels;
  } cases[] = {
      {FilterType::Peak, 6, 1, 1000, 6},
      {FilterType::Peak, -24, 4, 1000, -24},
      {FilterType::Peak, 12, 1, 20, 0.005},
      {FilterType::Peak, 0, 1, 700, 0},
      {FilterType::LowShelf, 6, 0.7071, 20, 6},
      {FilterType::LowShelf, 6, 0.7071, 1000, 3},
      {FilterType::LowShelf, 6, 0.7071, 20000, 0},
      {FilterType::HighShelf, -9, 0.7071, 20000, -9},
      {FilterType::HighShelf, -9, 0.7071, 1000, -4.5},
      {FilterType::HighShelf, -9, 0.7071, 20, 0},
      {FilterType::LowPass, 0, 0.70710678, 1000, -3.01},
      {FilterType::LowPass, 0, 2, 1000, 6.02},
      {FilterType::HighPass, 0, 0.70710678, 1000, -3.01},
      {FilterType::HighPass, 0, 0.70710678, 100, -40},
      {FilterType::BandPass, 0, 3, 1000, 0},
      {FilterType::BandPass, 0, 3, 100, -29.5},
      {FilterType::Notch, 0, 3, 50, 0},
      {FilterType::AllPass, 0, 3, 900, 0},
      {FilterType::LowPass6, 0, 1, 20, 0},
      {FilterType::LowPass6, 0, 1, 1000, -2.98},
      {FilterType::HighPass6, 0, 1, 1000, -2.96},
      {FilterType::HighPass6, 0, 1, 100, -20},
      {FilterType::AllPass6, 0, 1, 1000, 0},
  };
  for (const auto& c : cases) {
    const Filter section = DesignBandFilter(c.type, c.gain, 1000, 48000, c.Q);
    EXPECT_NEAR(ResponseInDecibels({&section, 1}, c.hertz, 48000), c.decibels, 0.06)
        << int(c.type) << " " << c.gain << " dB at " << c.hertz;
  }
  // Kept out of the table because the ideal value at the centre is minus infinity, so only an
  // upper bound can be tested.
  const Filter notch = DesignBandFilter(FilterType::Notch, 0, 1000, 48000, 3);
  EXPECT_LT(ResponseInDecibels({&notch, 1}, 1000, 48000), -200);
}

TEST(BiquadDesign, SineAndCosineMatchTheStandardLibrary) {
  for (double rate : {8000.0, 44100.0, 768000.0})
    for (double hertz = 1; hertz < 0.499 * rate; hertz *= 1.01) {
      // With Q = 0.5, alpha = sin / (2 Q) is the sine itself, so both fields can be compared
      // directly.
      const Filter section = DesignBandFilter(FilterType::Peak, 0, hertz, rate, 0.5);
      const double angle = 2 * std::numbers::pi * hertz / rate;
      ASSERT_NEAR(section.cosine, std::cos(angle), 1e-15) << hertz << " Hz at " << rate;
      ASSERT_NEAR(section.alpha, std::sin(angle), 1e-15) << hertz << " Hz at " << rate;
    }
}

TEST(BiquadDesign, FirstOrderTypesHaveNoSecondOrderFormula) {
  Filter section;
  section.type = FilterType::LowPass6;
  EXPECT_THROW(ComputeBiquadCoefficients(section, 1), ZException);
}

TEST(PassFilters, FallWithTheirSlope) {
  for (int slope = 0; slope <= 10; ++slope) {
    PassFilterBank low, high;
    // Slope 0 is a single first-order section; slope n is n sections of second order, so n = 3
    // gives order 6.
    DesignLowPass(low, 1000, 192000, LowPassType(slope));
    // A high rate keeps the measured frequencies far below half of it, where a digital filter
    // still follows the analog formula.
    DesignHighPass(high, 1000, 192000, HighPassType(slope));
    EXPECT_EQ(low.count, std::max(slope, 1));
    const int order = slope ? 2 * slope : 1;
    for (const double octaves : {-1.0, 0.0, 1.0, 2.0}) {
      // The Butterworth response: at the corner it is -10 log10(2) = -3.01 dB for any order, and
      // one octave beyond with order 2 it is -10 log10(1 + 16) = -12.3 dB. The high pass is
      // measured at the mirrored frequency.
      const double decibels = -10 * std::log10(1 + std::exp2(2 * order * octaves));
      const double tolerance = 0.05 + 0.002 * -decibels;
      EXPECT_NEAR(ResponseInDecibels(low.Sections(), 1000 * std::exp2(octaves), 192000), decibels, tolerance) << slope;
      EXPECT_NEAR(ResponseInDecibels(high.Sections(), 1000 / std::exp2(octaves), 192000), decibels, tolerance) << slope;
    }
  }
  // Order 4 has two sections, and the first index has the highest Q.
  EXPECT_NEAR(ButterworthQ(2, 0), 1.3065630, 1e-7);
  EXPECT_NEAR(ButterworthQ(10, 9), 0.5015461, 1e-7);
}

// The reference: each section runs over the whole sound before the next one begins. Samples are
// rounded to float between sections, so comparisons need a small tolerance.
std::vector<float> PlainCascade(std::span<const Filter> sections, std::vector<float> x) {
  for (const Filter& section : sections) {
    const Taps& t = section.taps;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    for (float& sample : x) {
      const double y = t.b0 * sample + t.b1 * x1 + t.b2 * x2 - t.a1 * y1 - t.a2 * y2;
      // The older values must move first, and the input must be remembered before the next line
      // overwrites it.
      x2 = x1, x1 = sample, y2 = y1, y1 = y;
      sample = float(y);
    }
  }
  return x;
}

// Each section differs in frequency and Q, so a mix-up of coefficients or states changes the
// sound.
std::vector<Filter> Chain(int count, double gain = 6) {
  const FilterType types[] = {FilterType::Peak, FilterType::HighPass, FilterType::LowShelf, FilterType::HighShelf};
  std::vector<Filter> sections;
  for (int i = 0; i < count; ++i)
    sections.push_back(DesignBandFilter(types[i % 4], gain, 100 * (i + 1), 48000, 0.5 + i * 0.2));
  return sections;
}

TEST(BiquadCascade, MatchesSectionBySectionFiltering) {
  // With 0 sections the input must arrive unchanged in the separate output buffer.
  for (const int count : {0, 1, 2, 3, 4, 5, 8, 10, 13}) {
    const std::vector<Filter> sections = Chain(count);
    const std::vector<float> in = Noise(999), expected = PlainCascade(sections, in);
    std::vector<FilterState> states(count);
    std::vector<float> out(in.size());
    // Blocks of any length join without a seam.
    for (int start = 0, size = 1; start < 999; start += size, size = std::min(2 * size + 1, 999 - start))
      RunBiquadCascade(sections, states, in.data() + start, out.data() + start, size);
    EXPECT_LT(LargestDifference(out, expected), 2e-5) << count;
  }
}

TEST(BiquadCascade, TwoChannelsAtOnceSoundLikeEachAlone) {
  for (const int count : {1, 4, 7, 12, 17})
    for (const int size : {1, 3, 4, 8, 11, 12, 16, 500}) {
      const std::vector<Filter> sections = Chain(count);
      std::vector<FilterState> alone[2], shared[2];
      std::vector<CascadeSection> joined;
      // Sized before the next line takes pointers to the states, since a later resize could move
      // them.
      for (int c = 0; c < 2; ++c) alone[c].resize(count), shared[c].resize(count);
      for (int i = 0; i < count; ++i) joined.push_back({&sections[i].taps, {&shared[0][i], &shared[1][i]}});
      std::vector<float> sounds[2] = {Noise(999), Noise(999)};
      // Both sounds start as the same noise; without this change, swapped channels would go
      // unnoticed.
      for (float& sample : sounds[1]) sample = 0.5f - sample;
      for (int start = 0, now; start < 999; start += now) {
        now = std::min(size, 999 - start);
        std::vector<float> expected[2];
        float* channels[2];
        for (int c = 0; c < 2; ++c) {
          channels[c] = &sounds[c][start];
          // Copied before filtering, because the joint run below works in place and overwrites the
          // input.
          expected[c].assign(channels[c], channels[c] + now);
          RunBiquadCascade(sections, alone[c], expected[c].data(), expected[c].data(), now);
        }
        RunBiquadCascade(joined, channels, channels, 2, now);
        for (int c = 0; c < 2; ++c)
          for (int i = 0; i < now; ++i)
            ASSERT_NEAR(channels[c][i], expected[c][i], 1e-6) << count << " sections, blocks of " << size;
      }
      for (int c = 0; c < 2; ++c)
        for (int i = 0; i < count; ++i) {
          // The states must match too, so that a sound can go on with either form of the call.
          EXPECT_NEAR(shared[c][i].x, alone[c][i].x, 1e-6);
          EXPECT_NEAR(shared[c][i].y, alone[c][i].y, 1e-6);
        }
    }
}

TEST(BiquadCascade, StaysFiniteAtTheEdges) {
  // Frequencies at and beyond half the sample rate; the loudest input that there is.
  for (const double hertz : {16000.0, 19000.0, 96000.0})
    for (int type = 0; type <= int(FilterType::AllPass6); ++type) {
      const Filter section = DesignBandFilter(FilterType(type), 24, hertz, 32000, 6);
      // The frequency stays as it was asked for, even where the rate can't carry it.
      EXPECT_EQ(section.frequency, hertz);
      FilterState state;
      std::vector<float> x = Noise(20000);
      RunBiquadCascade({&section, 1}, {&state, 1}, x.data(), x.data(), 10000);
      // Close to the largest float. A boost of 24 dB is about 16 times, so the filter has to hold
      // its output within the range. The state carries over from the ordinary noise before.
      for (int i = 10000; i < 20000; ++i) x[i] *= 3.4e38f;
      for (int i = 0; i < 10000; ++i) ASSERT_LT(std::abs(x[i]), 200) << type << " at " << hertz;
      RunBiquadCascade({&section, 1}, {&state, 1}, x.data() + 10000, x.data() + 10000, 10000);
      for (const float sample : x) ASSERT_TRUE(std::isfinite(sample)) << type << " at " << hertz;
    }
}

TEST(BiquadCascade, DoesNotRingAboveHalfTheSampleRate) {
  // A curve made at one rate is played at a lower one.
  const Filter section = DesignBandFilter(FilterType::HighShelf, 24, 15000, 22050, 6);
  FilterState state;
  std::vector<float> x = Noise(10 * 22050);
  // Only the first 1000 samples sound. Five seconds later the filter must have died away, which
  // one that is barely stable wouldn't do.
  std::fill(x.begin() + 1000, x.end(), 0.f);
  RunBiquadCascade({&section, 1}, {&state, 1}, x.data(), x.data(), static_cast<int>(x.size()));
  for (size_t i = 5 * 22050; i < x.size(); ++i) ASSERT_LT(std::abs(x[i]), 1e-5) << i / 22050. << " s";
}

TEST(Biquad, ACascadeLeavesOutSectionsAboveNyquist) {
  using namespace ZAudioFilters;
  // Frequencies are given as base 10 logarithms: 3 is 1000 Hz and 4.3 is about 19953 Hz. That lies
  // below half of 96000 but above half of 32000.
  const SectionSpecification entries[] = {{1, FilterType::Peak, 3, 6}, {1, FilterType::HighPass, 4.3, 0}};
  Filter cascade[2];
  UpdateSectionCascade(cascade, entries, 96000);
  EXPECT_LT(ResponseInDecibels(cascade, 1000, 96000), -40);
  // The same array is filled again, so the high pass from the first call must not linger. Only the
  // 6 dB of the peak remain.
  UpdateSectionCascade(cascade, entries, 32000);
  EXPECT_NEAR(ResponseInDecibels(cascade, 1000, 32000), 6, 1e-6);
}

TEST(Biquad, ComplexDivisionNeitherOverflowsNorDividesByZero) {
  using Complex = std::complex<double>;
  // In the last case the plain formula would square 1e300 and overflow, although the quotient is
  // just 1. The second one is (1 + 2i)(3 + 4i) / 25 = -0.2 + 0.4i.
  const struct {
    Complex z, d, result;
  } cases[] = {{{1, 0}, {0, 2}, {0, -0.5}}, {{1, 2}, {3, -4}, {-0.2, 0.4}}, {{1e300, 1e300}, {1e300, 1e300}, {1, 0}}};
  for (const auto& c : cases) {
    Complex z = c.z;
    EXPECT_LT(std::abs(ZAudioFilters::ComplexDivide(z, c.d) - c.result), 1e-12) << c.d;
    EXPECT_THROW(ZAudioFilters::ComplexDivide(z, 0), ZException);
  }
}

}  // namespace
