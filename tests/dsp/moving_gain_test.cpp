/*
 * Runs filter chains whose gain is given in decibels for each sample, and compares them with fixed
 * filters or watches that they stay bounded. Every section takes the gain times its own share, on
 * top of a design made for 0 dB. Filter states have two forms, one for moving gain and one for the
 * fixed cascade, and have to be converted whenever a chain changes from one to the other.
 */
#include "dsp/filters/moving_gain.h"

#include <gtest/gtest.h>

#include "dsp/filters/biquad_design.h"
#include "tests/dsp/signals.h"

using namespace ZAudioFilters;

namespace {

constexpr double Rate = 48000;

// One gain for all samples is the fixed design.
TEST(MovingGain, AtRestEqualsTheFixedDesign) {
  constexpr int Length = 1000;
  constexpr double Gain = -7.5;
  // A share of 0 gives the sections that the moving gain starts from, a share of 1 the finished
  // ones that it must arrive at.
  const auto design = [](double share) {
    return std::vector{DesignBandFilter(FilterType::Peak, Gain * share, 100, Rate, 0.5),
                       DesignBandFilter(FilterType::HighPass, 0, 200, Rate, 0.7),
                       DesignBandFilter(FilterType::LowShelf, Gain * share, 300, Rate, 0.9),
                       DesignBandFilter(FilterType::HighShelf, -Gain / 2 * share, 400, Rate, 1.1)};
  };
  const std::vector<Filter> moving = design(0), fixed = design(1);
  // The factors on the gain match the fixed design: the high-pass has none, and the last shelf
  // turns -7.5 dB into 3.75 dB with -0.5.
  const std::vector<double> shares = {1, 0, 1, -0.5};
  const std::vector<float> decibels(Length, float(Gain));
  for (const int channelCount : {1, 2, 3}) {
    std::vector<std::vector<float>> samples, expected;
    std::vector<std::vector<FilterState>> states(channelCount, std::vector<FilterState>(4));
    std::vector<float*> channels;
    std::vector<FilterState*> statePointers;
    for (int c = 0; c < channelCount; ++c) samples.push_back(Noise(Length, c + 1));
    expected = samples;
    for (int c = 0; c < channelCount; ++c) {
      channels.push_back(samples[c].data()), statePointers.push_back(states[c].data());
      std::vector<FilterState> fixedStates(4);
      RunBiquadCascade(fixed, fixedStates, expected[c].data(), expected[c].data(), Length);
    }
    // In the middle the states change over to the fixed form, and back.
    ProcessChainSections(moving, shares, {}, statePointers, channels.data(), decibels.data(), Length / 2);
    for (int c = 0; c < channelCount; ++c) {
      // The states must be converted before the fixed cascade reads them and converted back before
      // the gain moves on. Both conversions need the coefficients in use at that moment, those
      // with the full gain.
      for (int i = 0; i < 4; ++i) EndMovingGain(fixed[i], states[c][i]);
      RunBiquadCascade(fixed, states[c], channels[c] + Length / 2, channels[c] + Length / 2, 100);
      for (int i = 0; i < 4; ++i) BeginMovingGain(fixed[i], states[c][i]);
      // 500 moving and 100 fixed samples are done, which leaves 400 for the last call. The gains
      // can be read from their beginning again, as they are all equal.
      channels[c] += Length / 2 + 100;
    }
    ProcessChainSections(moving, shares, {}, statePointers, channels.data(), decibels.data(), Length / 2 - 100);
    for (int c = 0; c < channelCount; ++c) EXPECT_LT(LargestDifference(samples[c], expected[c]), 2e-5) << c;
  }
}

// Gain and frequency swing as fast as a narrow band itself: memory in products with the coefficients would reach 1e9.
TEST(MovingGain, NothingThatMovesMakesItGrow) {
  constexpr int Tick = 32;
  const double share = 1;
  for (const FilterType type : {FilterType::Peak, FilterType::LowShelf, FilterType::HighShelf}) {
    const auto design = [type](int tick) {
      // Swings between 20 and 80 Hz, 30 times a second. The design has 0 dB because the gain
      // arrives with the samples.
      return DesignBandFilter(type, 0, 40 * std::exp2(std::sin(tick * Tick * 2 * M_PI * 30 / Rate)), Rate, 20);
    };
    FilterState state;
    FilterState* const states[] = {&state};
    float loudest = 0;
    for (int tick = 0; tick < 1500; tick++) {
      float sound[Tick], gain[Tick];
      for (int i = 0; i < Tick; i++) {
        const double time = (tick * Tick + i) / Rate;
        sound[i] = static_cast<float>(0.01 * std::sin(2 * M_PI * 40 * time));
        gain[i] = static_cast<float>(24 * std::sin(2 * M_PI * 80 * time));
      }
      const Tuning from = GetTuning(design(tick));
      // The next tick begins with this design, so the coefficients move without a jump.
      const Filter to = design(tick + 1);
      float* const channel = sound;
      ProcessChainSections({&to, 1}, {&share, 1}, {{&from, 1}, {&share, 1}, Tick}, states, &channel, gain, Tick);
      loudest = std::max(loudest, GetPeak(sound));
    }
    // 24 dB raise the input of 0.01 to about 0.16, so 1 leaves room for the swings but not for
    // growth.
    EXPECT_LT(loudest, 1) << int(type);
  }
}

}  // namespace
