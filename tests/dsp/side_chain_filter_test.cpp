/*
 * Sends tones through the side-chain filter and checks the level or the envelope that comes out.
 * Measure filters 48000 samples in place and rates the second half, when the filter has settled.
 * The tests set the fields first and then call SetSideChainSampleRate or SetupSideChainFilters,
 * before any sound is filtered.
 */
#include "dsp/levels/side_chain_filter.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

// The level of a tone behind the filter in dB, once it has settled.
double Measure(ZSideChainFilter& filter, double hertz, double sampleRate = 48000) {
  std::vector<float> samples = Sine(hertz, sampleRate, 48000);
  filter.FilterSideChain(0, samples.data(), samples.data(), 48000);
  double power = 0;
  // A sine of height 1 has a mean square of 0.5; dividing the sum of 24000 squares by 12000 makes
  // that 0 dB.
  for (int i = 24000; i < 48000; i++) power += samples[i] * samples[i] / 12000.0;
  return 10 * std::log10(power + 1e-20);
}

TEST(SideChainFilter, PassesTheSetRange) {
  ZSideChainFilter filter;
  filter.SideChainMinF = 21.5;
  filter.SideChainMaxF = 19999.5;
  filter.SetSideChainSampleRate(48000);
  EXPECT_FALSE(filter.IsSideChainFilterActive()) << "switched off";
  filter.EnabledSideChain = true;
  filter.SetupSideChainFilters();
  EXPECT_TRUE(filter.IsSideChainFilterActive());
  filter.SideChainMinF = 20.5;
  filter.SetupSideChainFilters();
  EXPECT_FALSE(filter.IsSideChainFilterActive()) << "both nearly at the ends";

  filter.SideChainMinF = 200;
  filter.SideChainMaxF = 2000;
  filter.SideChainResonance = filter.SideChainMaxQ = std::sqrt(0.5);
  filter.SetupSideChainFilters();
  // 632 Hz is the geometric middle of the range. At 20 Hz, a tenth of the lower corner, a
  // second-order filter loses 40 dB. At 8000 Hz the ratio 4 is warped to tan(pi / 6) / tan(pi /
  // 24) = 4.39, which gives 10 * log10(1 + 4.39^4) = 25.7 dB.
  struct {
    double hertz, decibels;
  } cases[] = {{20, -40}, {200, -3.01}, {632, 0}, {2000, -3.01}, {8000, -25.7}};
  for (auto& c : cases) EXPECT_NEAR(Measure(filter, c.hertz), c.decibels, 0.1) << c.hertz;
}

TEST(SideChainFilter, StaysStableAtLowSampleRates) {
  for (double rate : {8000.0, 22050.0, 32000.0}) {
    ZSideChainFilter filter;
    filter.EnabledSideChain = filter.ThreePhaseFiltering = filter.DynamicsPsychoAcousticPrefiltering = true;
    // Both corners lie above half of each rate here, which is 16000 Hz at most.
    filter.SideChainMaxF = 19000;
    filter.SideChainMinF = 18000;
    filter.SetSideChainSampleRate(rate);
    EXPECT_LT(Measure(filter, 100, rate), 0) << rate;
  }
}

TEST(SideChainFilter, HilbertEnvelopeHasLittleRipple) {
  ZSideChainFilter filter;
  filter.ThreePhaseFiltering = true;
  for (int rate : {32000, 44100, 96000, 192000}) {
    filter.SetSideChainSampleRate(rate);
    for (double hertz : {60.0, 440.0, 5000.0, 12000.0}) {
      std::vector<float> samples = Sine(hertz, rate, rate);
      filter.FilterSideChain(3, samples.data(), samples.data(), rate);
      // Only the last tenth of a second counts. A merely rectified tone would drop to nearly 0
      // between its peaks.
      auto [lowest, highest] = std::minmax_element(samples.end() - rate / 10, samples.end());
      EXPECT_GT(*lowest, 0.84) << hertz << " Hz at " << rate;
      EXPECT_LT(*highest, 0.94) << hertz << " Hz at " << rate;
    }
  }
}

TEST(SideChainFilter, RunsTheEqualizerBetween) {
  struct Half final : ZSideChainEqualizer {
    double rate = 0;
    void SetSampleRate(double sampleRate) override { rate = sampleRate; }
    void ResetChannels() override {}
    void ProcessChannel(int, const float* source, float* destination, int frames) override {
      for (int i = 0; i < frames; i++) destination[i] = source[i] / 2;
    }
  } half;
  ZSideChainFilter filter;
  // The filter gets a pointer, so the equalizer is declared first and outlives it. It is set
  // before the sample rate, which has to be passed on to it.
  filter.SideChainEq = &half;
  filter.SideChainEqEnabled = true;
  filter.SetSideChainSampleRate(48000);
  EXPECT_EQ(half.rate, 48000);
  EXPECT_NEAR(Measure(filter, 1000), -6.02, 0.01);
}

}  // namespace
