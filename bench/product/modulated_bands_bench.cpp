#include <benchmark/benchmark.h>

#include <random>

#include "plugin/adapter/effect_adapter.h"
#include "product/product.h"

namespace {

/// The whole plug-in with seven dynamic bands, stereo at 48 kHz in blocks of 512 frames, and modulators that move four
/// parameters each: gains, frequencies and widths.
void ModulatedBands(benchmark::State& state) {
  constexpr int frames = 512;
  const std::unique_ptr<ZAudioPlugin> object = CreatePluginObject();
  auto& plugin = dynamic_cast<ZAudioEffectPluginToAudioPluginAdapter&>(*object);
  plugin.SetHostSampleRate(48000);
  plugin.SetMaxBlockSize(frames);
  const auto find = [&](const char* setting, int band) {
    const ZString number = ZString::FromInteger(band);
    return plugin.FindParameterByIdentifier("Equalizer band " + number + " - " + setting + " " + number);
  };
  for (int band = 1; band <= 7; band++) {
    plugin.SetParameter(find("Enable", band), 1);
    plugin.SetParameter(find("Gain", band), 0.6);
    plugin.SetParameter(find("Dynamics", band), 0.3);
  }
  const char* const settings[] = {"Gain", "Frequency", "Q", "Gain"};
  for (int i = 0; i < state.range(0); i++) {
    ZLFO& modulator = plugin.Modulators[i];
    modulator.Frequency.value = 0.5 + i * 0.1;
    for (int target = 0; target < 4; target++) {
      const int parameter = find(settings[target], target < 3 ? i + 1 : i + 4);
      if (target == 0)
        modulator.ChooseParameter(0, parameter);
      else
        modulator.AddParameter(target - 1, parameter);
      modulator.GetParameters()[target]->ParameterEnabled = true;
    }
    modulator.SwitchOn();
  }
  plugin.MaxLFOBlockSize = static_cast<int>(state.range(1));
  plugin.InitProcessing();

  std::mt19937 random(1);
  std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
  std::vector<float> samples(frames), left(frames), right(frames);
  for (float& sample : samples) sample = noise(random);
  const float* inputs[ZAudioPlugin::SlotCount] = {samples.data(), samples.data()};
  inputs[8] = inputs[9] = samples.data();
  float* outputs[ZAudioPlugin::BusStride] = {left.data(), right.data()};
  for (auto _ : state) {
    plugin.ProcessHostBlock(inputs, outputs, frames);
    benchmark::DoNotOptimize(left.data());
  }
  state.SetItemsProcessed(state.iterations() * frames);
}

}  // namespace

BENCHMARK(ModulatedBands)->ArgNames({"modulators", "step"})->ArgsProduct({{0, 1, 4}, {32, 256}});
