#pragma once

#include "plugin/midi/midi_processor.h"

/// Passes notes on when their time has come. Hosts send them before the block that holds them, and modulators run in
/// pieces of a block:
///
///     schedule.ProcessNote(note);    // before the block; `frame` counts from its start, in the host's frames
///     schedule.Advance(frames);      // each piece; `frame` now counts from the piece's start, in internal frames
///
/// Audio thread; allocates nothing after construction.
class ZNoteSchedule final : public ZMIDIProcessorBase {
 public:
  ZNoteSchedule() { waiting.reserve(MostNotes); }

  /// The internal frames to each of the host's, and by how many the sound comes later to the effect than to the
  /// plug-in.
  void SetClock(int nextFactor, int nextDelay) {
    factor = nextFactor;
    delay = nextDelay;
  }
  void Clear() { waiting.clear(); }
  void ProcessNote(const ZNoteRecord& note) override;
  /// A piece of `frames` begins.
  void Advance(int frames) {
    if (!waiting.empty()) PassOnUntil(frames);
  }

 private:
  static constexpr size_t MostNotes = 1024;

  void PassOnUntil(int frames);

  std::vector<ZNoteRecord> waiting;  // in the order of their frames
  int factor = 1, delay = 0;
};
