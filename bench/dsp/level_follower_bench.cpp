/*
 * Times the level follower on blocks of 512 samples of a swelling, squared signal, once for each
 * mode. Setup takes the settings, AttachStateToSettings then prepares the state, and only after
 * that may Process run. The state is kept across rounds, so the follower sees one continuing
 * stream.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "dsp/levels/level_follower.h"

namespace {

// A chord whose loudness swells, squared.
std::vector<float> Chord(int count) {
  std::vector<float> samples(count);
  for (int i = 0; i < count; i++) {
    double sample = std::sin(i * 0.0131) + 0.5 * std::sin(i * 0.0412) + 0.3 * std::sin(i * 0.31);
    // The swell factor stays between 0.1 and 2.1 and squaring removes the sign, so the levels are
    // never negative but can exceed 1.
    samples[i] = static_cast<float>(std::pow(sample * 0.3 * (1.1 + std::sin(i * 0.0003)), 2));
  }
  return samples;
}

// The argument is the mode: 0 as dynamic bands have it, then the manual release of each pair of laws.
void Follow(benchmark::State& bench) {
  constexpr int frames = 512;
  ZDynamicsProcessorFollower::Settings settings;
  settings.SampleRate = 48000;
  settings.Attack = 0.001;
  settings.Release = 0.05;
  if (bench.range(0) == 0) {
    settings.Threshold = 0;
    settings.ReleaseTimeMode = ZReleaseTimeMode::Opto;
  } else {
    // Arguments 1 to 8 become the enum values 0 to 7, used for attack and release alike.
    settings.AttackMode = settings.ReleaseMode = ZAttackReleaseMode(bench.range(0) - 1);
  }
  ZDynamicsProcessorFollower follower;
  follower.Setup(settings);
  ZDynamicsProcessorFollower::State state;
  follower.AttachStateToSettings(state);
  const std::vector<float> input = Chord(64 * frames);
  std::vector<float> block(frames);
  int next = 0;
  for (auto _ : bench) {
    // Process works in place, so it gets a copy. The 64 blocks are used in turn; after block 63
    // the input starts over while the state goes on.
    std::copy_n(input.begin() + next * frames, frames, block.begin());
    next = (next + 1) % 64;
    follower.Process(state, block.data(), frames);
    benchmark::DoNotOptimize(block.data());
  }
  bench.SetItemsProcessed(bench.iterations() * frames);
}
BENCHMARK(Follow)->DenseRange(0, 8);

}  // namespace
