/*
 * Sends MIDI messages and timed host events through the input to the adapter's controllers and
 * checks which values the parameters get and when. Messages sent without frames act at once; notes
 * and moves that are added with a frame wait in the input until Play delivers them and runs a
 * block. The remaining tests cover how controllers find free slots, how they are stored in items,
 * and what windows that learn a controller get to know.
 */
#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "plugin/host/host_input.h"
#include "tests/plugin/adapter/test_adapter.h"
#include "tests/support/audio_thread_guard.h"

namespace {

class Controllers : public testing::Test {
 protected:
  Controllers() {
    adapter.Effect().records[0].smoothed = true;
    // Has to follow the change of the record above, so that the adapters are made up to date with
    // it.
    adapter.UpdateAutomationAdapters();
    input.Reserve(adapter.GetParameterCount());
  }
  // AssignController answers the slot that already moves this parameter, or a free one, so a
  // second call for the same name changes the source of the first. Channel 0 listens to all
  // channels, others count from 1: status 0xB4 is channel 5.
  ZController& Assign(const char* name, int source, int channel = 0) {
    ZController& controller = midi.Controllers[midi.AssignController(name)];
    controller.Controller = source;
    controller.Channel = channel;
    return controller;
  }
  // Value and MaxValue are the two ends that a note switches or moves between, here 0.25 and 0.75.
  ZNoteController& AssignNote(int slot, const char* name, ZNoteControllerMode mode) {
    midi.NoteControllersEnabled = true;
    ZNoteController& controller = midi.NoteControllers[slot];
    controller.Enabled.value = 1;
    controller.ParameterID = adapter.ID(name);
    controller.Mode = mode;
    controller.Value.value = 0.25;
    controller.MaxValue.value = 0.75;
    return controller;
  }
  /// In a call without frames: nothing waits for the next block.
  void Send(int status, int data1, int data2 = 0) {
    input.AddMessage(0, {static_cast<uint8_t>(status), static_cast<uint8_t>(data1), static_cast<uint8_t>(data2)});
    input.Deliver(adapter, 0);
  }
  void AddNote(int frame, int note, bool on = true) {
    input.AddNote({.frame = frame, .note = note, .velocity = 0.75, .on = on});
  }
  void Move(int controller, double value, int frame) {
    input.AddParameter(ZHostInput::FirstController + controller, value, frame);
  }
  /// Plays a block with all that was added. Answers where "First" has got another value, and which.
  std::vector<std::pair<int, double>> Play(int frames = 1000) {
    // Taken before the delivery, so that a change at frame 0 is counted too.
    double last = adapter.Get("First");
    input.Deliver(adapter, frames);
    adapter.Run(frames);
    std::vector<std::pair<int, double>> changes;
    // A call of the effect starts where the ones before it end, so the sum of their lengths is its
    // frame. The effect hears "First" on a scale of 0 to 10, hence the division. The exchange
    // remembers each value, so only differences from the call before are listed.
    for (int i = 0, frame = 0; frame < frames; frame += adapter.Effect().heard[i++].frames)
      if (const double value = adapter.Effect().heard[i].first / 10; std::exchange(last, value) != value)
        changes.emplace_back(frame, value);
    return changes;
  }

  TestAdapter adapter;
  ZHostInput input;
  // Refers to a part of the adapter, which is declared first and so is constructed before this.
  ZMIDIControllers& midi = adapter.MIDIControllers;
};

TEST_F(Controllers, MoveParametersByEverySource) {
  Assign("First", 74);
  Assign("Second", 74, 5);
  Assign("Third", ZController::Aftertouch);
  Assign("Fourth", ZController::PitchBend);
  Send(0xB0, 74, 127);
  EXPECT_EQ(adapter.Get("First"), 1);
  EXPECT_EQ(adapter.Get("Second"), 0.5);  // listens to another channel
  Send(0xB4, 74, 0);
  EXPECT_EQ(adapter.Get("First"), 0);
  EXPECT_EQ(adapter.Get("Second"), 0);
  Send(0xD0, 127);
  EXPECT_EQ(adapter.Get("Third"), 1);
  Send(0xE3, 0, 0);
  EXPECT_EQ(adapter.Get("Fourth"), 0);

  Assign("First", ZController::VelocityOnOff);  // the one that moves it already
  Send(0x90, 60, 128 - 1);
  EXPECT_NEAR(adapter.Get("First"), 126 / 127.0, 1e-9);
  Send(0x80, 60, 1);
  EXPECT_EQ(adapter.Get("First"), 0);

  midi.ControllersEnabled = false;
  Send(0xB4, 74, 127);
  EXPECT_EQ(adapter.Get("Second"), 0);
  // Taking it also clears it: the second call below finds nothing.
  const auto learned = midi.TakeReceivedController();  // windows learn all the same
  ASSERT_TRUE(learned);
  EXPECT_EQ(learned->channel, 5);
  EXPECT_EQ(learned->number, 74);
  EXPECT_FALSE(midi.TakeReceivedController());
}

TEST_F(Controllers, NotesMoveParametersByPitchOrAsSwitches) {
  using enum ZNoteControllerMode;
  AssignNote(0, "First", Logarithmic);
  AssignNote(1, "Second", OnOff);
  // Answers to its note in any octave, here 48 and 60, and chooses the end by the present value:
  // from 0.5 it goes to the lower end, and from 0.25 to the upper one.
  AssignNote(2, "Third", SwitchAllOctaves);
  ZNoteController& linear = AssignNote(3, "Fourth", Linear);
  linear.Value.value = 0;
  linear.MaxValue.value = 1;

  Send(0x90, 48, 100);
  // The place of the note on a logarithmic scale from 20 Hz over three decades. Note 48 has about
  // 130.8 Hz: log10(6.54) / 3 is about 0.272, which puts "First" at about 0.386. A semitone is a
  // twelfth of an octave and so adds log10(2) / 36.
  const double place = std::log10(130.8127827 / 20) / 3;
  EXPECT_NEAR(adapter.Get("First"), 0.25 + 0.5 * place, 1e-6);
  EXPECT_EQ(adapter.Get("Second"), 0.75);
  EXPECT_EQ(adapter.Get("Third"), 0.25);  // was not below a half
  Send(0xE0, 127, 127);                   // a semitone up
  EXPECT_NEAR(adapter.Get("First"), 0.25 + 0.5 * (place + std::log10(2.0) / 36), 1e-6);
  Send(0x80, 48, 0);
  EXPECT_EQ(adapter.Get("Second"), 0.25);
  // Note 60 is not the note of the OnOff controller, so "Second" stays where the end of note 48
  // has put it.
  Send(0x90, 60, 100);
  EXPECT_EQ(adapter.Get("Second"), 0.25);
  EXPECT_EQ(adapter.Get("Third"), 0.75);
  Send(0x90, 127, 100);  // beyond the range of frequencies, and held to that of parameters
  EXPECT_LE(adapter.Get("Fourth"), 1);
}

TEST_F(Controllers, HearThePedalAfterTheNotesThatItEnds) {
  Assign("First", ZController::VelocityOnOff);
  ZController& pedal = Assign("Second", 64);
  // Assigned to "Second" first to get a slot of its own; asking for "First" would have answered
  // the slot from above.
  pedal.ParameterID = adapter.ID("First");
  pedal.Value.value = 0.25;
  Send(0x90, 60, 100);
  Send(0xB0, 64, 127);
  Send(0x80, 60, 0);
  // Lifting the pedal ends the held note, which sets "First" to 0, and then moves it as a
  // controller to its lower end of 0.25. In the other order 0 would remain.
  Send(0xB0, 64, 0);
  EXPECT_EQ(adapter.Get("First"), 0.25);
  EXPECT_EQ(midi.TakeReceivedController().value().number, 64);
}

// Hosts end all notes whenever the song starts, stops or jumps.
TEST_F(Controllers, LearnersDoNotHearTheSongStop) {
  Send(0x90, 60, 100);
  Send(0xB0, 74, 50);
  for (const int controller : {64, 120, 121, 123}) Send(0xB0, controller);
  EXPECT_EQ(midi.TakeReceivedController().value().number, 74);
}

TEST_F(Controllers, StepThroughPresets) {
  int steps = 0;
  std::string log;
  midi.onPresetStep = [&](int step) { log += step > 0 ? '+' : '-', steps += step; };
  midi.PresetSwitchEnabled = true;
  midi.PresetSwitchController = 20;
  // The first value tells only where the controller stands. After that a step needs a move into
  // the low or the high end: 10 steps back after 64, 90 steps on, 127 is still up, and 90 steps on
  // again because 64 lay between.
  for (int value : {25, 10, 64, 10, 64, 90, 127, 64, 90}) Send(0xB0, 20, value);
  EXPECT_EQ(log, "-++");
  midi.PresetSwitchController = ZController::VelocityOn;
  // A note steps when it starts; its end adds nothing.
  Send(0x90, 60, 1);
  Send(0x80, 60, 1);
  EXPECT_EQ(log, "-+++");

  log.clear();
  midi.PresetSwitchController = 64;
  for (int value : {0, 127, 0}) Send(0xB0, 64, value);
  EXPECT_EQ(log, "+-") << "hosts lift the pedal when a song opens";
}

TEST_F(Controllers, AreFoundFreeOrGivenToMultiParameters) {
  // An old name of the parameter finds the controller as well.
  EXPECT_EQ(midi.AssignController("Multiparameter 2"), 0);
  EXPECT_EQ(midi.AssignController("MultiParameter 2"), 0);
  EXPECT_EQ(midi.AssignController("First"), 1);
  // One that is off keeps its source, and works again.
  midi.Controllers[0].Controller = 74;
  midi.ControllersEnabled = false;
  // Assigning also turns the controllers on again, or the message below would move nothing.
  EXPECT_EQ(midi.AssignController("MultiParameter 2"), 0);
  Send(0xB0, 74, 127);
  EXPECT_EQ(adapter.Get("MultiParameter 2"), 1);
  EXPECT_EQ(midi.AssignController("First"), 1);
  // This frees slot 0, while slot 1 stays taken. The defaults go to the named multi parameters,
  // the first and the third, and skip the slot in use.
  midi.Controllers[0].Enabled.value = 0;
  const bool hasName[] = {true, false, true, false};
  midi.AssignDefaultControllers(hasName);
  EXPECT_EQ(midi.Controllers[0].ParameterName.ToUTF8(), "MultiParameter 1");
  EXPECT_EQ(midi.Controllers[1].ParameterName.ToUTF8(), "First");  // on, and so left alone
  EXPECT_EQ(midi.Controllers[2].ParameterName.ToUTF8(), "MultiParameter 3");
  EXPECT_EQ(midi.Controllers[2].Controller, 22);
  // With every slot on and none of them moving "Fourth", there is nothing left to assign.
  for (ZController& controller : midi.Controllers) controller.Enabled.value = 1;
  EXPECT_THROW(midi.AssignController("Fourth"), ZException);
}

TEST_F(Controllers, AreFoundUnderTheSpellingOfTheirFile) {
  ZXMLItem old("settings");
  ZXMLItem& item = old.AddSubItem("Controllers").AddSubItem("Controller3");
  item.SetAttribute("Enabled", 1);
  item.SetAttribute("ParameterName", ZString("Multiparameter 2"));
  // The first value of the record says whether to save; false reads from the item.
  midi.StoreControllers({false, old});
  midi.ControllersEnabled = true;
  EXPECT_EQ(midi.AssignController("Multiparameter 2"), 3);
  // Those without a name are nobody's, though they have the first parameter's number.
  EXPECT_TRUE(midi.Controllers[midi.AssignController(adapter.GetParameterID(0))].Enabled.IsOn());
}

TEST_F(Controllers, KeepTheirSettingsInItems) {
  Assign("Second", 99, 3).RangeMode = ZRangeMode::DownOnly;
  midi.NoteControllers[7].Enabled.value = 1;
  midi.NoteControllers[7].Mode = ZNoteControllerMode::Switch;
  ZXMLItem saved("settings");
  midi.StoreControllers({true, saved});
  // Slots that are off are not written. The number in an item's name tells its slot, as with the
  // seventh below.
  ASSERT_EQ(saved.FindSubItem("Controllers")->GetSubItems().Count(), 1);
  EXPECT_EQ(saved.FindSubItem("NoteControllers")->FindSubItem("NoteController7")->GetAttribute("Mode").ToUTF8(),
            "Switch");

  TestAdapter other;
  // Switched on so that reading has something to clear: a slot that the item does not name is off
  // afterwards.
  other.MIDIControllers.Controllers[4].Enabled.value = 1;
  other.MIDIControllers.StoreControllers({false, saved});
  EXPECT_FALSE(other.MIDIControllers.Controllers[4].Enabled.IsOn());
  EXPECT_EQ(other.MIDIControllers.Controllers[0].ParameterID, other.ID("Second"));
  ZXMLItem again("settings");
  other.MIDIControllers.StoreControllers({true, again});
  EXPECT_EQ(again.ToHexText(false).ToUTF8(), saved.ToHexText(false).ToUTF8());

  // The least that older versions wrote, and what nobody should have written.
  ZXMLItem old("settings");
  ZXMLItem& item = old.AddSubItem("Controllers").AddSubItem("Controller0");
  item.SetAttribute("Enabled", 1);
  item.SetAttribute("Controller", 5000);
  ZXMLItem& note = old.AddSubItem("NoteControllers").AddSubItem("NoteController0");
  note.SetAttribute("Mode", "Logarithmic");
  // The older switch wins over the name of the mode, so this one ends up as Linear. Numbers out of
  // range are brought back into it: 5000 becomes the source VelocityOn, and note -4 becomes 0.
  note.SetAttribute("Logarithmic", 0);
  note.SetAttribute("Note", -4);
  midi.StoreControllers({false, old});
  EXPECT_EQ(midi.Controllers[0].MaxValue.value, 0);
  EXPECT_EQ(midi.Controllers[0].RangeMode, ZRangeMode::UpOnly);
  EXPECT_EQ(midi.Controllers[0].Controller, ZController::VelocityOn);
  EXPECT_EQ(midi.NoteControllers[0].Mode, ZNoteControllerMode::Linear);
  EXPECT_EQ(midi.NoteControllers[0].Note, 0);
}

TEST_F(Controllers, BlocksDoNotWaitWhileTextsAreReadAndWritten) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  for (const char* name : {"First", "Second", "Third"}) Assign(name, 20);
  midi.NoteControllers[7].Enabled.value = 1;
  ZXMLItem item("settings");
  for (bool saving : {true, false}) {
    std::string slow;
    // The function is handed the steps of the work and has to call them. The guard watches just
    // these steps and notes in slow what would hold up a block; reading and writing of texts may
    // go on outside of them.
    midi.StoreControllers({saving, item}, true, [&](const auto& step) {
      AudioThreadGuard guard(slow, {&adapter.channelCountLock});
      step();
    });
    EXPECT_EQ(slow, "") << saving;
  }
}

TEST_F(Controllers, ANoteUnderThePedalEndsOnce) {
  AssignNote(0, "First", ZNoteControllerMode::Logarithmic);
  Send(0xB0, 64, 127);
  Send(0x90, 60, 100);
  Send(0x90, 64, 100);
  Send(0x80, 60, 0);
  // Note 60 was released under the pedal and ends here, while the key of note 64 is still down.
  // Were the end counted twice, note 64 would be taken for ended and the bend below would move
  // nothing.
  Send(0xB0, 64, 0);
  const double unbent = adapter.Get("First");
  Send(0xE0, 127, 127);  // bends the note that is still held
  EXPECT_GT(adapter.Get("First"), unbent);
}

// Exports have long blocks, and must sound as what was played.
TEST_F(Controllers, MoveParametersAtTheirFrame) {
  using Changes = std::vector<std::pair<int, double>>;
  Assign("First", 20);
  Move(20, 0.2, 0);
  Move(20, 0.75, 300);
  Move(20, 0.4, 999);
  EXPECT_EQ(Play(), (Changes{{0, 0.2}, {300, 0.75}, {999, 0.4}}));
  // What was delivered is used up, and the values stay.
  EXPECT_EQ(Play(), Changes{});

  // Notes that switch on and off, or to and fro.
  for (const auto mode : {ZNoteControllerMode::OnOff, ZNoteControllerMode::Switch}) {
    AssignNote(0, "First", mode);
    AddNote(100, 48);
    // OnOff goes back when the note ends, Switch when the same note starts again. Switch can rise
    // to 0.75 first because the pass before has left 0.25, which is below a half.
    AddNote(700, 48, mode == ZNoteControllerMode::Switch);
    EXPECT_EQ(Play(), (Changes{{100, 0.75}, {700, 0.25}})) << static_cast<int>(mode);
  }
}

TEST_F(Controllers, APitchBendBehindALegatoNoteBendsThatNote) {
  AssignNote(0, "First", ZNoteControllerMode::Logarithmic);
  AddNote(0, 48);
  Play();
  AddNote(300, 60);
  Move(ZHostInput::PitchBend, 1, 500);  // a semitone up
  EXPECT_EQ(Play().size(), 2u);
  // Note 60, raised by a semitone, has about 277.18 Hz, which gives about 0.440. If the bend still
  // went to note 48, it would be about 0.390.
  EXPECT_NEAR(adapter.Get("First"), 0.25 + 0.5 * std::log10(277.1826 / 20) / 3, 1e-6);
}

TEST_F(Controllers, EqualNotesStartATriggerEachTime) {
  ZMultiParameter& trigger = adapter.MultiParameters[0];
  Aim(trigger, adapter.ID("First"));
  trigger.SetMode(ZMultiParameterMode::Trigger);
  trigger.SwitchTime.value = 0.05;
  Assign("MultiParameter 1", ZController::VelocityOn);
  // Both notes have the same velocity, so the second one sends a value that is already there. It
  // must start the trigger all the same, and "First" must reach 1 twice.
  for (const int frame : {100, 500}) AddNote(frame, 60);
  const auto changes = Play();
  EXPECT_EQ(std::ranges::count(changes, 1.0, &std::pair<int, double>::second), 2);
}

TEST_F(Controllers, WhatTheySetOutlastsAModulator) {
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("First"));
  modulator.SwitchOn();
  adapter.RememberHostValues();  // 0.5
  adapter.Set("First", 0.9);
  Assign("First", 20);
  // Moves to exactly the value remembered from the host. Compared with that alone it would look
  // like no change, and the 0.9 set since would wrongly count as the value without modulation.
  Move(20, 0.5, 300);
  Play();
  EXPECT_EQ(adapter.FindUnmodulatedValue(adapter.ID("First")), 0.5);
}

TEST_F(Controllers, TheLastValueOfAFloodCounts) {
  const char* const names[] = {"First", "Second", "Third", "Fourth"};
  for (const char* name : names) Assign(name, 20);
  // Puts 3001 moves on frames 0 to 750, about four to a frame, for four parameters. Whatever
  // happens to those in between, the last one has to arrive.
  for (int i = 0; i <= 3000; i++) Move(20, i / 3000.0, i / 4);
  Play();
  for (const char* name : names) EXPECT_EQ(adapter.Get(name), 1) << name;
}

}  // namespace
