/*
 * Saves adapters to items or host states, loads these into the same or another adapter, and
 * compares the saved texts. Loading is expected to replace everything or, when it fails, nothing,
 * and to put damaged or absent values within their ranges. Further tests use a second thread to
 * check that no block gets between the parts of a load, and that a host's load does not wait for
 * one.
 */
#include <gtest/gtest.h>

#include <thread>

#include "plugin/host/state_transfer.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

TEST(AdapterState, OfANewPluginHoldsLittle) {
  TestAdapter adapter;
  const ZXMLItem item = Save(adapter);
  EXPECT_EQ(item.GetAttribute("Version").ToUTF8(), "461312");
  EXPECT_EQ(item.GetAttribute("ChannelMode").ToUTF8(), "Left + Right");
  EXPECT_EQ(item.GetAttribute("MaxLFOBlockSize").ToUTF8(), "32");
  for (const char* absent : {"Bypass", "ControllersEnabled", "NoteControllersEnabled"})
    EXPECT_FALSE(item.HasAttribute(absent));
  for (const char* name :
       {"PreviousNextPresetController", "LFOs", "Controllers", "NoteControllers", "MultiParameters", "ActivePreset"}) {
    // This has to be an assertion that ends the test, since the next two lines use the pointer.
    ASSERT_TRUE(item.FindSubItem(name)) << name;
    EXPECT_TRUE(item.FindSubItem(name)->GetSubItems().IsEmpty()) << name;
    EXPECT_TRUE(item.FindSubItem(name)->GetAttributes().empty()) << name;
  }
}

TEST(AdapterState, MovesEverythingToAnotherInstance) {
  TestAdapter adapter, other;
  // The values run from 0.15 to 0.75 and start again after seven parameters, so neighbours differ
  // and a mix-up of two of them shows in the text.
  for (int i = 0; i < adapter.GetParameterCount(); i++) adapter.SetParameter(i, 0.15 + i % 7 * 0.1);
  adapter.Modulators[1].AddParameter(0, adapter.ID("Third"));
  adapter.Modulators[1].Presets.CurrentIndex = adapter.SignalPresets[1].CurrentIndex = 5;
  adapter.MultiParameters[2].AddParameter(0, adapter.ID("Fourth"));
  adapter.MIDIControllers.AssignController("First");
  adapter.MIDIControllers.PresetSwitchEnabled = true;
  adapter.SetBypass(true);
  adapter.channelMode = ZChannelMode::Stereo;
  const int preparations = other.Effect().preparations;
  LoadHostState(other, SaveHostState(adapter).View());
  // Parameters, channel mode and bypass all change, yet the effect is prepared just once for the
  // whole state.
  EXPECT_EQ(other.Effect().preparations, preparations + 1);
  EXPECT_EQ(Text(Save(other)), Text(Save(adapter)));
  EXPECT_EQ(other.channelMode, ZChannelMode::Stereo);
  EXPECT_TRUE(other.IsBypassed());
  EXPECT_EQ(other.Modulators[1].GetParameters().size(), 2u);

  // And back: what a state does not name is as new; only the controllers keep their settings while they are off.
  TestAdapter fresh;
  Load(other, Save(fresh));
  ZXMLItem back = Save(other), expected = Save(fresh);
  EXPECT_FALSE(other.MIDIControllers.Controllers[0].Enabled.IsOn());
  for (const char* table : {"Controllers", "NoteControllers"})
    for (ZXMLItem* item : {&back, &expected}) item->RemoveSubItems(table);
  EXPECT_EQ(Text(back), Text(expected));
}

// The refused state also differs in a modulator and the bypass, so the comparison finds anything
// that was taken over before the effect threw.
TEST(AdapterState, StaysWhenTheEffectRefusesAnotherOne) {
  TestAdapter adapter, other;
  adapter.Set("First", 0.25);
  const std::string before = Text(Save(adapter));
  other.Set("First", 0.75);
  other.Modulators[0].SwitchOn();
  other.SetBypass(true);
  ZXMLItem refused = Save(other);
  refused.SetAttribute("Damaged", 1);
  EXPECT_THROW(Load(adapter, refused), ZException);
  EXPECT_EQ(Text(Save(adapter)), before);
}

TEST(AdapterState, ReadsOldAndDamagedOnes) {
  TestAdapter adapter;
  adapter.MultiParameters[1].AddParameter(0, adapter.ID("Second"));
  adapter.MultiParameters[1].Mode = ZMultiParameterMode::Banks;
  adapter.MultiParameters[2].Name = "Kept";
  ZXMLItem item = Save(adapter);
  item.FindSubItem("MultiParameters")->FindSubItem("MultiParameter1")->GetSubItems()[0].text = "no digits";
  ZXMLItem& crowded = *item.FindSubItem("MultiParameters")->FindSubItem("MultiParameter2");
  // Far more entries than there are parameters: the list ends at the number of identifiers.
  for (int i = 0; i < 2000; i++) crowded.AddSubItem("Parameter");
  item.RemoveAttribute("Version");
  item.RemoveAttribute("MaxLFOBlockSize");
  item.SetAttribute("parameterFirst", "nan");
  item.SetAttribute("EnableSurroundProcessing", 1);  // but this plug-in has two channels
  Load(adapter, item);
  EXPECT_EQ(adapter.MultiParameters[1].Mode, ZMultiParameterMode::Normal);
  EXPECT_FALSE(adapter.MultiParameters[1].GetFirst().ParameterEnabled);
  EXPECT_EQ(adapter.MultiParameters[2].Name.ToUTF8(), "Kept");
  EXPECT_EQ(std::ssize(adapter.MultiParameters[2].GetParameters()), adapter.GetIdentifierCount());
  // Without the attribute the block size is 256, not the 32 that a new instance saves.
  EXPECT_EQ(adapter.MaxLFOBlockSize, 256);
  EXPECT_EQ(adapter.channelMode, ZChannelMode::LeftRight);
  EXPECT_EQ(adapter.Get("First"), 0.5);
  // A state without a version counts as an old one, and the adapter keeps that when it saves
  // again.
  EXPECT_EQ(Save(adapter).GetAttribute("Version").ToUTF8(), "328448");

  for (int size : {-5, 0, 1}) {
    item.SetAttribute("MaxLFOBlockSize", size);
    Load(adapter, item);
    adapter.Modulators[0].SwitchOn();
    adapter.Run(300);
    // Sizes below 1 are replaced by 256, while 1 is taken as it is. The run of 300 frames leaves
    // room for a whole first step of 256.
    EXPECT_EQ(adapter.Effect().heard[0].frames, size < 1 ? 256 : 1);
  }
}

TEST(AdapterState, WithoutSurroundSwitchesAllChannelsAreOn) {
  TestAdapter adapter;
  const ZXMLItem state = Save(adapter);
  adapter.surroundChannels[3] = false;
  Load(adapter, state);
  EXPECT_TRUE(adapter.surroundChannels[3]);
}

TEST(AdapterState, NoBlockRunsBetweenTheHalvesOfAState) {
  struct Watched final : TestedPlugin<ZAudioEffectPluginToAudioPluginAdapter> {
    // Finish is called here, while the override and the members of this class still exist.
    ~Watched() override { Finish(); }
    void StoreState(const ZStoreRecord& record) override {
      if (!record.saving) TryBlock();
      TestedPlugin::StoreState(record);
    }
    void TryBlock() {
      // The try is made on a thread of its own, as a host's audio thread would make it, and joined
      // so that the answer is there before loading goes on.
      std::thread([this] {
        couldRun = LockForBlock();
        if (couldRun) processingLock.Unlock();
      }).join();
    }
    // Starts as true, so the false after loading proves that a block was tried and turned away.
    bool couldRun = true;
  } adapter;
  Load(adapter, Save(adapter));
  EXPECT_FALSE(adapter.couldRun);
  adapter.TryBlock();
  EXPECT_TRUE(adapter.couldRun);
}

// Some hosts hand over a state with their audio thread held back: no block comes until it is loaded.
TEST(AdapterState, OfTheHostWaitsForNoBlock) {
  TestAdapter adapter;
  const ZByteBuffer state = SaveHostState(adapter);
  std::atomic<int> begun = 0, ended = 0;
  std::atomic<bool> isOver = false;
  std::thread player([&] {
    while (!isOver) {
      begun++;
      adapter.Run(64);
      ended++;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  });
  int loadsWithoutBlock = 0;
  for (int i = 0; i < 10; i++) {
    // Waits for the end of a block, so that the load falls into the player's pause. If 3 had
    // ended, this goes on at 4; when begun is still 4 after the load, no fifth block was needed to
    // finish it. One such load in ten is enough, as a busy machine may take longer than the pause.
    const int before = ended;
    while (ended == before) std::this_thread::yield();
    LoadHostState(adapter, state.View());
    if (begun == before + 1) loadsWithoutBlock++;
  }
  isOver = true;
  player.join();
  EXPECT_GT(loadsWithoutBlock, 0);
}

TEST(AdapterState, ADamagedPresetOfAllModulatorsChangesNone) {
  TestAdapter adapter;
  const std::string before = Text(Save(adapter));
  ZXMLItem preset("preset");
  preset.AddSubItem("LFO0").SetAttribute("Frequency", 0.5);
  // The first modulator's part is good and the second's is not: the good part must not be applied
  // before the bad one has been read. The reference points into the preset, so emptying it below
  // repairs the same preset, which then loads.
  ZXMLItem& signal = preset.AddSubItem("LFO1").AddSubItem("Signal");
  signal.AddSubItem("CustomSample").text = "ZZ";
  EXPECT_THROW(adapter.ModulatorsPresets.LoadPresetData(preset), ZException);
  EXPECT_TRUE(Text(Save(adapter)) == before);
  signal.RemoveAllSubItems();
  adapter.ModulatorsPresets.LoadPresetData(preset);
  EXPECT_EQ(adapter.Modulators[0].Frequency.Get(), 0.5);
}

}  // namespace
