// What the host hears of changes that are no edits of parameters.

#include "core/xml/xml_item.h"
#include "plugin/adapter/unautomated_state.h"
#include "plugin/host/embedded_editor.h"
#include "plugin/host/state_transfer.h"
#include "tests/support/editor/editor_test.h"

namespace {

struct UnsavedChanges : EditorTest {
  /// Modulator 1 and multiparameter 1 run, and each has two targets.
  void LoadDrivers() {
    constexpr std::string_view text = R"(<settings>
        <LFOs><LFO0 Enabled="1">
          <Parameter ParameterName="Output gain" MaxValue="1" FullRange="4"/>
          <Parameter ParameterName="Equalizer band 4 - Gain 4" MaxValue="1" FullRange="4"/>
        </LFO0></LFOs>
        <MultiParameters><MultiParameter0>
          <Parameter ParameterName="Input gain"/><Parameter ParameterName="Dry/wet"/>
        </MultiParameter0></MultiParameters>
      </settings>)";
    LoadHostState(plugin, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    Settle();
  }
  ZControl& OpenBand() {
    Editor().TopLevel.ActivateWindow();
    RightClick(Get("enable4"));
    return *FindWindow("EqBandSettingsDynamic");
  }
  /// Until the worker has done what the message asks for.
  void PlayMIDI(const ZMIDIMessage& message) {
    plugin.ProcessMIDIEvent(0, message);
    for (int i = 0; i < 2; i++) {  // what it loads, and what it tells the host then
      std::atomic<bool> isDone{false};
      plugin.GetWorker().Post([&] { isDone = true; });
      EXPECT_TRUE(WaitUntil([&] { return isDone.load(); }));
    }
  }
  /// How often the host is told in the two seconds after `act`.
  int CountReports(const std::function<void()>& act) {
    const int before = host.stateChanges;
    act();
    Advance(2000);
    return host.stateChanges - before;
  }
};

TEST_F(UnsavedChanges, HostIsToldOnceOfEachAndNeverOfALook) {
  LoadDrivers();
  plugin.Presets.AddPreset("one");
  plugin.MIDIControllers.PresetSwitchEnabled = true;
  plugin.MIDIControllers.PresetSwitchController = 20;
  const struct {
    const char* what;
    int reports;
    std::function<void()> act;
  } cases[] = {
      {"a setting without a parameter", 1, [&] { Click(Get("AGC")); }},
      {"one in another window", 1, [&] { Click(Find(OpenBand(), "Dynamics/SideChain")); }},
      {"another slot, which the worker loads", 1, [&] { Click(Get("AH")); }},
      {"another slot, which a MIDI program chooses", 1,
       [&] {
         PlayMIDI({0xC0, 3, 0});
       }},
      {"that slot again", 0,
       [&] {
         PlayMIDI({0xC0, 3, 0});
       }},
      {"a preset, which a MIDI controller chooses", 1,
       [&] {
         PlayMIDI({0xB0, 20, 127});
       }},
      {"a change just before the editor closes", 1,
       [&] {
         Click(Get("AutoListen"));
         CloseEditor();
         OpenEditor();
       }},
      {"a parameter, which is reported as such", 0, [&] { TypeValue(Get("GainOut"), "-6"); }},
      {"a window that is opened", 0, [&] { OpenBand(); }},
      {"a folded panel", 0, [&] { Click(Get("Bands/CaptionPanel/Collapse")); }},
      {"a loaded project", 0, [&] { LoadDrivers(); }},
      {"a click while a modulator and automation run", 0,
       [&] {
         OpenBand();
         for (const char* const gain : {"3 dB", "-3 dB"}) {
           MeasureGain(1000);
           Automate("Input gain", gain);
           Automate("MultiParameter 1", gain[0] == '3' ? "10%" : "90%");
         }
       }},
  };
  for (const auto& c : cases) EXPECT_EQ(CountReports(c.act), c.reports) << c.what;
}

TEST_F(UnsavedChanges, ManyChangesAreToldOnceASecond) {
  const int reports = CountReports([&] {
    for (int i = 0; i < 9; i++) {  // three seconds
      Click(Get("AGC"));
      Advance(333);
    }
  });
  EXPECT_GE(reports, 1);
  EXPECT_LE(reports, 5);
}

// Those of the effect and the main ones of modulators and multiparameters: the others are hardly ever automated.
TEST_F(UnsavedChanges, AutomationLeavesTheComparedStateAlone) {
  LoadDrivers();
  const int end = FindParameter("MultiParameter 1 - Switch time") + 1;
  for (int identifier = 0; identifier < end; identifier++) {
    const std::string name = plugin.GetParameterID(identifier).ToUTF8();
    // Modulators and multiparameters that have no targets are saved only when they are in use.
    if ((name.starts_with("LFO") && !name.starts_with("LFO 1")) ||
        (name.starts_with("Multi") && !name.starts_with("MultiParameter 1")))
      continue;
    const ZByteBuffer before = SaveUnautomatedState(plugin);
    plugin.SetParameterFromHost(identifier, plugin.GetParameter(identifier) > 0.5 ? 0.13 : 0.87);
    EXPECT_TRUE(std::ranges::equal(SaveUnautomatedState(plugin).View(), before.View())) << name;
  }
}

}  // namespace
