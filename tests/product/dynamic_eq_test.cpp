// The equalizer against the same sound made the long way: band after band, sample by sample, in plain loops.

#include "product/dynamic_eq.h"

#include <random>

#include "dsp/filters/biquad_design.h"
#include "dsp/filters/moving_section.h"
#include "tests/dsp/signals.h"

namespace {

using ZAudioFilters::Filter;
using ZAudioFilters::FilterType;
using Sound = std::vector<std::vector<float>>;

// Shared by the equalizer under test and by the plain way. Compare sends one noise through both
// and takes the largest difference, while PlayWithChanges sets the equalizer against itself, with
// its work divided in another way.
constexpr double Rate = 48000;

// The same seed gives the same sound, on which the comparisons rely. The channels draw from one
// generator in turn and so differ. Of every 2100 frames, those from 700 to 1399 are loud and the
// others 26 dB quieter.
Sound MakeNoise(int channels, int frames, int seed = 1) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
  Sound sound(channels, std::vector<float>(frames));
  // Loud and quiet by turns, so that levels rise and fall.
  for (auto& channel : sound)
    for (int i = 0; i < frames; i++) channel[i] = noise(random) * (i / 700 % 3 == 1 ? 1 : 0.05f);
  return sound;
}

// A second-order section with fixed coefficients that starts from silence. Its state is kept in
// doubles, and only the result is rounded to float.
std::vector<float> Filtered(const std::vector<float>& in, const Filter& filter) {
  std::vector<float> out(in.size());
  double z1 = 0, z2 = 0;
  const auto& t = filter.taps;
  for (size_t i = 0; i < in.size(); i++) {
    const double y = t.b0 * in[i] + z1;
    // Needs the z2 of the sample before, so it must come before the line that replaces it.
    z1 = t.b1 * in[i] - t.a1 * y + z2;
    z2 = t.b2 * in[i] - t.a2 * y;
    out[i] = static_cast<float>(y);
  }
  return out;
}

/// A peak band's gain in dB for every sample, from what its detector has heard of all channels.
std::vector<double> PlainGains(const BandPoint& band, const Sound& heard, int channel) {
  const int count = static_cast<int>(heard.size());
  const double f = std::pow(10, band.Frequency), Q = QFromWidth(band.Q), link = band.DynamicsLinkChannels;
  std::vector<float> level(heard[0].size());
  // In mode 0 a narrow band counts for more: a Q of 1 gives a factor of 2, and a Q of 0.25 or less
  // gives 1.
  double compensation = band.DynamicsMode == 0 ? 2 * std::sqrt(std::max(Q, 0.25)) : 1;
  for (int c = 0; c < count; c++) {
    std::vector<float> x = heard[c];
    // The detector's own band-pass comes before the peak filter below, and each channel is
    // filtered by itself from silence.
    if (band.DynamicsBandPassEnabled) {
      const double low = band.DynamicsHighPass, high = band.DynamicsLowPass;
      x = Filtered(
          x, DesignBandFilter(FilterType::HighPass, 0, std::pow(10, low), Rate, QFromWidth(band.DynamicsHighPassQ)));
      x = Filtered(
          x, DesignBandFilter(FilterType::LowPass, 0, std::pow(10, high), Rate, QFromWidth(band.DynamicsLowPassQ)));
      // Once for the band and not for each channel. Limits of 20 Hz and 20 kHz give a factor of 1.
      // Narrower ones raise it: 2.5 and 3.3 give 1.54 * 1.30, or about 2.
      if (c == 0) compensation *= (1 + 0.45 * (low - std::log10(20))) * (1 + 0.3 * (3 - high + std::log10(20)));
    }
    if (band.DynamicsMode != 2) {
      // What a peak of 6 dB adds to the signal.
      const std::vector<float> more = Filtered(x, DesignBandFilter(FilterType::Peak, 20 * std::log10(2), f, Rate, Q));
      // The peak doubles the sound at its center and leaves distant frequencies alone. Less the
      // sound itself, that is 1 at the center and 0 far away, which makes a band-pass as wide as
      // the band.
      for (size_t i = 0; i < x.size(); i++) x[i] = more[i] - x[i];
    }
    // The weights of all channels add up to 2, whatever the link. Of two channels, full linking
    // gives 1 and 1, half linking 1.5 for the own and 0.5 for the other, and none 2 and 0. The sum
    // of 2 makes the mean square of a sine its squared amplitude.
    const double weight = c == channel ? 2 * (1 - link + link / count) : 2 * link / count;
    for (size_t i = 0; i < x.size(); i++) level[i] += static_cast<float>(weight * x[i] * x[i]);
  }

  ZDynamicsProcessorFollower follower;
  ZDynamicsProcessorFollower::Settings settings;
  settings.SampleRate = Rate;
  // An attack of 0 stands for an automatic one: the period of the band's frequency, kept between 1
  // and 25 ms. At 900 Hz it is 1.1 ms.
  settings.Attack = band.DynamicsAttack > 0 ? band.DynamicsAttack.Get() : 1 / std::clamp(f, 40.0, 1000.0);
  settings.Release = band.DynamicsRelease;
  // A release of 0 is automatic too. It is five times the attack, and it selects another release
  // mode of the follower.
  if (settings.Release == 0) {
    settings.Release = 5 * settings.Attack;
    settings.ReleaseTimeMode = ZReleaseTimeMode::Opto;
    settings.Threshold = 0;
  }
  follower.Setup(settings);
  ZDynamicsProcessorFollower::State state;
  follower.AttachStateToSettings(state);
  // Replaces the levels in place by the followed ones. The loop below reads those.
  follower.Process(state, level.data(), static_cast<int>(level.size()));

  const double t = band.DynamicsThreshold, depth = band.DynamicsDepth;
  ZEnvelopeComputer curve(band.DynamicGainShape);
  std::vector<double> gains;
  for (double x : level) {
    x *= std::pow(10, band.DynamicsLevelGain / 20);
    // Shape 0 subtracts the threshold from the squared level, shape 1 from its root. Shape 2 goes
    // by the logarithm, from 0 at the threshold to 1 at full level. With a threshold of 0.1, a
    // squared level of 0.1 gives 0.5.
    if (band.DynamicsShape == 0) x = std::max(x - t * t, 0.0);
    if (band.DynamicsShape == 1) x = std::max(std::sqrt(x) - t, 0.0);
    if (band.DynamicsShape == 2)
      x = std::clamp(1 - std::log(x + 1e-15) / std::max(std::log(t * t), std::log(1e-10)), 0.0, 1.0);
    if (band.DynamicsGainShapeEnabled)
      x = (curve.GetValueAt(x) + band.DynamicsGainShapeShift) * band.DynamicsGainShapeScale;
    x *= depth * compensation;
    // The depth is the farthest that the gain may go, in its own direction. With a depth of -12, a
    // value of -4.8 stays and one of -14.4 becomes -12. With a band gain of 3 the latter gives -9
    // dB.
    gains.push_back(band.Gain + (depth < 0 ? std::max(x, depth) : std::min(x, depth)));
  }
  return gains;
}

// Each band works on what the one before has left, and its detector hears that too, unless it
// listens to the side-chain.
void PlainEqualize(std::span<const BandPoint> bands, const Sound& sideChain, Sound& sound) {
  for (const BandPoint& band : bands) {
    if (!band.Enabled) continue;
    // A copy, because the loop overwrites channel 0 before the gains of channel 1 are computed
    // from both.
    const Sound heard = band.DynamicsSideChain ? sideChain : sound;
    for (int c = 0; c < static_cast<int>(sound.size()); c++) {
      // Channel 0 goes by Left and any other by Right.
      if (!(c == 0 ? band.Left : band.Right)) continue;
      const std::vector<double> gains = PlainGains(band, heard, c);
      Filter filter = DesignBandFilter(FilterType::Peak, 0, std::pow(10, band.Frequency), Rate, QFromWidth(band.Q));
      double x = 0, y = 0, slope = 0;
      for (size_t i = 0; i < gains.size(); i++) {
        // The function takes the square root of the gain, hence 40 and not 20. 12 dB give 1.995,
        // whose square is 3.98. The section is built anew for each sample.
        ComputeBiquadCoefficients(filter, std::pow(10, gains[i] / 40));
        const ZAudioFilters::MovingSection s(filter.taps);
        // Both results depend on both old values, so these must be kept before either is replaced.
        const double lastX = x, lastY = y, lastSlope = slope;
        x = sound[c][i];
        y = s.yFromY * lastY - s.turn * lastSlope + s.yFromX * x + s.yFromX1 * lastX;
        slope = s.turn * lastY + s.hFromH * lastSlope + s.hFromX * x + s.hFromX1 * lastX;
        sound[c][i] = static_cast<float>(y);
      }
    }
  }
}

class DynamicEqualizer : public testing::Test {
 protected:
  // Switches all bands off and makes them peaks, because the plain way designs nothing else.
  DynamicEqualizer() {
    for (BandPoint& band : equalizer.GetBands()) {
      band.Enabled = false;
      band.Type = 0;
    }
  }
  // Returns the equalizer's own band, so what a test changes on it takes effect. Fields that
  // aren't set here keep their values, also from an earlier call.
  BandPoint& AddBand(int index, double hertz, double gain, double depth) {
    BandPoint& band = equalizer.GetBands()[index];
    band.Enabled = true;
    band.Frequency = std::log10(hertz);
    band.Gain = gain;
    band.DynamicsDepth = depth;
    band.DynamicsAttack = 0.003;
    band.DynamicsRelease = 0.02;
    return band;
  }
  /// Plays noise in blocks of these lengths, in turns; returns the farthest sample from the plain way's.
  double Compare(int channels = 2, std::vector<int> blocks = {512}) {
    constexpr int Frames = 6000;
    Sound in = MakeNoise(channels, Frames), expected = in;
    const Sound side = MakeNoise(channels, Frames, 2);
    // Curves, start, processing and filters are all brought up to date before the first block,
    // since tests change the bands directly. The curves come into it because one case moves a
    // point of a drawn one.
    equalizer.UpdateCurves();
    equalizer.BeginSound();
    equalizer.SetProcessing(Rate, channels);
    equalizer.UpdateFilters();
    for (int at = 0, turn = 0; at < Frames;) {
      // The lengths are taken in turns, and the last block is shortened to the end of the sound.
      // ProcessBands works in place, so the input becomes the result.
      const int count = std::min(blocks[turn++ % blocks.size()], Frames - at);
      float* out[8] = {};
      const float* sides[8] = {};
      for (int c = 0; c < channels; c++) out[c] = in[c].data() + at, sides[c] = side[c].data() + at;
      equalizer.ProcessBands(sides, out, count);
      at += count;
    }
    PlainEqualize(equalizer.GetBands(), side, expected);
    return LargestDifference(in, expected);
  }

  ZDynamicEqProcessor equalizer;
};

constexpr double Same = 2e-5;  // -94 dB

// Every case changes one part of a single band that otherwise lowers a gain of 3 dB by up to 12
// dB. Lengths such as 1 and 1000 are mixed to show that the result doesn't depend on the division
// into blocks.
TEST_F(DynamicEqualizer, MovesGainsAsTheLevelDoes) {
  struct Case {
    const char* name;
    std::function<void(BandPoint&)> set;
  } cases[] = {
      {"down", [](BandPoint&) {}},
      {"up", [](BandPoint& b) { b.DynamicsDepth = 10; }},
      {"linear", [](BandPoint& b) { b.DynamicsShape = 0, b.DynamicsThreshold = 0.2; }},
      {"squared", [](BandPoint& b) { b.DynamicsThreshold = 0.25; }},
      {"logarithmic", [](BandPoint& b) { b.DynamicsShape = 2, b.DynamicsThreshold = 0.1; }},
      {"without compensation", [](BandPoint& b) { b.DynamicsMode = 1; }},
      {"entire spectrum", [](BandPoint& b) { b.DynamicsMode = 2, b.DynamicsThreshold = 0.3; }},
      {"level gain", [](BandPoint& b) { b.DynamicsLevelGain = -9; }},
      {"side-chain", [](BandPoint& b) { b.DynamicsSideChain = true; }},
      {"band-pass",
       [](BandPoint& b) { b.DynamicsBandPassEnabled = true, b.DynamicsHighPass = 2.5, b.DynamicsLowPass = 3.3; }},
      {"half linked", [](BandPoint& b) { b.DynamicsLinkChannels = 0.5; }},
      {"each its own", [](BandPoint& b) { b.DynamicsLinkChannels = 0; }},
      {"right only", [](BandPoint& b) { b.Left = false; }},
      {"left, unlinked", [](BandPoint& b) { b.Right = false, b.DynamicsLinkChannels = 0; }},
      {"automatic times", [](BandPoint& b) { b.DynamicsAttack = 0, b.DynamicsRelease = 0; }},
      {"drawn curve",
       [](BandPoint& b) {
         b.DynamicsGainShapeEnabled = true;
         b.DynamicGainShape.Points[1].Y = 0.4;
         b.DynamicsGainShapeShift = 0.1;
         b.DynamicsGainShapeScale = 0.8;
       }},
  };
  for (auto& c : cases) {
    BandPoint& band = AddBand(2, 900, 3, -12);
    // All cases use the same band. The reset removes what the case before has set, and the second
    // AddBand restores the common settings on top of it.
    band.Reset(true);
    AddBand(2, 900, 3, -12);
    c.set(band);
    EXPECT_LT(Compare(2, {512, 64, 1, 1000}), Same) << c.name;
    // With one channel the plain way looks at Left alone, so bands for one side are compared in
    // stereo only.
    if (!band.Left || !band.Right) continue;
    EXPECT_LT(Compare(1), Same) << c.name << ", mono";
  }
}

TEST_F(DynamicEqualizer, RunsSevenBandsOneAfterTheOther) {
  const double hertz[] = {60, 150, 400, 1000, 2500, 6000, 12000};
  for (int i = 0; i < 7; i++) AddBand(i, hertz[i], i % 2 ? 5 : -4, i % 3 ? -12 : 9);
  for (auto& blocks : std::vector<std::vector<int>>{{512}, {1, 3, 64, 7, 100, 1024}, {32}})
    EXPECT_LT(Compare(2, blocks), Same) << "blocks of " << blocks[0];
  // First two bands lose their dynamics and then the others, so that moving, mixed and entirely
  // static rows of bands are all covered.
  for (int i : {1, 4}) equalizer.GetBands()[i].DynamicsDepth = 0;
  EXPECT_LT(Compare(), Same) << "some static";
  for (int i : {0, 2, 3, 5, 6}) equalizer.GetBands()[i].DynamicsDepth = 0;
  for (auto& blocks : std::vector<std::vector<int>>{{512}, {1, 3, 64, 7, 100, 1024}})
    EXPECT_LT(Compare(2, blocks), Same) << "all static, blocks of " << blocks[0];
}

// Both sounds are made from the same seed. If the second pass comes out like the first, the reset
// has cleared what the first left behind and has kept the times of the follower.
TEST_F(DynamicEqualizer, KeepsItsReleaseWhenAChannelIsReset) {
  AddBand(2, 900, 3, -12);
  equalizer.SetProcessing(Rate, 1);
  equalizer.UpdateFilters();
  Sound sounds[] = {MakeNoise(1, 6000), MakeNoise(1, 6000)};
  for (Sound& sound : sounds) {
    float* const out = sound[0].data();
    equalizer.ProcessBands(nullptr, &out, 6000);
    equalizer.BeginSound();
    equalizer.ResetChannel(0);
  }
  EXPECT_LT(LargestDifference(sounds[0], sounds[1]), Same);
}

TEST_F(DynamicEqualizer, ASoundBeginsWhileABandStillMoves) {
  BandPoint& band = AddBand(2, 300, 12, 0);
  equalizer.SetProcessing(Rate, 1);
  std::vector<float> sound = Sine(100, Rate, 6000);
  for (int at = 0; at < 6000; at += 100) {
    // The gain falls by 24 dB at frame 3000, and the new sound begins two blocks later. The peak
    // is taken from there on, over the last 2800 frames.
    if (at == 3000) band.Gain = -12;
    equalizer.UpdateFilters();
    if (at == 3200) equalizer.BeginSound();
    float* const out = &sound[at];
    equalizer.ProcessBands(nullptr, &out, 100);
  }
  EXPECT_LT(GetPeak(std::span(sound).last(2800)), 1.5);
}

TEST_F(DynamicEqualizer, SwitchesItsBandsWithoutAClick) {
  AddBand(2, 100, 12, 0);
  AddBand(3, 100, 6, 3);
  equalizer.SetProcessing(Rate, 1);
  equalizer.UpdateFilters();
  float last = 0, steepest = 0, loudest = 0;
  // One frame at a time, so that the bands can be switched at an exact sample. They change every
  // 6000 frames, or eighth of a second.
  for (int t = 0; t < 48000; t++) {
    equalizer.bandsOn = t / 6000 % 2 == 0;
    float sample = 0.1f * static_cast<float>(std::sin(2 * M_PI * 100 * t / Rate));
    float* const out = &sample;
    equalizer.ProcessBands(nullptr, &out, 1);
    steepest = std::max(steepest, std::abs(sample - last));
    loudest = std::max(loudest, std::abs(sample));
    last = sample;
  }
  // The tone goes in at 0.1, so the bands must have lifted it by 14 dB. A row of bands that stayed
  // off would have no click either.
  EXPECT_GT(loudest, 0.5);
  // The steepest step of a sine of 100 Hz is 0.013 of its peak at this rate. Half as much again is
  // allowed for the fades, while a hard switch would jump by far more.
  EXPECT_LT(steepest, 1.5 * loudest * 2 * M_PI * 100 / Rate);
}

using Change = std::function<void(std::span<BandPoint>, int piece)>;

/// Noise through seven dynamic bands in pieces of these lengths, with a change before each. `isBlock`: the equalizer
/// knows that they make blocks of 512 frames.
Sound PlayWithChanges(const std::vector<int>& pieces, bool isBlock, const Change& change) {
  constexpr int Frames = 20000;
  const double hertz[] = {60, 150, 400, 1000, 2500, 6000, 12000};
  ZDynamicEqProcessor subject;
  for (int i = 0; i < 7; i++) {
    BandPoint& band = subject.GetBands()[i];
    band.Enabled = true;
    band.Type = 0;
    band.Frequency = std::log10(hertz[i]);
    band.Gain = i % 2 ? 5 : -4;
    band.DynamicsDepth = -12;
    // The attacks are 0, 2 and 4 ms and the releases 0 and 20 ms, so automatic and manual times
    // stand side by side.
    band.DynamicsAttack = i % 3 * 0.002;
    band.DynamicsRelease = i % 2 * 0.02;
  }
  subject.SetProcessing(Rate, 2);
  const Sound side = MakeNoise(2, Frames, 2);
  Sound sound = MakeNoise(2, Frames);
  // Here `left` counts the frames that remain of the current block, and a piece is cut short where
  // the block ends. The last block has 32 frames. The piece number runs on through all blocks.
  for (int at = 0, piece = 0, left = 0; at < Frames; piece++) {
    if (left == 0) {
      left = std::min(512, Frames - at);
      if (isBlock) subject.BeginBlock(left);
    }
    const int count = std::min(pieces[piece % pieces.size()], left);
    // Comes before UpdateFilters, so that this piece is already played with the change.
    change(subject.GetBands(), piece);
    subject.UpdateFilters();
    float* out[] = {sound[0].data() + at, sound[1].data() + at};
    const float* sides[] = {side[0].data() + at, side[1].data() + at};
    subject.ProcessBands(sides, out, count);
    at += count;
    left -= count;
    // At the end of a block the equalizer may hold nothing back, as the host takes the whole block
    // then.
    if (left == 0) {
      EXPECT_FALSE(subject.IsWaiting());
    }
  }
  return sound;
}

// Lanes stay filled between the pieces of a block, and what changes meanwhile must reach each sample in time.
TEST_F(DynamicEqualizer, PiecesOfABlockSoundLikeBlocks) {
  struct {
    const char* name;
    std::vector<int> pieces;
    Change change;
  } cases[] = {
      {"gain", {32}, [](auto bands, int i) { bands[2].Gain = i % 7; }},
      {"all",
       {32},
       [](auto bands, int i) {
         for (BandPoint& band : bands) {
           band.Frequency = band.Frequency + (i % 2 ? 0.01 : -0.01);
           band.Q = 0.3 + i % 5 * 0.1;
           band.DynamicsDepth = -6 - i % 3;
           band.DynamicsAttack = i % 4 * 0.002;
           band.DynamicsThreshold = i % 3 * 0.01;
         }
       }},
      {"release", {40, 64, 32, 200}, [](auto bands, int i) { bands[i % 7].DynamicsRelease = i % 3 * 0.01; }},
      {"manual release", {32}, [](auto bands, int i) { bands[i % 7].DynamicsRelease = 0.0005 + i % 4 * 0.03; }},
      {"manual release, and a jump behind it",
       {32},
       [](auto bands, int i) {
         // Both change after every third piece and in the same one: the release goes between 0.5
         // and 100.5 ms, and the later band jumps between 1 and 10 kHz.
         bands[1].DynamicsRelease = 0.0005 + i / 3 % 2 * 0.1;
         bands[5].Frequency = 3 + i / 3 % 2;
       }},
      {"types", {32, 100}, [](auto bands, int i) { bands[i % 7].Type = i % 5; }},
      {"switches", {32}, [](auto bands, int i) { bands[i * 5 % 7].Enabled = i % 3 != 0; }},
      {"still or moving", {32}, [](auto bands, int i) { bands[i % 7].DynamicsDepth = i % 2 ? 0 : -12; }},
      {"side-chain", {32, 7, 50}, [](auto bands, int i) { bands[i % 7].DynamicsSideChain = i % 2 == 0; }},
      {"short pieces", {5, 27, 28, 29}, [](auto bands, int i) { bands[6].Gain = i % 7; }},
  };
  // The pieces and changes are the same on both sides. The one difference is whether the equalizer
  // is told of the block that they belong to.
  for (auto& c : cases)
    EXPECT_LT(LargestDifference(PlayWithChanges(c.pieces, false, c.change), PlayWithChanges(c.pieces, true, c.change)),
              Same)
        << c.name;
}

// Pieces of 16 frames are too short for lanes. An empty detector must not ring on with what a filtered one has heard.
TEST_F(DynamicEqualizer, LanesFollowAChangeOfTheDetectorsMode) {
  // The mode goes by the position in the sound and not by the number of the piece, so both runs
  // change it at the same samples. 320 frames are 20 pieces of 16 or 5 of 64, and both lengths
  // divide a block evenly.
  const auto play = [](int frames) {
    return PlayWithChanges({frames}, true, [&](std::span<BandPoint> bands, int piece) {
      for (int i = 0; i < 7; i++) bands[i].DynamicsMode = (piece * frames / 320 + i) % 3;
    });
  };
  EXPECT_LT(LargestDifference(play(16), play(64)), Same);
}

// Bands that only move take a short way to their filters. Another level gain, however near, has them built anew.
TEST_F(DynamicEqualizer, MovedBandsSoundLikeNewOnes) {
  using Move = std::function<void(BandPoint&, double)>;  // by a wave from -1 to 1
  const std::pair<const char*, Move> moves[] = {
      {"gain", [](BandPoint& b, double x) { b.Gain = 12 * x; }},
      {"depth, through 0", [](BandPoint& b, double x) { b.DynamicsDepth = std::round(9 * x); }},
      {"nothing left", [](BandPoint& b, double x) { b.Gain = b.DynamicsDepth = std::round(3 * x); }},
      {"threshold", [](BandPoint& b, double x) { b.DynamicsThreshold = 0.2 + 0.2 * x; }},
      {"times", [](BandPoint& b, double x) { b.DynamicsAttack = b.DynamicsRelease = std::max(0.01 + 0.02 * x, 0.0); }},
      {"frequency", [](BandPoint& b, double x) { b.Frequency = 2.8 + 1.5 * x; }},
      {"frequency, in jumps", [](BandPoint& b, double x) { b.Frequency = 3 + 0.2 * std::round(3 * x); }},
      {"width, through the orders", [](BandPoint& b, double x) { b.Q = std::min(0.8 + 0.3 * x, 1.0); }},
  };
  // What the bands are while they move. The second argument is the band's number, so that
  // different types and detectors work side by side.
  const std::pair<const char*, std::function<void(BandPoint&, int)>> forms[] = {
      {"one section", [](BandPoint& b, int i) { b.Type = std::array{0, 3, 4, 5, 6, 0, 0}[i]; }},
      {"other types", [](BandPoint& b, int i) { b.Type = std::array{1, 2, 7, 8, 9, 11, 13}[i]; }},
      {"slopes at the ends", [](BandPoint& b, int i) { b.Type = 7 + i % 2, b.Frequency = i % 2 ? 4.03 : 1.4; }},
      {"detectors",
       [](BandPoint& b, int i) {
         b.DynamicsMode = i % 3;
         b.DynamicsShape = i / 2 % 3;
         b.DynamicsBandPassEnabled = i % 2;
         b.DynamicsHighPass = 2;
         b.DynamicsLinkChannels = i == 4 ? 0.5 : 1;
       }},
      {"harmonics", [](BandPoint& b, int i) { b.HarmonicsDepth = i % 2 * 0.3, b.HarmonicsMaxCount = 2; }},
  };
  for (const auto& form : forms)
    for (const auto& move : moves) {
      const auto play = [&](bool isBuiltAnew) {
        return PlayWithChanges({32}, true, [&](std::span<BandPoint> bands, int piece) {
          for (int i = 0; i < 7; i++) {
            // The form is set again for every piece and before the move, because some moves
            // overwrite a field that a form sets, such as the frequency of the slopes.
            form.second(bands[i], i);
            // The number of the band shifts the wave, so the seven move differently. One wave
            // takes about 209 pieces, and the sound has 625.
            move.second(bands[i], std::sin(piece * 0.03 + i));
            // Another value for each piece, which forces the long way, yet it stays below 1e-12 dB
            // and can't be what makes a difference.
            if (isBuiltAnew) bands[i].DynamicsLevelGain = piece * 1e-15;
          }
        });
      };
      EXPECT_LT(LargestDifference(play(false), play(true)),
                5 * Same)  // slopes amplify the slow part of rounding errors
          << form.first << ": " << move.first;
    }
}

}  // namespace
