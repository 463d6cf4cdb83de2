#pragma once

#include <atomic>
#include <mutex>
#include <thread>

#include "tools/host/loaded_plugin.h"
#include "tools/host/sound.h"

/// The whole sound through the plug-in, with its latency taken out. Side-chains get the same sound.
ZSound Play(ZLoadedPlugin& plugin, const ZSound& sound, int largestBlock);

/// A host's audio thread without a sound card: it runs a sound through a prepared plug-in again and again, in real
/// time.
class ZLoopPlayer {
 public:
  ZLoopPlayer(ZLoadedPlugin& plugin, ZSound sound, int blockSize);
  ~ZLoopPlayer();

  /// Sets a parameter with the next block. Any thread; does not wait for a block.
  void QueueValue(int index, double value);
  /// Calls `function` between two blocks, after the queued values were set: the way to use the plug-in's audio side.
  template <class Function>
  auto BetweenBlocks(Function&& function) {
    const std::lock_guard hold(blockLock);
    SetQueuedValues();
    return function();
  }
  /// At the same sample rate.
  void SetSound(ZSound next);
  int64_t GetPlayedFrames() const { return played; }
  /// The plug-in has put out a NaN or an infinity.
  bool HasHeardNonFinite() const { return heardNonFinite; }

 private:
  void Run();
  void SetQueuedValues();

  ZLoadedPlugin& plugin;
  const int blockSize;
  std::mutex blockLock, queueLock;
  ZSound sound;                                // under blockLock
  std::vector<std::pair<int, double>> queued;  // under queueLock
  std::atomic<int64_t> played{0};
  std::atomic<bool> stopping{false}, heardNonFinite{false};
  std::thread thread;
};
