// What a song with many of them asks of a machine.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

#include "bench/product/session.h"
#include "core/xml/xml_item.h"

namespace {

using Clock = std::chrono::steady_clock;

/// Plays a minute five times, with four modulators, automation and a host that saves states meanwhile. The best time of
/// each block is its own; the rest is the machine's. A host drops out when a single block takes too long.
void SlowestBlock(benchmark::State& state) {
  constexpr int Passes = 5;
  const int frames = static_cast<int>(state.range(0)), blocks = static_cast<int>(60 * Session::Rate / frames);
  std::vector<double> best(blocks, 1e9);  // µs
  for (auto _ : state) {
    for (int pass = 0; pass < Passes; pass++) {
      Session session(frames);
      session.SwitchDynamicBandsOn();
      for (int i = 0; i < 4; i++) session.SwitchModulatorOn(i, static_cast<ZLFOMode>(i + 1));
      const int gain = session.Find("Gain", 4), frequency = session.Find("Frequency", 5),
                enable = session.Find("Enable", 6);
      std::atomic<int> saves{0};
      std::jthread host([&](const std::stop_token& stop) {
        for (int saved = 0; !stop.stop_requested(); saved++) {
          saves.wait(saved);
          ZXMLItem item("settings");
          ZStoreRecord record{true, item};
          session.plugin.Store(record);
        }
      });
      for (int block = 0; block < blocks; block++) {
        if (block % 100 == 0) saves.fetch_add(1), saves.notify_one();
        const double curve = 0.5 + 0.4 * std::sin(block * 0.01);
        const auto start = Clock::now();
        session.plugin.SetParameterIfChanged(gain, curve);
        session.plugin.SetParameterIfChanged(frequency, curve);
        if (block % 50 == 0) session.plugin.SetParameterIfChanged(enable, block / 50 % 2);
        session.Play();
        best[block] = std::min(best[block], std::chrono::duration<double, std::micro>(Clock::now() - start).count());
      }
      host.request_stop();
      saves.fetch_add(1), saves.notify_one();
    }
  }
  std::ranges::sort(best);
  state.counters["median µs"] = best[blocks / 2];
  state.counters["slowest µs"] = best.back();
  state.counters["slowest / median"] = best.back() / best[blocks / 2];
}

/// Opens so many at once. The first one also makes what all share.
void OpenInstances(benchmark::State& state) {
  const Session first(1024);
  const auto count = static_cast<size_t>(state.range(0));
  double bytes = 0;
  for (auto _ : state) {
    const size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
    std::vector<std::unique_ptr<ZAudioPlugin>> instances;
    for (size_t i = 0; i < count; i++) {
      instances.push_back(CreatePluginObject());
      instances.back()->SetHostSampleRate(Session::Rate);
      instances.back()->SetMaxBlockSize(1024);
      instances.back()->InitProcessing();
    }
    bytes = static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd - before);
    state.PauseTiming();
    instances.clear();
    state.ResumeTiming();
  }
  state.counters["MB each"] = bytes / static_cast<double>(count) / 1e6;
  state.counters["ms each"] = benchmark::Counter(
      static_cast<double>(count) * 1e-3, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

/// Threads that play as many instances in turns as a host would give each: "instances" is how many the machine carries,
/// when each block of 64 frames is to be ready within its own length.
void ManyInstances(benchmark::State& state) {
  constexpr int Frames = 64, Each = 40;
  std::vector<std::unique_ptr<Session>> sessions;
  for (int i = 0; i < Each; i++) {
    sessions.push_back(std::make_unique<Session>(Frames));
    sessions.back()->SwitchDynamicBandsOn();
  }
  for (auto _ : state)
    for (auto& session : sessions) session->Play();
  state.counters["instances"] =
      benchmark::Counter(Each * Frames / Session::Rate, benchmark::Counter::kIsIterationInvariantRate);
}

}  // namespace

BENCHMARK(SlowestBlock)->ArgName("block")->Arg(64)->Arg(512)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenInstances)->ArgName("instances")->Arg(1)->Arg(50)->Unit(benchmark::kMillisecond);
BENCHMARK(ManyInstances)->Threads(1)->Threads(static_cast<int>(std::thread::hardware_concurrency()));
