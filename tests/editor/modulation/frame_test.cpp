// The editor's frame: caption buttons, the two rows, the MIDI settings, the AGC commands and the active presets.

#include <fstream>

#include "core/io/path_text.h"
#include "editor/modulation/midi_settings.h"
#include "editor/modulation/output_gain.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/progress_window.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/control_value.h"
#include "gui/widgets/selector.h"
#include "plugin/host/embedded_editor.h"
#include "plugin/host/host_input.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/gui/test_display.h"
#include "tests/support/settings.h"

namespace {

// Adds to the editor's fixture what these tests share: a container aimed at the output gain, the
// settings as one item, and pictures on request.
class FrameTest : public EditorTest {
 protected:
  /// Makes a container move the output gain from -12 to 12 dB.
  void AimAtOutputGain(ZParameterToEditContainer& container) {
    container.ChooseParameter(0, FindParameter("Output gain"));
    ZValueRangeParameters& target = container.GetFirst();
    target.ParameterEnabled = true;
    target.RangeMode = ZRangeMode::Interval;
    // The gain runs evenly over its range, so 0.25 is -12 dB, 0.75 is 12 dB and the middle is 0
    // dB. Many numbers below rest on this.
    target.Value.value = 0.25;
    target.MaxValue.value = 0.75;
  }
  ZXMLItem SaveSettings() {
    ZXMLItem settings("settings");
    plugin.SaveTo(settings);
    return settings;
  }
  // Hides the free function Load within these tests, which is why some of them write ::Load. The
  // Tick lets the controls take up the loaded values.
  void Load(ZXMLItem settings) {
    plugin.LoadFrom(settings);
    Tick();
  }
  double OutputGain() const { return plugin.FindOutputGain()->Get(); }
  void Screenshot(ZControl& window, const std::string& name) {
    // Writes nothing unless the variable names a folder. The inner parentheses make a std::string
    // first, since two plain C strings cannot be added.
    if (const char* folder = getenv("BRENVIK_SCREENSHOTS")) SavePng(window, folder + ("/" + name) + ".png");
  }
};

// Caption and rows

TEST_F(FrameTest, BypassReachesTheHostOnceAndFollowsIt) {
  Click(Get("Bypass"));
  Tick();
  const auto edits = host.TakeEdits();
  // Stops here if the number is wrong, as the next line reads the first element.
  ASSERT_EQ(edits.size(), 1u);
  EXPECT_EQ(edits[0].identifier, ZHostInput::Bypass);
  EXPECT_TRUE(plugin.IsBypassed());

  plugin.SetBypass(false);
  Tick();
  EXPECT_FALSE(Get<ZButton>("Bypass").IsSwitched());
  EXPECT_TRUE(host.TakeEdits().empty());

  // Only the growth counts, because the bypass may have caused reports already.
  const int reports = host.latencyReports;
  Click(Get("Panic"));
  EXPECT_GT(host.latencyReports, reports);
}

TEST_F(FrameTest, ModulatorCheckBoxAndMasterSwitchGiveTheValueBack) {
  // This lies outside the range of -12 to 12 that the modulator covers, so one reading tells
  // whether the gain is modulated or the original.
  Automate("Output gain", "-20");
  AimAtOutputGain(plugin.Modulators[2]);
  auto& box = Get<ZCheckBox>("lfo2/enable2");
  Click(box);
  EXPECT_EQ(TakeEditedNames().size(), 1u);
  // The box sits on the button that opens the modulator's window, and a click on it must not reach
  // that button.
  EXPECT_EQ(FindWindow("ModulatorEditor3"), nullptr);
  MeasureGain(1000);
  EXPECT_GE(OutputGain(), -12);

  Click(Get("LFOMenu"));
  ChooseFromMenu("Enable modulators");
  EXPECT_NEAR(MeasureGain(1000), -20, 0.01);
  Click(Get("LFOMenu"));
  ChooseFromMenu("Enable modulators");
  // Plays once more after switching on again, so the value is a modulated one when the two toggles
  // follow.
  MeasureGain(1000);

  // Off and on again before either click is handled must not take a modulated value for the original.
  box.Toggle();
  box.Toggle();
  Settle();
  // Saved while the modulator runs. Loading it after the box was switched off has to switch the
  // box on again.
  const ZXMLItem running = SaveSettings();
  Click(box);
  EXPECT_NEAR(MeasureGain(1000), -20, 0.01);
  Load(running);
  EXPECT_TRUE(box.IsChecked());
}

TEST_F(FrameTest, ModulatorsMenuRandomizesAndOpensThePresets) {
  Click(Get("lfo1/enable1"));
  plugin.ModulatorsPresets.AddPreset("one");
  TakeEditedNames();
  Click(Get("LFOMenu"));
  // Set up before the menu entry is chosen, because the question opens while ChooseFromMenu is
  // still running.
  InModal([this](ZControl& question) { Click(Find(question, "yesbutton")); });
  ChooseFromMenu("Randomize (only enabled)");
  for (const std::string& name : TakeEditedNames()) EXPECT_TRUE(name.starts_with("LFO 2")) << name;
  for (const ZLFO& modulator : plugin.Modulators) {
    EXPECT_EQ(modulator.Enabled.IsOn(), modulator.index == 1);
    // Randomizing gives a target to the enabled modulator, index 1 or "LFO 2", and leaves the
    // others without one.
    EXPECT_EQ(modulator.GetFirst().ParameterEnabled, modulator.index == 1);
  }
  Click(Get("LFOMenu"));
  ChooseFromMenu("Presets");
  EXPECT_NE(FindWindow("ZModulatorspresets"), nullptr);
  Automate("LFO 4 - Frequency", "3");
  plugin.ModulatorsPresets.LoadPresetAt(0);
  Settle();
  // The automation itself is not reported, so the single entry comes from the preset, which was
  // stored before the frequency was changed. Reporting it twice would fail as well.
  EXPECT_EQ(std::ranges::count(TakeEditedNames(), "LFO 4 - Frequency"), 1);
}

TEST_F(FrameTest, LongMultiParameterNameDoesNotWidenTheEditor) {
  const int width = Editor().Size.x;
  plugin.MultiParameters[0].Name = "A very long name for a multiparameter that goes on and on";
  CloseEditor();
  OpenEditor();
  EXPECT_EQ(Editor().Size.x, width);
}

TEST_F(FrameTest, MultiParameterButtonShowsNameAndModeOfALoad) {
  const ZXMLItem plain = SaveSettings();
  ZMultiParameter& model = plugin.MultiParameters[2];
  AimAtOutputGain(model);
  // The name looks like markup and has to appear letter by letter on the button.
  model.Name = "Loud <b>";
  model.Mode = ZMultiParameterMode::Switch;
  // With no time for the transition and a value of 0, the switch starts at the lower end, and the
  // measurement after the click can already expect the full 12 dB.
  model.SwitchTime.value = model.Value.value = 0;
  Load(SaveSettings());
  EXPECT_EQ(Get<ZButton>("multiparam2").GetContent()->GetText(), "Loud <b>");
  EXPECT_FALSE(Get("multiparam2/value").IsVisible());

  auto& button = Get<ZButton>("multiparam2/switch");
  TakeEditedNames();
  Click(button);
  EXPECT_TRUE(button.IsSwitched());
  EXPECT_EQ(TakeEditedNames(), Names{"MultiParameter 3"});
  EXPECT_NEAR(MeasureGain(1000), 12, 0.01);
  Screenshot(Editor(), "switch");

  plugin.SetParameter(FindParameter("MultiParameter 3"), 0);
  // The host moves the value back to 0, which is the lower end of the range, and the button has to
  // follow.
  EXPECT_NEAR(MeasureGain(1000), -12, 0.01);
  EXPECT_FALSE(button.IsSwitched());

  Load(plain);
  EXPECT_EQ(TextOf("multiparam2"), "Multiparameter 3");
  EXPECT_TRUE(Get("multiparam2/value").IsVisible());
  EXPECT_FALSE(button.IsVisible());
}

TEST_F(FrameTest, ATextOutOfAMultiParametersReachMovesNothing) {
  ZMultiParameter& model = plugin.MultiParameters[0];
  AimAtOutputGain(model);
  model.ValueMode = ZMultiParameterValueMode::ByFirstParameter;
  model.Value.value = 0;
  // The model's value of 0 would mean -12 dB. A gain of 7 therefore shows whether the rejected
  // text has made the multiparameter move its target.
  Automate("Output gain", "7");
  auto& slider = Get<ZControlValue>("multiparam0/value");
  // The text is read in the unit of the first parameter. 50 dB lies beyond 12 and leaves the 7
  // alone, while 3 is reached. The rejected text comes first, when the 7 is still there to be
  // kept.
  for (const auto& [typed, gain] : {std::pair{"50", 7}, {"3", 3}}) {
    slider.EnterValueText(typed);
    Tick();
    EXPECT_NEAR(OutputGain(), gain, 0.01) << typed;
  }
}

// MIDI settings

class MIDISettingsTest : public FrameTest {
 protected:
  MIDISettingsTest() { window.Open(); }

  template <class T = ZControl>
  T& In(const std::string& path) {
    return Find<T>(window, path);
  }
  void SelectRow(const std::string& path, int index) {
    auto& list = In<ZListBoxBase>(path);
    const ZRect row = list.GetItemRect(index);
    Click({list, {row.right - 4, row.top + 4}});
  }
  void MoveControl(int channel, int number) {
    // The tests count channels from 1, as the model does, while this call counts them from 0:
    // channel 5 is passed on as 4.
    plugin.ProcessMIDIController(0, 0, channel - 1, number, 0.5);
    Tick();
  }

  // Bound while the fixture is constructed, before the constructor's body opens the window. After
  // the editor is closed and opened again, the window has to be fetched anew from Editor().
  ControllerEditor& window = Editor().GetControllerEditor();
  ZMIDIControllers& model = plugin.MIDIControllers;
};

TEST_F(MIDISettingsTest, LearningReachesAllArmedSlotsAndEndsWithTheWindow) {
  Settle();
  Click(In("Controllers/Learn"));
  SelectRow("Controllers/Controllers", 2);
  // The button shows the selected slot, and slot 2 is not armed yet. Slot 0 stays armed all the
  // same, as the loop below proves.
  EXPECT_FALSE(In<ZButton>("Controllers/Learn").IsSwitched());
  Click(In("Controllers/Learn"));
  Click(In("PresetSwitchTrigger/Learn"));
  MoveControl(5, 3);
  // One message reaches slots 0 and 2, which were armed. Slot 1 was not and keeps controller 1 on
  // channel 0.
  for (const int slot : {0, 1, 2}) {
    EXPECT_EQ(model.Controllers[slot].Controller, slot == 1 ? 1 : 3) << slot;
    EXPECT_EQ(model.Controllers[slot].Channel, slot == 1 ? 0 : 5) << slot;
  }
  EXPECT_EQ(TextOf(In("PresetSwitchTrigger/Controller")), "3");
  EXPECT_EQ(TextOf(In("PresetSwitchTrigger/Channel")), "5");

  Click(In("okbutton"));
  MoveControl(1, 10);
  window.AssignController("Multiparameter 1");  // the message from before must not be learned
  Tick();
  // Neither the 3 learned before nor the 10 that came while the window was closed: the assigned
  // slot starts again from 1 and waits for a new message.
  EXPECT_EQ(model.Controllers[0].Controller, 1);
  MoveControl(1, 11);
  EXPECT_EQ(model.Controllers[0].Controller, 11);
  // Closing the window has ended the learning of the other slots, so the last message changes slot
  // 0 alone.
  EXPECT_EQ(model.Controllers[2].Controller, 3);
  EXPECT_EQ(model.PresetSwitchController, 3);

  Settle();
  const ZBitmap learning = GetPixels(In("Controllers/Learn"));
  // A window hidden by the host has to stop learning like a closed one. Controller 12 is ignored,
  // and the button no longer looks as it did while learning.
  GetNative(Editor()).hiddenByHost = true;
  Advance(1000);
  MoveControl(1, 12);
  GetNative(Editor()).hiddenByHost = false;
  Tick();
  EXPECT_EQ(model.Controllers[0].Controller, 11);
  EXPECT_FALSE(GetPixels(In("Controllers/Learn")).GetPixels() == learning.GetPixels());
}

TEST_F(MIDISettingsTest, AssigningReplacesWhatAModulatorMoves) {
  const std::string value = "MIDI controllers - Controller 1 Value";
  Automate(value, "40%");
  ZLFO& modulator = Modulate(value);
  MeasureGain(1000);
  TakeEditedNames();
  window.AssignController("Multiparameter 1");
  MeasureGain(1000);
  EXPECT_EQ(TakeEditedNames(), (Names{"MIDI controllers - Controller 1 Enabled", value}));
  modulator.SwitchOff();
  // The modulator must not bring back the 40% that it found when it started, because the slot has
  // been given a new value since.
  EXPECT_EQ(plugin.GetParameter(FindParameter(value)), 0);
}

TEST_F(MIDISettingsTest, OpeningChangesNothingWhateverTheLastWindowShowed) {
  Settle();
  const ZXMLItem before = SaveSettings();
  Click(In("Controllers/Enable"));
  Click(In("Controllers/Invert"));
  Click(In("PresetSwitchTrigger/Enable"));
  TypeValue(In("Controllers/Depth"), "30");
  In<ZListBoxBase>("NoteControllers").ToggleCheck(1, true);
  Settle();
  // The two Enable switches are missing from this list, as they are no host parameters. The rest
  // of the test therefore resets them in the model itself.
  EXPECT_EQ(TakeEditedNames(), (Names{"MIDI controllers - Controller 1 Invert", "MIDI controllers - Controller 1 Range",
                                      "MIDI note controllers - Note controller 2 Enabled"}));
  Click(In("okbutton"));
  CloseEditor();
  Load(before);
  model.ControllersEnabled = model.PresetSwitchEnabled = false;
  model.Controllers[0].Invert.value = 0;
  model.Controllers[0].Range.value = 1;

  OpenEditor();
  // Forgets what loading and reopening have reported, so that only the MIDI window can fail the
  // last check.
  host.TakeEdits();
  Editor().GetControllerEditor().Open();
  Tick();
  EXPECT_EQ(SaveSettings().ToHexText(false), before.ToHexText(false));
  EXPECT_FALSE(model.ControllersEnabled || model.PresetSwitchEnabled);
  EXPECT_TRUE(host.TakeEdits().empty());
}

TEST_F(MIDISettingsTest, ShowsChangesByTheHostAndKeepsTheTargetWhenCancelled) {
  model.Controllers[0].Controller = 71;  // the longest name, for the screenshots
  model.SetTarget(model.Controllers[1], FindParameter("Equalizer band 4 - Frequency 4"));
  model.SetTarget(model.Controllers[0], FindParameter("Output gain"));
  Automate("MIDI controllers - Controller 1 Value", "25%");
  // The value is shown in the unit of its target: 25% of the output gain's range is -12 dB.
  EXPECT_EQ(TextOf(In("Controllers/Value")), "-12.00 dB");
  // Has to come before the click, which opens the selector and returns only after it is closed.
  InModal([&](ZControl& selector) { Click(Find(selector, "cancelbutton")); });
  Click(In("Controllers/Parameter"));
  EXPECT_EQ(TextOf(In("Controllers/Parameter")), "Output gain");

  Screenshot(window, "midi100");
  SetScale(2);
  Screenshot(window, "midi200");
  Screenshot(Editor(), "editor200");
}

TEST_F(FrameTest, AttachingFailsWhenAllControllersAreInUse) {
  plugin.MIDIControllers.ControllersEnabled = true;
  // With all slots enabled there is none left to take, so the command has to end with the message
  // and without opening the window.
  for (ZController& controller : plugin.MIDIControllers.Controllers) controller.Enabled.value = 1;
  Click(Get("multiparam0/Menu"));
  ChooseFromMenu("Attach MIDI controller");
  EXPECT_EQ(TakeErrors(), std::vector<ZString>{"Sorry, all controllers are already in use."});
  EXPECT_EQ(FindWindow("MIDISettings"), nullptr);
}

// Output gain

class OutputGainTest : public FrameTest {
 protected:
  // The keys choose what SetAGC does: a plain click measures behind a progress window, Ctrl and
  // Shift take the value at once, and all three run through the presets.
  static constexpr uint8_t BatchKeys = ZKeys::Ctrl | ZKeys::Alt | ZKeys::Shift;

  /// Plays for this long at most, behind the next progress window.
  void PlayInModal(double seconds, std::function<void(ZControl&)> then = {}) {
    // The lambda runs after this method has returned, so it copies its arguments. It plays in
    // steps of a quarter second, 8 steps for 2 seconds, and stops early once the window has a
    // result.
    InModal([=, this](ZControl& progress) {
      for (double played = 0; played < seconds && progress.TopLevel.ModalResult == ZResult::None; played += 0.25)
        MeasureGain(1000, -18, 0.25);
      if (then) then(progress);
    });
  }
  void AddPresets(std::initializer_list<const char*> inputGains) {
    // The gain doubles as the preset's name. After the loop the plugin is left with the last gain
    // of the list.
    for (const char* gain : inputGains) {
      Automate("Input gain", gain);
      plugin.Presets.AddPreset(gain);
    }
  }
  double OutputGainOfPreset(int position) {
    // Replaces the current settings by the preset, so a check of another parameter right after it
    // reads that preset's value.
    EXPECT_TRUE(plugin.Presets.LoadPresetAt(position));
    return OutputGain();
  }
};

TEST_F(OutputGainTest, SetIsImmediateWhileTheAGCRuns) {
  Automate("Input gain", "6");
  Click(Get("AGC"));
  MeasureGain(1000, -18, 4);
  Click(Get("SetAGC"), ZKeys::Ctrl | ZKeys::Shift);
  // The input gain adds 6 dB, so the output gain that makes up for it is -6 dB.
  EXPECT_NEAR(OutputGain(), -6, 0.2);
  EXPECT_TRUE(plugin.gainCompensation);
}

TEST_F(OutputGainTest, ClosingTheEditorEndsSetWithoutEffect) {
  Automate("Input gain", "6");
  PlayInModal(2, [&](ZControl& progress) {
    Screenshot(progress, "progress");
    embedded->Close();
  });
  Click(Get("SetAGC"));
  // Exactly 0, without a tolerance: the value must not have been touched at all.
  EXPECT_EQ(OutputGain(), 0);
  EXPECT_FALSE(plugin.gainCompensation);
}

TEST_F(OutputGainTest, AProjectThatIsLoadedDuringSetKeepsItsGain) {
  Automate("Input gain", "6");
  PlayInModal(2, [&](ZControl&) {
    // Loading the present settings counts as a new project even though the values are the same.
    // The 4 seconds that follow would let a measurement that went on regardless finish and show
    // itself.
    Load(SaveSettings());
    MeasureGain(1000, -18, 4);
  });
  Click(Get("SetAGC"));
  EXPECT_EQ(OutputGain(), 0);
}

TEST_F(OutputGainTest, AutoGainLevelsEveryBank) {
  ZMultiParameter& model = plugin.MultiParameters[0];
  AimAtOutputGain(model);
  model.AddParameter(0, FindParameter("Input gain"));
  model.GetParameters()[1]->ParameterEnabled = true;
  model.Mode = ZMultiParameterMode::Banks;
  model.BankCount = 2;
  // Both banks are saved with an output gain that does not fit their input gain. Levelled, they
  // need about 6 dB and -3 dB.
  for (const int bank : {0, 1}) {
    Automate("Input gain", bank == 0 ? "-6" : "3");
    model.SaveBank(bank);
  }
  Click({Get("multiparam0"), {20, 8}});
  PlayInModal(9);
  Click(Find(*FindWindow("MultiParameterEditor1"), "Auto-gain"));

  EXPECT_FALSE(plugin.gainCompensation);
  for (const int bank : {0, 1}) {
    model.LoadBank(bank);
    // The whole way through the plugin is measured, so 0 means that the output gain of this bank
    // cancels its input gain.
    EXPECT_NEAR(MeasureGain(1000), 0, 0.3) << bank;
  }
}

TEST_F(OutputGainTest, BatchWritesEachPresetUntilItIsCancelled) {
  AddPresets({"-6", "3", "9"});
  // The playing lasts long enough for two of the three presets, and the cancelling meets the
  // third. The answer to the question is set up before the click that raises it.
  PlayInModal(11, [&](ZControl& progress) {
    InModal([&](ZControl& question) { Click(Find(question, "yesbutton")); });
    Click(Find(progress, "cancel"));
    Advance(100);
  });
  Click(Get("SetAGC"), BatchKeys);
  EXPECT_TRUE(plugin.gainCompensation);
  ZXMLItem shortened = plugin.Presets.OpenDocument().Root();
  // Only the copy in memory loses its first preset. The third one moves to position 1 and has to
  // be found there, so the current preset cannot be remembered by its position.
  shortened.GetSubItems()[0].Delete();
  EXPECT_EQ(plugin.Presets.FindCurrentPreset(shortened), 1) << "the last one, also when others change the file";
  EXPECT_NEAR(OutputGainOfPreset(0), 6, 0.2);
  EXPECT_NEAR(OutputGainOfPreset(1), -3, 0.2);
  EXPECT_EQ(OutputGainOfPreset(2), 0);
}

TEST_F(OutputGainTest, BatchNeverWritesOnePresetOverAnother) {
  AddPresets({"-6", "3"});
  // Another preset is loaded one second into the measurement of the first. The result then belongs
  // to neither, so the first keeps 0 dB, while the second is still levelled in its turn.
  InModal([&](ZControl&) {
    MeasureGain(1000, -18, 1);
    plugin.Presets.LoadPresetAt(1);  // as the preset switch trigger does
  });
  PlayInModal(10);
  Click(Get("SetAGC"), BatchKeys);
  EXPECT_EQ(OutputGainOfPreset(0), 0);
  // Reads the preset loaded in the line before, so the order matters: its input gain must not have
  // been replaced by the 3 dB of the other.
  EXPECT_EQ(ParameterText("Input gain"), "-6.00 dB");
  EXPECT_NEAR(OutputGainOfPreset(1), -3, 0.2);
}

TEST_F(OutputGainTest, BatchEndsWithoutEffectOnAProjectThatTheHostLoads) {
  AddPresets({"-6", "3"});
  Automate("Input gain", "9");
  const ZXMLItem project = Save(plugin);  // its current preset is one of them, too
  PlayInModal(1, [&](ZControl&) {
    ::Load(plugin, project);
    MeasureGain(1000, -18, 6);
  });
  Click(Get("SetAGC"), BatchKeys);
  // Checked before the presets are loaded below, because that replaces the project's own settings.
  EXPECT_EQ(ParameterText("Input gain"), "+9.00 dB");
  EXPECT_EQ(OutputGain(), 0);
  for (const int position : {0, 1}) EXPECT_EQ(OutputGainOfPreset(position), 0) << position;
  // The loop has ended with the second preset, whose input gain of 3 dB must be intact.
  EXPECT_EQ(ParameterText("Input gain"), "+3.00 dB");
}

TEST_F(OutputGainTest, BatchNeitherKeepsNorReplacesAProjectThatComesAsItSavesAPreset) {
  AddPresets({"-6", "3"});
  Automate("Input gain", "9");
  const ZXMLItem project = Save(plugin);
  ZPresetManagerBase& presets = plugin.Presets;
  // The function that stores a preset now loads the project first. The project thus arrives in the
  // middle of saving, after the batch has decided to write.
  presets.Setup(GetPathDirectory(presets.GetPresetRootDirectory()), presets.TypeName, [&](const ZStoreRecord& record) {
    ::Load(plugin, project);
    plugin.SaveTo(record.item);
  });
  // The whole file as text, so that a change to either preset is found.
  const ZString before = presets.OpenDocument().Root().ToHexText(false);
  PlayInModal(10);
  Click(Get("SetAGC"), BatchKeys);
  EXPECT_EQ(ParameterText("Input gain"), "+9.00 dB");
  EXPECT_EQ(presets.OpenDocument().Root().ToHexText(false), before);
}

TEST_F(OutputGainTest, BatchEndsAtADamagedPreset) {
  AddPresets({"-6", "3", "9"});
  // The return type is written out because the lambda would otherwise return a copy, and the
  // change below would not reach the document.
  const auto secondOf = [](ZXMLItem& root) -> ZXMLItem& { return root.GetSubItems()[1]; };
  plugin.Presets.OpenDocument().Change([&](ZXMLItem& root) { secondOf(root).text = "78DA00"; });
  PlayInModal(16);
  Click(Get("SetAGC"), BatchKeys);
  // The batch reports the damaged preset once and stops there: the first is levelled, the second
  // keeps its text, and the third still has its 0 dB.
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_NEAR(OutputGainOfPreset(0), 6, 0.2);
  EXPECT_EQ(secondOf(plugin.Presets.OpenDocument().Root()).text, "78DA00");
  EXPECT_EQ(OutputGainOfPreset(2), 0);
}

// Active presets

class ActivePresetsTest : public FrameTest {
 protected:
  ActivePresetsTest() {
    // Without a file of presets the editor has no such part. It is built when the editor opens,
    // which is why the editor is closed and opened again around LoadFile.
    EXPECT_EQ(Editor().FindControl("ActivePresets"), nullptr);
    const ZXMLItem plain = SaveSettings();
    // The groups "B" and "b" count as one and stand after "a", and the star keeps a multiparameter
    // off the screen. The index of the multiparameter picks the row, so there must be a row for
    // each of them.
    const char* const texts[][2] = {{"Level", "B"}, {"Air", "a"}, {"*Hidden", "a"}, {"Boost", "b"}};
    for (ZMultiParameter& model : plugin.MultiParameters) {
      model.Name = texts[model.index][0];
      model.Group = texts[model.index][1];
    }
    AimAtOutputGain(plugin.MultiParameters[0]);
    plugin.MultiParameters[3].Mode = ZMultiParameterMode::Trigger;

    ZXMLItem file("presets");
    file.SetAttribute("NamePrefix", "My ");
    const auto add = [&](const char* name, const ZString& data) {
      ZXMLItem preset("preset");
      preset.SetAttribute("Name", name);
      preset.text = data;
      file.AddSubItem(preset);
    };
    // Taken before the names were given, while the next preset is saved after it. The third cannot
    // be read.
    add("plain", plain.ToHexText(true));
    add("<named>", SaveSettings().ToHexText(true));
    add("damaged", "00FF");
    const ZString path = GetPathIn(Editor().GetModule().GetMakerDataPath(), "test.active");
    file.SaveToFile(path);
    Load(plain);
    CloseEditor();
    plugin.ActivePresets.LoadFile(path);
    OpenEditor();
  }

  void Choose(int index) {
    auto& selector = Get<ZSelector>("Selector");
    const ZRect cell = selector.GetItemRect(index);
    Click({selector, {cell.left + 5, cell.top + 5}});
  }
};

TEST_F(ActivePresetsTest, ChosenPresetBringsItsKnobs) {
  EXPECT_FALSE(Get("ActivePresets").IsVisible());
  // Saved while the usual editor is in view. The load at the end has to bring that view back,
  // because it belongs to the state.
  const ZXMLItem editing = SaveSettings();
  Click(Get("EditButton"));
  EXPECT_FALSE(Get("ActivePresetsEditor").IsVisible());
  EXPECT_TRUE(Get("ActivePresets/NoEditor").IsShowing());
  Screenshot(Editor(), "active-empty");

  // The first preset holds 0 dB, so a gain of 3 makes its loading visible.
  Automate("Output gain", "3");
  TakeEditedNames();
  Choose(0);  // marked, but not loaded yet
  EXPECT_EQ(OutputGain(), 0);
  EXPECT_TRUE(WaitUntil([&] { return !TakeEditedNames().empty(); })) << "the host hears of the new values";

  Choose(1);
  EXPECT_EQ(Editor().FindControl("*Hidden"), nullptr);
  EXPECT_LT(Get("ActivePresets/Editors/a/Air").AbsPos.y, Get("ActivePresets/Editors/B/Level").AbsPos.y);
  EXPECT_EQ(Get("B/Level").AbsPos.y, Get("B/Boost").AbsPos.y);
  // A quarter of the way from -12 to 12 dB is -6 dB.
  TypeValue(Get("B/Level/Level/Level"), "25");
  EXPECT_NEAR(MeasureGain(1000), -6, 0.01);
  Screenshot(Editor(), "active");

  Choose(2);
  EXPECT_EQ(TakeErrors().size(), 1u);
  // The damaged preset gives an error and leaves the gain as the preset before had it.
  EXPECT_NEAR(MeasureGain(1000), -6, 0.01);

  Click(Get("ActivePresets/Edit"));
  EXPECT_TRUE(Get("ActivePresetsEditor").IsVisible());
  Click(Get("EditButton"));
  SetScale(2);
  Screenshot(Editor(), "active200");
  Load(editing);
  EXPECT_TRUE(Get("ActivePresetsEditor").IsVisible());
}

}  // namespace
