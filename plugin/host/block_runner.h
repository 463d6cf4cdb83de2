#pragma once

#include "plugin/host/host_input.h"

/// One process call of a host, in the form that both host formats share.
struct ZHostBlock {
  /// In slots, as ZAudioPlugin::ProcessHostBlock takes them.
  const float* const* inputs = nullptr;
  float* const* outputs = nullptr;
  /// With 0 the call only delivers parameter changes.
  int frames = 0;
  bool replacing = true;
  ZSongPosition song;
};

/// Runs a host's blocks through a plug-in: lock, clock, deliver, process, unlock. Audio thread.
class ZBlockRunner {
 public:
  explicit ZBlockRunner(ZAudioPlugin& plugin);

  /// While the plug-in is being prepared the block is silent, and the input waits for the next block.
  void Run(const ZHostBlock& block);

  /// The parameter changes and notes that the next block begins with.
  ZHostInput input;

 private:
  ZAudioPlugin& plugin;
  ZHostClock clock;
};
