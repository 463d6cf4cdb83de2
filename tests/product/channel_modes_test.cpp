// What the analyzer and the automatic equalizer hear in each channel mode.

#include "plugin/shell/effect_shell.h"
#include "product/effect.h"
#include "product/product.h"

namespace {

constexpr double Rate = 48000;

// One tone is on the left alone, one on the right alone, and one in the middle.
TEST(ChannelModes, TheAnalyzerMixesWhatIsLeftAndRight) {
  using enum ZChannelMode;
  constexpr double Hertz[] = {750, 3000, 6000};  // in the middle of their bins
  // The numbers follow from the mix. In LeftRight it is half the sum, so a tone on one side comes
  // to 0.5 and the middle one to 1. In Stereo it is half the difference, which cancels the middle.
  // The side-chain is half the sum in every row.
  struct {
    ZChannelMode mode;
    std::array<double, 3> main, sideChain;  // how loud the tones are to it
  } cases[] = {
      {LeftRight, {0.5, 0.5, 1}, {0.5, 0.5, 1}},
      {Left, {1, 0, 1}, {0.5, 0.5, 1}},
      {Right, {0, 1, 1}, {0.5, 0.5, 1}},
      {Mono, {0.5, 0.5, 1}, {0.5, 0.5, 1}},
      {Stereo, {0.5, 0.5, 0}, {0.5, 0.5, 1}},
      {MonoStereo, {0.5, 0.5, 1}, {0.5, 0.5, 1}},
      {LeftRightNegative, {0.5, 0.5, 1}, {0.5, 0.5, 1}},
      {Surround, {0.5, 0.5, 1}, {0.5, 0.5, 1}},
  };
  std::vector<float> left(static_cast<size_t>(Rate)), right(left.size()), output(left.size());
  for (size_t i = 0; i < left.size(); i++) {
    const auto play = [&](int tone) { return static_cast<float>(0.1 * std::sin(2 * M_PI * Hertz[tone] * i / Rate)); };
    left[i] = play(0) + play(2);
    right[i] = play(1) + play(2);
  }
  for (const auto& c : cases)
    for (const bool useSideChain : {false, true}) {
      const std::unique_ptr<ZAudioPlugin> plugin = CreatePluginObject();
      auto& effect = *static_cast<ZTarnwellAudioEffectPlugin&>(*plugin).GetEffect();
      FelquistCore& core = static_cast<ZDynamicEqAudioEffectPlugin&>(effect).GetAutomaticEqualizer();
      plugin->SetHostSampleRate(Rate);
      plugin->channelMode = c.mode;
      plugin->InitProcessing();
      core.analyzer.displayAttached = true;
      core.analyzer.useSideChain = useSideChain;
      core.ToggleAnalysis(FelquistCore::Analysis::Target);
      const float* inputs[ZAudioPlugin::SlotCount] = {left.data(), right.data()};
      // The side-chain gets the same sound as the main input, so only the mix can make a
      // difference between the two columns.
      std::copy_n(inputs, 2, inputs + ZAudioPlugin::BusStride);
      float* const outputs[ZAudioPlugin::BusStride] = {output.data(), output.data()};
      plugin->ProcessHostBlock(inputs, outputs, static_cast<int>(Rate));
      core.ToggleAnalysis(FelquistCore::Analysis::Target);
      const Spectrum heard = core.GetAnalysis(FelquistCore::Analysis::Target).value();
      for (int tone = 0; tone < 3; tone++) {
        // Bins are spaced evenly by logarithm over three decades from 20 Hz. 750 Hz is 37.5 times
        // 20 Hz, and log10 of that is 1.574, so its bin lies at 0.525 of them all.
        const auto bin = static_cast<int>(std::log10(Hertz[tone] / 20) / 3 * SpectrumBins);
        const double level = *std::max_element(&heard[bin - 3], &heard[bin + 4]);
        // A tone of amplitude 0.1 shows as 0.05 when it is heard in full, so a one-sided tone in
        // LeftRight shows as 0.025, which gives 0.5.
        EXPECT_NEAR(level / 0.05, (useSideChain ? c.sideChain : c.main)[tone], 0.07)
            << "mode " << static_cast<int>(c.mode) << ", side-chain " << useSideChain << ", " << Hertz[tone] << " Hz";
      }
    }
}

}  // namespace
