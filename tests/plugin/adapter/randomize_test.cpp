#include <gtest/gtest.h>

#include <set>

#include "core/random.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

TEST(Randomize, GivesModulatorsTargetsOfTheSound) {
  TestAdapter adapter;
  std::set<int> running;
  std::set<size_t> targets;
  SetRandomState(1);
  for (int round = 0; round < 40; round++) {
    adapter.RandomizeModulators();
    int count = 0;
    for (const ZLFO& modulator : adapter.Modulators) {
      if (!modulator.Enabled.IsOn()) continue;
      EXPECT_EQ(modulator.index, count++);
      std::set<int> different;
      for (const auto& entry : modulator.GetParameters()) {
        different.insert(entry->ParameterID);
        EXPECT_TRUE(entry->ParameterEnabled);
        EXPECT_LT(entry->ParameterID, 5) << entry->ParameterName.ToUTF8();  // the effect's own
      }
      EXPECT_EQ(different.size(), modulator.GetParameters().size());
      targets.insert(different.size());
    }
    running.insert(count);
    adapter.Run(64);
  }
  EXPECT_EQ(running, (std::set{0, 1, 2, 3}));
  EXPECT_EQ(targets, (std::set<size_t>{1, 2, 3}));

  // What they have moved comes back.
  TestAdapter fresh;
  for (ZLFO& modulator : adapter.Modulators) modulator.SwitchOff();
  for (const char* name : {"First", "Second", "Third", "Fourth"}) EXPECT_EQ(adapter.Get(name), fresh.Get(name)) << name;
}

TEST(Randomize, MovesSettings) {
  TestAdapter adapter;
  adapter.GenerateRandomSettings(0.1);
  for (const char* name : {"First", "Second", "Third", "Fourth"}) {
    EXPECT_NE(adapter.Get(name), 0.5) << name;
    EXPECT_NEAR(adapter.Get(name), 0.5, 0.1) << name;
  }
  for (const ZLFO& modulator : adapter.Modulators) EXPECT_FALSE(modulator.Enabled.IsOn());

  adapter.MultiParameters[1].Name = "Drive";
  adapter.GenerateRandomSettingsForMultiParameters(1);
  EXPECT_EQ(adapter.Get("MultiParameter 1"), 0.5);
  EXPECT_NE(adapter.Get("MultiParameter 2"), 0.5);

  EXPECT_EQ(adapter.GenerateRandomSettingsSmart(), 0);  // without presets
  adapter.Presets.AddPreset("A");
  adapter.Presets.AddPreset("B");
  EXPECT_EQ(adapter.GenerateRandomSettingsSmart(), 2);
  std::filesystem::remove(adapter.Presets.GetPresetRootDirectory().ToUTF8());
}

}  // namespace
