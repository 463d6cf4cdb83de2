/*
 * Runs a complete plug-in with a test effect and checks what surrounds the effect: slots of
 * settings, saved states, messages to the host, learning and morphing. A slot change is left to a
 * worker, so most tests use SwitchTo, which waits for it, before they look at parameters. Whole
 * states are compared as text, which also reveals changes in places that a test doesn't name.
 * Where a host matters, a TestHost collects the changes it is told of.
 */
#include "plugin/shell/effect_shell.h"

#include <gtest/gtest.h>

#include <set>

#include "plugin/host/state_transfer.h"
#include "plugin/shell/morph.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

class Shell final : public TestedPlugin<ZTarnwellAudioEffectPlugin> {
 public:
  ~Shell() override { Finish(); }

  // SelectSlot alone returns before the worker has finished, and parameters read at that moment
  // could still be those of the old slot.
  void SwitchTo(int slot) {
    SelectSlot(slot);
    WaitForWorker();
  }
  void WaitForWorker() { AwaitPosted(GetWorker()); }
};

TEST(Shell, KeepsEightSetsOfSettings) {
  Shell plugin;
  const ZXMLItem fresh = Save(plugin);
  for (int slot = 0; slot < 8; slot++) {
    plugin.SwitchTo(slot);
    // A slot that was never used starts with the default, not with the value of the slot before
    // it: slot 2 shows 0.5 although slot 1 was just set to 0.1.
    EXPECT_EQ(plugin.Get("First"), 0.5) << slot;
    plugin.Set("First", slot / 10.0);
  }
  // Ends on 7, which the saved state then has to bring back as the active slot.
  for (int slot : {3, 0, 7}) {
    plugin.SwitchTo(slot);
    EXPECT_NEAR(plugin.Get("First"), slot / 10.0, 1e-9);
  }

  // The state has them all, and puts back what it doesn't name.
  Shell other;
  Load(other, Save(plugin));
  EXPECT_EQ(other.GetActiveSlot(), 7);
  EXPECT_EQ(Text(Save(other)), Text(Save(plugin)));
  other.SwitchTo(2);
  EXPECT_NEAR(other.Get("First"), 0.2, 1e-9);
  // This state was saved before any slot was used, so loading it must also clear the seven others.
  Load(other, fresh);
  EXPECT_EQ(Text(Save(other)), Text(fresh));
}

// Bands know the right side and "Side" by the same number.
TEST(Shell, SlotsAndPresetsBringTheirChannelMode) {
  using enum ZChannelMode;
  Shell plugin;
  plugin.channelMode = MonoStereo;
  // The second stays empty and stands for a preset without a channel mode; loading it leaves the
  // mode alone.
  ZXMLItem preset("preset"), old("preset"), ofSurround("preset");
  plugin.SaveTo(preset);
  const auto modeIn = [&](int slot) {
    plugin.SwitchTo(slot);
    return plugin.channelMode.Get();
  };
  EXPECT_EQ(modeIn(1), MonoStereo) << "as before in a slot that was never used";
  plugin.channelMode = Left;
  EXPECT_EQ(modeIn(0), MonoStereo);
  EXPECT_EQ(modeIn(1), Left);
  plugin.LoadFrom(old);
  EXPECT_EQ(plugin.channelMode, Left);
  plugin.LoadFrom(preset);
  EXPECT_EQ(plugin.channelMode, MonoStereo);

  // That mode belongs to the track.
  plugin.channelMode = Surround;
  plugin.surroundChannels[3] = false;
  plugin.SaveTo(ofSurround);
  // A stereo preset does not lead out of surround, and neither does a slot that was left in a
  // stereo mode. The choice of channels stays as well.
  plugin.LoadFrom(preset);
  EXPECT_EQ(modeIn(0), Surround);
  EXPECT_FALSE(plugin.surroundChannels[3]);
  // The other way round, a preset saved in surround does not lead into it.
  plugin.channelMode = Left;
  plugin.LoadFrom(ofSurround);
  EXPECT_EQ(plugin.channelMode, Left);
}

// Up-sampling delays what controllers do with the sound.
TEST(Shell, ASlotKeepsAControllerThatMovedRightBeforeItWasLeft) {
  Shell plugin;
  plugin.SetUpsamplingFactor(2);
  // No block runs before the switch, so the delayed value is still on its way when slot 0 is left.
  // It has to be stored there all the same.
  plugin.ControlParameterAt(0, plugin.ID("First"), 0.9);
  plugin.SwitchTo(1);
  plugin.SwitchTo(0);
  EXPECT_EQ(plugin.Get("First"), 0.9);
}

// Slots without MIDI controllers leave those alone.
TEST(Shell, SlotsKeepTheUsersValueOfAModulatedController) {
  Shell plugin;
  const char* const value = "MIDI controllers - Controller 1 Value";
  plugin.Set(value, 0.4);
  ZLFO& modulator = plugin.Modulators[0];
  Aim(modulator, plugin.ID(value));
  modulator.SwitchOn();
  plugin.Run(300);
  // Makes sure that the modulator has really moved the controller; otherwise the last check would
  // prove nothing.
  ASSERT_NE(plugin.Get(value), 0.4);
  plugin.SwitchTo(1);
  EXPECT_EQ(plugin.Get(value), 0.4);
}

// Hosts save on their own threads. Whatever moment that is, a state must not mix two slots.
TEST(Shell, SavesWholeStatesWhileSlotsSwitchAndSoundRuns) {
  Shell plugin;
  for (int slot = 0; slot < 8; slot++) {
    plugin.SwitchTo(slot);
    // Each slot gets a value that gives it away: 0.3 in slot 3 appears as 3 in the state, which
    // holds the parameter on a scale up to 10.
    plugin.Set("First", slot / 10.0);
  }
  std::atomic<bool> done{false};
  std::thread audio([&] {
    while (!done) plugin.Run(64);
  });
  std::thread user([&] {
    for (int i = 0; !done; i++) {
      // Steps of three visit all eight slots: 0, 3, 6, 1, 4, 7, 2, 5. It doesn't wait for the
      // worker, so saving can fall into the middle of a switch.
      plugin.SelectSlot(i * 3 % 8);
      std::this_thread::sleep_for(std::chrono::microseconds(300));
    }
  });
  std::set<int> active;
  // Use EXPECT rather than ASSERT in this loop: returning early would destroy threads that were
  // not joined, which ends the program.
  for (int i = 0; i < 60; i++) {
    const ZXMLItem state = Save(plugin);
    const auto slot = static_cast<int>(state.GetInteger("PresetIndex", -1, -1, 8));
    active.insert(slot);
    EXPECT_NEAR(state.GetDouble("parameterFirst", -1, -1, 10), slot, 1e-6);
    for (int other = 0; other < 8; other++) {
      // The active slot's values are in the state itself; only the others have an item of their
      // own.
      if (other == slot) continue;
      const ZXMLItem& item = state.GetRequiredSubItem("Preset" + ZString::FromInteger(other));
      EXPECT_NEAR(item.GetDouble("parameterFirst", -1, -1, 10), other, 1e-6);
    }
  }
  done = true;
  audio.join();
  user.join();
  // If all saves had met the same slot, the loop would have shown nothing about switching.
  EXPECT_GT(active.size(), 1u);
}

TEST(Shell, GoesBackToThePreviousSlot) {
  Shell plugin;
  // Before any switch the previous slot is 1; after that the call goes back and forth between the
  // last two.
  for (int expected : {1, 0, 1}) {
    plugin.SwitchToPreviousPreset();
    plugin.WaitForWorker();
    EXPECT_EQ(plugin.GetActiveSlot(), expected);
  }
  // Programs count while an editor shows the slots, and only then.
  AwaitPosted(GlobalEventProcessor);  // the news for a view that isn't there yet
  TestView view;
  for (bool shown : {false, true}) {
    const ZViewLink link = shown ? plugin.view.Attach(view) : ZViewLink();
    // A program change to 10. With a view attached, it wraps round the eight slots to 2; without
    // one, slot 1 stays.
    plugin.ProcessMIDIEvent(0, {0xC0, 10, 0});
    plugin.WaitForWorker();
    EXPECT_EQ(plugin.GetActiveSlot(), shown ? 2 : 1);
  }
}

TEST(Shell, TellsTheHostOfBypassAndLatency) {
  Shell plugin;
  TestHost host;
  plugin.SetHost(&host);
  plugin.SwitchBypass(true);
  EXPECT_TRUE(plugin.IsBypassed());
  EXPECT_TRUE(host.bypass);
  plugin.Panic();
  EXPECT_EQ(host.latencyReports, 1);
  plugin.WishUpsamplingFactor(2);
  plugin.Panic();
  // The wish for another factor and the panic may together report only once.
  EXPECT_EQ(host.latencyReports, 2) << "also when it is another latency";
}

// Hosts record whatever they are told: a click on a slot must not write hundreds of automation lanes.
TEST(Shell, SlotsTellTheHostOnlyWhatItDoesNotKnow) {
  Shell plugin;
  TestHost host;
  plugin.SetHost(&host);
  const int first = plugin.ID("First"), modulated = plugin.ID("Second");
  using Changes = TestHost::Changes;
  const auto switchTo = [&](int slot) {
    host.changes.clear();
    plugin.SwitchTo(slot);
    plugin.WaitForWorker();  // which has asked itself to tell the host
    return host.changes;
  };
  // Both slots still hold the defaults, so the host has nothing to learn.
  EXPECT_EQ(switchTo(1), Changes{});
  plugin.SetParameterFromHost(first, 0.8);
  // The host last set 0.8 in slot 1 and so has to hear of the 0.5 in slot 0, and of the 0.8 again
  // on the way back.
  EXPECT_EQ(switchTo(0), (Changes{{first, 0.5}}));
  EXPECT_EQ(switchTo(1), (Changes{{first, 0.8}}));

  // The host takes a state that it has loaded as it is.
  plugin.SetParameterFromHost(first, 0.2);
  const ZByteBuffer state = SaveHostState(plugin);
  plugin.SetParameterFromHost(first, 0.9);
  // Brings First from 0.9 back to 0.2. That is a change for the plug-in, but not news for the host
  // that supplied the state.
  LoadHostState(plugin, state.View());
  host.changes.clear();
  plugin.SendChangedParametersToHost();
  EXPECT_EQ(host.changes, Changes{});

  // It is not told of an older value than it sets at that moment.
  plugin.SetParameter(first, 0.4);
  // The function runs before a value goes out, and here the host sets 0.7 in it. The 0.4 that was
  // waiting is out of date then and must be dropped.
  plugin.SendChangedParametersToHost([&](int identifier) {
    plugin.SetParameterFromHost(identifier, 0.7);
    return true;
  });
  EXPECT_EQ(host.changes, Changes{});

  // A modulated parameter counts with the value that the user gave it.
  ZLFO& modulator = plugin.Modulators[0];
  Aim(modulator, modulated);
  modulator.AutomationR = true;
  modulator.AutomatedValue.value = 1;
  modulator.SwitchOn();
  plugin.Run(64);
  // The modulator has moved the parameter well away from its 0.5. Neither of the two switches may
  // pass that on as a change.
  ASSERT_GT(plugin.GetParameter(modulated), 0.6);
  for (const auto& [identifier, value] : switchTo(0)) EXPECT_NE(identifier, modulated) << value;
  for (const auto& [identifier, value] : switchTo(1)) EXPECT_NE(identifier, modulated) << value;
}

TEST(Shell, BringsDamagedNumbersIntoTheirRange) {
  Shell plugin;
  ZXMLItem state = Save(plugin);
  // The factor is kept within 1 to 4 and the slot within 0 to 7, so 99 becomes 4 and 8 becomes 7.
  // Text that is no number gives 1 and 0.
  struct {
    const char *upsampling, *slot;
    int factor, active;
  } cases[] = {{"3", "2", 3, 2}, {"0", "-1", 1, 0}, {"99", "8", 4, 7}, {"x", "x", 1, 0}};
  for (auto& c : cases) {
    state.SetAttribute("upsampling", c.upsampling);
    state.SetAttribute("PresetIndex", c.slot);
    Load(plugin, state);
    EXPECT_EQ(plugin.GetUpsamplingFactor(), c.factor) << c.upsampling;
    EXPECT_EQ(plugin.GetActiveSlot(), c.active) << c.slot;
  }
  // What isn't there stays; only the quality has a default.
  Load(plugin, state);
  // These differ from what the last load has left, so a setting that is reset by mistake shows.
  plugin.SetUpsamplingFactor(2);
  plugin.gainCompensation = true;
  plugin.highQualityUpsampling = false;
  for (const char* key : {"upsampling", "hqupsampling", "AGC", "PresetIndex"}) state.RemoveAttribute(key);
  Load(plugin, state);
  EXPECT_EQ(plugin.GetUpsamplingFactor(), 2);
  EXPECT_TRUE(plugin.gainCompensation);
  EXPECT_TRUE(plugin.highQualityUpsampling);
}

TEST(Shell, RemembersTheUsersChoices) {
  {
    Shell plugin;
    EXPECT_TRUE(plugin.GetAutomationCompatibilityMode());
    EXPECT_EQ(plugin.Presets.OnlineExchangeUrl(), "");
    plugin.SetAutomationCompatibilityMode(false);
    plugin.SetOnlinePresetExchange(true);
  }
  // The first plug-in is gone by now, so the choices must have been stored outside of it.
  Shell next;
  EXPECT_FALSE(next.GetAutomationCompatibilityMode());
  EXPECT_EQ(next.Presets.OnlineExchangeUrl(), "/zonlinepresetexchange.php");  // no server is set
  // Sets both choices back, as they outlive the plug-in and would reach whatever reads them next.
  next.SetAutomationCompatibilityMode(true);
  next.SetOnlinePresetExchange(false);
  EXPECT_EQ(next.Presets.OnlineExchangeUrl(), "");
}

// Nothing that the user has begun with some settings may end in others.
TEST(Shell, WorkEndsBeforeOtherSettingsCome) {
  Shell plugin;
  ZXMLItem settings("settings");
  plugin.SaveTo(settings);
  const ZXMLItem state = Save(plugin);
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"slot", [&] { plugin.SwitchTo(1); }},
      {"preset", [&] { plugin.LoadFrom(settings); }},
      {"state", [&] { Load(plugin, state); }},
      {"morph", [&] { ZSettingsMorph morph(plugin); }},
      {"random bank", [&] { plugin.RandomizeBank(0, 1); }},
  };
  for (const auto& [name, load] : cases) {
    // Learning is started anew in each round because the load of the round before has ended it.
    plugin.Modulators[1].StartLearning(true);
    plugin.MultiParameters[2].StartLearning(true);
    // Counts from zero, so that only the load of this round can raise it.
    plugin.Effect().endings = 0;
    Save(plugin);
    EXPECT_TRUE(plugin.Modulators[1].IsLearning()) << "saving ends nothing";
    EXPECT_EQ(plugin.Effect().endings, 0);
    load();
    EXPECT_FALSE(plugin.Modulators[1].IsLearning()) << name;
    EXPECT_FALSE(plugin.MultiParameters[2].IsLearning()) << name;
    EXPECT_GT(plugin.Effect().endings, 0) << name;
  }

  // What was learned stays in the slot that is left.
  plugin.SwitchTo(3);
  plugin.MultiParameters[0].StartLearning(true);
  // Second is what the multiparameter learns. Leaving the slot must end the learning first and
  // save afterwards; in the other order slot 3 would come back without it.
  for (const double value : {0.2, 0.6}) plugin.SendAutomation(plugin.ID("Second"), value);
  plugin.SwitchTo(4);
  EXPECT_FALSE(plugin.MultiParameters[0].GetFirst().ParameterEnabled);
  // Nothing was learned in slot 4, and slot 3 has its target again.
  plugin.SwitchTo(3);
  EXPECT_TRUE(plugin.MultiParameters[0].GetFirst().ParameterEnabled);
  EXPECT_EQ(plugin.MultiParameters[0].GetFirst().ParameterID, plugin.ID("Second"));
}

TEST(Shell, NothingLearnsItsOwnSwitchOrValue) {
  Shell plugin;
  TestHost host;
  plugin.SetHost(&host);
  ZLFO& modulator = plugin.Modulators[0];
  ZMultiParameter& multi = plugin.MultiParameters[0];
  // Both learn at the same time, so each hears its own control as well as the other's.
  modulator.StartLearning(true);
  multi.StartLearning(true);
  const int box = plugin.ID("LFO 1 - Enabled"), slider = plugin.ID("MultiParameter 1");
  for (const double value : {1, 0}) plugin.SendAutomation(box, value);
  for (const double value : {0.7, 0.8}) {
    multi.Value.Set(value);
    multi.ApplyValue(true);
  }
  modulator.StopLearning();
  multi.StopLearning();
  plugin.SetHost(nullptr);
  // The host gets all four changes; only the learners leave out their own control.
  EXPECT_EQ(host.changes, (TestHost::Changes{{box, 1}, {box, 0}, {slider, 0.7}, {slider, 0.8}}));
  // Each has learned the other's.
  EXPECT_EQ(modulator.GetParameters().size(), 1u);
  EXPECT_EQ(modulator.GetFirst().ParameterID, slider);
  EXPECT_EQ(multi.GetParameters().size(), 1u);
  EXPECT_EQ(multi.GetFirst().ParameterID, box);
}

TEST(Shell, MorphsBetweenFourSlots) {
  Shell plugin;
  TestHost host;
  for (int slot = 1; slot < 4; slot++) {
    plugin.SwitchTo(slot);
    plugin.Set("First", slot / 10.0);
  }
  // Slot 3 is active here, so just one of the four has another channel mode. Reading it for the
  // morph must not switch the effect over.
  plugin.channelMode = ZChannelMode::Left;
  plugin.SwitchTo(1);
  plugin.SetHost(&host);
  const std::string before = Text(Save(plugin));

  const int channelChanges = plugin.Effect().channelChanges;
  ZSettingsMorph morph(plugin);
  EXPECT_EQ(plugin.Effect().channelChanges, channelChanges) << "would be heard";
  // The morph starts in the corner of the active slot: slot 1 is at x = 1, y = 0.
  EXPECT_EQ(morph.GetStartX(), 1);
  EXPECT_EQ(morph.GetStartY(), 0);
  EXPECT_EQ(Text(Save(plugin)), before);
  // This is where the morph stands already, so the host must not hear of it.
  morph.Apply(1, 0);
  EXPECT_TRUE(host.changes.empty());
  morph.Apply(0.5, 0.5);
  ASSERT_EQ(host.changes.size(), 1u);  // the only parameter in which the slots differ
  EXPECT_EQ(host.changes[0].first, plugin.ID("First"));
  // The middle weighs all four slots alike: 1.1 / 4 = 0.275.
  EXPECT_NEAR(plugin.Get("First"), (0.5 + 0.1 + 0.2 + 0.3) / 4, 1e-6);
  morph.Cancel();
  EXPECT_EQ(Text(Save(plugin)), before);

  // The corner of slot 0, where First is 0.5. That result goes to slot 4, while slot 1 keeps its
  // own 0.1.
  morph.Apply(0, 0);
  morph.MoveToSlotE();
  plugin.SwitchTo(1);
  EXPECT_NEAR(plugin.Get("First"), 0.1, 1e-9);
  plugin.SwitchTo(4);
  EXPECT_NEAR(plugin.Get("First"), 0.5, 1e-9);
  plugin.SetHost(nullptr);
}

TEST(Shell, ASlotThatCannotBeReadLeavesTheSoundAsItWas) {
  Shell plugin;
  ZXMLItem state = Save(plugin);
  // Loading the state accepts this item; it is the morph that has to read slot 2 and throws.
  state.GetOrAddSubItem("Preset2").SetAttribute("Damaged", 1);
  Load(plugin, state);
  // Set after loading, so the value exists only in the live settings and would be lost if the
  // morph left another slot's there.
  plugin.Set("First", 0.875);
  const std::string before = Text(Save(plugin));
  EXPECT_THROW(ZSettingsMorph morph(plugin), ZException);
  EXPECT_EQ(plugin.Get("First"), 0.875);
  EXPECT_EQ(Text(Save(plugin)), before);
}

// What drives a parameter has a blend of its own, and must not put another value over the parameter's.
TEST(Shell, MorphingBlendsWhatIsDriven) {
  // At x = 0.6 the blend is 0.7 + 0.6 * (0.4 - 0.7) = 0.52.
  constexpr double InA = 0.7, InB = 0.4;
  const struct {
    const char* name;
    std::function<void(Shell&, bool inB)> drive;
  } cases[] = {
      {"multiparameter", [](Shell& plugin, bool inB) { plugin.Set("MultiParameter 1", inB ? 0.9 : 0.2); }},
      {"switch",
       [](Shell& plugin, bool inB) {
         plugin.MultiParameters[0].Mode = ZMultiParameterMode::Switch;
         plugin.Set("MultiParameter 1", inB);
         plugin.Run(1000);
       }},
      {"modulator",
       [](Shell& plugin, bool inB) {
         ZLFO& modulator = plugin.Modulators[0];
         Aim(modulator, plugin.ID("First"));
         modulator.RestoreWhenDisabled = true;
         inB ? modulator.SwitchOff() : modulator.SwitchOn();
       }},
  };
  for (const auto& c : cases) {
    Shell plugin;
    for (const bool inB : {false, true}) {
      plugin.SwitchTo(inB);
      ZMultiParameter& multi = plugin.MultiParameters[0];
      Aim(multi, plugin.ID("First"));
      multi.SwitchTime.value = 0;
      c.drive(plugin, inB);
      // Set after the driver, so each slot holds a value of First that the driver did not choose.
      // The blend has to keep to that one.
      plugin.Set("First", inB ? InB : InA);
    }
    ZSettingsMorph morph(plugin);
    // Goes both ways and comes back to the same places, so a result that depended on the way there
    // would show.
    for (const double x : {1.0, 0.0, 0.6, 1.0, 0.6, 0.0}) {
      morph.Apply(x, 0);
      // Sound runs on to give a multiparameter the chance to move First afterwards. The modulator
      // is left out, as driving First while sound runs is its task.
      if (std::string(c.name) != "modulator") plugin.Run(100);  // nothing glides on
      EXPECT_NEAR(plugin.Get("First"), InA + x * (InB - InA), 1e-6) << c.name << " " << x;
    }
  }
}

}  // namespace
