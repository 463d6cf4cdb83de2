/*
 * Times saving and loading the plug-in's state, and how long each keeps others from a lock. A
 * Waiter takes that lock again and again on its own thread while the loop runs; Finish stops it
 * and gives the longest wait.
 */
#include <benchmark/benchmark.h>

#include <thread>

#include "plugin/host/state_transfer.h"
#include "plugin/shell/effect_shell.h"
#include "product/product.h"

namespace {

std::unique_ptr<ZAudioPlugin> Create() {
  auto plugin = CreatePluginObject();
  plugin->SetHostSampleRate(48000);
  plugin->SetMaxBlockSize(512);
  plugin->InitProcessing();
  // Spreads the values over 0 to 1 in sixths: parameter 6 gets 1, parameter 7 gets 0 again.
  for (int i = 0; i < plugin->GetParameterCount(); i++) plugin->SetParameter(i, i % 7 / 6.0);
  return plugin;
}

/// Asks for a lock as blocks do, all the time, and remembers the longest wait.
class Waiter {
 public:
  explicit Waiter(ZLock& lock)
      : thread([this, &lock] {
          while (!done) {
            const auto start = std::chrono::steady_clock::now();
            lock.Lock();
            // Taken before unlocking, so it holds the wait alone.
            const std::chrono::duration<double> wait = std::chrono::steady_clock::now() - start;
            lock.Unlock();
            longest = std::max(longest, wait.count());
            std::this_thread::sleep_for(std::chrono::microseconds(20));
          }
        }) {}
  /// Seconds.
  double Finish() {
    done = true;
    // Only after the join may `longest` be read, as the thread writes it without a lock.
    thread.join();
    return longest;
  }

 private:
  double longest = 0;
  std::atomic<bool> done{false};
  // Declared last: the thread starts at once and uses both members above.
  std::thread thread;
};

/// "wait": the longest time that a save keeps a block waiting.
void SaveState(benchmark::State& state) {
  auto plugin = Create();
  Waiter block(plugin->channelCountLock);
  for (auto _ : state) benchmark::DoNotOptimize(SaveHostState(*plugin));
  state.counters["wait"] = block.Finish();
}

/// "silence": the longest time without sound.
void LoadState(benchmark::State& state) {
  auto plugin = Create();
  const ZByteBuffer bytes = SaveHostState(*plugin);
  Waiter block(plugin->processingLock);
  for (auto _ : state) LoadHostState(*plugin, bytes.View());
  state.counters["silence"] = block.Finish();
}

}  // namespace

BENCHMARK(SaveState)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(LoadState)->Unit(benchmark::kMillisecond)->UseRealTime();
