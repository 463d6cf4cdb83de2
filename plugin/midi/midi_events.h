#pragma once

#include <cstdint>

/// A short MIDI message.
struct ZMIDIMessage {
  uint8_t status = 0;
  uint8_t data1 = 0;
  uint8_t data2 = 0;
};

struct ZNoteRecord {
  int frame = 0;        // within the block
  double time = 0;      // in quarter notes
  int channel = 0;      // 0 to 15
  int note = 0;         // 0 to 127
  double velocity = 0;  // 0 to 1
  bool on = false;

  // Filled by the processor.
  int noteCount = 0;     // active notes of this channel and note, after the event
  int channelCount = 0;  // active notes of this channel, after the event
  bool sustain = false;
};
