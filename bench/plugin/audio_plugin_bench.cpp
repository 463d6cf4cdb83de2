#include <benchmark/benchmark.h>

#include "plugin/base/audio_plugin.h"

namespace {

/// Copies its input: what is measured is the road around the effect.
class Copier : public ZAudioPlugin {
 public:
  Copier() { CreatePinNames(2, false); }
  void Store(ZStoreRecord&) override {}

 private:
  void Process(const float* const* inputs, float* const* outputs, int frames) override {
    for (int channel = 0; channel < 2; channel++) std::copy_n(inputs[channel], frames, outputs[channel]);
  }
};

/// A stereo block of 512 frames with its side-chain. "load" is the part of a block's time at 48 kHz.
void HostBlock(benchmark::State& state) {
  constexpr int frames = 512;
  Copier plugin;
  plugin.SetHostSampleRate(48000);
  plugin.SetMaxBlockSize(frames);
  plugin.highQualityUpsampling = state.range(1) != 0;
  plugin.gainCompensation = state.range(2) != 0;
  plugin.SetUpsamplingFactor(static_cast<int>(state.range(0)));
  plugin.InitProcessing();

  std::vector<float> samples(frames), left(frames), right(frames);
  for (int i = 0; i < frames; i++) samples[i] = static_cast<float>((i * 7919 % 1000) / 1000.0 - 0.5);
  const float* inputs[ZAudioPlugin::SlotCount] = {samples.data(), samples.data()};
  inputs[8] = inputs[9] = samples.data();
  float* outputs[ZAudioPlugin::BusStride] = {left.data(), right.data()};
  for (auto _ : state) {
    plugin.ProcessHostBlock(inputs, outputs, frames);
    benchmark::DoNotOptimize(left.data());
  }
  state.counters["load"] =
      benchmark::Counter(frames / 48000.0, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

}  // namespace

BENCHMARK(HostBlock)->ArgNames({"factor", "high", "agc"})->ArgsProduct({{1, 2, 3, 4}, {1, 0}, {0}})->Args({1, 1, 1});
