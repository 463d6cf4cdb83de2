#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "tests/plugin/adapter/test_adapter.h"
#include "tests/support/audio_thread_guard.h"

namespace {

class Controllers : public testing::Test {
 protected:
  ZController& Assign(const char* name, int source, int channel = 0) {
    ZController& controller = midi.Controllers[midi.AssignController(name)];
    controller.Controller = source;
    controller.Channel = channel;
    return controller;
  }
  void Send(int status, int data1, int data2 = 0) {
    adapter.ProcessMIDIEvent(0,
                             {static_cast<uint8_t>(status), static_cast<uint8_t>(data1), static_cast<uint8_t>(data2)});
  }

  TestAdapter adapter;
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
  const auto learned = midi.TakeReceivedController();  // windows learn all the same
  ASSERT_TRUE(learned);
  EXPECT_EQ(learned->channel, 5);
  EXPECT_EQ(learned->number, 74);
  EXPECT_FALSE(midi.TakeReceivedController());
}

TEST_F(Controllers, NotesMoveParametersByPitchOrAsSwitches) {
  using enum ZNoteControllerMode;
  midi.NoteControllersEnabled = true;
  const auto assign = [&](int slot, const char* name, ZNoteControllerMode mode) {
    ZNoteController& controller = midi.NoteControllers[slot];
    controller.Enabled.value = 1;
    controller.ParameterID = adapter.ID(name);
    controller.Mode = mode;
    controller.Value.value = 0.25;
    controller.MaxValue.value = 0.75;
    return &controller;
  };
  assign(0, "First", Logarithmic);
  assign(1, "Second", OnOff);
  assign(2, "Third", SwitchAllOctaves);
  ZNoteController* linear = assign(3, "Fourth", Linear);
  linear->Value.value = 0;
  linear->MaxValue.value = 1;

  Send(0x90, 48, 100);  // 261.6 Hz
  const double place = std::log10(523.2511306 / 2 / 20) / 3;
  EXPECT_NEAR(adapter.Get("First"), 0.25 + 0.5 * place, 1e-6);
  EXPECT_EQ(adapter.Get("Second"), 0.75);
  EXPECT_EQ(adapter.Get("Third"), 0.25);  // was not below a half
  Send(0xE0, 127, 127);                   // a semitone up
  EXPECT_NEAR(adapter.Get("First"), 0.25 + 0.5 * (place + std::log10(2.0) / 36), 1e-6);
  Send(0x80, 48, 0);
  EXPECT_EQ(adapter.Get("Second"), 0.25);
  Send(0x90, 60, 100);
  EXPECT_EQ(adapter.Get("Second"), 0.25);
  EXPECT_EQ(adapter.Get("Third"), 0.75);
  Send(0x90, 127, 100);  // beyond the range of frequencies, and held to that of parameters
  EXPECT_LE(adapter.Get("Fourth"), 1);
}

TEST_F(Controllers, HearThePedalAfterTheNotesThatItEnds) {
  Assign("First", ZController::VelocityOnOff);
  ZController& pedal = Assign("Second", 64);
  pedal.ParameterID = adapter.ID("First");
  pedal.Value.value = 0.25;
  Send(0x90, 60, 100);
  Send(0xB0, 64, 127);
  Send(0x80, 60, 0);
  Send(0xB0, 64, 0);
  EXPECT_EQ(adapter.Get("First"), 0.25);
  EXPECT_EQ(midi.TakeReceivedController().value().number, 64);
}

TEST_F(Controllers, StepThroughPresets) {
  int steps = 0;
  std::string log;
  midi.onPresetStep = [&](int step) { log += step > 0 ? '+' : '-', steps += step; };
  midi.PresetSwitchEnabled = true;
  midi.PresetSwitchController = 20;
  for (int value : {25, 10, 64, 10, 64, 90, 127, 64, 90}) Send(0xB0, 20, value);
  EXPECT_EQ(log, "--++");
  midi.PresetSwitchController = ZController::VelocityOn;
  Send(0x90, 60, 1);
  Send(0x80, 60, 1);
  EXPECT_EQ(log, "--+++");
}

TEST_F(Controllers, AreFoundFreeOrGivenToMultiParameters) {
  // An old name of the parameter finds the controller as well.
  EXPECT_EQ(midi.AssignController("Multiparameter 2"), 0);
  EXPECT_EQ(midi.AssignController("MultiParameter 2"), 0);
  EXPECT_EQ(midi.AssignController("First"), 1);
  // One that is off keeps its source, and works again.
  midi.Controllers[0].Controller = 74;
  midi.ControllersEnabled = false;
  EXPECT_EQ(midi.AssignController("MultiParameter 2"), 0);
  Send(0xB0, 74, 127);
  EXPECT_EQ(adapter.Get("MultiParameter 2"), 1);
  EXPECT_EQ(midi.AssignController("First"), 1);
  midi.Controllers[0].Enabled.value = 0;
  const bool hasName[] = {true, false, true, false};
  midi.AssignDefaultControllers(hasName);
  EXPECT_EQ(midi.Controllers[0].ParameterName.ToUTF8(), "MultiParameter 1");
  EXPECT_EQ(midi.Controllers[1].ParameterName.ToUTF8(), "First");  // on, and so left alone
  EXPECT_EQ(midi.Controllers[2].ParameterName.ToUTF8(), "MultiParameter 3");
  EXPECT_EQ(midi.Controllers[2].Controller, 22);
  for (ZController& controller : midi.Controllers) controller.Enabled.value = 1;
  EXPECT_THROW(midi.AssignController("Fourth"), ZException);
}

TEST_F(Controllers, AreFoundUnderTheSpellingOfTheirFile) {
  ZXMLItem old("settings");
  ZXMLItem& item = old.AddSubItem("Controllers").AddSubItem("Controller3");
  item.SetAttribute("Enabled", 1);
  item.SetAttribute("ParameterName", ZString("Multiparameter 2"));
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
  ASSERT_EQ(saved.FindSubItem("Controllers")->GetSubItems().Count(), 1);
  EXPECT_EQ(saved.FindSubItem("NoteControllers")->FindSubItem("NoteController7")->GetAttribute("Mode").ToUTF8(),
            "Switch");

  TestAdapter other;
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
    midi.StoreControllers({saving, item}, true, [&](const auto& step) {
      AudioThreadGuard guard(slow, {&adapter.channelCountLock});
      step();
    });
    EXPECT_EQ(slow, "") << saving;
  }
}

TEST_F(Controllers, ANoteUnderThePedalEndsOnce) {
  midi.NoteControllersEnabled = true;
  ZNoteController& controller = midi.NoteControllers[0];
  controller.Enabled.value = 1;
  controller.ParameterID = adapter.ID("First");
  controller.Mode = ZNoteControllerMode::Logarithmic;
  Send(0xB0, 64, 127);
  Send(0x90, 60, 100);
  Send(0x90, 64, 100);
  Send(0x80, 60, 0);
  Send(0xB0, 64, 0);
  const double unbent = adapter.Get("First");
  Send(0xE0, 127, 127);  // bends the note that is still held
  EXPECT_GT(adapter.Get("First"), unbent);
}

}  // namespace
