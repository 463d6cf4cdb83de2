/*
 * Drives a preset manager through its file in a folder that belongs to one test. The manager
 * reaches the object through a callback that moves a single string, so value tells which preset
 * was loaded last or what will be stored next. Many tests rewrite Testpresets.xml between two
 * calls and expect the next call to go by the new content. Those on older files put one into the
 * parent folder and check what is merged, what is renamed and what stays untouched.
 */
#include "plugin/presets/preset_manager.h"

#include <set>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "plugin/presets/preset_mix.h"
#include "tests/plugin/presets/presets_folder.h"

namespace {

/// An object with one setting.
class PresetManager : public testing::Test {
 protected:
  PresetManager() {
    // The same callback serves both directions: it writes value into the item when the record is
    // for saving, and otherwise reads it from there.
    manager.Setup(folder.Path(), "Test", [this](const ZStoreRecord& record) {
      if (record.saving)
        record.item.SetAttribute("value", value);
      else
        value = record.item.GetAttribute("value");
    });
  }
  // Declared before the manager, so the directory exists when Setup gets its path and is removed
  // only after the manager is gone.
  PresetsFolder folder;
  ZPresetManagerBase manager;
  ZString value = "own";
};

// A folder's own presets come first, so the positions are 0 for a, 1 for c and 2 for b.
constexpr const char* Three =
    "<p><preset name='A' value='a'/><Directory Name='D'><preset name='B' value='b'/>"
    "</Directory><preset name='C' value='c'/></p>";

TEST_F(PresetManager, StepsRound) {
  EXPECT_FALSE(manager.LoadNextPreset(1));
  folder.Write("Testpresets.xml", Three);
  // The sum of position and step wraps round the three presets, also from positions outside the
  // list: 7 + 1 = 8 leaves 2, and -1 - 1 = -2 becomes 1. The two extremes would overflow if the
  // sum were made in 32 bits.
  struct {
    int from, step;
    const char* loaded;
    int position;
  } cases[] = {{0, -1, "b", 2}, {2, 1, "a", 0},   {0, 1, "c", 1},          {7, 1, "b", 2},
               {-1, 1, "a", 0}, {-1, -1, "c", 1}, {INT32_MIN, -1, "a", 0}, {INT32_MAX, 1, "b", 2}};
  for (auto& c : cases) {
    manager.CurrentIndex = c.from;
    EXPECT_TRUE(manager.LoadNextPreset(c.step));
    EXPECT_EQ(value, c.loaded) << c.from;
    EXPECT_EQ(manager.CurrentIndex, c.position) << c.from;
  }
  // 38 leaves 2 when divided by the three presets, which is the position of b.
  SetRandomState(0);  // the first number is 38
  EXPECT_TRUE(manager.LoadRandomPreset());
  EXPECT_EQ(value, "b");
  // Unlike a step, a position outside the list is refused rather than wrapped, and the current one
  // stays.
  for (int position : {-1, 3}) EXPECT_FALSE(manager.LoadPresetAt(position));
  EXPECT_EQ(manager.CurrentIndex, 2);
}

TEST_F(PresetManager, KeepsTheObjectWhenAPresetIsDamaged) {
  folder.Write("Testpresets.xml", "<p><preset name='A' compressed='1'>78DA</preset></p>");
  // A preset that can't be unpacked throws, while a file that is no XML merely counts as one
  // without presets. In both cases the callback must not have touched value.
  EXPECT_THROW(manager.LoadNextPreset(1), ZException);
  folder.Write("Testpresets.xml", "no XML");
  EXPECT_FALSE(manager.LoadNextPreset(1));
  EXPECT_EQ(manager.CountPresets(), 0);
  EXPECT_EQ(value, "own");
}

TEST_F(PresetManager, AddsAndReplaces) {
  manager.AddPreset("First");
  value = "second";
  // An empty name is accepted and still adds a preset.
  manager.AddPreset("");
  EXPECT_EQ(manager.CountPresets(), 2);
  EXPECT_TRUE(manager.LoadPresetAt(0));
  EXPECT_EQ(value, "own");
  value = "new";
  // Replaces the preset at position 0, where the load has left CurrentIndex. Its name has to
  // survive, which the search for "First" checks.
  EXPECT_TRUE(manager.ReplaceCurrentPreset());
  // Cleared so that "new" can only come from the file.
  value = "";
  EXPECT_TRUE(manager.LoadPresetAt(0));
  EXPECT_EQ(value, "new");
  EXPECT_NE(folder.Read("Testpresets.xml").find("First"), std::string::npos);
  manager.CurrentIndex = 5;
  EXPECT_FALSE(manager.ReplaceCurrentPreset());
}

TEST_F(PresetManager, FollowsItsPresetWhenOthersChangeTheFile) {
  // The folder's name holds a slash and a percent sign, so a path made of names has to cope with
  // both.
  const auto write = [this](const std::string& first) {
    folder.Write("Testpresets.xml", "<p>" + first +
                                        "<Directory Name='a/b%'><preset name='Lead' value='l'/>"
                                        "<preset name='Pad' value='p'/></Directory></p>");
  };
  const std::string bass = "<preset name='Bass' value='b'/>";
  write(bass);
  // With Bass in front, Lead is at 1. Once Bass is gone it is at 0, and replacing must still hit
  // Lead: the next step gives Pad, and the one after that wraps round to Lead with its new value.
  ASSERT_TRUE(manager.LoadPresetAt(1));
  ZXMLItem project("project");
  manager.StoreCurrentPreset({true, project});
  write("");
  value = "new";
  EXPECT_TRUE(manager.ReplaceCurrentPreset());
  EXPECT_TRUE(manager.LoadNextPreset(1));
  EXPECT_EQ(value, "p");
  EXPECT_TRUE(manager.LoadNextPreset(1));
  EXPECT_EQ(value, "new");

  write(bass + bass);
  // Reads the position back from the project. It was stored when Lead was at 1, but two basses now
  // precede the folder, so Lead is found at 2 by its path.
  manager.StoreCurrentPreset({false, project});
  EXPECT_EQ(manager.FindCurrentPreset(manager.OpenDocument().Root()), 2);
  // The folder with Lead is gone. The position alone would now point at a Bass, so nothing is
  // found and nothing is overwritten.
  folder.Write("Testpresets.xml", "<p>" + bass + bass + "</p>");
  EXPECT_EQ(manager.FindCurrentPreset(manager.OpenDocument().Root()), -1);
  EXPECT_FALSE(manager.ReplaceCurrentPreset());

  project.RemoveAttribute("CurrentPresetPath");  // as older versions have written it
  // Without the path only the stored position 1 is left to go by, whatever preset is there now.
  manager.StoreCurrentPreset({false, project});
  EXPECT_EQ(manager.FindCurrentPreset(manager.OpenDocument().Root()), 1);
}

TEST_F(PresetManager, TakesOverWhatOlderVersionsLeft) {
  folder.Write("../Testpresets.xml", Three);
  EXPECT_EQ(manager.CountPresets(), 0);  // not before there is a new file
  manager.AddPreset("New");
  // The new one and the three from the older file.
  EXPECT_EQ(manager.CountPresets(), 4);
  struct {
    const char* present;
    // When all three could be taken over, the older file simply goes. When c is there already, C
    // is not taken, and the older file is kept under another name because it still holds something
    // that the new one lacks.
    int count, merged;
  } cases[] = {{"<p/>", 3, 0}, {"<p><preset name='c'/></p>", 3, 1}};
  for (auto& c : cases) {
    folder.Write("../Testpresets.xml", Three);
    folder.Write("Testpresets.xml", c.present);
    ZPresetManagerBase next;
    next.Setup(folder.Path(), "Test", [](const ZStoreRecord&) {});
    EXPECT_EQ(next.CountPresets(), c.count);
    EXPECT_FALSE(std::filesystem::exists(folder.path / "../Testpresets.xml"));
    EXPECT_EQ(std::filesystem::exists(folder.path / "../Testpresets.xml.merged"), c.merged);
  }
}

TEST_F(PresetManager, TakingOverSparesFilesThatAreCut) {
  // The closing tag is missing. Quoted is needed here because Read returns the text with the
  // quotes that Write has put in.
  const std::string cut = Quoted("<p><preset name='X'/><preset name='Y'/>");
  folder.Write("../Testpresets.xml", Three);
  folder.Write("Testpresets.xml", cut);
  // The new file is the damaged one: merging would write it anew and lose what could not be read,
  // so both files must stay as they are.
  manager.CountPresets();
  EXPECT_EQ(folder.Read("Testpresets.xml"), cut);
  EXPECT_EQ(folder.Read("../Testpresets.xml"), Quoted(Three));

  folder.Write("../Testpresets.xml", cut);
  folder.Write("Testpresets.xml", Three);
  ZPresetManagerBase next;
  next.Setup(folder.Path(), "Test", [](const ZStoreRecord&) {});
  // Here the older file is cut. X and Y can still be read and join the three, and the cut file is
  // kept as it was.
  EXPECT_EQ(next.CountPresets(), 5);
  EXPECT_EQ(folder.Read("../Testpresets.xml.merged"), cut);

  // An older version that is still in use has made another one.
  folder.Write("../Testpresets.xml", Three);
  ZPresetManagerBase third;
  third.Setup(folder.Path(), "Test", [](const ZStoreRecord&) {});
  // All three names are known by now, so the count stays at 5. The name for the kept file is
  // taken, so a number is added instead of overwriting the earlier one.
  EXPECT_EQ(third.CountPresets(), 5);
  EXPECT_EQ(folder.Read("../Testpresets.xml.merged"), cut);
  EXPECT_EQ(folder.Read("../Testpresets.xml.merged 2"), Quoted(Three));
}

TEST_F(PresetManager, MixesPresets) {
  const auto presets = [](int count) {
    std::string text;
    for (int i = 0; i < count; i++) text += "<preset name='x' value='" + std::to_string(i) + "'/>";
    return text;
  };
  const auto randomizer = [&](const char* name, int count) {
    return std::string("<Directory Name='") + name + "'>" + presets(count) + "</Directory>";
  };
  // The weight is the number of presets to choose from, or its square for "Randomizer Multi": 20
  // presets give 400. With both folders either may be chosen, hence 4 or 9. A randomizer folder
  // with a single preset gives 0 and does not fall back on the others. Inside another folder the
  // name means nothing, so 4 + 2 = 6 presets take part.
  struct {
    std::string content;
    std::set<int> weights;
  } cases[] = {
      {"", {0}},
      {presets(1), {0}},
      {presets(3), {3}},
      {presets(3) + randomizer("randomizer", 1), {0}},
      {presets(3) + randomizer("Randomizer Multi", 20), {400}},
      {presets(3) + randomizer("Randomizer", 4) + randomizer("Randomizer Multi", 3), {4, 9}},
      {"<Directory Name='x'>" + randomizer("Randomizer", 4) + "</Directory>" + presets(2), {6}},
  };
  for (auto& c : cases) {
    folder.Write("Testpresets.xml", "<p>" + c.content + "</p>");
    // The choice is random, so each content gets several rounds, and any listed weight will do.
    for (int i = 0; i < 20; i++) {
      value = "own";
      const int weight = manager.ApplyRandomPresetMix();
      EXPECT_TRUE(c.weights.contains(weight)) << weight << c.content;
      // A weight of 0 has to mean that the object was left alone.
      EXPECT_EQ(value == "own", weight == 0);
    }
  }
  ZRelaxed<int> index{1};
  ZPresetManagerBase other(&index);
  // This callback moves the shared index while settings are applied, as an object might; the mix
  // has to put back the 1.
  other.Setup(folder.Path(), "Test", [&](const ZStoreRecord&) { index = 0; });
  EXPECT_GT(other.ApplyRandomPresetMix(), 0);
  EXPECT_EQ(index, 1) << "the arrows step on from the preset that was loaded last";

  const ZPresetMix mix(Parse("<p>" + presets(2) + "</p>"));
  EXPECT_EQ(mix.settings.FindSubItem("ActivePreset")->GetAttribute("Edit"), "1");
}

}  // namespace
