/*
 * Times biquad filters on blocks of 512 noise samples, in two ways. Cascade runs one channel
 * through a growing number of fixed sections, from an input buffer to a separate output.
 * MovingSection runs one section over several channels with a gain value for each sample. In both,
 * the filter states live outside the timed loop and carry on from block to block.
 */
#include <benchmark/benchmark.h>

#include "dsp/filters/biquad.h"
#include "dsp/filters/biquad_design.h"
#include "dsp/filters/moving_gain.h"
#include "tests/dsp/signals.h"

using namespace ZAudioFilters;

namespace {

constexpr int Length = 512;

std::vector<Filter> Chain(int count) {
  std::vector<Filter> sections;
  // The third argument rises by 200 per section, so ten sections get 200 to 2000 and no two are
  // alike.
  for (int i = 0; i < count; ++i) sections.push_back(DesignBandFilter(FilterType::Peak, 3, 200 * (i + 1), 48000, 1));
  return sections;
}

/// Sections; samples are always 512.
void Cascade(benchmark::State& state) {
  const std::vector<Filter> sections = Chain(int(state.range(0)));
  std::vector<FilterState> states(sections.size());
  const std::vector<float> in = Noise(Length);
  std::vector<float> out(Length);
  for (auto _ : state) {
    RunBiquadCascade(sections, states, in.data(), out.data(), Length);
    benchmark::DoNotOptimize(out.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(Cascade)->Arg(1)->Arg(2)->Arg(4)->Arg(10);

/// Channels; one section, whose gain moves.
void MovingSection(benchmark::State& state) {
  const std::vector<Filter> sections = Chain(1);
  const double share = 1;
  const int channelCount = int(state.range(0));
  std::vector<std::vector<float>> samples(channelCount, Noise(Length));
  std::vector<FilterState> states(channelCount);
  std::vector<FilterState*> statePointers;
  std::vector<float*> channels;
  // Both vectors have their final size by now; resizing them later would leave these pointers
  // dangling.
  for (int c = 0; c < channelCount; ++c) statePointers.push_back(&states[c]), channels.push_back(samples[c].data());
  std::vector<float> gain = Noise(Length);
  for (auto _ : state) {
    // The channels' own buffers are passed and not refilled between rounds, unlike the constant
    // input of Cascade.
    ProcessChainSections(sections, {&share, 1}, {}, statePointers, channels.data(), gain.data(), Length);
    benchmark::DoNotOptimize(samples.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(MovingSection)->Arg(1)->Arg(2)->Arg(8);

}  // namespace
