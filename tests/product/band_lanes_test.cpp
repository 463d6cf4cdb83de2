/*
 * Checks that BandLanes, which runs several bands together, gives the same sound and gains as
 * running them one after the other. Settings are built into a Band, which holds the record and the
 * states of both channels; ProcessPlainly and ProcessInLanes then change the sound in place and
 * carry those states from block to block. The tests repeat the comparison for each version that
 * BandLanes offers. Random settings and noise come from a fixed seed, so a failure can be
 * repeated.
 */
#include "product/band_lanes.h"

#include <random>

#include "dsp/filters/moving_section.h"
#include "dsp/math/vector_ops.h"
#include "tests/dsp/signals.h"

namespace {

using Sound = std::array<std::vector<float>, 2>;

// One band with what it remembers between blocks. The follower states can be attached only after
// Build has set up the record they belong to.
struct Band {
  explicit Band(const BandSettings& settings) {
    settings.Build(record, settings.GetSeries(), noCurve);
    for (BandState* state : {&left, &right}) record.dynamics.follower.AttachStateToSettings(state->follower);
  }
  BandRecord record;
  BandState left, right;
  ZEnvelopeComputer noCurve;
};

/// One after the other, each over the whole block.
void ProcessPlainly(std::vector<Band>& bands, float* left, float* right, int frames) {
  std::vector<float> level(frames), other(frames);
  for (Band& band : bands) {
    BandDynamics& d = band.record.dynamics;
    RunBiquadCascade(d.filter.Sections(), band.left.detector, left, level.data(), frames);
    RunBiquadCascade(d.filter.Sections(), band.right.detector, right, other.data(), frames);
    // Both channels share one level, the sum of their squares: 0.3 and 0.4 give 0.25. So a single
    // follower state, the left one, serves both, and both get the same gain.
    for (int i = 0; i < frames; i++) level[i] = level[i] * level[i] + other[i] * other[i];
    d.follower.Process(band.left.follower, level.data(), frames);
    // From here the buffer holds gains instead of levels, and the band's fixed gain is added on
    // top.
    d.LevelsToGains(level.data(), frames);
    vec::addConstant(level.data(), static_cast<float>(band.record.gain), frames);
    band.left.gain = band.right.gain = level.back();
    ZAudioFilters::FilterState* const states[] = {band.left.filter.data(), band.right.filter.data()};
    float* const channels[] = {left, right};
    ProcessChainSections(band.record.filter.Sections(), band.record.filter.Shares(), {}, states, channels, level.data(),
                         frames);
  }
}

// Starts and finishes the runner for every block, so whatever has to last until the next block
// must pass through the band states. The lanes point into bands, which mustn't move in between.
void ProcessInLanes(BandLanes& runner, std::vector<Band>& bands, float* left, float* right, int frames) {
  std::vector<BandLanes::Lane> lanes;
  for (Band& band : bands) lanes.push_back({&band.record, &band.left, &band.right});
  runner.Start(lanes);
  runner.Continue(left, right, frames);
  runner.Finish();
}

// One generator serves both bands and noise, so the order of calls decides what comes out. Adding
// a choice changes all that follow it.
class Chooser {
 public:
  BandSettings MakeBand() {
    BandSettings s;
    s.enabled = true;
    s.kind = Pick(FilterKind::Peak, FilterKind::LowShelf, FilterKind::HighShelf);
    s.sampleRate = Pick(22050, 48000, 192000);
    // The choices include edges: 20000 Hz lies above half of the 22050 Hz rate, and attack,
    // release and threshold may be zero.
    s.logFrequency = std::log10(Pick(20, 100, 900, 5000, 20000));
    s.width = Pick(0.0, 0.5, DefaultWidth, 1.0);
    s.gain = Pick(-24, 0, 3);
    s.depth = Pick(-24.0, -6.0, 0.5, 12.0);
    s.attack = Pick(0.0, 0.0001, 0.003, 1.0);
    s.release = Pick(0.0, 0.0001, 0.02, 10.0);
    s.threshold = Pick(0.0, 0.1, 0.6);
    s.levelGain = Pick(-24, 0, 12);
    s.mode =
        Pick(ZDynamicBandEqMode::FilteredCompensated, ZDynamicBandEqMode::Filtered, ZDynamicBandEqMode::EntireSpectrum);
    s.shape = Pick(ZDynamicBandEqShape::Linear, ZDynamicBandEqShape::Squared);
    return s;
  }
  /// Loud and quiet by turns, so that levels rise and fall.
  Sound MakeNoise(int frames) {
    // In every 1500 samples, numbers 500 to 999 are loud and the rest a hundred times weaker,
    // which is 40 dB.
    std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
    Sound sound;
    for (auto& channel : sound)
      for (int i = 0; i < frames; i++) channel.push_back(noise(random) * (i / 500 % 3 == 1 ? 1 : 0.01f));
    return sound;
  }

 private:
  template <class T, class... More>
  T Pick(T first, More... more) {
    // The first argument decides the type, so a list with fractions has to start with one, such as
    // 0.0.
    const T choice[] = {first, more...};
    return choice[random() % std::size(choice)];
  }
  std::mt19937 random{1};
};

// Lanes are the fast way to the same sound, whatever the processor, the bands and the blocks.
TEST(BandLanes, SIMDMatchesSerialProcessing) {
  constexpr int Frames = 3000;
  Chooser chooser;
  for (int trial = 0; trial < 96; trial++) {
    // Goes through 1 to Width bands, so partly filled lanes are tested as well as full ones.
    std::vector<BandSettings> settings(1 + trial % BandLanes::Width);
    for (BandSettings& band : settings) band = chooser.MakeBand();
    const Sound in = chooser.MakeNoise(Frames);
    // The block length changes after a whole round of band counts, so that the two don't vary in
    // step.
    const int longest = std::array{1, 7, 40, 512}[trial / BandLanes::Width % 4];
    const auto play = [&](auto process) {
      // Each run starts with fresh states and a copy of the input, since processing overwrites
      // both.
      std::vector<Band> bands(settings.begin(), settings.end());
      Sound sound = in;
      for (int at = 0, count; at < Frames; at += count) {
        // The last block takes what is left: with 512, five full blocks and then 440 frames.
        count = std::min(longest, Frames - at);
        process(bands, sound[0].data() + at, sound[1].data() + at, count);
      }
      // The final gains go after the samples, so the comparison below covers them too.
      for (const Band& band : bands) sound[0].push_back(band.left.gain);
      return sound;
    };
    const Sound expected = play(ProcessPlainly);
    // Starting at 1 makes the tolerance absolute for quiet results and relative for loud ones.
    float peak = 1;
    for (const auto& channel : expected) peak = std::max(peak, GetPeak(channel));
    for (int version = 0; version < BandLanes::GetVersionCount(); version++) {
      BandLanes runner(version);
      const Sound sound = play([&](auto&&... arguments) { ProcessInLanes(runner, arguments...); });
      EXPECT_LT(LargestDifference(sound, expected) / peak, 2e-5) << "trial " << trial << ", blocks of " << longest;
    }
  }
}

/// A loud tone of 1 kHz turns it down by up to 18 dB.
BandSettings MakePeak(ZDynamicBandEqMode mode, double release) {
  BandSettings settings;
  settings.enabled = true;
  settings.kind = FilterKind::Peak;
  settings.sampleRate = 48000;
  settings.logFrequency = 3;
  settings.width = DefaultWidth;
  settings.depth = -18;
  settings.release = release;
  settings.mode = mode;
  return settings;
}

// Settings that move with every tick glide in the running pipeline as they do when it starts anew, on every processor.
TEST(BandLanes, SettingsGlideInEveryVersion) {
  constexpr int Tick = 32, Ticks = 100;
  // InTicks and InPieces keep one pipeline running from start to end, with 32 frames at a time or
  // 1, 20 and 11. Anew finishes and restarts it at each tick.
  enum class Way { InTicks, InPieces, Anew };
  const FilterKind kinds[] = {FilterKind::Peak, FilterKind::LowShelf, FilterKind::HighShelf};
  // Computes the settings from band and tick alone, so every run meets the same changes. Odd bands
  // have a release of 0.01 and even ones none; the threshold moves between 0 and 0.1.
  const auto design = [&](int band, int tick, bool hasShelves) {
    const double wave = std::sin(0.2 * tick + band);
    BandSettings s = MakePeak(ZDynamicBandEqMode::FilteredCompensated, band % 2 * 0.01);
    s.kind = kinds[hasShelves ? band % 3 : 0];
    s.logFrequency = 2.5 + 0.3 * band + 0.1 * wave;
    s.width = 0.5 + 0.3 * wave;
    s.gain = 6 * wave;
    s.depth = -9 + 3 * wave;
    s.threshold = 0.05 + 0.05 * wave;
    return s;
  };
  const auto play = [&](int version, bool hasShelves, Way way) {
    Chooser chooser;
    Sound sound = chooser.MakeNoise(Tick * Ticks);
    // The lanes keep pointers to these bands, which would break if the bands moved as the vector
    // grows; hence each is allocated by itself.
    std::vector<std::unique_ptr<Band>> bands;
    std::vector<BandLanes::Lane> lanes;
    for (int i = 0; i < 6; i++) {
      bands.push_back(std::make_unique<Band>(design(i, 0, hasShelves)));
      lanes.push_back({&bands[i]->record, &bands[i]->left, &bands[i]->right});
    }
    BandLanes runner(version);
    for (int tick = 0; tick < Ticks; tick++) {
      for (int i = 0; i < 6 && tick > 0; i++) {
        BandRecord& record = bands[i]->record;
        // Build overwrites the taps, but the stored detector state still belongs to the old ones.
        // They are kept so that PassOn can convert the state.
        const ZAudioFilters::Taps before = record.dynamics.filter.Sections()[0].taps;
        const BandSettings next = design(i, tick, hasShelves);
        next.Build(record, next.GetSeries(), bands[i]->noCurve);
        // Spreads the change over the coming tick. It is set after each Build, before the pipeline
        // reads the record.
        record.glide = Tick;
        // Between Finish and Start the detector states lie in the bands, so they are converted
        // here. A running pipeline is left to do this itself.
        if (!runner.IsRunning())
          for (BandState* state : {&bands[i]->left, &bands[i]->right})
            state->detector[0] = PassOn(before, record.dynamics.filter.Sections()[0].taps, state->detector[0]);
      }
      if (!runner.IsRunning()) runner.Start(lanes);
      int at = tick * Tick;
      for (const int frames : way == Way::InPieces ? std::vector{1, 20, 11} : std::vector{Tick}) {
        // New settings or an uneven piece mustn't force a restart, or the running pipeline would
        // go untested.
        if (at > 0 && way != Way::Anew) {
          EXPECT_TRUE(runner.CanContinue(&sound[0][at], &sound[1][at], frames));
        }
        runner.Continue(&sound[0][at], &sound[1][at], frames);
        at += frames;
      }
      if (way == Way::Anew || tick == Ticks - 1) runner.Finish();
    }
    return sound;
  };
  for (const bool hasShelves : {false, true}) {
    // Version 0, restarted at each tick, is the measure for the other versions and ways.
    const Sound expected = play(0, hasShelves, Way::Anew);
    for (int version = 0; version < BandLanes::GetVersionCount(); version++)
      for (const Way way : {Way::InTicks, Way::InPieces, Way::Anew}) {
        const Sound sound = play(version, hasShelves, way);
        EXPECT_LT(LargestDifference(sound, expected), 2e-5)
            << "version " << version << ", shelves " << hasShelves << ", way " << int(way);
      }
  }
}

/// The band's gain at the end of the sound.
float GetLastGain(const BandSettings& settings, Sound sound, auto process) {
  constexpr int Block = 480;
  std::vector<Band> bands(&settings, &settings + 1);
  const int frames = static_cast<int>(sound[0].size());
  for (int at = 0; at < frames; at += Block)
    process(bands, sound[0].data() + at, sound[1].data() + at, std::min(Block, frames - at));
  return bands[0].left.gain;
}

void ExpectLastGainInLanes(const BandSettings& settings, const Sound& sound, float expected) {
  for (int version = 0; version < BandLanes::GetVersionCount(); version++) {
    BandLanes runner(version);
    const auto process = [&](auto&&... arguments) { ProcessInLanes(runner, arguments...); };
    EXPECT_NEAR(GetLastGain(settings, sound, process), expected, 1e-3);
  }
}

// A sine at a quarter of the sample rate: every other sample is a zero crossing.
TEST(BandLanes, ReadZeroCrossingsLikeOneBandAfterTheOther) {
  const BandSettings settings = MakePeak(ZDynamicBandEqMode::EntireSpectrum, 0.01);
  const auto makeTone = [](float even, float odd) {
    Sound sound;
    for (auto& channel : sound)
      for (int i = 0; i < 4800; i++) channel.push_back((i % 2 ? odd : even) * (i % 4 < 2 ? 0.5f : -0.5f));
    return sound;
  };
  const Sound tone = makeTone(0, 1);
  const float expected = GetLastGain(settings, tone, ProcessPlainly);
  // Tests the reference itself. Both tones have the same power, as 0.5 squared over 2 and 0.35355
  // squared are both 0.125, so zero samples mustn't pull the gain far off.
  EXPECT_NEAR(expected, GetLastGain(settings, makeTone(0.7071f, 0.7071f), ProcessPlainly), 2.5)
      << "the same tone, an eighth of a wave later";
  ExpectLastGainInLanes(settings, tone, expected);
}

// The release falls towards the logarithm of the level, so in digital silence it depends on the guard against
// denormals.
TEST(BandLanes, ReleaseInDigitalSilenceLikeOneBandAfterTheOther) {
  Chooser chooser;
  for (const auto mode : {ZDynamicBandEqMode::FilteredCompensated, ZDynamicBandEqMode::EntireSpectrum}) {
    const BandSettings settings = MakePeak(mode, 0.4);
    Sound sound = chooser.MakeNoise(1500);
    // Adds 2500 samples of exact zeros after the noise.
    for (auto& channel : sound) channel.resize(4000);
    const float expected = GetLastGain(settings, sound, ProcessPlainly);
    // The gain must still be on its way back at the end; if it had already reached zero, the
    // comparison would prove nothing about the release.
    ASSERT_LT(expected, -0.1);
    ExpectLastGainInLanes(settings, sound, expected);
  }
}

}  // namespace
