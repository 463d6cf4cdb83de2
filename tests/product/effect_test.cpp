/*
 * Plays sines, noise and constant values through the equalizer effect and checks levels, steps
 * between samples, meters, drawn curves and stored settings. Most tests share a fixture that owns
 * one effect with its main, side-chain and output buffers. A test changes bands or global controls
 * and requests an update; Play applies what is pending and then processes one block, and Measure
 * and Pass are built on Play. Fields written directly need a RequestUpdate of their own before the
 * next Play. Other tests drive the saturator, effects of their own or the host interface, where
 * calls are opcodes with argument slots.
 */
#include "product/effect.h"

#include <random>

#include "core/base/exception.h"
#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"
#include "dsp/analysis/spectrum_xml.h"
#include "plugin/effect/effect_host.h"
#include "plugin/equalizer/response_curve.h"
#include "product/analysis_files.h"
#include "product/product.h"
#include "tests/dsp/signals.h"
#include "tests/support/audio_thread_guard.h"
#include "tests/support/temporary_folder.h"

namespace {

constexpr double Rate = 48000;
constexpr int Block = 512;

// Holds a stereo effect with its bands off, so that a test hears just the bands it adds. Settings
// persist within a test: a loop over cases inherits whatever the previous case left behind.
class Effect : public testing::Test {
 protected:
  Effect() {
    for (BandPoint& band : equalizer.GetBands()) band.Enabled = false;
    Prepare(2);
  }
  // Also clears the buffers of all eight channels, whatever the count. Tests that call it again
  // must therefore fill their side-chain afterwards.
  void Prepare(int count) {
    effect.SetProcessing(Rate, count, Block);
    effect.CommitParameterValues();
    for (int c = 0; c < 8; c++) {
      in[c].assign(Block, 0);
      side[c].assign(Block, 0);
      out[c].assign(Block, 0);
    }
  }
  // Values are in the control's own unit: decibels for gains, the logarithm of hertz for the pass
  // filters. The change is heard from the next Play on.
  void Set(GlobalControl control, double value) {
    effect.GetControl(control).Set(value);
    effect.RequestUpdate();
  }
  // Overwrites the state, type, frequency and gain of the band at this index; dynamics, width and
  // channels stay as they were. The returned reference may still be changed before the next Play,
  // which is when the update is applied.
  BandPoint& AddBand(int index, const char* type, double hertz, double gain) {
    BandPoint& band = equalizer.GetBands()[index];
    band.Enabled = true;
    band.Type = equalizer.types.names.Find(type);
    // Frequencies are stored as base-10 logarithms: 1000 Hz becomes 3.
    band.Frequency = std::log10(hertz);
    band.Gain = gain;
    effect.RequestUpdate();
    return band;
  }
  void Play(int frames = Block) {
    const float* inputs[16] = {};
    float* outputs[8] = {};
    // Inputs 0 to 7 are the main channels and 8 to 15 the side-chain.
    for (int c = 0; c < 8; c++) inputs[c] = in[c].data(), inputs[8 + c] = side[c].data(), outputs[c] = out[c].data();
    effect.ApplyPendingUpdate();
    effect.Process({}, inputs, outputs, frames);
  }
  /// The level of a sine of -20 dB, once it is steady.
  double Measure(double hertz, int channel = 0) {
    // The first 50 blocks let filters and glides settle; the other 40 are averaged, which makes 40
    // * 512 = 20480 samples.
    double power = 0;
    for (int block = 0, t = 0; block < 90; block++) {
      for (int i = 0; i < Block; i++, t++)
        for (auto& samples : in) samples[i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * hertz * t / Rate));
      Play();
      if (block < 50) continue;
      for (float sample : out[channel]) power += sample * sample;
    }
    // Twice the mean power of a sine is its squared amplitude. An amplitude of 0.1 gives -20 dB,
    // and adding 20 turns that into 0, so the result is the gain of the effect in dB.
    return 10 * std::log10(power / (40 * Block) * 2) + 20;
  }
  /// What a steady input becomes.
  float Pass(float value) {
    // Two blocks, because the first may still glide from the previous value; the last sample of
    // the second is returned.
    for (auto& samples : in) samples.assign(Block, value);
    Play();
    Play();
    return out[0].back();
  }

  // Must be declared before equalizer, which is bound to a part of it: members are initialized in
  // the order of their declaration.
  ZDynamicEqAudioEffectPlugin effect;
  ZDynamicEqProcessor& equalizer = effect.GetEqualizer();
  std::vector<float> in[8], side[8], out[8];
};

TEST_F(Effect, AppliesDryWetToGainsAlone) {
  AddBand(0, "Peak", 1000, 12);
  AddBand(1, "LowPass", 4000, 0);
  const double cut = Measure(12000);
  EXPECT_LT(cut, -40);
  EXPECT_NEAR(Measure(1000), 12, 0.1);
  Set(GlobalControl::DryWet, 0.5);
  Set(GlobalControl::OutputGain, 6);
  // Half of the band's 12 dB is 6, and half of the output gain's 6 dB is 3. Dry/wet scales
  // decibels here and doesn't mix two signals.
  EXPECT_NEAR(Measure(1000), 6 + 3, 0.1);
  EXPECT_NEAR(Measure(12000), cut + 3, 0.3) << "filters without gain stay whole";
  Set(GlobalControl::DryWet, 0);
  Set(GlobalControl::InputGain, 6);
  // At a dry/wet of 0 the output gain counts for nothing, but the input gain keeps its full 6 dB,
  // and the low-pass no longer cuts 12 kHz.
  EXPECT_NEAR(Measure(12000), 6, 0.01) << "no bands at all";
}

// However short the blocks: a jump takes the same time, and there is neither a step nor a corner.
TEST_F(Effect, GlidesItsGains) {
  for (const int frames : {16, 100, 512}) {
    Set(GlobalControl::OutputGain, 0);
    Set(GlobalControl::DryWet, 1);
    // Settles the gains at 0 dB and leaves 0.25 in the inputs, which the loop below goes on
    // playing.
    Pass(0.25f);
    Set(GlobalControl::InputGain, 12);
    Set(GlobalControl::OutputGain, 24);
    Set(GlobalControl::DryWet, 0.5);
    float last = 0.25f, lastStep = 0, sharpest = 0;
    // Rounded up to whole blocks this makes 704, 700 or 1024 samples, within which the glide has
    // to end.
    for (int t = 0; t < 700; t += frames) {
      Play(frames);
      for (int i = 0; i < frames; i++) {
        const float step = out[0][i] - last;
        // The change of the step from one sample to the next reveals corners. The rise from 0.25
        // to 3.96 in 700 samples averages 0.0053 a sample, so a straight ramp that started at once
        // would break the limit of 0.0005.
        sharpest = std::max(sharpest, std::abs(step - lastStep));
        last = out[0][i], lastStep = step;
      }
    }
    // The input gain of 12 dB counts in full and the output gain of 24 dB by half, together 24 dB:
    // 0.25 * 15.85 = 3.96.
    EXPECT_NEAR(last, 0.25 * std::pow(10, 24 / 20.0), 1e-4) << frames;
    EXPECT_LT(sharpest, 5e-4) << frames;
    // The next round starts from 0 dB again; the other two controls are reset at its top.
    Set(GlobalControl::InputGain, 0);
  }
}

// A sine through a band whose width sweeps through all orders, up and down: between two samples there is never more
// than the sine itself makes.
TEST_F(Effect, SweepsThroughTheOrdersWithoutClicks) {
  for (const char* type : {"LowShelfHO", "BandShelfHO"}) {
    BandPoint& band = AddBand(0, type, 500, 12);
    float last = 0, steepest = 0;
    for (int block = 0, t = 0; block < 2000; block++) {
      // Runs from 1 at block 0 through 0.51 at block 500 to 0.02 at block 1000, and back up.
      band.Q = 0.02 + 0.98 * std::abs(block - 1000) / 1000;
      effect.RequestUpdate();
      for (int i = 0; i < Block; i++, t++)
        for (auto& samples : in) samples[i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 200 * t / Rate));
      Play();
      for (float sample : out[0]) {
        // The first block is left out, as the band has only just come in there.
        if (block > 0) steepest = std::max(steepest, std::abs(sample - last));
        last = sample;
      }
    }
    // A sine of amplitude 0.1 at 200 Hz moves by at most 0.0026 a sample. The limit allows 14 dB
    // on top, 2 dB more than the band's gain, which makes 0.013.
    EXPECT_LT(steepest, 0.1 * std::pow(10, 14 / 20.0) * 2 * M_PI * 200 / Rate) << type;
  }
}

TEST_F(Effect, OneChannelHearsBothSidesOfASideChain) {
  BandPoint& band = AddBand(0, "Peak", 1000, 0);
  band.DynamicsSideChain = true;
  // The band's own gain is 0 dB, so a level below 0 can come from the dynamics alone.
  band.DynamicsDepth = -24;
  double gains[2];
  for (const int loud : {0, 1}) {
    // Clears the side-chain of the previous round, so that just one of its two sides sounds.
    Prepare(1);
    for (int i = 0; i < Block; i++) side[loud][i] = 0.5f * static_cast<float>(std::sin(2 * M_PI * 1000 * i / Rate));
    gains[loud] = Measure(1000);
  }
  EXPECT_LT(gains[0], -6);
  EXPECT_NEAR(gains[1], gains[0], 0.01);
}

TEST_F(Effect, SaturatesSoftly) {
  Set(GlobalControl::SoftSaturation, 1);
  const double half = std::sin(M_PI / 4);
  // The curve is a sine plus half the squared distance between sine and input. For 0.5 that is
  // 0.7071 + 0.5 * 0.2071², about 0.7286. The added term is positive for negative input too, so
  // -0.5 becomes -0.6857: the two halves differ.
  EXPECT_NEAR(Pass(0.5f), half + 0.5 * (half - 0.5) * (half - 0.5), 1e-6);
  EXPECT_NEAR(Pass(-0.5f), -half + 0.5 * (half - 0.5) * (half - 0.5), 1e-6);
  EXPECT_NEAR(Pass(2), 1.5, 1e-6);
  // Beyond full scale the sine part stays at 1 or -1, and the added term stops at 0.5. So 30 gives
  // 1.5, but -30 gives -0.5.
  for (float loud : {3.f, 30.f, -30.f}) EXPECT_NEAR(Pass(loud), std::copysign(1, loud) + 0.5, 1e-6) << "limited";
  Set(GlobalControl::SoftSaturation, 0.25);
  // A partial amount blends with the untouched input: 0.375 + 1.5 = 1.875.
  EXPECT_NEAR(Pass(2), 0.25 * 1.5 + 0.75 * 2, 1e-6);
}

TEST(SoftSaturator, PreservesFullScale) {
  for (int curve = 0; curve < 9; curve++)
    for (double knee : {0.0, 0.4, 1.0}) {
      SoftSaturator saturator;
      saturator.Configure(static_cast<SoftSaturator::Curve>(curve), knee);
      // Zero, a quiet sample, both ends of full scale, one far beyond it and one just below it.
      // The last shows that a curve doesn't jump as it reaches 1.
      float samples[] = {0, 1e-3f, 1, -1, 7, 0.99999f};
      saturator.Process(samples, 6);
      EXPECT_EQ(samples[0], 0) << curve;
      // Quiet sound may be raised by a curve, but may lose no more than a thousandth.
      EXPECT_GE(samples[1], 0.999e-3f) << curve;
      EXPECT_NEAR(samples[5], 1, 1e-4) << curve << ", knee " << knee;
      for (int i = 2; i < 5; i++) EXPECT_EQ(samples[i], i == 3 ? -1 : 1) << curve;
    }
}

TEST(SoftSaturator, UnknownCurvesOnlyClip) {
  // Samples within full scale must pass bit for bit; 1.5 is cut to 1.
  for (int curve : {7, 8, 100}) {
    SoftSaturator saturator;
    saturator.Configure(static_cast<SoftSaturator::Curve>(curve), 0);
    std::vector<float> samples = {0.25f, -0.75f, 1.5f};
    saturator.Process(samples.data(), 3);
    EXPECT_EQ(samples, (std::vector{0.25f, -0.75f, 1.0f})) << curve;
  }
}

TEST(EffectState, LoadingLeavesTheDocumentUnchanged) {
  // The document is empty, so every setting is missing from it. Reading has to cope with that
  // without adding items or attributes to it.
  const ZXMLItem settings("settings");
  const ZString before = settings.ToHexText(false);
  ZDynamicEqAudioEffectPlugin().ReadParameters(settings);
  EXPECT_EQ(settings.ToHexText(false), before);
}

TEST_F(Effect, SlopesReachTheirGainAtTheEndsOfTheSpectrum) {
  struct {
    const char* type;
    double hertz, end;
  } cases[] = {{"LowSlope", 25, 20}, {"HighSlope", 11000, 20000}};
  for (auto& c : cases) {
    BandPoint& band = AddBand(0, c.type, c.hertz, 24);
    // Measured beyond the band's own frequency, towards the end of the spectrum, where a slope has
    // to arrive at its full 24 dB.
    const double still = Measure(c.end);
    EXPECT_NEAR(still, 24, 0.5) << c.type;
    // A depth makes the gain able to move, but the sine of 0.1 stays below the threshold. The
    // level must therefore match the one measured before.
    band.DynamicsDepth = -24;
    band.DynamicsThreshold = 1;  // louder than what is played
    effect.RequestUpdate();
    EXPECT_NEAR(Measure(c.end), still, 0.05) << c.type << " that could move";
  }
}

// Settings that are loaded while sound is played: filters for high notes leave nothing to those for low ones.
TEST_F(Effect, ChangesItsFiltersWithoutOvershoot) {
  struct {
    const char* type;
    double hertz;
  } cases[][2] = {{{"Peak", 5000}, {"Peak", 40}},
                  {{"LowPass", 10000}, {"HighPass", 40}},
                  {{"HighPass", 5000}, {"HighPass", 30}},
                  {{"HighShelfHO", 8000}, {"LowShelfHO", 60}}};
  for (auto& c : cases) {
    float loudest = 0;
    // The second filter takes over the same band while the overall high-pass falls from 2000 to 30
    // Hz, with no Prepare in between that would start afresh.
    for (int k : {0, 1}) {
      AddBand(0, c[k].type, c[k].hertz, 6);
      Set(GlobalControl::HighPass, std::log10(k == 0 ? 2000 : 30));
      for (int block = 0, t = 0; block < 50; block++) {
        for (int i = 0; i < Block; i++, t++)
          for (auto& samples : in) samples[i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 4000 * t / Rate + 1));
        Play();
        loudest = std::max(loudest, GetPeak(out[0]));
      }
    }
    // A gain of 6 dB turns the sine of 0.1 into about 0.2; the rest is room for a moderate
    // transition.
    EXPECT_LT(loudest, 0.3) << c[0].type << " to " << c[1].type;
  }
}

TEST_F(Effect, FiltersJumpWithoutAClick) {
  const struct {
    const char* type;  // null: the overall low-pass
    double gain, dynamics;
    int frames, blocksBetweenJumps;
  } cases[] = {{nullptr, 0, 0, 512, 7},    {nullptr, 0, 0, 32, 1},       {"LowShelf", 12, 0, 32, 50},
               {"LowShelf", 12, 0, 32, 1}, {"LowShelf", 12, 0, 4, 1},    {"LowShelf", 6, 6, 32, 3},
               {"LowPass", 0, 0, 64, 2},   {"LowShelfHO", 12, 0, 100, 3}};
  for (const auto& c : cases) {
    Prepare(2);
    if (c.type) AddBand(3, c.type, 1000, c.gain).DynamicsDepth = c.dynamics;
    // Opens the overall low-pass, so the cases with a band hear the band alone.
    Set(GlobalControl::LowPass, BandPoint::HighestFrequency);
    float last = 0, steepest = 0, lateLevel = 0;
    std::string forbidden;
    for (int block = 0, t = 0; t < 24000; block++) {
      // Settled at first and at last; jumps by more than half an octave in between.
      const double hertz =
          t < 4800 || t > 14400 ? 1000 : std::array{1450, 2200, 1000}[block / c.blocksBetweenJumps % 3];
      // Calling AddBand again moves the frequency but keeps the dynamics set above.
      if (c.type)
        AddBand(3, c.type, hertz, c.gain);
      else
        Set(GlobalControl::LowPass, std::log10(hertz));
      for (int i = 0; i < c.frames; i++)
        in[0][i] = in[1][i] = 0.5f * static_cast<float>(std::sin(2 * M_PI * 100 * (t + i) / Rate));
      {
        // The guard covers just the update and the processing in Play. Setting up bands and
        // filling buffers stay outside, and the string must still be empty at the end.
        const AudioThreadGuard guard(forbidden, 1);
        Play(c.frames);
      }
      for (int i = 0; i < c.frames; i++, t++) {
        // The first 2400 samples are the start of the effect itself. The late level is taken from
        // sample 20000 on, 5600 samples after the last possible jump, when the filter rests at
        // 1000 Hz again.
        if (t > 2400) steepest = std::max(steepest, std::abs(out[1][i] - last));
        if (t > 20000) lateLevel = std::max(lateLevel, std::abs(out[1][i]));
        last = out[1][i];
      }
    }
    // The steepest step of a 100 Hz sine at the final level. With 12 dB the level is about 2 and
    // the step 0.026, so jumps may reach 0.13.
    const double ownSlope = lateLevel * 2 * M_PI * 100 / Rate;
    EXPECT_LT(steepest, 5 * ownSlope) << "case " << &c - cases;
    // With dynamics the gain depends on the sound, so there is no fixed level to compare with.
    // Without them 100 Hz lies far below the filter and gets a shelf's whole gain, or nothing from
    // a low-pass.
    if (c.dynamics == 0) {
      EXPECT_NEAR(20 * std::log10(lateLevel / 0.5), c.gain, 0.3) << "case " << &c - cases;
    }
    EXPECT_EQ(forbidden, "");
  }
}

TEST_F(Effect, FiltersComeAndGoWithoutAClick) {
  // Ways to take a filter in and out of the signal. Some act on the band, others on global
  // controls or on the monitoring.
  const std::function<void(BandPoint&, bool)> cases[] = {
      [](BandPoint& band, bool on) { band.Enabled = on; },
      [](BandPoint& band, bool on) { band.Enabled = on, band.DynamicsDepth = 3; },
      [](BandPoint& band, bool on) { band.Gain = on ? 12 : 0; },
      [](BandPoint& band, bool on) { band.Right = on; },
      [this](BandPoint&, bool on) { Set(GlobalControl::DryWet, on ? 1 : 0); },
      [this](BandPoint&, bool on) { Set(GlobalControl::LowPass, on ? 2 : BandPoint::HighestFrequency); },
      [this](BandPoint&, bool on) { Set(GlobalControl::SoftSaturation, on ? 1 : 0); },
      [this](BandPoint&, bool on) { equalizer.monitoredBand = on ? -1 : 3; },
  };
  for (const auto& change : cases) {
    Prepare(2);
    BandPoint& band = AddBand(3, "LowShelf", 1000, 12);
    float last = 0, steepest = 0, loudest = 0;
    for (int block = 0, t = 0; block < 60; block++) {
      // Switches every 10 blocks: on in blocks 0 to 9, off in 10 to 19, and so on. A case ends
      // switched off.
      change(band, block / 10 % 2 == 0);
      effect.RequestUpdate();
      for (int i = 0; i < Block; i++, t++)
        in[0][i] = in[1][i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 100 * t / Rate));
      Play();
      for (float sample : out[1]) {
        if (block > 4) steepest = std::max(steepest, std::abs(sample - last));
        loudest = std::max(loudest, std::abs(sample));
        last = sample;
      }
    }
    // Relative to the loudest sample: with the shelf's 12 dB that is about 0.4, whose own step is
    // 0.0052, so 0.0078 is allowed.
    EXPECT_LT(steepest, 1.5 * loudest * 2 * M_PI * 100 / Rate) << "case " << &change - cases;
    // The cases share one effect, and the last blocks left these controls switched off; the next
    // case would otherwise start without its band or with a low-pass.
    Set(GlobalControl::DryWet, 1);
    Set(GlobalControl::LowPass, BandPoint::HighestFrequency);
    band.DynamicsDepth = 0;
  }
}

// The bands rest meanwhile: what they last heard doesn't fit the sound any more.
TEST_F(Effect, EndsTheMonitoringOfADetectorWithoutOvershoot) {
  AddBand(0, "LowSlope", 47, 11);
  AddBand(1, "LowSlope", 25, 9);
  float loudest = 0;
  for (int block = 0, t = 0; block < 800; block++) {
    // Monitors for a single block in every hundred, so that the bands have to resume again and
    // again after a short rest.
    equalizer.monitoredBand = block % 100 == 50 ? 1 : -1;
    effect.RequestUpdate();
    for (int i = 0; i < Block; i++, t++)
      in[0][i] = in[1][i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 65 * t / Rate));
    Play();
    if (block > 200) loudest = std::max(loudest, GetPeak(out[0]));
  }
  // Both slopes together add up to 20 dB, which brings the sine of 0.1 to 1. More than that would
  // be overshoot from stale filter states.
  EXPECT_LT(loudest, 1);
}

// The bands rest, but their settings move on.
TEST_F(Effect, WhatChangesWhileADetectorIsMonitoredMakesNoSoundOfItsOwn) {
  const std::function<void(BandPoint&)> changes[] = {
      [](BandPoint& band) { band.Enabled = false; },
      [](BandPoint& band) { band.Gain = -12; },
      [this](BandPoint& band) { band.Type = equalizer.types.names.Find("LowShelf"); },
  };
  for (const auto& change : changes) {
    // Block 40 lies amid the monitoring, which lasts from block 30 to 49. Block 50 is the one in
    // which it ends, so there the change and the return of the bands coincide.
    for (const int changesAt : {40, 50}) {
      // Sets type, gain and state anew, which undoes the change made in the previous round.
      BandPoint& band = AddBand(0, "BandShelfHO", 42, 6);
      AddBand(1, "Peak", 3000, -6);
      // Cancels the band before it: -6 and 6 dB at the same frequency. What remains is the effect
      // of band 0.
      BandPoint& last = AddBand(2, "Peak", 3000, 6);
      Prepare(2);
      float loudest = 0, monitored = 0, steepest = 0, before = 0;
      for (int block = 0, t = 0; block < 120; block++) {
        if (block == 30) equalizer.monitoredBand = 1;
        if (block == changesAt) change(band);
        if (block == 50) equalizer.monitoredBand = -1;
        if (block == 100) last.Type = equalizer.types.names.Find("HighShelf");  // all bands run one by one
        effect.RequestUpdate();
        for (int i = 0; i < Block; i++, t++)
          in[0][i] = in[1][i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 30 * t / Rate));
        Play();
        loudest = std::max(loudest, GetPeak(out[0]));
        // Skips two blocks for the transition. The monitored band sits at 3000 Hz, so next to
        // nothing of the 30 Hz sine may come through.
        if (block > 31 && block < 50) monitored = std::max(monitored, GetPeak(out[0]));
        for (float sample : out[0]) {
          // Watches the switch at block 100. The sine's own step is 0.00039, or 0.00078 with 6 dB,
          // just under the limit of 0.001.
          if (block > 90) steepest = std::max(steepest, std::abs(sample - before));
          before = sample;
        }
      }
      EXPECT_LT(loudest, 0.3) << "case " << &change - changes << " at " << changesAt;
      EXPECT_LT(monitored, 0.001) << "case " << &change - changes << " at " << changesAt;
      EXPECT_LT(steepest, 0.001) << "case " << &change - changes << " at " << changesAt;
    }
  }
}

TEST_F(Effect, BandsWithCopiesAreAsLoudAfterTheMonitoringOfADetectorAsBefore) {
  BandPoint& band = AddBand(0, "LowShelfHO", 3000, 16);
  // The copies add their gains to the band's: alone it would give 16 dB, while more than 60 dB are
  // expected below.
  band.HarmonicsDepth = 0.8;
  band.HarmonicsSemitones = 1;
  effect.RequestUpdate();
  // Thrown away: with so much gain the filters get a further run to settle before the level is
  // taken as reference.
  Measure(1000);
  const double before = Measure(1000);
  EXPECT_GT(before, 60);
  equalizer.monitoredBand = 0;
  effect.RequestUpdate();
  // The detector's signal is heard in place of the bands' output, so their huge gain must be gone.
  EXPECT_LT(Measure(1000), 0);
  equalizer.monitoredBand = -1;
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(1000), before, 1);
}

TEST_F(Effect, ChangesWhatADetectorHearsWithoutOvershoot) {
  BandPoint& band = AddBand(0, "Peak", 1000, 0);
  band.DynamicsDepth = -12;
  band.DynamicsMode = static_cast<int>(ZDynamicBandEqMode::EntireSpectrum);
  band.DynamicsBandPassEnabled = true;
  equalizer.meterBand = 0;
  // At 10 kHz the detector's high-pass keeps out the 4000 Hz sine, at 40 Hz it lets it in. The
  // meter isn't reset in between, so its maximum covers the change as well.
  for (double highPass : {10000, 40}) {
    band.DynamicsHighPass = std::log10(highPass);
    effect.RequestUpdate();
    Measure(4000);
  }
  EXPECT_LT(equalizer.bandLevel.GetMaximum(), 0.2);
}

TEST_F(Effect, PassFiltersStandAroundTheBands) {
  Set(GlobalControl::HighPass, std::log10(200));
  equalizer.highPassType = 4;  // 48 dB an octave
  // The corner frequency itself is 3 dB down, and an octave below it the full slope of 48 dB
  // shows.
  EXPECT_NEAR(Measure(200), -3, 0.1);
  EXPECT_NEAR(Measure(100), -48, 0.5);
  Set(GlobalControl::HighPass, std::log10(20));
  EXPECT_NEAR(Measure(100), 0, 0.01);
}

TEST_F(Effect, FiltersTheChannelsThatABandIsFor) {
  AddBand(2, "Peak", 1000, 12).Left = false;
  EXPECT_NEAR(Measure(1000, 0), 0, 0.01);
  EXPECT_NEAR(Measure(1000, 1), 12, 0.1);
  EXPECT_TRUE(equalizer.channelsDiffer);
  ResponseCurve left, right;
  left.Take(equalizer, 0);
  right.Take(equalizer, 1);
  // Curves are read at the logarithm of a frequency, here 1000 Hz, and have to agree with the
  // levels measured above.
  EXPECT_NEAR(left.GetLevel(3), 0, 1e-6);
  EXPECT_NEAR(right.GetLevel(3), 12, 1e-6);
}

TEST_F(Effect, ABandForOneSideActsOnASingleChannel) {
  // Covers a fixed gain and one that could move. The threshold of 1 keeps the dynamics at rest, so
  // both have to give 12 dB.
  for (const double dynamics : {0, 3}) {
    BandPoint& band = AddBand(2, "Peak", 1000, 12);
    band.DynamicsDepth = dynamics;
    band.DynamicsThreshold = 1;
    for (const bool left : {true, false}) {
      band.Left = left;
      band.Right = !left;
      Prepare(1);
      EXPECT_NEAR(Measure(1000), 12, 0.1) << left << " " << dynamics;
      ResponseCurve curve;
      curve.Take(equalizer, 0);
      EXPECT_NEAR(curve.GetLevel(3), 12, 1e-6) << left << " " << dynamics;
    }
  }
}

TEST_F(Effect, FiltersAreSilentInSilence) {
  // Near 0 Hz the three slopes add up to 72 dB, a factor of about 4000. The slightest offset
  // within the filters would show, hence the exact comparison with zeros.
  for (int i = 0; i < 3; i++) AddBand(i, "LowSlope", 20, 24);
  for (int block = 0; block < 50; block++) Play();
  EXPECT_EQ(out[0], std::vector<float>(Block)) << "direct current";

  for (int i = 0; i < 3; i++) equalizer.GetBands()[i].Enabled = false;
  AddBand(3, "BandShelfHO", 8000, 12);  // its upper edge lies above half the rate
  Prepare(2);
  // A single sample of 1 excites the filter. Ten silent blocks later, after 5120 samples, the
  // ringing has to be gone.
  in[0][0] = 1;
  Play();
  in[0][0] = 0;
  for (int block = 0; block < 10; block++) Play();
  EXPECT_LT(GetPeak(out[0]), 1e-6) << "ringing";
}

TEST_F(Effect, ListensToOneSpotBandOrDetector) {
  BandPoint& band = AddBand(2, "Peak", 1000, 0);
  band.DynamicsDepth = -12;
  AddBand(4, "Peak", 5000, 12);
  // Would cut 300 and 1000 Hz. That they are heard at 0 dB below shows that listening goes around
  // this filter.
  Set(GlobalControl::HighPass, std::log10(3000));

  equalizer.listenFrequency = 300;
  equalizer.listenWidth = WidthFromQ(5);
  equalizer.listening = true;
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(300), 0, 0.01);
  EXPECT_LT(Measure(3000), -30);
  equalizer.listening = false;

  // Listens to the band that is current, without a frequency set by hand.
  equalizer.autoListenEnabled = true;
  equalizer.currentBand = 2;
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(1000), 0, 0.1) << "as strong as a band of 0 dB would add";
  EXPECT_LT(Measure(10000), -15);
  equalizer.currentBand = -1;
  Set(GlobalControl::HighPass, std::log10(20));

  equalizer.monitoredBand = 2;
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(1000), 0, 0.1);
  EXPECT_LT(Measure(10000), -15);
  band.DynamicsDepth = 0;  // that is how one sets up the detector
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(1000), 0, 0.1);
  EXPECT_LT(Measure(10000), -15);
  // This band was never switched on. Asking for it has no effect, so the 12 dB of band 4 are heard
  // again.
  equalizer.monitoredBand = 3;  // makes no sound of its own
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(5000), 12, 0.5);
}

TEST_F(Effect, MonitorsASideChainWhileTheTrackIsSilent) {
  BandPoint& band = AddBand(2, "Peak", 1000, 0);
  band.DynamicsDepth = -12;
  band.DynamicsSideChain = true;
  equalizer.monitoredBand = 2;
  // The main inputs stay at zero, so whatever comes out must stem from the side-chain.
  for (auto& samples : side) samples = Sine(1000, Rate, Block);
  for (int block = 0; block < 10; block++) Play();
  EXPECT_NEAR(GetPeak(out[0]), 1, 0.1);
}

TEST_F(Effect, MonitorsABandWhereItIsDraggedAlone) {
  BandPoint& band = AddBand(2, "Peak", 1000, 0);
  band.DynamicsDepth = -12;
  band.DynamicsBandPassEnabled = true;
  band.DynamicsLowPass = 3;
  equalizer.monitoredBand = 2;
  // Lets the monitoring begin before the drag, so that the drag has to take over from it.
  Play();
  equalizer.autoListenEnabled = true;
  equalizer.currentBand = 2;
  // Moves the band to 10 kHz, although its detector is limited to 1000 Hz. The band's new place
  // must be heard and no longer the detector's range.
  band.Frequency = 4;
  effect.RequestUpdate();
  EXPECT_NEAR(Measure(10000), 0, 0.1);
  EXPECT_LT(Measure(1000), -15);
}

TEST_F(Effect, DrawsTheCurveWhereTheGainHasMovedIt) {
  BandPoint& band = AddBand(2, "LowShelfHO", 300, 0);
  band.DynamicsDepth = 9;
  band.DynamicsSideChain = true;
  band.DynamicsMode = static_cast<int>(ZDynamicBandEqMode::EntireSpectrum);
  ResponseCurve curve;
  for (const double gain : {0, 3}) {
    band.Gain = gain;
    effect.RequestUpdate();
    // Applies the update without processing, so the curve must already show the band's set gain
    // while no detector has run.
    effect.ApplyPendingUpdate();
    curve.Take(equalizer, 0);
    EXPECT_NEAR(curve.GetLevel(std::log10(30)), gain, 0.3) << "before the first block";
  }
  // The side-chain alone steers the gain, so the sine that Measure plays doesn't matter: silence
  // leaves 3 dB, full scale adds the depth of 9 and makes 12.
  for (bool loud : {false, true}) {
    for (auto& samples : side) samples.assign(Block, loud ? 1 : 0);
    EXPECT_NEAR(Measure(30), loud ? 12 : 3, 0.3);
    curve.Take(equalizer, 0);
    EXPECT_NEAR(curve.GetLevel(std::log10(30)), loud ? 12 : 3, 0.3);
  }
  EXPECT_TRUE(equalizer.HasMovingGain());
}

TEST_F(Effect, DrawsABandThatOnlyMoves) {
  BandPoint& band = AddBand(2, "Peak", 1000, 3);
  band.DynamicsDepth = 9;
  Prepare(1);
  // Cleared by hand, as whoever draws the curve would do. Moving a band whose gain is dynamic has
  // to raise it again.
  equalizer.filtersChanged = false;
  AddBand(2, "Peak", 1200, 6);
  Play();
  EXPECT_TRUE(equalizer.filtersChanged);
  ResponseCurve curve;
  for (int channel : {0, 1}) {  // one that is silent, one that isn't there
    curve.Take(equalizer, channel);
    EXPECT_NEAR(curve.GetLevel(std::log10(1200)), 6, 0.01) << channel;
  }

  band.DynamicsDepth = 0;
  effect.RequestUpdate();
  Play();
  EXPECT_FALSE(equalizer.HasMovingGain());
}

TEST_F(Effect, PlaysWithoutChannels) {
  AddBand(2, "Peak", 1000, 6).DynamicsDepth = -12;
  Prepare(0);
  in[0].assign(Block, 1);
  Play();
  // With no channels to process, the output keeps the zeros from Prepare although the input is 1.
  EXPECT_EQ(out[0], std::vector<float>(Block, 0));
}

TEST_F(Effect, RecoversFromNaNAndInfinity) {
  for (int i = 0; i < 7; i++) {
    // Bands at 100 Hz to 6400 Hz alternate between two types. Bands 0, 3 and 6 have a fixed gain,
    // the others dynamics, and band 2 hears the side-chain.
    BandPoint& band = AddBand(i, i % 2 ? "Peak" : "HighShelfHO", 100 << i, 6);
    band.DynamicsDepth = i % 3 ? 6 : 0;
    band.DynamicsSideChain = i == 2;
  }
  const double before = Measure(1000);
  // 3e38 is finite, but close to the largest float: squaring or amplifying it overflows.
  for (float bad : {NAN, INFINITY, 3e38f, -1e30f}) {
    for (auto* samples : {&in[0], &in[1], &side[0], &side[1]}) (*samples)[77] = bad;
    // The buffers aren't refilled, so the bad sample comes back in each of the four blocks.
    for (int i = 0; i < 4; i++) {
      Play();
      for (auto& channel : out)
        for (float sample : channel) ASSERT_TRUE(std::isfinite(sample)) << bad;
    }
    for (auto& samples : side) samples.assign(Block, 0);
    // Measure replaces the main inputs. Had a filter or a detector kept a bad value, the level
    // wouldn't return.
    EXPECT_NEAR(Measure(1000), before, 0.1) << bad;
  }
}

TEST_F(Effect, StaysStableAboveNyquist) {
  // Half of this rate is 11025 Hz, so the bands at 19000 Hz lie above what can be represented.
  effect.SetProcessing(22050, 2, Block);
  for (const char* type : {"Peak", "HighShelf", "LowPass", "HighSlope", "BandShelfHO", "BandPass"}) {
    AddBand(3, type, 19000, 24).Q = 0;
    for (int i = 0; i < 100; i++) Pass(i % 2 ? 0.5f : -0.5f);
    // 24 dB make about 8 out of 0.5. An unstable filter would grow far beyond 20, and NaN fails
    // the comparison too.
    EXPECT_LT(std::abs(out[0].back()), 20) << type;
  }
}

TEST_F(Effect, LevelIsMeasuredBeforeThereAreDynamics) {
  BandPoint& band = AddBand(2, "Peak", 1000, 0);
  equalizer.meterBand = 2;
  // Measures once to settle, then resets the meter and measures again, so that the maximum holds
  // nothing of the transition.
  const auto getLevel = [&](double depth, double gain) {
    band.DynamicsDepth = depth;
    band.Gain = gain;
    effect.RequestUpdate();
    Measure(1000);
    equalizer.bandLevel.Reset();
    Measure(1000);
    return equalizer.bandLevel.GetMaximum(0);
  };
  // A depth of -0.01 dB is enough to run the dynamics but can't be heard. It provides the level
  // that a band without dynamics has to show as well.
  const double expected = getLevel(-0.01, 0);
  EXPECT_GT(expected, 0.05);
  EXPECT_NEAR(getLevel(0, 0), expected, 0.01 * expected);
  EXPECT_NEAR(getLevel(0, 12), expected, 0.01 * expected);
  band.Gain = 0;
  effect.RequestUpdate();
  Measure(1000);
  EXPECT_NEAR(Measure(1000), 0, 1e-3) << "the sound stays";

  // Channels that are not linked have a level each.
  band.DynamicsLinkChannels = 0.25;
  const auto getLevels = [&](double depth) {
    band.DynamicsDepth = depth;
    effect.RequestUpdate();
    for (int block = 0; block < 20; block++) {
      if (block == 10) equalizer.bandLevel.Reset();
      for (int i = 0; i < Block; i++) {
        // Ten whole cycles fit a block, so repeating the buffer makes no jump. That is 937.5 Hz,
        // close to the band. The right channel gets a tenth of the left.
        in[0][i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 10 * i / Block));
        in[1][i] = in[0][i] / 10;
      }
      Play();
    }
    return std::pair(equalizer.bandLevel.GetMaximum(0), equalizer.bandLevel.GetMaximum(1));
  };
  const auto [left, right] = getLevels(-0.01);
  // The inputs differ by a factor of 10, but partial linking draws the levels together, so a clear
  // difference is enough.
  EXPECT_GT(left, 1.5 * right);
  EXPECT_NEAR(getLevels(0).first, left, 0.01 * left);
  EXPECT_NEAR(getLevels(0).second, right, 0.01 * left);
  band.DynamicsLinkChannels = 1;

  for (const bool hearsSideChain : {false, true}) {
    Prepare(1);
    // Just the right side of the side-chain sounds, while the effect has a single channel. Must
    // follow Prepare, which clears it.
    for (int i = 0; i < Block; i++) side[1][i] = 0.1f * static_cast<float>(std::sin(2 * M_PI * 10 * i / Block));
    band.DynamicsSideChain = hearsSideChain;
    const double ofOneChannel = getLevel(-0.01, 0);
    EXPECT_GT(ofOneChannel, 0.05);
    EXPECT_NEAR(getLevel(0, 0), ofOneChannel, 0.01 * ofOneChannel) << "side-chain: " << hearsSideChain;
  }
}

TEST_F(Effect, MeasuresOneBand) {
  BandPoint& band = AddBand(2, "Peak", 1000, 3);
  band.DynamicsDepth = -9;
  for (int i : {0, 1, 3, 4, 5, 6}) AddBand(i, "Peak", 5000, 0).DynamicsDepth = -9;  // enough for lanes
  Measure(1000);
  // No band has been chosen for the meters yet, so they stay at zero although all the bands run.
  EXPECT_EQ(equalizer.bandLevel.GetMaximum(), 0);
  equalizer.meterBand = 2;
  Measure(1000);
  EXPECT_GT(equalizer.bandLevel.GetMaximum(0), 0.05);
  // The channels are linked by default here and get the same input, so their levels match exactly.
  EXPECT_EQ(equalizer.bandLevel.GetMaximum(0), equalizer.bandLevel.GetMaximum(1));
  EXPECT_GT(std::abs(equalizer.bandGain.GetMaximum()), 2);  // dB, up or down
}

// Bands run in SIMD lanes when there are enough of them.
TEST(BandMeters, ShowTheSameInLanesAndLeaveTheSoundAlone) {
  struct Result {
    std::vector<float> sound;
    double level, gain;
  };
  // Runs a fresh effect on the same seeded noise each time, so that the results differ by the
  // number of bands and the choice of meter alone.
  const auto play = [](int bandCount, int meterBand) {
    ZDynamicEqAudioEffectPlugin effect;
    ZDynamicEqProcessor& equalizer = effect.GetEqualizer();
    equalizer.meterBand = meterBand;
    for (int i = 0; i < 7; i++) {
      BandPoint& band = equalizer.GetBands()[i];
      band.Enabled = i < bandCount;
      // From 100 Hz to about 6300 Hz, a factor of 2 apart.
      band.Frequency = 2 + 0.3 * i;
      band.Gain = 3;
      band.DynamicsDepth = -9;
    }
    effect.SetProcessing(Rate, 2, Block);
    effect.Update();
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
    Result result;
    for (int block = 0; block < 50; block++) {
      std::vector<float> in(Block), left(Block), right(Block);
      for (float& sample : in) sample = noise(random);
      const float* inputs[16] = {in.data(), in.data()};
      float* outputs[8] = {left.data(), right.data()};
      effect.Process({}, inputs, outputs, Block);
      result.sound.insert(result.sound.end(), left.begin(), left.end());
    }
    result.level = equalizer.bandLevel.GetMaximum(1);
    result.gain = equalizer.bandGain.GetMaximum(1);
    return result;
  };
  const Result unwatched = play(7, -1), watched = play(7, 0), alone = play(1, 0);
  // Compared sample by sample and exactly: turning a meter on may not even change the rounding.
  EXPECT_EQ(watched.sound, unwatched.sound);
  EXPECT_EQ(unwatched.level, 0);
  EXPECT_GT(alone.level, 0.01);
  // Band 0 is set alike in both runs. Alone it runs outside the lanes, so small differences in
  // rounding are allowed.
  EXPECT_NEAR(watched.level, alone.level, 1e-4 * alone.level);
  EXPECT_LT(alone.gain, -1);
  EXPECT_NEAR(watched.gain, alone.gain, 1e-3);
}

TEST(EffectInterface, ServesHostsThatKnowNoMoreThanTheFunction) {
  void* effect = nullptr;
  const auto call = [&](int opcode, auto... values) {
    // Packs each value into a slot as a 64-bit integer with a count of 1. Pointers travel the same
    // way, which is why the rate is passed by its address.
    ZEffectArguments arguments{{{1, uint64_t(values)}...}};
    return ZDynamicEqAudioEffectPluginInterface(effect, opcode, &arguments);
  };
  // The first call has no effect yet and returns one. The lambda refers to the variable, so later
  // calls use this instance.
  effect = reinterpret_cast<void*>(call(7));
  ASSERT_TRUE(effect);
  EXPECT_EQ(call(105), 1024);
  const double rate = Rate;
  EXPECT_EQ(call(100, 2, uintptr_t(&rate)), 0);
  EXPECT_EQ(call(105), 1024) << "all gains are 0 dB";

  std::vector<float> in(3000, 0.25f), out(3000);
  const float* inputs[16] = {in.data(), in.data()};
  // Both channels write to the same buffer, which does no harm as they carry the same sound.
  float* outputs[8] = {out.data(), out.data()};
  const ZEffectHostData data;
  EXPECT_EQ(call(101, uintptr_t(&data), uintptr_t(inputs), uintptr_t(outputs), 3000), 0);
  EXPECT_FLOAT_EQ(out.back(), 0.25f);
  for (int opcode : {102, 103, 107}) EXPECT_EQ(call(opcode), 0);
  // An unknown opcode is answered with -1 and not taken for a success.
  EXPECT_EQ(call(999), -1);
  EXPECT_EQ(call(1), 0);
}

TEST_F(Effect, KeepsItsSettings) {
  AddBand(5, "Notch", 2000, 0).Order = 2;
  Set(GlobalControl::LowPass, 3.5);
  Set(GlobalControl::SoftSaturation, 0.3);
  effect.autoEqPanelCollapsed = false;
  ZXMLItem item("settings");
  effect.WriteParameters(item);

  ZDynamicEqAudioEffectPlugin other;
  other.SetProcessing(Rate, 2, Block);
  other.ReadParameters(item);
  ZXMLItem again("settings");
  other.WriteParameters(again);
  // Comparing the saved bytes covers every setting that is written, not just those changed above.
  ZMemoryStream first, second;
  item.Save(first);
  again.Save(second);
  EXPECT_TRUE(std::ranges::equal(first.GetBytes(), second.GetBytes()));
  EXPECT_EQ(other.GetEqualizer().GetRecordCount(), 1);
  EXPECT_EQ(other.GetTailLength(), 2048);
  EXPECT_FALSE(other.autoEqPanelCollapsed);
  EXPECT_EQ(other.GetControl(GlobalControl::LowPass).Get(), 3.5);
}

TEST_F(Effect, MakesARecordForEachAudibleCopy) {
  struct {
    const char* type;
    double gain, depth, harmonics;
    int count;
  } cases[] = {{"Peak", 0, 0, 0, 0},    {"Peak", 6, 0, 0, 1}, {"Peak", 6, 0, 0.5, 5},    {"Notch", 0, 0, 0, 1},
               {"Notch", 0, 0, 0.5, 4}, {"Peak", 0, 6, 1, 5}, {"Peak", 0.001, 0, 0.5, 1}};
  // A peak without gain needs no record unless dynamics can move it. Harmonics add copies, up to 5
  // records for a peak, but at 0.001 dB the copies are too faint to count and one record remains.
  for (auto& c : cases) {
    BandPoint& band = AddBand(0, c.type, 1000, c.gain);
    band.DynamicsDepth = c.depth;
    band.HarmonicsDepth = c.harmonics;
    effect.Update();
    EXPECT_EQ(equalizer.GetRecordCount(), c.count) << c.type << ' ' << c.gain << ' ' << c.depth << ' ' << c.harmonics;
  }
}

TEST_F(Effect, MetersShowTheChosenChannels) {
  BandPoint& band = AddBand(0, "Peak", 1000, 0);
  band.DynamicsDepth = -12;
  band.DynamicsLinkChannels = 0;
  band.DynamicsMode = static_cast<int>(ZDynamicBandEqMode::EntireSpectrum);
  equalizer.meterBand = 0;
  // Shows one channel, starting from the second. The meter's slot 0 then stands for channel 1, and
  // slot 1 stays empty.
  equalizer.meterChannelBase = equalizer.meterChannelCount = 1;
  Prepare(4);
  for (int c = 0; c < 4; c++) in[c].assign(Block, c == 1 ? 0.1f : 0.5f);
  Play();
  // A constant 0.1 reads as 0.141. Any of the other channels would give 0.707.
  EXPECT_NEAR(equalizer.bandLevel.GetMaximum(0), 0.1 * std::sqrt(2), 0.01);
  EXPECT_EQ(equalizer.bandLevel.GetMaximum(1), 0);
}

TEST_F(Effect, SavesEitherAnalysisOnceItIsDefined) {
  using enum FelquistCore::Analysis;
  const TemporaryFolder folder;
  const ZString path = folder.GetPath("analysis");
  FelquistCore& core = effect.GetAutomaticEqualizer();
  Spectrum source, target;
  source.fill(0.5f);
  target.fill(0.25f);
  SaveAnalysisFile(path, source);
  core.LoadSourceAnalysis(path);
  // Loading the source must not define the target as well.
  EXPECT_THROW(core.SaveAnalysis(path, Target), ZException);

  ZXMLItem state;
  state.SetAttribute("TargetAnalysisDefined", true);
  SerializeSpectrum(target, {true, state.AddSubItem("TargetAnalysis")});
  // The flag tells the direction: true wrote the spectrum into the state above, false reads the
  // state into the core.
  core.Serialize({false, state});
  core.SaveAnalysis(path, Target);
  EXPECT_EQ(LoadAnalysisFile(path), target);
}

TEST(EffectInterface, TellsOfUpdatesAndNeedsNoHostData) {
  ZAudioEffectPluginHost host("Brenvik", &ZDynamicEqAudioEffectPluginInterface);
  int updates = 0;
  host.hook = [&](ZEffectHostOpcode opcode) { updates += opcode == ZEffectHostOpcode::Updating; };
  host.Call(ZEffectOpcode::SetProcessing, 1, reinterpret_cast<uintptr_t>(&Rate));
  EXPECT_GT(updates, 0);

  float input = 0.5f, output = 0;
  const float* inputs[16] = {&input};
  float* outputs[8] = {&output};
  // The first slot holds null in place of the host's data, and the last one asks for a single
  // frame.
  ZEffectArguments arguments{{{1, 0}, ArgumentSlot::Borrowing(inputs), ArgumentSlot::Borrowing(outputs), {1, 1}}};
  EXPECT_EQ(host.GetPlugin().Dispatch(static_cast<int>(ZEffectOpcode::Process), arguments), 0);
  EXPECT_EQ(output, 0.5f);

  using enum ZEffectOpcode;
  // Slots without values: calls that need a pointer have to refuse with -1 before they use it.
  ZEffectArguments nothing{};
  for (const ZEffectOpcode opcode : {WriteParameters, ReadParameters, Randomize, SetProcessing})
    EXPECT_EQ(host.GetPlugin().Dispatch(static_cast<int>(opcode), nothing), -1);
}

TEST(EffectControls, AbsentOnesAreNoParametersAndLeaveTheSoundAlone) {
  using enum GlobalControl;
  // The list names the controls that this effect does without.
  ZDynamicEqAudioEffectPlugin effect({DryWet, InputGain, LowPass});
  EXPECT_EQ(effect.GetParameters().size(), size_t{GlobalControlCount - 3});
  EXPECT_EQ(effect.GetControlIndex(InputGain), -1);
  // Looked up by index, since absent controls leave no gap in the list. 20 dB is a factor of 10,
  // so 0.05 has to become 0.5.
  effect.GetParameters()[effect.GetControlIndex(OutputGain)].Set(20);
  effect.SetProcessing(Rate, 1, 1);
  // Takes over the gain at once. The block has a single sample, so a glide would leave it short of
  // the full 20 dB.
  effect.CommitParameterValues();
  float input = 0.05f, output = 0;
  const float* inputs[16] = {&input};
  float* outputs[8] = {&output};
  effect.Process({}, inputs, outputs, 1);
  EXPECT_FLOAT_EQ(output, 0.5f);
}

}  // namespace
