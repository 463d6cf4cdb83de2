/*
 * Drives a plug-in block by block, either once through a sound or in a loop on a thread at the
 * pace of real time. Both ways share ProcessBlock, which writes straight into the result. The
 * player holds blockLock for a whole block, while queued values wait under a lock of their own
 * until the next one. Other threads reach the plug-in's audio side through BetweenBlocks.
 */
#include "tools/host/loop_player.h"

#include <chrono>

namespace {

/// Processes `frames` frames. `sample(channel, i)` gives the input; the output goes to `result`, from frame `start` on.
template <class Source>
void ProcessBlock(ZLoadedPlugin& plugin, int frames, Source sample, ZSound& result, int start) {
  std::vector<std::vector<float>> inputs(plugin.GetInputChannels(), std::vector<float>(frames));
  std::vector<const float*> inputPointers;
  std::vector<float*> outputPointers;
  for (size_t channel = 0; channel < inputs.size(); channel++) {
    for (int i = 0; i < frames; i++) inputs[channel][i] = sample(channel, i);
    inputPointers.push_back(inputs[channel].data());
  }
  for (auto& channel : result.channels) outputPointers.push_back(channel.data() + start);
  plugin.Process(inputPointers.data(), outputPointers.data(), frames);
}

ZSound MakeOutput(ZLoadedPlugin& plugin, double sampleRate, int frames) {
  return {sampleRate, std::vector(plugin.GetOutputChannels(), std::vector<float>(frames))};
}

/// Silence outside the sound. A sound with fewer channels is repeated across them.
float GetSample(const ZSound& sound, size_t channel, int64_t frame) {
  // A stereo sound feeds four inputs with channels 0, 1, 0, 1.
  return frame < sound.Frames() ? sound.channels[channel % sound.channels.size()][frame] : 0;
}

}  // namespace

ZSound Play(ZLoadedPlugin& plugin, const ZSound& sound, int largestBlock) {
  // Silence follows the sound to push out its delayed end. 1000 frames with a latency of 64 run in
  // blocks of 512, 512 and 40, and the first 64 results are dropped.
  const int latency = plugin.GetLatency(), frames = sound.Frames() + latency;
  ZSound result = MakeOutput(plugin, sound.sampleRate, frames);
  for (int start = 0; start < frames; start += largestBlock) {
    const auto sample = [&](size_t channel, int i) { return GetSample(sound, channel, start + i); };
    ProcessBlock(plugin, std::min(largestBlock, frames - start), sample, result, start);
  }
  for (auto& channel : result.channels) channel.erase(channel.begin(), channel.begin() + latency);
  return result;
}

// The thread is the last member, so all that Run uses exists before it starts.
ZLoopPlayer::ZLoopPlayer(ZLoadedPlugin& plugin, ZSound sound, int blockSize)
    : plugin(plugin), blockSize(blockSize), sound(std::move(sound)), thread([this] { Run(); }) {}

ZLoopPlayer::~ZLoopPlayer() {
  stopping = true;
  thread.join();
}

void ZLoopPlayer::QueueValue(int index, double value) {
  const std::lock_guard hold(queueLock);
  queued.emplace_back(index, value);
}

void ZLoopPlayer::SetQueuedValues() {
  std::unique_lock hold(queueLock);
  // Taken out under the lock but set without it, so QueueValue does not wait for the plug-in.
  const auto values = std::exchange(queued, {});
  hold.unlock();
  for (const auto& [index, value] : values) plugin.SetValue(index, value);
}

void ZLoopPlayer::SetSound(ZSound next) {
  BetweenBlocks([&] { sound = std::move(next); });
}

void ZLoopPlayer::Run() {
  using Clock = std::chrono::steady_clock;
  ZSound output = BetweenBlocks([&] { return MakeOutput(plugin, sound.sampleRate, blockSize); });
  const auto period =
      std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(blockSize / output.sampleRate));
  const auto sample = [&](size_t channel, int i) {
    // The loop may wrap inside a block: with 48000 frames and blocks of 512, the block from 47616
    // is back at frame 0 with its sample 384. The maximum avoids a remainder by zero for an empty
    // sound, which plays as silence.
    return GetSample(sound, channel, (played + i) % std::max(sound.Frames(), 1));
  };
  for (auto due = Clock::now(); !stopping; played += blockSize) {
    BetweenBlocks([&] {
      output.channels.resize(plugin.GetOutputChannels(), std::vector<float>(blockSize));  // they may change
      ProcessBlock(plugin, blockSize, sample, output, 0);
    });
    for (const auto& channel : output.channels)
      if (!std::ranges::all_of(channel, [](float value) { return std::isfinite(value); })) heardNonFinite = true;
    // Blocks of 512 at 48000 Hz are due every 10.7 ms. Lost time is not caught up: after a long
    // delay the next block comes 1.3 ms from now.
    due = std::max(due + period, Clock::now() + period / 8);  // a late player leaves others time for the lock
    std::this_thread::sleep_until(due);
  }
}
