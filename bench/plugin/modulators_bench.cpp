/*
 * Times what modulators add to a block, using a plug-in whose effect only copies its input.
 * Modulate sets up four modulators over sixteen parameters, switches on as many as the case asks
 * for, and then feeds blocks cut from one long sound in a loop. Mode, kind of sound and settings
 * come from the benchmark's arguments, so the case without modulators gives the base to compare
 * the others with.
 */
#include <benchmark/benchmark.h>

#include "bench/plugin/sounds.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"

namespace {

/// Copies its input and has something to move: what is measured is the modulation.
class Copier : public ZPlugin {
 public:
  Copier() {
    // The index is also the name, "0" to "15", by which Modulate looks the parameters up.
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

constexpr double Rate = 48000;
constexpr int Length = 96001;  // of the sounds; a prime: blocks start at ever new places

/// Settings of its own for each of the four, around those of a new one.
void Vary(ZLFO& modulator, int index) {
  // The index picks from tables of four, so it has to be 0 to 3.
  modulator.Follower.Attack.value = std::array{0.001, 0.005, 0.02, 0.05}[index];
  modulator.Follower.Release.value = std::array{0.03, 0.08, 0.2, 0.5}[index];
  modulator.Follower.Mode = std::array{ZLFOFollowerMode::Linear, ZLFOFollowerMode::Squared,
                                       ZLFOFollowerMode::Logarithmic, ZLFOFollowerMode::Logarithmic}[index];
  if (index == 1) modulator.Follower.RMSLength.value = 0.005;
  if (index == 2) modulator.Follower.Hold.value = 0.01;
  if (index == 3) modulator.Follower.BandPassMax.value = 3;
  // Index 2, for example, gets a length of 0.015, a threshold of 0.14, a speed of 1.5 and an
  // accuracy of 0.8.
  modulator.Envelope.RMSLength.value = 0.005 * (index + 1);
  modulator.Envelope.ThresholdOn.value = 0.08 + 0.03 * index;
  modulator.Random.Speed.value = index - 0.5;
  modulator.Pitch.Accuracy.value = 0.6 + 0.1 * index;
  modulator.Pitch.AutoTuneEnable = index == 3;
}

/// Stereo blocks of 512 frames at 48 kHz, cut into steps of 32, with so many modulators that move four parameters each.
void Modulate(benchmark::State& state) {
  constexpr int frames = 512;
  Plugin plugin;
  plugin.Initialize("Benchmark", "Tarnwell", ServeEffectInterface<Copier>);
  plugin.SetHostSampleRate(Rate);
  plugin.SetMaxBlockSize(frames);
  for (int i = 0; i < 4; i++) {
    ZLFO& modulator = plugin.Modulators[i];
    modulator.Mode = static_cast<ZLFOMode>(state.range(1));
    modulator.Frequency.value = 0.5 + i * 0.1;
    if (state.range(3)) Vary(modulator, i);
    // Modulator i takes the parameters 4i to 4i + 3. The last one gets 12 to 15, which uses up the
    // sixteen records.
    modulator.ChooseParameter(0, plugin.FindParameterByIdentifier(ZString::FromInteger(i * 4)));
    modulator.GetFirst().ParameterEnabled = true;
    for (int target = 1; target < 4; target++)
      modulator.AddParameter(target - 1, plugin.FindParameterByIdentifier(ZString::FromInteger(i * 4 + target)));
    // The others are set up too, but stay off.
    if (i < state.range(0)) modulator.SwitchOn();
  }
  plugin.InitProcessing();

  // The extra frames let a block start at the last position: 96000 + 512 samples still fit into
  // 96513.
  const std::vector<float> sound = (state.range(2) ? MakeVoice : MakeNoise)(Length + frames);
  std::vector<float> left(frames), right(frames);
  const float* inputs[ZAudioPlugin::SlotCount] = {};
  float* outputs[ZAudioPlugin::BusStride] = {left.data(), right.data()};
  int position = 0;
  for (auto _ : state) {
    inputs[0] = inputs[1] = inputs[8] = inputs[9] = &sound[position];
    position = (position + frames) % Length;
    plugin.ProcessHostBlock(inputs, outputs, frames);
    benchmark::DoNotOptimize(left.data());
  }
  state.SetItemsProcessed(state.iterations() * frames);
  state.SetLabel(EnumText(plugin.Modulators[0].Mode.Get()).ToUTF8());
}

}  // namespace

// Mode 0 runs with noise only, once without modulators and once with four. Modes 1 to 4 run with
// noise and voice, plain and varied, which makes 16 more cases.
BENCHMARK(Modulate)
    ->ArgNames({"modulators", "mode", "voice", "varied"})
    ->Args({0, 0, 0, 0})
    ->Args({4, 0, 0, 0})
    ->ArgsProduct({{4}, {1, 2, 3, 4}, {0, 1}, {0, 1}});
