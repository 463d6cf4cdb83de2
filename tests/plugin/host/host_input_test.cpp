/*
 * Feeds transport data and events as a host would send them, and checks what arrives behind them.
 * The clock tests call Update again and again on one ZHostTime, because what it reports depends on
 * the blocks before. The input tests queue notes, raw messages and controller parameters, then
 * call Deliver, which passes them through a TestPlugin to the processor attached to it. That
 * processor has to be attached before Deliver, and what it has noted down by then is compared.
 */
#include "plugin/host/host_input.h"

#include "tests/plugin/test_plugin.h"

TEST(HostClock, RoundsBarsToBeatsAndDropsEmptyLoops) {
  // With 6/8 a bar start moves to the nearest half quarter note: 1.74 becomes 1.5. With 2 as
  // denominator 3.2 becomes 3 and not 4, so the grid there is still a quarter note and not a half.
  // A loop from 4 to 4 or from 8 to 4 has no length and gives -1 as its start.
  struct {
    int denominator;
    double barStart, expectedBar;
    double loopStart, loopEnd, expectedStart;
  } cases[] = {{8, 1.74, 1.5, 0, 4, 0}, {4, 7.9999, 8, 4, 4, -1}, {2, 3.2, 3, 8, 4, -1}};
  for (auto& c : cases) {
    ZHostClock clock;
    ZHostTime time;
    clock.Update(time, {.known = true,
                        .barStart = c.barStart,
                        .timeSignature = {{6, c.denominator}},
                        .loop = {{c.loopStart, c.loopEnd}}});
    EXPECT_DOUBLE_EQ(time.barStart, c.expectedBar);
    EXPECT_EQ(time.loopStart, c.expectedStart);
  }
}

TEST(HostClock, SeesJumpsAndStops) {
  ZHostClock clock;
  ZHostTime time;
  // The rows are consecutive blocks of one clock. Going from 0.5 to 16 is a jump, yet playing goes
  // on. Starting at 40 after a stop at 16.5 is a jump too, and there the start is reported one
  // block later, at 40.5, together with the change of transport.
  struct {
    double position;
    bool hostPlays, jumped, playing, changed;
  } blocks[] = {{0, true, false, true, true},     {0.5, true, false, true, false},   {16, true, true, true, false},
                {16.5, true, false, true, false}, {16.5, false, false, false, true}, {40, true, true, false, false},
                {40.5, true, false, true, true}};
  for (auto& b : blocks) {
    clock.Update(time, {.known = true, .position = b.position, .playing = b.hostPlays});
    EXPECT_EQ(time.positionJumped, b.jumped) << b.position;
    EXPECT_EQ(time.playing, b.playing) << b.position;
    EXPECT_EQ(time.transportChanged, b.changed) << b.position;
  }
}

TEST(HostClock, IgnoresInvalidTransportValues) {
  ZHostClock clock;
  ZHostTime time;
  clock.Update(time, {.known = true, .position = 8, .tempo = 90, .timeSignature = {{3, 4}}});
  // The second value is finite but absurdly large, so a test for NaN or infinity alone would let
  // it through.
  for (const double invalid : {double(NAN), 1e308}) {
    clock.Update(time,
                 {.known = true, .position = invalid, .tempo = invalid, .timeSignature = {{0, 0}}, .playing = true});
    EXPECT_FALSE(time.valid) << invalid;  // the last position must not count for every block that follows
  }
  // Neither a tempo of 0 nor a record without any data may overwrite what the first Update stored:
  // position 8, tempo 90 and three beats a bar.
  clock.Update(time, {.known = true, .tempo = 0});
  clock.Update(time, {});
  EXPECT_EQ(time.position, 8);
  EXPECT_EQ(time.tempo, 90);
  EXPECT_EQ(time.timeSignatureNumerator, 3);
}

TEST(HostInput, ClampsVelocitiesAndControllerValues) {
  struct Values final : ZMIDIProcessorBase {
    void ProcessNote(const ZNoteRecord& note) override { seen.push_back(note.velocity); }
    void ProcessPitchBend(int, double, int, double value) override { seen.push_back(value); }
    std::vector<double> seen;
  } values;
  TestPlugin plugin;
  plugin.Attach(values);
  ZHostInput input;
  input.Reserve(0);
  // The expected list reads in this order: the bend of 1e30 is cut to 1, NaN and -3 become 0, and
  // 127 is cut to 1.
  input.AddParameter(ZHostInput::FirstController + ZHostInput::PitchBend, 1e30);
  for (double velocity : {double(NAN), -3.0, 127.0}) input.AddNote({.note = 60, .velocity = velocity, .on = true});
  input.Deliver(plugin, 64);
  EXPECT_EQ(values.seen, (std::vector<double>{1, 0, 0, 1}));
}

struct HeldNotes final : ZMIDIProcessorBase {
  // Keeps the count of the latest record only, so it tells how many notes are still held on the
  // channel of the note that was reported last.
  void ProcessNote(const ZNoteRecord& note) override { held = note.channelCount; }
  int held = 0;
};

TEST(HostInput, AFloodOfEventsLeavesNoNoteHeld) {
  HeldNotes notes;
  TestPlugin plugin;
  plugin.Attach(notes);
  ZHostInput input;
  input.Reserve(0);
  // The second note is never ended by the host: it shows whether all notes were cut off.
  for (const auto& [flood, held] : {std::pair(8000, 1), std::pair(9000, 0)}) {
    for (const uint8_t note : {60, 64}) input.AddMessage(0, {0x90, note, 100});
    for (int i = 0; i < flood; i++) input.AddMessage(1, {0xB0, 1, 5});
    // This end comes after the flood. If a full queue just dropped what came last, the note 60
    // would sound forever.
    input.AddMessage(2, {0x80, 60, 0});
    input.Deliver(plugin, 64);
    EXPECT_EQ(notes.held, held) << flood;
  }
}

// A host that sends controllers as parameters does not tell their channel.
TEST(HostInput, APedalWithoutAChannelHoldsAndEndsNotesOfAll) {
  HeldNotes notes;
  TestPlugin plugin;
  plugin.Attach(notes);
  ZHostInput input;
  input.Reserve(0);
  // Delivers at once, so that the pedal has moved before the notes of the next step are queued.
  const auto movePedal = [&](double value) {
    input.AddParameter(ZHostInput::FirstController + 64, value);
    input.Deliver(plugin, 64);
  };
  for (int channel : {0, 1, 15}) {
    movePedal(1);
    // The note starts and ends while the pedal is down, so it must stay held on whichever channel
    // it came.
    for (bool on : {true, false}) input.AddNote({.channel = channel, .note = 60, .velocity = 1, .on = on});
    input.Deliver(plugin, 64);
    EXPECT_EQ(notes.held, 1) << channel;
    movePedal(0);
    EXPECT_EQ(notes.held, 0) << channel;
  }
}

// Of a long block's pedal, each value counts at its place among the notes.
TEST(HostInput, PedalsAndNotesKeepTheirOrder) {
  const struct {
    const char* what;
    std::vector<std::pair<int, double>> pedal;  // frames and values
    int held;                                   // of a note that ends at frame 100
  } cases[] = {
      {"down before the end", {{50, 1}}, 1},
      {"down after the end", {{200, 1}}, 0},
      {"up and down again after the end", {{50, 1}, {200, 0}, {300, 1}}, 0},
  };
  for (const auto& c : cases) {
    HeldNotes notes;
    TestPlugin plugin;
    plugin.Attach(notes);
    ZHostInput input;
    input.Reserve(0);
    // Both note events are queued before any pedal value, although their frames enclose some of
    // them, so the order has to come from the frames. In the last case the pedal is down at 50 and
    // holds the end at 100, lets go at 200, and pressing it again at 300 must not bring the note
    // back.
    for (const bool on : {true, false}) input.AddNote({.frame = on ? 0 : 100, .note = 60, .velocity = 1, .on = on});
    for (const auto& [frame, value] : c.pedal) input.AddParameter(ZHostInput::FirstController + 64, value, frame);
    input.Deliver(plugin, 512);
    EXPECT_EQ(notes.held, c.held) << c.what;
  }
}

TEST(HostInput, WhatABusyBlockPostponesComesFirst) {
  HeldNotes notes;
  TestPlugin plugin;
  plugin.Attach(notes);
  ZHostInput input;
  input.Reserve(0);
  input.AddNote({.note = 60, .velocity = 1, .on = true});
  input.AddParameter(ZHostInput::FirstController + 64, 1, 50);
  // The pedal went down at frame 50 of the postponed block and goes up at frame 0 of the next.
  // Sorted by frame alone, down would come after up, and the note would stay held.
  input.Postpone();
  input.AddParameter(ZHostInput::FirstController + 64, 0, 0);
  input.AddNote({.note = 60, .on = false});
  input.Deliver(plugin, 64);
  EXPECT_EQ(notes.held, 0);
}
