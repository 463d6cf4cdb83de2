// Presets of the built plug-in, with mouse and keys alone.

#include <filesystem>

#include "tests/built/built_plugin.h"
#include "tests/support/driver/editor_driver.h"

namespace {

namespace fs = std::filesystem;

// Takes a preset from saving through replacing, renaming and export to its import by a second
// user. StartAs ends the running instance, points HOME at that user's folder and only then starts
// a new one, so it has to come before any use of editor. TypeOver and EnterName then work on that
// instance. The destructor also ends the editor before it restores HOME and deletes the folders.
class Presets : public testing::TestWithParam<PluginFormat> {
 protected:
  ~Presets() override {
    editor.reset();
    setenv("HOME", commonHome.c_str(), 1);
    fs::remove_all(homes);
  }

  /// Ends the instance, and starts a new one for a user who has never had the plug-in.
  void StartAs(const char* user) {
    editor.reset();
    fs::create_directories(homes / user);
    setenv("HOME", (homes / user).c_str(), 1);
    editor.emplace(x, GetParam());
  }
  /// Types over the text of an edit that has the focus.
  void TypeOver(const std::string& text) {
    {
      // The scope lets go of Control before the typing, or the letters would arrive as shortcuts.
      const auto ctrl = editor->Hold("Control_L");
      editor->Key("a");
    }
    editor->Type(text);
  }
  void EnterName(const std::string& button, const std::string& name) {
    editor->Click(button);
    editor->Find("Editor");
    TypeOver(name);
    editor->Key("Return");
    // A failed ASSERT leaves this helper alone; the calling test goes on.
    ASSERT_TRUE(editor->IsGone("Editor"));
  }

  // Read before StartAs changes HOME. The second path is built from the first, so their order
  // counts.
  const fs::path commonHome = getenv("HOME"), homes = commonHome / "homes";
  VirtualDisplay x{VirtualDisplay::WindowManager::Openbox};
  std::optional<EditorDriver> editor;
};
BRENVIK_BOTH_FORMATS(Presets);

TEST_P(Presets, SoundSurvivesSavingExportAndImportInAnotherHome) {
  StartAs("ann");
  editor->Click("presetbutton");
  EnterName("tree/add", "drums");
  EnterName("listbox/add", "kick");
  ASSERT_TRUE(editor->IsGone("listbox"));

  // The preset was saved at 0 dB; replacing it must store -6 dB, the value expected after the
  // import.
  editor->Automate("Output gain", "-6 dB");
  editor->Click("presetbutton");
  editor->Click("listbox/replace");
  editor->Click("yesbutton");
  ASSERT_TRUE(editor->IsGone("listbox"));

  editor->Click("presetbutton");
  EnterName("tree/rename", "beats");
  editor->SaveScreenshot("presets");
  editor->Click("tree/export");
  editor->Click("filename");
  TypeOver("beats");
  editor->SaveScreenshot("presets-export");
  editor->Click("ExportPresets/ok");
  ASSERT_TRUE(editor->WaitUntil([&] { return fs::exists(homes / "ann/beats.zpresets"); }));

  StartAs("bob");
  fs::copy(homes / "ann/beats.zpresets", homes / "bob");
  // Bob starts at 0 dB, so the -6 dB further down can only come from the preset.
  EXPECT_NEAR(editor->MeasureGain(1000), 0, 0.01);
  editor->Click("presetbutton");
  EXPECT_FALSE(editor->Find("listbox/load").enabled);
  editor->Click("tree/import");
  editor->Choose("beats");
  editor->Click("ExportPresets/ok");
  editor->Click("yesbutton");
  EXPECT_TRUE(editor->Shows("listbox/0", "kick"));
  editor->ForgetEdits();
  editor->Click("listbox/load");
  EXPECT_TRUE(editor->WasEdited("Output gain"));
  EXPECT_TRUE(editor->Shows("GainOut", "-6.00 dB"));
  EXPECT_NEAR(editor->MeasureGain(1000), -6, 0.01);

  // Moves the gain away from -6 dB, so that the double click has something to bring back.
  editor->Automate("Output gain", "-3 dB");
  EXPECT_TRUE(editor->Shows("GainOut", "-3.00 dB"));
  editor->DoubleClick("listbox/0");
  EXPECT_TRUE(editor->Shows("GainOut", "-6.00 dB"));
}

}  // namespace
