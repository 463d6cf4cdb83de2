/*
 * Draws random modulators, banks and whole settings on a test adapter and checks what has moved,
 * what has stayed and what a host or the audio thread gets to notice. PresetsFile writes the
 * presets that a manager will read and takes the file away at the end of its scope, as adapters
 * find presets through a path that others use too. The draws start from a set random state where a
 * test expects a certain spread of results. The last test leaves chance aside and follows the list
 * of host presets from built-in resources to the file that replaces them.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <set>
#include <thread>

#include "core/base/random.h"
#include "plugin/effect/group_presets.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

/// A manager's file of presets, for a scope.
class PresetsFile {
 public:
  // Replaces the whole file. The stream is a temporary, so it is closed, and its text written,
  // before the constructor returns and a manager can read it.
  PresetsFile(ZPresetManagerBase& manager, const std::string& presets)
      : path(manager.GetPresetRootDirectory().ToUTF8()) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << "<presets>" << presets << "</presets>";
  }
  // Uses the path kept from the constructor, so the manager need not be asked again. Without the
  // removal, tests that expect no presets would find these.
  ~PresetsFile() { std::filesystem::remove(path); }

 private:
  std::filesystem::path path;
};

TEST(Randomize, GivesModulatorsTargetsOfTheSound) {
  TestAdapter adapter;
  std::set<int> running;
  std::set<size_t> targets;
  // The exact sets expected after the loop need draws that repeat from run to run.
  SetRandomState(1);
  for (int round = 0; round < 40; round++) {
    adapter.RandomizeModulators();
    int count = 0;
    for (const ZLFO& modulator : adapter.Modulators) {
      if (!modulator.Enabled.IsOn()) continue;
      // Those switched on must be the first ones without a gap: with two at work their indices are
      // 0 and 1.
      EXPECT_EQ(modulator.index, count++);
      std::set<int> different;
      for (const auto& entry : modulator.GetParameters()) {
        different.insert(entry->ParameterID);
        EXPECT_TRUE(entry->ParameterEnabled);
        // 0 to 4 are the effect's five records. From 5 on come parameters of the adapter, which a
        // random modulator must not move.
        EXPECT_LT(entry->ParameterID, 5) << entry->ParameterName.ToUTF8();  // the effect's own
      }
      // A set drops duplicates, so equal sizes mean that no parameter is a target twice.
      EXPECT_EQ(different.size(), modulator.GetParameters().size());
      targets.insert(different.size());
    }
    running.insert(count);
    // Lets the modulators really move their targets. Without a block there would be nothing to
    // give back at the end.
    adapter.Run(64);
  }
  // Over the 40 rounds each count from none to three turns up, but never all four, and a running
  // modulator has one to three targets.
  EXPECT_EQ(running, (std::set{0, 1, 2, 3}));
  EXPECT_EQ(targets, (std::set<size_t>{1, 2, 3}));

  // What they have moved comes back.
  TestAdapter fresh;
  for (ZLFO& modulator : adapter.Modulators) modulator.SwitchOff();
  for (const char* name : {"First", "Second", "Third", "Fourth"}) EXPECT_EQ(adapter.Get(name), fresh.Get(name)) << name;
}

TEST(Randomize, MovesSettings) {
  TestAdapter adapter;
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("First"));
  modulator.SwitchOn();
  adapter.Run(1000);
  // The draw must start from the setting 0.5, not from where the modulator has just driven
  // "First". With the amount 0.1 the results lie between 0.4 and 0.6.
  adapter.GenerateRandomSettings(0.1);
  // Takes the modulation off again, so that Get shows the drawn setting itself.
  modulator.SwitchOff();
  for (const char* name : {"First", "Second", "Third", "Fourth"}) {
    EXPECT_NE(adapter.Get(name), 0.5) << name;
    EXPECT_NEAR(adapter.Get(name), 0.5, 0.1) << name;
  }
  for (const ZLFO& modulator : adapter.Modulators) EXPECT_FALSE(modulator.Enabled.IsOn());

  // Only the second multiparameter has a name now. The draw moves it and leaves the unnamed first
  // one at 0.5.
  adapter.MultiParameters[1].Name = "Drive";
  adapter.GenerateRandomSettingsForMultiParameters(1);
  EXPECT_EQ(adapter.Get("MultiParameter 1"), 0.5);
  EXPECT_NE(adapter.Get("MultiParameter 2"), 0.5);

  EXPECT_EQ(adapter.GenerateRandomSettingsSmart(), 0);  // without presets
  adapter.Presets.AddPreset("A");
  adapter.Presets.AddPreset("B");
  EXPECT_EQ(adapter.GenerateRandomSettingsSmart(), 2);
  // No PresetsFile looks after this one, and a file left here would give presets to tests that
  // count on having none.
  std::filesystem::remove(adapter.Presets.GetPresetRootDirectory().ToUTF8());
}

TEST(Randomize, ReinitializesProcessingForTheFinalSettings) {
  // Notes the modulators and the first multiparameter as they are at each preparation. If the note
  // equals the state after a draw, the last preparation has seen the final settings and not a
  // stage on the way.
  class Adapter final : public TestedPlugin<ZAudioEffectPluginToAudioPluginAdapter> {
   public:
    // Finish must run while this class's override and its string still exist; in a base destructor
    // both would be gone.
    ~Adapter() override { Finish(); }
    std::string Describe() {
      ZXMLItem item("settings");
      for (ZLFO& modulator : Modulators) modulator.SaveTo(item.AddSubItem("LFO"));
      item.SetAttribute("Value", Get("MultiParameter 1"));
      return Text(item);
    }
    void PrepareEffect(double rate, int channels, int block) override {
      TestedPlugin::PrepareEffect(rate, channels, block);
      prepared = Describe();
    }
    std::string prepared;
  } adapter;
  // Both presets say "Left", so a channel mode taken over from either would show in the check for
  // LeftRight below.
  const PresetsFile file(adapter.Presets,
                         R"(<preset name="a" ChannelMode="Left"/><preset name="b" ChannelMode="Left"/>)");
  SetRandomState(1);
  for (int round = 0; round < 8; round++) {
    ASSERT_EQ(adapter.GenerateRandomSettingsSmart(), 2);
    EXPECT_TRUE(adapter.prepared == adapter.Describe()) << round;
    EXPECT_EQ(adapter.channelMode, ZChannelMode::LeftRight) << "a mix has none of its own";
  }
  adapter.MultiParameters[0].Name = "Drive";
  adapter.GenerateRandomSettingsForMultiParameters(1);
  EXPECT_TRUE(adapter.prepared == adapter.Describe());
}

TEST(Randomize, LeavesModulatorsOnWhenTheirPresetsAreDamaged) {
  TestAdapter adapter;
  const PresetsFile file(adapter.Modulators[0].Presets,
                         "<preset compressed='1'>0102</preset><preset compressed='1'>0304</preset>");
  adapter.Modulators[1].SwitchOn();
  adapter.Modulators[3].SwitchOn();
  EXPECT_THROW(adapter.RandomizeEnabledModulators(), ZException);
  // Modulators 1 and 3 were switched on, hence the odd indices. The exception must neither leave
  // them off nor switch on the others.
  for (const ZLFO& modulator : adapter.Modulators) EXPECT_EQ(modulator.Enabled.IsOn(), modulator.index % 2 == 1);
}

TEST(Randomize, ABankChangesNothingElse) {
  TestAdapter adapter;
  const std::string before = Text(Save(adapter));
  adapter.RandomizeBank(0, 0);
  // Puts the one drawn number back by hand. With the multiparameter's position restored as well,
  // the saved text can equal the first one only if the draw has touched nothing else.
  adapter.MultiParameters[0].GetFirst().Banks[0] = 0.5f;
  adapter.Set("MultiParameter 1", 0.5);
  EXPECT_TRUE(Text(Save(adapter)) == before);
  EXPECT_EQ(adapter.MIDIControllers.NoteControllers[5].MaxValue.value, 1);
}

TEST(Randomize, ABankLeavesOtherRangesAndAllHostParametersAlone) {
  TestAdapter adapter;
  ZMultiParameter& other = adapter.MultiParameters[1];
  // A second entry behind the one that is there from the start, so it is GetParameters()[1] below.
  // Its range is what the draw for the first multiparameter must leave alone.
  other.AddParameter(0, adapter.ID("Second"));
  std::vector<double> before;
  for (int i = 0; i < adapter.GetParameterCount(); i++) before.push_back(adapter.GetParameter(i));
  adapter.RandomizeBank(0, 0);
  before[adapter.ID("MultiParameter 1")] = 0;  // it stands on the new bank
  for (int i = 0; i < adapter.GetParameterCount(); i++)
    ASSERT_NEAR(adapter.GetParameter(i), before[i], 1e-6) << adapter.GetParameterID(i).ToUTF8();
  other.ApplyValue(false);
  EXPECT_EQ(other.GetParameters()[1]->Range.value, 1);
}

TEST(Randomize, HostHearsOfABankOnlyWhatHasChanged) {
  // The members are atomic because messages may arrive from the adapter's worker as well as from
  // the test's thread.
  struct Host final : TestHost {
    void SendAutomation(int identifier, double value) override {
      if (identifier == 1) second = value;
      told++;
    }
    std::atomic<double> second{0.3};
    std::atomic<int> told{0};
  } host;
  TestAdapter adapter;
  // The host above compares with a plain 1, so that number has to be the one of "Second".
  ASSERT_EQ(adapter.ID("Second"), 1);
  adapter.SetHost(&host);
  adapter.Set("Second", 0.3);
  // On the scale from 0 to 10 these are 0.9 and 0.8 for a host. If a preset tried during the draw
  // were reported, the check for 0.3 would fail.
  const PresetsFile file(adapter.Presets, "<preset parameterSecond='9'/><preset parameterSecond='8'/>");
  for (int round = 0; round < 8; round++) {
    adapter.TellHostOfChanges();
    adapter.RandomizeBank(0, 0);
    ASSERT_NEAR(host.second, 0.3, 1e-9);
  }
  host.told = 0;
  adapter.Set("MultiParameter 1", 0.5);
  adapter.RandomizeBank(0, 0);
  // Messages still waiting in the worker would otherwise be missed by the count.
  AwaitPosted(adapter.GetWorker());
  EXPECT_EQ(host.told, 1) << "it stands on the new bank";
}

TEST(Randomize, NoBlockHearsTheTrialsOfABank) {
  TestAdapter adapter;
  adapter.Set("First", 0.3);
  std::atomic<int> foreignBlocks{0};
  // Declared last, so it is stopped and joined before the counter and the adapter it uses are
  // gone.
  std::jthread audio([&](std::stop_token stop) {
    while (!stop.stop_requested()) {
      adapter.Run(16);
      // 0.3 is 3 on the record's scale. Run sets the count of calls to 0, so a block that did not
      // reach the effect is skipped here instead of being judged by an old value.
      if (adapter.Effect().calls > 0 && std::abs(adapter.Effect().heard[0].first - 3) > 1e-6) foreignBlocks++;
      std::this_thread::yield();
    }
  });
  for (int round = 0; round < 20; round++) adapter.RandomizeBank(0, 0);
  EXPECT_EQ(foreignBlocks, 0);
}

TEST(Randomize, MixesThePresetsOfGroupsAndGenerators) {
  struct Grouped final : TestEffect {
    Grouped() {
      // Takes the place of "Third"; "Fourth", at index 3, is then the record whose value shows
      // whether the group's presets were used.
      records[2] = MakeSwitchParameter("Group", "Group", "", groupSwitch);
      const ZString folder = ZModuleUser()->GetMakerDataPath();
      groupPresets.Setup(folder, "Group", *this, 2);
      signalPresets.Setup(folder, "Signal", [this](const ZStoreRecord&) { signalMixes++; });
      special[0] = {.model = ZSignalModel{&signal}, .name = "Signal", .presets = &signalPresets, .refreshPeriod = 2};
      information.specialRecords = special;
    }
    ZRelaxed<bool> groupSwitch;
    ZSignalGenerator signal;
    ZSpecialRecord special[1];
    ZPresetManagerPluginGroupBase groupPresets;
    ZPresetManagerBase signalPresets;
    int signalMixes = 0;
  };
  ZAudioEffectPluginToAudioPluginAdapter adapter;
  ASSERT_TRUE(adapter.Initialize("Test", "Tarnwell", ServeEffectInterface<Grouped>));
  auto& effect = static_cast<Grouped&>(*adapter.GetEffect());
  const PresetsFile signals(effect.signalPresets, "<preset/><preset/><preset/>"), groups(effect.groupPresets, "");
  // The three group presets are stored while the record is 9, and then it is set to 1. A 9 found
  // later can only have come from them.
  effect.records[3].Set(9);
  for (const char* name : {"a", "b", "c"}) effect.groupPresets.AddPreset(name);
  effect.records[3].Set(1);
  EXPECT_EQ(adapter.GenerateRandomSettingsSmart(), 0);  // without presets of the whole plug-in nothing is mixed
  EXPECT_EQ(effect.records[3].Get(), 1);

  const PresetsFile whole(adapter.Presets, "<preset/><preset/><preset/>");
  SetRandomState(1);
  for (int round = 0; round < 24; round++) ASSERT_GT(adapter.GenerateRandomSettingsSmart(), 0);
  EXPECT_EQ(effect.records[3].Get(), 9);
  // Between 4 and 20 of the 24 rounds may have loaded a mix for the generator: it happens often,
  // but not in every round.
  EXPECT_NEAR(effect.signalMixes, 12, 8);
}

TEST(HostPresets, AreTheTopLevelOfTheFileOrElseTheBuiltInOnes) {
  const auto namesOf = [](const ZHostPresetList& list) {
    std::string names;
    for (const ZXMLItem* preset : list.GetPresets()) names += preset->GetAttribute("name").ToUTF8();
    return names;
  };
  const std::string data = R"(<presets><preset name="x"/></presets>)";
  const std::string index = R"(<solution><resources><resource id="zpresets" offset="0" size=")" +
                            std::to_string(data.size()) + R"("/></resources></solution>)";
  // The image is three 32-bit numbers, the index and then the data. The second and third number
  // are the lengths of those two parts, and the resource's offset 0 counts from where the data
  // begins.
  const uint32_t header[] = {0, static_cast<uint32_t>(index.size()), static_cast<uint32_t>(data.size())};
  const std::string image = std::string(reinterpret_cast<const char*>(header), sizeof header) + index + data;
  ZResourceContainer resources;
  resources.LoadFromMemory({reinterpret_cast<const uint8_t*>(image.data()), image.size()});
  ZHostPresetList list;
  list.LoadBuiltInPresets(resources);
  // A file that does not exist must not empty the list, so the built-in "x" stays.
  list.LoadPresetList("/no/such/file.xml");
  EXPECT_EQ(namesOf(list), "x");

  TestAdapter first;
  // "b" lies in a folder, below the top level, and so is missing from the expected "ac".
  const PresetsFile file(first.Presets, R"(<preset name="a"/><folder><preset name="b"/></folder><preset name="c"/>)");
  list.LoadPresetList(first.Presets.GetPresetRootDirectory());
  EXPECT_EQ(namesOf(list), "ac");
  EXPECT_EQ(namesOf(TestAdapter().HostPresets), "ac");
}

}  // namespace
