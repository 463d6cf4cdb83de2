// The cost of one process call of the built library, through both host interfaces. Hosts cut blocks at every automation
// point, so short blocks matter; with no band on, their time is the plug-in's fixed overhead.

#include <benchmark/benchmark.h>

#include <filesystem>

#include "bench/plugin/sounds.h"
#include "tools/host/vst2_plugin.h"
#include "tools/host/vst3_plugin.h"

namespace {

constexpr double Rate = 48000;

std::string BesideProgram(const char* name) {
  return std::filesystem::path(GetModulePath()).parent_path() / name;
}

/// Noise for the main input and the side-chain, and room for the output.
struct Buffers {
  explicit Buffers(int frames) : noise(MakeNoise(frames)), left(frames), right(frames) {}

  std::vector<float> noise, left, right;
  float* inputs[4] = {noise.data(), noise.data(), noise.data(), noise.data()};
  float* outputs[2] = {left.data(), right.data()};
};

/// Switches on as many static bands as the benchmark asks for. Returns the block size.
int Prepare(ZLoadedPlugin& plugin, const benchmark::State& state) {
  const auto frames = static_cast<int>(state.range(1));
  plugin.Prepare(Rate, frames);
  for (int band = 1; band <= 7; band++) {
    const std::string name = "Band " + std::to_string(band);
    plugin.SetValue(plugin.FindParameter(name + " enable"), band <= state.range(0));
    plugin.SetValue(plugin.FindParameter(name + " gain"), 0.6);
  }
  return frames;
}

void CallVST2(benchmark::State& state) {
  ZLoadedVST2 plugin(BesideProgram("Brenvik.so"));
  const int frames = Prepare(plugin, state);
  Buffers buffers(frames);
  for (auto _ : state) plugin.Process(buffers.inputs, buffers.outputs, frames);
}

/// Calls the processor itself: ZLoadedVST3::Process allocates, and would take longer than the plug-in.
void CallVST3(benchmark::State& state) {
  ZLoadedVST3 plugin(BesideProgram("Brenvik.vst3"));
  const int frames = Prepare(plugin, state);
  Buffers buffers(frames);
  vst3::AudioBus inputs[] = {{2, 0, buffers.inputs}, {2, 0, buffers.inputs + 2}}, output{2, 0, buffers.outputs};
  vst3::ProcessContext context{};
  context.state = vst3::QuartersValid | vst3::TempoValid | vst3::SignatureValid | vst3::Playing;
  context.tempo = 120;
  context.numerator = context.denominator = 4;
  ZHostParameterChanges changes;
  ZHostEventList events;
  vst3::ProcessData data{};
  data.frames = frames;
  data.inputCount = 2;
  data.outputCount = 1;
  data.inputs = inputs;
  data.outputs = &output;
  data.parametersIn = &changes;
  data.eventsIn = &events;
  data.eventsOut = &plugin.eventOutput;
  data.context = &context;
  for (auto _ : state) plugin.processor->process(&data);
}

}  // namespace

BENCHMARK(CallVST2)->ArgNames({"bands", "block"})->ArgsProduct({{0, 7}, {1, 16, 64}});
BENCHMARK(CallVST3)->ArgNames({"bands", "block"})->ArgsProduct({{0, 7}, {1, 16, 64}});
