// Presets of the built plug-in, with mouse and keys alone.

#include <filesystem>

#include "tests/built/built_plugin.h"
#include "tests/support/driver/editor_driver.h"

namespace {

struct Presets : BuiltEditorTest {
  Presets() : BuiltEditorTest(VirtualDisplay::WindowManager::Openbox) {}
  ~Presets() override {
    for (const char* extension : {"presets.xml", ".zpresets"})
      for (const auto& file : FindAtHome(extension)) std::filesystem::remove(file);
  }

  /// Types over the text of an edit that has the focus.
  void TypeOver(const std::string& text) {
    {
      const auto ctrl = editor.Hold("Control_L");
      editor.Key("a");
    }
    editor.Type(text);
  }
  void EnterName(const std::string& button, const std::string& name) {
    editor.Click(button);
    editor.Find("Editor");
    TypeOver(name);
    editor.Key("Return");
    ASSERT_TRUE(editor.IsGone("Editor"));
  }
  static std::vector<std::filesystem::path> FindAtHome(const std::string& extension) {
    std::vector<std::filesystem::path> found;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(getenv("HOME")))
      if (entry.path().string().ends_with(extension)) found.push_back(entry.path());
    return found;
  }
};
BRENVIK_BOTH_FORMATS(Presets);

TEST_P(Presets, SoundSurvivesSavingExportAndImport) {
  editor.Click("presetbutton");
  EnterName("tree/add", "drums");
  EnterName("listbox/add", "kick");
  ASSERT_TRUE(editor.IsGone("listbox"));

  editor.Automate("Output gain", "-6 dB");
  editor.Click("presetbutton");
  editor.Click("listbox/replace");
  editor.Click("yesbutton");
  ASSERT_TRUE(editor.IsGone("listbox"));

  editor.Click("presetbutton");
  EnterName("tree/rename", "beats");
  editor.SaveScreenshot("presets");
  editor.Click("tree/export");
  editor.Click("DirectoryTree/2");  // "Home"
  editor.Click("filename");
  TypeOver("beats");
  editor.SaveScreenshot("presets-export");
  editor.Click("ExportPresets/ok");
  ASSERT_TRUE(editor.WaitUntil([] { return !FindAtHome("beats.zpresets").empty(); }));
  editor.Click("closebutton");

  // Only the exported file is left.
  for (const auto& file : FindAtHome("presets.xml")) std::filesystem::remove(file);
  editor.Automate("Output gain", "0 dB");
  editor.Click("presetbutton");
  editor.Click("tree/import");
  editor.Choose("beats");
  editor.Click("ExportPresets/ok");
  editor.Click("yesbutton");
  EXPECT_TRUE(editor.Shows("listbox/0", "kick"));
  editor.ForgetEdits();
  editor.Click("listbox/load");
  EXPECT_TRUE(editor.WasEdited("Output gain"));
  EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
  EXPECT_NEAR(editor.MeasureGain(1000), -6, 0.01);

  editor.Automate("Output gain", "-3 dB");
  EXPECT_TRUE(editor.Shows("GainOut", "-3.00 dB"));
  editor.DoubleClick("listbox/0");
  EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
}

}  // namespace
