/*
 * Checks settings that are kept in an XML file, using a temporary user data folder in place of the
 * real one. A test either goes through the setters and getters, or writes the file behind the
 * object's back and looks at what the getters make of it. One configuration object serves a whole
 * test, so it has to notice each time the file has been replaced. The later tests cover damaged
 * files, writes from several threads and places where no file can be made.
 */
#include "plugin/base/configuration.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "platform/folders.h"

namespace fs = std::filesystem;

namespace {

/// The user's data, in a folder of its own.
struct UserData {
  UserData() { SetKnownFolder(KnownFolder::UserData, folder.string()); }
  ~UserData() {
    SetKnownFolder(KnownFolder::UserData, {});
    fs::remove_all(folder);
  }
  // The random number keeps test runs that share the temporary folder out of each other's files.
  const fs::path folder = fs::temp_directory_path() / ("configuration_test_" + std::to_string(std::random_device()()));
};

}  // namespace

class Configuration : public testing::Test {
 protected:
  // The temporary stream is closed at the end of the statement, so the text is in the file before
  // the next call reads it. It replaces the old content but creates no folders.
  void WriteGlobal(const std::string& text) { std::ofstream(globalFile) << text; }

  // Stays the first member: the user data folder is then redirected before the module and the
  // configuration are built, and restored after both are gone.
  UserData data;
  ZModuleUser module{"Test"};
  ZConfiguration configuration{*module};
  const fs::path globalFile = data.folder / "Tarnwell/Test/GlobalConfiguration.xml";
};

TEST_F(Configuration, Defaults) {
  for (const char* content : {"", "no XML", "<Configuration", "<Configuration/>"}) {
    if (*content) WriteGlobal(content);
    EXPECT_FALSE(configuration.GetSurround());
    EXPECT_TRUE(configuration.GetConfirmationEnabled());
    EXPECT_TRUE(configuration.GetTabletMode(true));
    EXPECT_EQ(configuration.GetDefaultSize("Test"), ZPoint{});
    EXPECT_EQ(configuration.GetEditorMode(ZEditorMode::Knobs), ZEditorMode::Knobs);
    EXPECT_FALSE(configuration.GetDefaultSettings());
  }
}

TEST_F(Configuration, KeepsSettings) {
  ZXMLItem settings("Settings");
  settings.SetAttribute("Gain", 0.5);
  configuration.SetDefaultSettings(settings);
  // The space is dropped from the name, since an XML attribute name cannot hold one. The size is
  // therefore found under "MyPlug-in" as well.
  configuration.SetDefaultSize("My Plug-in", {750, 600});
  configuration.SetDefaultSize("Other", {1, 2});
  configuration.SetEditorMode(ZEditorMode::Buttons);
  configuration.SetSurround(true);
  EXPECT_TRUE(configuration.GetSurround());
  EXPECT_EQ(configuration.GetDefaultSize("MyPlug-in"), (ZPoint{750, 600}));
  EXPECT_EQ(configuration.GetEditorMode(ZEditorMode::Sliders), ZEditorMode::Buttons);
  EXPECT_EQ(configuration.GetDefaultSettings()->GetAttribute("Gain"), "0.5");
  configuration.ResetDefaultSize("Other");
  EXPECT_EQ(configuration.GetDefaultSize("Other"), ZPoint{});
  EXPECT_EQ(configuration.global.GetAttribute("DefaultSizeMyPlug-in"), "750,600");
}

TEST_F(Configuration, ReadsWhatOthersWrote) {
  // Names and modes match in either case, and a size may be split by a semicolon or a comma.
  // Numbers are clamped: -5 becomes 0 and 99999999 becomes 0x7FFF.
  struct {
    const char* attributes;
    ZPoint size;
    ZEditorMode mode;
  } cases[] = {
      {"DefaultSizeTest='640;480' editormode=KNOBS", {640, 480}, ZEditorMode::Knobs},
      {"DefaultSizeTest=-5,99999999 EditorMode=unknown", {0, 0x7FFF}, ZEditorMode::Sliders},
      {"DefaultSizeTest=x EditorMode=\"\"", {0, 0}, ZEditorMode::Sliders},
  };
  for (auto& c : cases) {
    std::string text = std::string("<Configuration ") + c.attributes + "/>";
    std::replace(text.begin(), text.end(), '\'', '"');
    WriteGlobal(text);
    EXPECT_EQ(configuration.GetDefaultSize("Test"), c.size) << c.attributes;
    // The fallback Buttons is for a missing attribute. One that is present but unreadable gives
    // Sliders.
    EXPECT_EQ(configuration.GetEditorMode(ZEditorMode::Buttons), c.mode) << c.attributes;
  }
}

TEST_F(Configuration, KeepsADamagedFile) {
  for (const char* content : {"<Configuration EditorMode=\"Knobs", "<Configuration EditorMode=\"Knobs\"><a"}) {
    WriteGlobal(content);
    configuration.SetDefaultSize("Test", {3, 4});
    EXPECT_EQ(configuration.GetDefaultSize("Test"), (ZPoint{3, 4}));
    bool kept = false;
    for (const auto& file : fs::directory_iterator(globalFile.parent_path())) {
      std::ifstream stream(file.path());
      // Compares whole contents, as any file name will do for the kept copy.
      kept |= std::string(std::istreambuf_iterator<char>(stream), {}) == content;
    }
    EXPECT_TRUE(kept) << content;
  }
  // Cut behind what can be read: that much stays, and the file, too.
  WriteGlobal("<Configuration EditorMode=\"Knobs\"><a>");
  configuration.SetSurround(true);
  configuration.SetDefaultSize("Test", {5, 6});
  EXPECT_EQ(configuration.GetEditorMode(ZEditorMode::Sliders), ZEditorMode::Knobs);
  // The two rounds of the loop have each set a damaged file aside, so this is the third.
  EXPECT_TRUE(fs::exists(globalFile.parent_path() / "GlobalConfiguration damaged 3.xml"));
}

TEST_F(Configuration, LosesNoChange) {
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; t++)
    threads.emplace_back([&, t] {
      // All 40 names differ. If loading, changing and saving were not one step, a thread could
      // write back a document that lacks another's attribute, and fewer would remain.
      for (int i = 0; i < 10; i++) configuration.global.SetAttribute(Format("a{0}_{1}", t, i), i);
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(configuration.global.Load().GetAttributes().size(), 40u);
}

TEST_F(Configuration, FailsWhereNothingCanBeWritten) {
  configuration.SetSurround(true);
  const ZConfigurationFile nowhere(""), missing(ZString::FromUTF8((data.folder / "no/folder.xml").string()));
  // Writing reports the failure by an exception, whereas reading quietly gives the fallback.
  for (const ZConfigurationFile* file : {&nowhere, &missing}) {
    EXPECT_THROW(file->SetAttribute("a", 1), ZException);
    EXPECT_EQ(file->GetAttribute("a", "none"), "none");
  }
}
