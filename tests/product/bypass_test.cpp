// What the analyzers and meters of a bypassed plug-in show.

#include "plugin/shell/effect_shell.h"
#include "product/effect.h"
#include "product/product.h"
#include "tests/dsp/signals.h"

namespace {

using Analysis = FelquistCore::Analysis;

// Keeps the highest level that channel 0 reaches on each meter. Levels of other channels are
// dropped. The test has one for the active pass and one for the bypassed pass, so that the maxima
// of the first can't hide what the second lacks.
struct Meters final : ZMeterSink {
  void AddPeak(Meter meter, int channel, double level, int) override {
    if (channel == 0) peaks[meter] = std::max(peaks[meter], level);
  }
  void UpdateDisplay() override {}
  std::array<double, 4> peaks{};
};

// The same sound must give the same picture, so that a user can compare it with and without the equalizer.
TEST(Bypass, AnalyzersAndMetersHearTheSoundThatPasses) {
  constexpr double Rate = 48000;
  constexpr int Frames = 512;
  const std::vector<float> noise = Noise(int(Rate)), sideNoise = Noise(int(Rate), 2);
  struct {
    int factor;
    ZChannelMode mode;
    bool useSideChain;
  } cases[] = {{1, ZChannelMode::LeftRight, false},
               {1, ZChannelMode::Stereo, false},
               {1, ZChannelMode::LeftRight, true},
               {2, ZChannelMode::LeftRight, false},
               {2, ZChannelMode::MonoStereo, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.factor << "x, mode " << int(c.mode) << ", side-chain " << c.useSideChain);
    const std::unique_ptr<ZAudioPlugin> owned = CreatePluginObject();
    auto& plugin = static_cast<ZTarnwellAudioEffectPlugin&>(*owned);
    FelquistCore& core = static_cast<ZDynamicEqAudioEffectPlugin&>(*plugin.GetEffect()).GetAutomaticEqualizer();
    plugin.SetHostSampleRate(Rate);
    plugin.SetMaxBlockSize(Frames);
    plugin.WishUpsamplingFactor(c.factor);
    plugin.channelMode = c.mode;
    plugin.InitProcessing();
    core.analyzer.useSideChain = c.useSideChain;
    core.analyzer.displayAttached = true;

    std::array<Meters, 2> meters;
    std::array<Spectrum, 2> heard;
    // One plug-in goes through both passes, and the flag is the index: 0 is active, 1 is bypassed.
    for (const bool isBypassed : {false, true}) {
      const ZViewLink link = plugin.meters.Attach(meters[isBypassed]);
      plugin.SetBypass(isBypassed);
      std::vector<float> left(Frames), right(Frames);
      for (int second : {0, 1, 2}) {
        // The first second is left out of the spectrum, so that the change of bypass is over when
        // the analysis begins. The toggle after the loop ends it. The meters count all three
        // seconds.
        if (second == 1) core.ToggleAnalysis(Analysis::Target);
        // Whole blocks alone: 93 of 512 frames, so the last 384 of the 48000 are left out.
        for (int done = 0; done + Frames <= std::ssize(noise); done += Frames) {
          const float* inputs[ZAudioPlugin::SlotCount] = {noise.data() + done, sideNoise.data() + done};
          inputs[8] = inputs[9] = sideNoise.data() + done;
          float* const outputs[ZAudioPlugin::BusStride] = {left.data(), right.data()};
          plugin.ProcessHostBlock(inputs, outputs, Frames);
        }
      }
      core.ToggleAnalysis(Analysis::Target);
      heard[isBypassed] = core.GetAnalysis(Analysis::Target).value();
    }
    // A ratio, so that quiet bins are held to the same 2 % as loud ones. The first bad bin ends
    // the test.
    for (int bin = 0; bin < SpectrumBins; bin++) ASSERT_NEAR(heard[1][bin] / heard[0][bin], 1, 0.02) << bin;
    for (const auto meter : {ZMeterSink::Input, ZMeterSink::SideChain, ZMeterSink::Output})
      EXPECT_NEAR(meters[1].peaks[meter], meters[0].peaks[meter], 0.01) << meter;
  }
}

}  // namespace
