/*
 * Passes MIDI events on to attached processors and keeps count of the notes that sound.
 * ProcessMIDIEvent decodes raw messages; its notes go through ProcessNotePerform, which counts
 * them and, while the pedal is down, marks released ones as held instead of ending them. SetPedal
 * and ProcessAllNotesOff end notes later through EndNote, which reports them by ProcessNote too.
 * For each channel and note, the held count must stay between 0 and the active count, and the
 * channel's count is the sum of its active ones. ZMIDIResetProcessor decides by these counts
 * whether a note triggers a reset.
 */
#include "plugin/midi/midi_processor.h"

#include <algorithm>

void ZMIDIProcessorBase::ProcessNote(const ZNoteRecord& note) {
  PassOn(note.channel, [&](auto& p) { p.ProcessNote(note); });
}

void ZMIDIProcessorBase::ProcessAllNotesOff(int frame, double time) {
  for (ZMIDIProcessorBase* processor : attached) processor->ProcessAllNotesOff(frame, time);
}

void ZMIDIProcessorBase::ProcessMonoMode(int frame, double time, int channel) {
  PassOn(channel, [&](auto& p) { p.ProcessMonoMode(frame, time, channel); });
  // By the MIDI standard, a change to mono mode also ends the notes that sound.
  ProcessAllNotesOff(frame, time);
}

void ZMIDIProcessorBase::ProcessAftertouch(int frame, double time, int channel, int note, double value) {
  PassOn(channel, [&](auto& p) { p.ProcessAftertouch(frame, time, channel, note, value); });
}

void ZMIDIProcessorBase::ProcessProgramChange(int frame, double time, int channel, int program) {
  PassOn(channel, [&](auto& p) { p.ProcessProgramChange(frame, time, channel, program); });
}

void ZMIDIProcessorBase::ProcessVolume(int frame, double time, int channel, double value) {
  // There is one value for all channels: a message on channel 3 replaces what channel 0 has set.
  // Pan and pitch bend are kept likewise.
  lastVolume = value;
  PassOn(channel, [&](auto& p) { p.ProcessVolume(frame, time, channel, value); });
}

void ZMIDIProcessorBase::ProcessPan(int frame, double time, int channel, double value) {
  lastPan = value;
  PassOn(channel, [&](auto& p) { p.ProcessPan(frame, time, channel, value); });
}

void ZMIDIProcessorBase::ProcessPitchBend(int frame, double time, int channel, double value) {
  lastPitchBend = value;
  PassOn(channel, [&](auto& p) { p.ProcessPitchBend(frame, time, channel, value); });
}

bool ZMIDIProcessorBase::ProcessMIDIController(int frame, double time, int channel, int controller, double value) {
  bool used = false;
  // The `|=` doesn't stop at the first processor that uses the controller, so the others hear of
  // it as well.
  PassOn(channel, [&](auto& p) { used |= p.ProcessMIDIController(frame, time, channel, controller, value); });
  return used;
}

void ZMIDIProcessorBase::FinishMIDIController(int frame, double time, int channel, int controller, double value) {
  PassOn(channel, [&](auto& p) { p.FinishMIDIController(frame, time, channel, controller, value); });
}

bool ZMIDIProcessor::ProcessMIDIEvent(int frame, const ZMIDIMessage& message) {
  if (frame > 0) frame--;
  const int channel = message.status & 0x0F;
  const int data1 = message.data1 & 0x7F, data2 = message.data2 & 0x7F;
  // At a tempo of 120 and 48000 Hz, frame 24000 lies one quarter after the block's position.
  const double eventTime = frame * time.tempo / (hostSampleRate * 60) + time.position;
  switch (message.status & 0xF0) {
    case 0x80:
    case 0x90: {
      ZNoteRecord note;
      note.frame = frame;
      note.time = eventTime;
      note.channel = channel;
      note.note = data1;
      note.velocity = data2 > 0 ? (data2 - 1) / 127.0 : 0;
      // By MIDI convention, a note-on with velocity 0 is a note-off.
      note.on = (message.status & 0xF0) == 0x90 && data2 > 0;
      ProcessNotePerform(note);
      return true;
    }
    case 0xA0:
      ProcessAftertouch(frame, eventTime, channel, data1, data2 / 127.0);
      return true;
    case 0xB0:
      return ProcessMIDIController(frame, eventTime, channel, data1, data2 / 127.0);
    case 0xC0:
      ProcessProgramChange(frame, eventTime, channel, data1);
      return false;
    case 0xD0:
      // Channel pressure names no key; 255 lies outside 0 to 127 and so can't be mistaken for one.
      ProcessAftertouch(frame, eventTime, channel, 255, data1 / 127.0);
      return true;
    case 0xE0:
      // The 14-bit value has its high bits in data2: 0 gives -1 and 16383 gives 1.
      ProcessPitchBend(frame, eventTime, channel, (data2 * 128 + data1) * (2.0 / 16383) - 1);
      return true;
    default:
      return false;
  }
}

// Takes a copy, because the counts after the event are written into it. With the pedal down, a
// note-on makes active 1 and its note-off makes held 1; the note-off is still passed on, with
// noteCount 1 and `sustain` set, so receivers can tell that the note goes on. A second note-off
// finds held equal to active and is dropped, as is one without any note-on.
void ZMIDIProcessor::ProcessNotePerform(ZNoteRecord note) {
  if (note.channel < 0 || note.channel >= Channels || note.note < 0 || note.note >= Notes) return;
  int& active = activeNotes[note.channel][note.note];
  int& held = sustainedNotes[note.channel][note.note];
  if (note.on) {
    active++;
    activePerChannel[note.channel]++;
  } else if (held >= active) {
    return;  // nothing sounds that the pedal doesn't hold already
  } else if (sustain[note.channel]) {
    held++;
  } else {
    active--;
    activePerChannel[note.channel]--;
  }
  note.noteCount = active;
  note.channelCount = activePerChannel[note.channel];
  note.sustain = sustain[note.channel];
  ProcessNote(note);
}

// The note must be active, as nothing is checked here. Both counts fall before ProcessNote, so
// receivers see the state after the end.
void ZMIDIProcessor::EndNote(int frame, double time, int channel, int note) {
  ZNoteRecord record;
  record.frame = frame;
  record.time = time;
  record.channel = channel;
  record.note = note;
  record.noteCount = --activeNotes[channel][note];
  record.channelCount = --activePerChannel[channel];
  ProcessNote(record);
}

// Attached processors get the controller first, then it takes effect here, then they get the
// finishing call. The result tells only whether ApplyController knew the controller, not whether
// an attached processor used it.
bool ZMIDIProcessor::ProcessMIDIController(int frame, double time, int channel, int controller, double value) {
  ZMIDIProcessorBase::ProcessMIDIController(frame, time, channel, controller, value);
  const bool used = ApplyController(frame, time, channel, controller, value);
  FinishMIDIController(frame, time, channel, controller, value);
  return used;
}

bool ZMIDIProcessor::ApplyController(int frame, double time, int channel, int controller, double value) {
  switch (controller) {
    case 7:
      ProcessVolume(frame, time, channel, value);
      return true;
    case 10:
      ProcessPan(frame, time, channel, value * 2 - 1);
      return true;
    case 64:
      // Raw values from 64 up press the pedal: 64 / 127 is 0.504, 63 / 127 is 0.496.
      SetPedal(frame, time, channel, value >= 0.5);
      return true;
    case 123:
      ProcessAllNotesOff(frame, time);
      return true;
    case 126:
      ProcessMonoMode(frame, time, channel);
      return true;
    default:
      return false;
  }
}

void ZMIDIProcessor::SetPedal(int frame, double time, int channel, bool down) {
  if (channel < 0 || channel >= Channels) return;
  sustain[channel] = down;
  if (down) return;
  // Ends one note for each held release and leaves keys that are still pressed: with 2 active and
  // 1 held, 1 stays active. `held` falls before EndNote lowers the active count, so it never
  // exceeds that.
  for (int note = 0; note < Notes; note++)
    for (int& held = sustainedNotes[channel][note]; held > 0; EndNote(frame, time, channel, note)) held--;
}

// Only clears the counts and pedals. No note-off is sent, unlike in ProcessAllNotesOff, so
// receivers don't learn of it.
void ZMIDIProcessor::ForgetNotes() {
  std::ranges::fill(sustain, false);
  std::ranges::fill(activePerChannel, 0);
  for (int channel = 0; channel < Channels; channel++) {
    std::ranges::fill(sustainedNotes[channel], 0);
    std::ranges::fill(activeNotes[channel], 0);
  }
}

void ZMIDIProcessor::ProcessAllNotesOff(int frame, double time) {
  ZMIDIProcessorBase::ProcessAllNotesOff(frame, time);
  for (int channel = 0; channel < Channels; channel++)
    for (int note = 0; note < Notes; note++) {
      // Cleared first, so that the held count can't exceed the active one while EndNote lowers
      // that. The pedal itself stays as it is.
      sustainedNotes[channel][note] = 0;
      while (activeNotes[channel][note] > 0) EndNote(frame, time, channel, note);
    }
}

void ZMIDIProcessor::GenerateNote(int frame, int channel, int note, double velocity, bool on) {
  ZMIDIMessage message;
  // Channel and note wrap around instead of being limited: note 130 becomes 2. The velocity is
  // limited and rounded down, so 0.5 becomes 63.
  message.status = static_cast<uint8_t>((on ? 0x90 : 0x80) | (channel & 0x0F));
  message.data1 = static_cast<uint8_t>(note & 0x7F);
  message.data2 = static_cast<uint8_t>(std::clamp(velocity, 0.0, 1.0) * 127);
  GenerateMIDIEvent(frame, message);
}

void ZMIDIResetProcessor::ProcessNote(const ZNoteRecord& note) {
  ZMIDIProcessorBase::ProcessNote(note);
  if (!Enabled || !(note.on ? NoteOn : NoteOff)) return;
  // The count already includes this event: a first note-on has 1, a last note-off 0. Notes held by
  // the pedal still count, so the last one ends only when the pedal is lifted.
  if (note.on ? NoteOnOnlyFirst && note.channelCount > 1 : NoteOffOnlyLast && note.channelCount > 0) return;
  // A `Channel` below 1 accepts all; otherwise it counts from 1, while notes count channels from
  // 0.
  if (note.note < MinNote || note.note > MaxNote || (Channel >= 1 && Channel != note.channel + 1)) return;
  // A note at the very edge still counts.
  if (note.velocity < MinVelocity - 1e-20 || note.velocity - 1e-20 > MaxVelocity) return;
  TriggerReset(note.frame);
}
