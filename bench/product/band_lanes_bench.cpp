/*
 * Times the band lanes on one stereo band, for two processor versions and two block lengths. The
 * band's settings are built into a record once; each round then takes the lanes through Start,
 * Continue and Finish.
 */
#include <benchmark/benchmark.h>

#include "dsp/math/flush_denormals.h"
#include "product/band_lanes.h"
#include "tests/dsp/signals.h"

namespace {

/// A step of the lanes takes as long with one band as with eight. `version` is that of the processor, the fastest
/// first.
void RunLanes(benchmark::State& state) {
  const int version = static_cast<int>(state.range(0)), frames = static_cast<int>(state.range(1));
  if (version >= BandLanes::GetVersionCount()) return state.SkipWithError("not on this processor");
  BandSettings settings;
  settings.enabled = true;
  settings.sampleRate = 48000;
  settings.logFrequency = 3;
  settings.depth = -12;
  settings.release = 0.01;
  BandRecord record;
  BandState left, right;
  ZEnvelopeComputer noCurve;
  settings.Build(record, settings.GetSeries(), noCurve);
  record.dynamics.follower.AttachStateToSettings(left.follower);
  // The lane only points to the record and both states, which have to outlive the loop.
  const BandLanes::Lane band{&record, &left, &right};
  BandLanes lanes(version);
  const std::vector<float> in = Noise(2 * frames);
  std::vector<float> out;
  const FlushDenormals flush;
  for (auto _ : state) {
    // Continue gets this buffer to write to, so each round starts from fresh noise: left in the
    // first half, right in the second.
    out = in;
    lanes.Start({&band, 1});
    lanes.Continue(out.data(), out.data() + frames, frames);
    lanes.Finish();
  }
  state.SetItemsProcessed(state.iterations() * frames);
}
BENCHMARK(RunLanes)->ArgNames({"version", "frames"})->ArgsProduct({{0, 1}, {32, 512}});

}  // namespace
