/*
 * Writes small preset files, constructs adapters and checks which active presets they offer, what
 * choosing one changes, and what new instances start with. The files have to be there before the
 * adapter under test is constructed, since its list is looked at without any further call. Files
 * and folders are shared by the whole process, so the tests remove or reset what they have
 * changed.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "core/base/exception.h"
#include "platform/folders.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

/// A file of active presets, for instances made from now on.
struct ActivePresetsFile {
  explicit ActivePresetsFile(const std::string& text,
                             const std::string& folder = ZModuleUser()->GetMakerDataPath().ToUTF8() + "/")
      : path(folder + "Testpresets.active") {
    // The stream is a temporary: it closes the file at the end of this statement, before an
    // adapter can read it.
    std::ofstream(path) << text;
  }
  ~ActivePresetsFile() { std::filesystem::remove(path); }
  const std::string path;
};

// Text that breaks off gives no presets at all, not even x, which was complete. A preset without a
// name keeps its place, with the bare prefix as its name.
TEST(ActivePresets, AreOfferedInTheFilesOrder) {
  struct {
    const char *file, *names;
  } cases[] = {
      {R"(<p NamePrefix="P"><preset Name="x"/><other/><preset Name="y"/><preset/></p>)", "Px Py P "},
      {R"(<p><preset Name="x"/><preset Name="y">78DA)", ""},
      {R"(<p><preset Name="x"/><pres)", ""},
      {"", ""},
  };
  for (auto& c : cases) {
    ActivePresetsFile file(c.file);
    TestAdapter adapter;
    std::string names;
    for (auto& preset : adapter.ActivePresets.GetRecords()) names += preset.Name.ToUTF8() + " ";
    EXPECT_EQ(names, c.names) << c.file;
    EXPECT_TRUE(adapter.ActivePresets.Edit);
  }
}

// The host's current folder is no place for the user's files.
TEST(ActivePresets, NeedAPlaceForUserData) {
  ActivePresetsFile file("<p><preset/></p>", "");
  SetKnownFolder(KnownFolder::UserData, "");
  {
    TestAdapter adapter;
    EXPECT_TRUE(adapter.ActivePresets.GetRecords().empty());
    EXPECT_TRUE(adapter.Presets.GetPresetRootDirectory().IsEmpty());
    EXPECT_THROW(adapter.Presets.AddPreset("x"), ZException);
    EXPECT_THROW(adapter.SetDefaultSettingsToCurrent(), ZException);
  }
  SetKnownFolder(KnownFolder::UserData, {});
}

TEST(ActivePresets, ReplaceTheSettings) {
  TestAdapter source;
  source.Set("First", 0.25);
  source.MultiParameters[2].Name = "Drive";
  ZXMLItem settings("settings");
  source.SaveTo(settings);
  // The first preset has no content, so loading it throws; numbers outside the list, -1 and 2, are
  // ignored instead.
  ActivePresetsFile file("<p><preset/><preset>" + settings.ToHexText(true).ToUTF8() + "</preset></p>");

  TestAdapter adapter;
  EXPECT_THROW(adapter.LoadActivePreset(0), ZException);
  for (int outside : {-1, 2}) adapter.LoadActivePreset(outside);
  EXPECT_EQ(adapter.Get("First"), 0.5);
  EXPECT_TRUE(adapter.ActivePresets.Edit);

  adapter.LoadActivePreset(1);
  EXPECT_NEAR(adapter.Get("First"), 0.25, 1e-9);
  EXPECT_EQ(adapter.MIDIControllers.Controllers[1].ParameterName.ToUTF8().find("MultiParameter 3") != std::string::npos,
            true);
  ZXMLItem state = Save(adapter);
  EXPECT_EQ(state.FindSubItem("ActivePreset")->GetAttribute("CurrentActivePreset"), "1");
  EXPECT_EQ(state.FindSubItem("ActivePreset")->GetAttribute("Edit"), "0");
  // Without this item a state turns editing on again but leaves the number of the chosen preset
  // alone.
  state.RemoveSubItems("ActivePreset");
  Load(adapter, state);
  EXPECT_TRUE(adapter.ActivePresets.Edit);
  EXPECT_EQ(adapter.ActivePresets.CurrentActivePreset, 1);
}

TEST(DefaultSettings, AreWhatNewInstancesStartWith) {
  std::string expected;
  {
    TestAdapter adapter;
    adapter.Set("Second", 0.75);
    adapter.SetBypass(true);
    adapter.SetDefaultSettingsToCurrent();
    adapter.SetBypass(false);  // not that
    expected = Text(Save(adapter));
  }
  EXPECT_EQ(Text(Save(*std::make_unique<TestAdapter>())), expected);
  // Left in place, these defaults would reach the instances of later tests.
  std::filesystem::remove(ZModuleUser()->GetModuleDataPath().ToUTF8() + "/GlobalConfiguration.xml");
}

}  // namespace
