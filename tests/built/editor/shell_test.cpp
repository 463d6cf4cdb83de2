// Slots, morphing, the clipboard and what is remembered, as a user works them in the built plug-in.

#include "tests/built/built_plugin.h"
#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"

namespace {

struct ShellScenarios : testing::TestWithParam<PluginFormat> {
  ShellScenarios() { StartHost(); }
  void StartHost() { editor.emplace(x, GetParam(), ZPoint{1200, 20}); }
  void SetGain(const std::string& decibels) { editor->TypeValue("GainOut", decibels); }
  void Command(const std::string& text) {
    editor->Click("/CaptionPanel/settings");
    editor->Choose(text);
  }
  /// The largest difference between a component of `color` and that of slot A, beside its letter.
  int GetSlotColorError(ZColor color) {
    const NativePoint point = editor->Find("container/presets/0").At(0.2, 0.5);
    const ZColor shown = editor->Screenshot().GetRow(point.y)[point.x];
    return std::max(
        {std::abs(shown.red - color.red), std::abs(shown.green - color.green), std::abs(shown.blue - color.blue)});
  }

  OwnHome home;
  VirtualDisplay x{VirtualDisplay::WindowManager::Absent, 2400, 1100};  // room for two editors
  std::optional<EditorDriver> editor;
};
BRENVIK_BOTH_FORMATS(ShellScenarios);

TEST_P(ShellScenarios, SlotsAreComparedAndMorphed) {
  SetGain("-12");
  editor->Click("container/presets/1");
  SetGain("-3");
  editor->Click("AH");
  EXPECT_NEAR(editor->MeasureGain(1000), -12, 0.01);
  editor->Click("AH");
  EXPECT_NEAR(editor->MeasureGain(1000), -3, 0.01);
  editor->Click("container/presets/3");
  SetGain("6");
  editor->Click("container/presets/0");
  ASSERT_TRUE(editor->Shows("GainOut", "-12.00 dB"));

  editor->Click("Morph");
  editor->ForgetEdits();
  editor->Drag(editor->Find("ABCDEditor").At(0.1, 0.2), {350, 350}, 10);
  EXPECT_TRUE(editor->WasEdited("Output gain"));
  EXPECT_NEAR(editor->MeasureGain(1000), 6, 0.01);
  editor->Click("ABCDEditor/okbutton");
  editor->Click("yesbutton");
  EXPECT_TRUE(editor->WaitUntil([&] { return editor->Find("container/presets/4").on; }));
  EXPECT_NEAR(editor->MeasureGain(1000), 6, 0.01);
  editor->Click("container/presets/0");
  EXPECT_NEAR(editor->MeasureGain(1000), -12, 0.01);
}

TEST_P(ShellScenarios, SettingsTravelToAnotherProcessAndBack) {
  // The other editor opens in the screen's corner and has the layout of ours.
  const NativeBox ours = x.GetBox(editor->session->window->GetHandle());
  const auto inOther = [&](const char* path) {
    const NativeBox box = editor->Find(path).box;
    return NativeBox{box.x - ours.x, box.y - ours.y, box.width, box.height};
  };
  const auto clickInOther = [&](const char* path) {
    const NativeBox box = inOther(path);
    x.Click({box.x + box.width / 2, box.y + box.height / 2});
  };
  const auto gainPicture = [&] { return x.GetPixels(inOther("GainOut")); };
  const auto freshGainPicture = (editor->Screenshot(), x.GetPixels(editor->Find("GainOut").box));
  const ChildProcess other({BuiltPlugin("host"), BuiltLibrary(), "--editor"});
  ASSERT_TRUE(editor->WaitUntil([&] { return gainPicture() == freshGainPicture; }));

  SetGain("-9");
  editor->Click("container/copy");
  clickInOther("container/paste");
  ASSERT_TRUE(editor->WaitUntil([&] { return gainPicture() != freshGainPicture; }));

  // From here on only the other process knows of those -9 dB.
  SetGain("0");
  editor->Click("container/copy");
  clickInOther("container/copy");
  ASSERT_TRUE(editor->WaitUntil([&] {
    editor->Click("container/paste");
    return editor->Find("GainOut").text == "-9.00 dB";
  }));
  EXPECT_NEAR(editor->MeasureGain(1000), -9, 0.01);
}

TEST_P(ShellScenarios, AllIsAsItWasLeftAfterReopeningEditorAndHost) {
  const int knobHeight = editor->Find("GainOut").box.height;
  EXPECT_LE(GetSlotColorError({0xF9, 0xA0, 0x02}), 2);
  SetGain("-6");
  editor->Click("ChannelMode");
  editor->Choose("Side");
  editor->Click(editor->Find("upsampling").At(0.2));
  editor->Choose("2x");
  Command("Sliders");
  ASSERT_TRUE(editor->WaitUntil([&] { return editor->Find("GainOut").box.height < knobHeight; }));
  ASSERT_TRUE(editor->WaitUntil([&] {
    return x.GetBox(editor->session->window->GetHandle()).width == editor->Inspect().front().box.width;
  })) << "the host follows the new size";
  Command("Style");
  editor->Click("maincoloreditor0");
  editor->Click(editor->Find("hex").At(0.6));
  for (int i = 0; i < 8; i++) editor->Key("BackSpace");
  editor->Type("2060ff");
  editor->Click("buttonok");
  editor->Click("ZBaseStyleConfiguration/ok");
  ASSERT_TRUE(editor->IsGone("ZBaseStyleConfiguration"));

  const auto expectAsLeft = [&](const char* when) {
    SCOPED_TRACE(when);
    EXPECT_TRUE(editor->Shows("ChannelMode", "S"));
    EXPECT_TRUE(editor->Shows("upsampling", "2x"));
    EXPECT_TRUE(editor->Shows("GainOut", "-6.00 dB"));
    EXPECT_LT(editor->Find("GainOut").box.height, knobHeight);
    EXPECT_LE(GetSlotColorError({0x20, 0x60, 0xFF}), 2);
    EXPECT_GT(editor->plugin->GetLatency(), 0);
    EXPECT_NEAR(editor->MeasureGain(1000), 0, 0.05) << "a sound that is the same on both channels has no side";
  };
  expectAsLeft("at once");
  editor->Close();
  editor->Open();
  expectAsLeft("in a new editor");

  const std::vector<uint8_t> project = editor->plugin->SaveState();
  editor.reset();
  StartHost();
  ASSERT_TRUE(editor->session->player->BetweenBlocks([&] { return editor->plugin->LoadState(project); }));
  expectAsLeft("in a new host");
}

}  // namespace
