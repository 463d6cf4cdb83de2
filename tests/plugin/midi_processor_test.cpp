/*
 * Sends raw MIDI messages through ZMIDIProcessor and compares the calls that come out with a short
 * written log. The processor pairs starts and ends of notes and takes the pedal into account
 * before it calls ProcessNote, and attached processors receive the notes that their channel mask
 * and switch let through. The other tests check which notes trigger a reset, and how tempo and
 * song position become the phase and increment of a synchronized oscillator.
 */
#include "plugin/midi/midi_processor.h"

#include <gtest/gtest.h>

#include <string>

#include "plugin/modulators/host_sync.h"

namespace {

/// Writes down what it is told.
template <class Base>
class Recorder : public Base {
 public:
  std::string log;
  ZNoteRecord last;
  double value = 0;

  // Empties the log as well, so that cases which share one processor are compared separately.
  std::string Take() { return std::exchange(log, {}); }

  // A start of note 60 reads "+60(1,1)": first how often this note is held, then how many notes
  // its channel holds. The record is also kept whole for checks of frame, time and velocity.
  void ProcessNote(const ZNoteRecord& note) override {
    last = note;
    log += std::string(note.on ? "+" : "-") + std::to_string(note.note) + "(" + std::to_string(note.noteCount) + "," +
           std::to_string(note.channelCount) + ")";
    Base::ProcessNote(note);
  }
  void ProcessAftertouch(int, double, int, int note, double v) override {
    log += "touch" + std::to_string(note);
    value = v;
  }
  void ProcessPitchBend(int, double, int, double v) override {
    log += "bend";
    value = v;
  }
  void ProcessProgramChange(int, double, int, int program) override { log += "program" + std::to_string(program); }
};

class Reset : public ZMIDIResetProcessor {
 public:
  int count = 0;

 private:
  // Takes the place of the action that a reset would have, so that only the decision to reset is
  // tested.
  void TriggerReset(int) override { count++; }
};

}  // namespace

TEST(MIDIProcessor, PairsNotes) {
  Recorder<ZMIDIProcessor> midi;
  // All cases run on one processor, so each must end with no note held and no pedal down, or the
  // counts of the next would be off. An end under the pedal is logged with the count unchanged, as
  // in "-62(1,1)", and the real end follows when the pedal goes up. A start with velocity 0 counts
  // as an end. Controller 123 on channel 0 ends the notes of channels 1 and 2 too.
  struct {
    std::vector<ZMIDIMessage> messages;
    const char* log;
  } cases[] = {
      {{{0x90, 60, 100}, {0x90, 60, 100}, {0x80, 60, 0}, {0x90, 60, 0}}, "+60(1,1)+60(2,2)-60(1,1)-60(0,0)"},
      {{{0x80, 61, 0}}, ""},  // never switched on
      // The pedal holds as many ends as there are notes, and lets go of each once.
      {{{0x90, 62, 9}, {0xB0, 64, 127}, {0x80, 62, 0}, {0x80, 62, 0}, {0xB0, 64, 0}}, "+62(1,1)-62(1,1)-62(0,0)"},
      {{{0x90, 62, 9}, {0x80, 62, 0}}, "+62(1,1)-62(0,0)"},
      // Each channel has its pedal.
      {{{0x91, 63, 9}, {0xB0, 64, 127}, {0x81, 63, 0}, {0xB0, 64, 0}}, "+63(1,1)-63(0,0)"},
      {{{0x91, 63, 9}, {0xB1, 64, 127}, {0xB0, 64, 0}, {0x81, 63, 0}, {0xB1, 64, 0}}, "+63(1,1)-63(1,1)-63(0,0)"},
      {{{0x92, 64, 9}, {0x91, 63, 9}, {0xB0, 123, 0}}, "+64(1,1)+63(1,1)-63(0,0)-64(0,0)"},
  };
  for (auto& c : cases) {
    for (const ZMIDIMessage& message : c.messages) midi.ProcessMIDIEvent(0, message);
    EXPECT_EQ(midi.Take(), c.log);
  }
  midi.ProcessMIDIEvent(0, {0x90, 60, 9});
  midi.ProcessMIDIEvent(0, {0xB0, 64, 127});
  // The pedal is forgotten together with the note: if it still counted as down, the last end would
  // be logged as "-60(1,1)".
  midi.ForgetNotes();
  midi.ProcessMIDIEvent(0, {0x80, 60, 0});
  midi.ProcessMIDIEvent(0, {0x90, 60, 9});
  midi.ProcessMIDIEvent(0, {0x80, 60, 0});
  EXPECT_EQ(midi.Take(), "+60(1,1)+60(1,1)-60(0,0)") << "nothing is held after a new start";
  // Channel 16 and note 128 are each one past the end of their range, 0 to 15 and 0 to 127, and
  // must be dropped.
  midi.ProcessNotePerform({.channel = 16, .note = 5, .on = true});
  midi.ProcessNotePerform({.channel = 3, .note = 128, .on = true});
  EXPECT_EQ(midi.Take(), "");
}

TEST(MIDIProcessor, DecodesMessages) {
  Recorder<ZMIDIProcessor> midi;
  // A bend has 14 bits, the low seven first: 0x00, 0x40 is 8192, and 2 * 8192 / 16383 - 1 is
  // 1/16383, so the middle position is not exactly 0. Channel pressure belongs to no note and
  // reports 255. The last three rows bring no new value and expect the 1 that the row before them
  // left.
  struct {
    ZMIDIMessage message;
    bool used;
    const char* log;
    double value;
  } cases[] = {
      {{0xE0, 0x00, 0x40}, true, "bend", 1.0 / 16383},
      {{0xE0, 0x7F, 0x7F}, true, "bend", 1},
      {{0xE0, 0, 0}, true, "bend", -1},
      {{0xD3, 64, 0}, true, "touch255", 64.0 / 127},
      {{0xA3, 50, 127}, true, "touch50", 1},
      {{0xC0, 5, 0}, false, "program5", 1},
      {{0xF8, 0, 0}, false, "", 1},
      {{0xB0, 33, 5}, false, "", 1},
  };
  for (auto& c : cases) {
    EXPECT_EQ(midi.ProcessMIDIEvent(0, c.message), c.used);
    EXPECT_EQ(midi.Take(), c.log);
    EXPECT_NEAR(midi.value, c.value, 1e-12);
  }
  midi.time.position = 3;
  midi.sampleRate = 4 * 44100;  // up-sampled; frames are the host's
  midi.ProcessMIDIEvent(10, {0x90, 1, 127});
  EXPECT_EQ(midi.last.frame, 9);
  // The time is in quarter notes: 9 frames at 120 beats a minute and 44100 frames a second, added
  // to the block's position 3. Dividing by the up-sampled rate would give a quarter of that
  // distance.
  EXPECT_DOUBLE_EQ(midi.last.time, 3 + 9 * 120 / (44100.0 * 60));
  EXPECT_DOUBLE_EQ(midi.last.velocity, 126.0 / 127);
}

TEST(MIDIProcessor, PassesOnByChannelAndSwitch) {
  ZMIDIProcessor midi;
  Recorder<ZMIDIProcessorBase> third, disabled;
  ZRelaxed<bool> off{false};
  // One bit per channel, counted from 0: bit 2 lets 0x92 through and keeps 0x90 out.
  third.channelMask = 1 << 2;
  disabled.enableFlag = &off;
  midi.Attach(third);
  midi.Attach(disabled);
  midi.ProcessMIDIEvent(0, {0x90, 60, 9});
  midi.ProcessMIDIEvent(0, {0x92, 62, 9});
  EXPECT_EQ(third.Take(), "+62(1,1)");
  EXPECT_EQ(disabled.Take(), "");
}

TEST(MIDIReset, FollowsItsRules) {
  // The three notes are a first start, a second start while the first is held, and the end of the
  // last one. Reset counts channels from 1 and records count them from 0, so Channel = 2 fits a
  // record of channel 1. The velocity limits include their own values, as "edge" shows with both
  // at 0.5.
  const ZNoteRecord first{.channel = 1, .note = 60, .velocity = 0.5, .on = true, .channelCount = 1};
  ZNoteRecord second = first, end = first;
  second.channelCount = 2;
  end.on = false;
  end.channelCount = 0;
  struct {
    const char* what;
    std::function<void(Reset&)> set;
    int resets;  // of the three
  } cases[] = {
      {"notes", [](Reset& r) {}, 2},
      {"off", [](Reset& r) { r.Enabled = false; }, 0},
      {"first only", [](Reset& r) { r.NoteOnOnlyFirst = true; }, 1},
      {"ends too", [](Reset& r) { r.NoteOff = true; }, 3},
      {"other channel", [](Reset& r) { r.Channel = 1; }, 0},
      {"its channel", [](Reset& r) { r.Channel = 2; }, 2},
      {"too soft", [](Reset& r) { r.MinVelocity = 0.6; }, 0},
      {"edge", [](Reset& r) { r.MinVelocity = r.MaxVelocity = 0.5; }, 2},
      {"too low", [](Reset& r) { r.MinNote = 61; }, 0},
  };
  for (auto& c : cases) {
    Reset reset;
    // Set before the case's own change, because the case "off" takes it back.
    reset.Enabled = true;
    c.set(reset);
    for (auto& note : {first, second, end}) reset.ProcessNote(note);
    EXPECT_EQ(reset.count, c.resets) << c.what;
  }
}

TEST(HostSync, FollowsTempoAndPosition) {
  ZAudioPluginHostSync sync;
  ZParameterRecord length, type, phaseRecord;
  sync.lengthRecord = &length;
  sync.typeRecord = &type;
  sync.phaseRecord = &phaseRecord;
  // A length of 7 is one cycle in a whole note, and each step up doubles the rate: 9 gives 4, and
  // 0 gives 1/128. Type 1 multiplies it by 1.5 and type 3 by 1.25. At position 3.5 with rate 4,
  // 3.5 / 4 * 4 cycles have passed; their fraction 0.5 plus the offset 0.25 is 0.75. A position of
  // -0.25 wraps round to 0.75.
  struct {
    double length, type, offset, tempo, position, rate, phase;
  } cases[] = {
      {9, 0, 0.25, 120, 3.5, 4, 0.75}, {9, 1, 0, 120, 0, 6, 0},         {9, 3, 0, 60, 0, 5, 0},
      {7, 0, 0, 120, 1, 1, 0.25},      {0, 0, 0, 120, 0, 1.0 / 128, 0}, {9, 0, 0, 120, -0.25, 4, 0.75},  // a count-in
      {9, 0, 0, 120, NAN, 4, 9},  // no position: the phase runs on
  };
  for (auto& c : cases) {
    length.value = c.length;
    type.value = c.type;
    phaseRecord.value = c.offset;
    // Has to come after the records have changed and before the phase is computed, so that the new
    // length and type count.
    sync.UpdateRate();
    double phase = 9, increment = 9;
    sync.ComputeSyncPhase(c.tempo, c.position, 44100, phase, increment);
    EXPECT_EQ(increment, 9) << "not enabled";
    sync.enabled = true;
    sync.ComputeSyncPhase(c.tempo, c.position, 44100, phase, increment);
    // Tempo / 240 is whole notes a second: at 120 it is 0.5, which times the rate and divided by
    // 44100 gives the cycles per frame.
    EXPECT_DOUBLE_EQ(increment, c.tempo / 240 / 44100 * c.rate);
    EXPECT_DOUBLE_EQ(phase, c.phase);
    sync.enabled = false;
  }
}

TEST(MIDIProcessor, RemembersVolumePanAndPitchBend) {
  ZMIDIProcessor processor;
  EXPECT_EQ(processor.lastVolume, 0.5);
  // The three messages come on channels 0, 3 and 1 and are all remembered in the same processor,
  // not per channel. Volume runs from 0 to 1, pan and bend from -1 to 1, so a pan controller of 0
  // is -1.
  for (const ZMIDIMessage message : {ZMIDIMessage{0xB0, 7, 127}, {0xB3, 10, 0}, {0xE1, 127, 127}})
    processor.ProcessMIDIEvent(0, message);
  EXPECT_EQ(processor.lastVolume, 1);
  EXPECT_EQ(processor.lastPan, -1);
  EXPECT_DOUBLE_EQ(processor.lastPitchBend, 1);
}
