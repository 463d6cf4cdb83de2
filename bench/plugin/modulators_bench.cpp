#include <benchmark/benchmark.h>

#include <numbers>

#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect.h"

namespace {

/// Copies its input and has something to move: what is measured is the modulation.
class Copier : public ZPlugin {
 public:
  Copier() {
    for (size_t i = 0; i < records.size(); i++) {
      const ZString name = ZString::FromInteger(static_cast<int64_t>(i));
      records[i] = MakeNumberParameter(name, name, "", 0, 1, 0.5);
      records[i].updatesEffect = false;
    }
    information.parameters = records;
    information.inputBuses = 2;
    information.maximumBlock = 512;
  }
  void SetProcessing(double, int, int) override {}
  void Process(const ZEffectHostData&, const float* const* inputs, float* const* outputs, int frames) override {
    for (int channel = 0; channel < 2; channel++) std::copy_n(inputs[channel], frames, outputs[channel]);
  }

 private:
  std::array<ZParameterRecord, 16> records;
};

class Plugin final : public ZAudioEffectPluginToAudioPluginAdapter {
 public:
  ~Plugin() override { Finish(); }
};

/// Stereo blocks of 512 frames at 48 kHz, cut into steps of 32, with so many modulators that move four parameters each.
void Modulate(benchmark::State& state) {
  constexpr int frames = 512;
  Plugin plugin;
  plugin.Initialize("Benchmark", "Tarnwell", ServeEffectInterface<Copier>);
  plugin.SetHostSampleRate(48000);
  plugin.SetMaxBlockSize(frames);
  for (int i = 0; i < 4; i++) {
    ZLFO& modulator = plugin.Modulators[i];
    modulator.Mode = static_cast<ZLFOMode>(state.range(1));
    modulator.Frequency.value = 0.5 + i * 0.1;
    modulator.ChooseParameter(0, plugin.FindParameterByIdentifier(ZString::FromInteger(i * 4)));
    modulator.GetFirst().ParameterEnabled = true;
    for (int target = 1; target < 4; target++)
      modulator.AddParameter(target - 1, plugin.FindParameterByIdentifier(ZString::FromInteger(i * 4 + target)));
    if (i < state.range(0)) modulator.SwitchOn();
  }
  plugin.InitProcessing();

  std::vector<float> samples(frames), left(frames), right(frames);
  for (int i = 0; i < frames; i++)
    samples[i] = static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * i * 5 / frames));
  const float* inputs[ZAudioPlugin::SlotCount] = {samples.data(), samples.data()};
  inputs[8] = inputs[9] = samples.data();
  float* outputs[ZAudioPlugin::BusStride] = {left.data(), right.data()};
  for (auto _ : state) {
    plugin.ProcessHostBlock(inputs, outputs, frames);
    benchmark::DoNotOptimize(left.data());
  }
  state.SetItemsProcessed(state.iterations() * frames);
  state.SetLabel(EnumText(plugin.Modulators[0].Mode.Get()).ToUTF8());
}

}  // namespace

BENCHMARK(Modulate)->ArgNames({"modulators", "mode"})->Args({0, 0})->ArgsProduct({{4}, {0, 1, 2, 3, 4}});
