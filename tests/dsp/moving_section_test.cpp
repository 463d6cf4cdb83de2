/*
 * Checks the form of the filters whose coefficients may move while they run, in which each section
 * keeps a pair of values that a turning and shrinking matrix carries on. It shares its states with
 * the direct form, so the two can take turns without conversion. A movement goes from one set of
 * taps to another, and each call says where in it the block begins and how long the whole movement
 * is.
 */
#include "dsp/filters/moving_section.h"

#include <gtest/gtest.h>

#include <random>

#include "dsp/filters/biquad_design.h"
#include "tests/dsp/signals.h"

using namespace ZAudioFilters;

namespace {

constexpr double Rate = 48000;

std::vector<Taps> TapsOf(const std::vector<Filter>& sections) {
  std::vector<Taps> taps;
  for (const Filter& section : sections) taps.push_back(section.taps);
  return taps;
}

/// Of a random type, with random settings over their whole range.
Filter RandomSection(std::mt19937& random, double mostGain = 48) {
  const auto pick = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
  // The frequency is spread evenly over the octaves, from about 20 Hz to 25 kHz, and the last
  // setting in the same way from about 0.025 to 100.
  return DesignBandFilter(FilterType(random() % 11), pick(-mostGain, mostGain), std::pow(10, pick(1.3, 4.4)), Rate,
                          std::pow(10, pick(-1.6, 2)));
}

// Both forms in turns: each finds the state that the other has left, in cascades and blocks of any length.
TEST(MovingSection, GoesOnWhereTheDirectFormEnds) {
  std::mt19937 random(1);
  // Includes counts right at and just past multiples of four, and a single section.
  for (const int count : {1, 2, 4, 5, 8, 9, 12, 13, 30}) {
    std::vector<Filter> sections;
    for (int i = 0; i < count; i++) {
      sections.push_back(RandomSection(random, 6));
      // Others would drown the sound or make it enormous.
      if (count > 1 && !HasGain(sections[i].type)) sections[i] = DesignBandFilter(FilterType::AllPass, 0, 300, Rate, 1);
    }
    const std::vector<Taps> taps = TapsOf(sections);
    const std::vector<float> in = Noise(6000);
    std::vector<float> expected(in.size()), out(in.size());
    std::vector<FilterState> states(count), plainStates(count);
    RunBiquadCascade(sections, plainStates, in.data(), expected.data(), 6000);
    for (int start = 0, turn = 0, size; start < 6000; start += size, turn++) {
      // Five sizes against two forms: after ten turns both forms have had every size. The moving
      // form gets the same taps as start and end, so it has to equal the fixed filter.
      size = std::min(std::array{32, 1, 7, 100, 500}[turn % 5], 6000 - start);
      if (turn % 2)
        RunBiquadCascade(sections, states, &in[start], &out[start], size);
      else
        RunMovingCascade(taps, taps, {0, size}, states, &in[start], &out[start], size);
    }
    EXPECT_LT(LargestDifference(out, expected) / std::max(GetPeak(expected), 1.f), 1e-6) << count;
  }
}

TEST(MovingSection, AMovementMayBeCutAnywhere) {
  std::mt19937 random(2);
  const std::vector<Filter> first{DesignBandFilter(FilterType::Peak, 12, 100, Rate, 2),
                                  DesignBandFilter(FilterType::LowPass, 0, 5000, Rate, 1)},
      next{DesignBandFilter(FilterType::Peak, -6, 150, Rate, 1),
           DesignBandFilter(FilterType::LowPass, 0, 3000, Rate, 0.5)};
  // Plays 32 samples with the first filters, 32 on the way and 32 with the next ones. Wrong states
  // after the movement would therefore show in the last part too.
  const auto play = [&](std::vector<int> pieces) {
    std::vector<float> sound = Noise(96);
    std::vector<FilterState> states(2);
    RunBiquadCascade(first, states, sound.data(), sound.data(), 32);
    int done = 0;
    for (int piece : pieces) {
      // The position and the full length of 32 go along with each piece; counting from 0 again
      // would restart the movement at every cut.
      RunMovingCascade(TapsOf(first), TapsOf(next), {done, 32}, states, &sound[32 + done], &sound[32 + done], piece);
      done += piece;
    }
    RunBiquadCascade(next, states, &sound[64], &sound[64], 32);
    return sound;
  };
  EXPECT_LT(LargestDifference(play({32}), play({1, 5, 16, 10})), 1e-6);
}

// Random designs at every step: without input, the memory never grows.
TEST(MovingSection, NothingThatMovesMakesItGrow) {
  std::mt19937 random(3);
  for (int i = 0; i < 200000; i++) {
    const MovingSection s(RandomSection(random).taps);
    // The norm of ((yFromY, -turn), (turn, hFromH)).
    const double a = s.yFromY, b = -s.turn, c = s.turn, d = s.hFromH;
    // The larger singular value of the matrix, from the sum of the squares and the determinant.
    // The identity has 2 and 1, which gives 1. With no norm above 1, no sequence of such steps can
    // lengthen the pair, whatever order they come in. Rounding could push the inner root below 0,
    // hence the max.
    const double sum = a * a + b * b + c * c + d * d, determinant = a * d - b * c;
    const double norm = std::sqrt((sum + std::sqrt(std::max(sum * sum - 4 * determinant * determinant, 0.0))) / 2);
    ASSERT_LE(norm, 1 + 1e-9) << i;
  }

  // A narrow band whose frequency swings by an octave at 30 Hz: the direct form reaches 1e9.
  std::vector<float> sound(48000);
  // About 38 Hz, within the range of 20 to 80 Hz that the band sweeps.
  for (size_t i = 0; i < sound.size(); i++) sound[i] = 0.01f * std::sin(float(i) * 0.005f);
  const auto design = [](int tick) {
    return DesignBandFilter(FilterType::Peak, 24, 40 * std::exp2(std::sin(tick * 32 * 2 * M_PI * 30 / Rate)), Rate, 20);
  };
  FilterState state;
  for (int tick = 0; tick < 1500; tick++) {
    float* const samples = &sound[tick * 32];
    const Taps from = design(tick).taps, to = design(tick + 1).taps;
    RunMovingCascade({&from, 1}, {&to, 1}, {0, 32}, {&state, 1}, samples, samples, 32);
  }
  // A gain of 24 dB makes about 0.16 of the input's 0.01.
  EXPECT_LT(GetPeak(sound), 0.4);
}

}  // namespace
