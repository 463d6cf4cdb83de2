// Slots, morphing, the clipboard, the editor's size and what is remembered, as a user works them in the built plug-in.

#include <thread>

#include "tests/built/built_plugin.h"
#include "tests/built/own_home.h"
#include "tests/dsp/signals.h"
#include "tests/support/driver/editor_driver.h"

namespace {

/// Runs bursts of noise through a plug-in, the same for every recorder, and keeps the output.
class Recorder {
 public:
  // Block size given to Prepare and to Process; the two must agree.
  static constexpr int Frames = 256;

  Recorder(ZLoadedPlugin& plugin, const std::vector<uint8_t>& state) : plugin(plugin) {
    plugin.Prepare(EditorDriver::SampleRate, Frames);
    EXPECT_TRUE(plugin.LoadState(state));
  }

  void RecordBlock() {
    const int index = blockCount++;
    Channels in(plugin.GetInputChannels(), Frames), out(plugin.GetOutputChannels(), Frames);
    // Of 16 blocks, numbers 0 to 11 get noise and 12 to 15 get none. The block's number is the
    // argument of the noise, so two recorders feed the same input at the same index.
    if (index % 16 < 12) in.FillWithNoise(index);
    plugin.Process(in.pointers.data(), out.pointers.data(), Frames);
    // Channels follow one another block by block: 256 samples of the first, then 256 of the next.
    // Two outputs can therefore be compared sample by sample only after equally many blocks.
    for (const auto& channel : out.samples) output.insert(output.end(), channel.begin(), channel.end());
  }

  int blockCount = 0;
  std::vector<float> output;

 private:
  // Not owned: the plug-in has to outlive the recorder.
  ZLoadedPlugin& plugin;
};

// Edges may coincide: a box encloses itself.
bool Encloses(const NativeBox& outer, const NativeBox& inner) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.width <= outer.x + outer.width &&
         inner.y + inner.height <= outer.y + outer.height;
}

struct ShellScenarios : testing::TestWithParam<PluginFormat> {
  ShellScenarios() { StartHost(); }
  // Also used after editor.reset() to get a new instance with the same home and display. The
  // position leaves the left of the screen free for the editor of another process.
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
    // The worst of the three components counts: F99E02 against F9A002 gives 2.
    return std::max(
        {std::abs(shown.red - color.red), std::abs(shown.green - color.green), std::abs(shown.blue - color.blue)});
  }
  // The first control in the list is taken as the whole editor; at() throws when the list is
  // empty.
  SeenControl Frame() { return editor->Inspect().at(0); }
  bool HostFollows() {
    // Both sizes are read anew at each try, since the editor and the window may still be changing.
    return editor->WaitUntil([&] {
      const NativeBox box = Frame().box;
      return editor->session->window->GetSize() == ZPoint{box.width, box.height};
    });
  }
  /// Drags the size handle, and checks that the host follows and no control sticks out.
  NativeBox PullCorner(NativePoint distance) {
    const NativePoint corner = Frame().At(1, 1);
    // Two pixels inside the corner, so that the press lands on the handle and not beside the
    // window.
    editor->Drag(NativePoint{corner.x - 2, corner.y - 2}, distance, 1);
    // The box is read after this wait, so that it is the size on which editor and host have
    // agreed.
    EXPECT_TRUE(HostFollows());
    const NativeBox box = Frame().box;
    for (const SeenControl& control : editor->Inspect()) EXPECT_TRUE(Encloses(box, control.box)) << control.path;
    return box;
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
  // AH goes back and forth between the two slots used last: first to -12 dB, then again to -3 dB.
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
  // From near slot A's corner towards the opposite one, where slot 3 with its 6 dB decides the
  // sound alone.
  editor->Drag(editor->Find("ABCDEditor").At(0.1, 0.2), {350, 350}, 10);
  EXPECT_TRUE(editor->WasEdited("Output gain"));
  EXPECT_NEAR(editor->MeasureGain(1000), 6, 0.01);
  editor->Click("ABCDEditor/okbutton");
  editor->Click("yesbutton");
  // The morphed sound ends up in slot 4, which becomes the current one. Slot 0 must still have its
  // -12 dB afterwards.
  EXPECT_TRUE(editor->WaitUntil([&] { return editor->Find("container/presets/4").on; }));
  EXPECT_NEAR(editor->MeasureGain(1000), 6, 0.01);
  editor->Click("container/presets/0");
  EXPECT_NEAR(editor->MeasureGain(1000), -12, 0.01);
}

TEST_P(ShellScenarios, SettingsThatWereCopiedOutliveThePlugIn) {
  SetGain("-9");
  editor->Click("container/copy");
  // Ends the instance that did the copying before the next one starts, so the settings must have
  // been kept elsewhere.
  editor.reset();
  StartHost();
  editor->Click("container/paste");
  EXPECT_TRUE(editor->Shows("GainOut", "-9.00 dB"));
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
  // The other process has no driver here, so its gain is judged by comparing pixels.
  const auto gainPicture = [&] { return x.GetPixels(inOther("GainOut")); };
  // The comma runs the screenshot first and drops its result; what is kept is the picture of the
  // gain at its initial value.
  const auto freshGainPicture = (editor->Screenshot(), x.GetPixels(editor->Find("GainOut").box));
  const ChildProcess other({BuiltPlugin("host"), BuiltLibrary(), "--editor"});
  // The same picture at the other place shows that the other editor is open and drawn, so that
  // clicks can reach it.
  ASSERT_TRUE(editor->WaitUntil([&] { return gainPicture() == freshGainPicture; }));

  SetGain("-9");
  editor->Click("container/copy");
  // The other editor waits half a second for our clipboard, and pastes nothing when that is too short.
  ASSERT_TRUE(editor->WaitUntil([&] {
    clickInOther("container/paste");
    return Eventually([&] { return gainPicture() != freshGainPicture; }, 5);
  }));

  // From here on only the other process knows of those -9 dB.
  SetGain("0");
  // Replaces our own copied -9 dB with 0 dB, so that a paste giving -9 dB must have come from the
  // other process.
  editor->Click("container/copy");
  clickInOther("container/copy");
  editor->ForgetEdits();
  ASSERT_TRUE(editor->WaitUntil([&] {
    // Repeated, since the copy in the other process may not be finished at the first try.
    editor->Click("container/paste");
    return editor->Find("GainOut").text == "-9.00 dB";
  }));
  EXPECT_TRUE(editor->WasEdited("Output gain"));
  EXPECT_NEAR(editor->MeasureGain(1000), -9, 0.01);
}

TEST_P(ShellScenarios, AllIsAsItWasLeftAfterReopeningEditorAndHost) {
  const int knobHeight = editor->Find("GainOut").box.height;
  // The colour before the change, without which the later check could not show that the style took
  // effect.
  EXPECT_LE(GetSlotColorError({0xF9, 0xA0, 0x02}), 2);
  SetGain("-6");
  editor->Click("ChannelMode");
  editor->Choose("Side");
  editor->Click(editor->Find("upsampling").At(0.2));
  editor->Choose("2x");
  Command("Sliders");
  // Sliders are lower than knobs, so the smaller height tells that the new layout is in place.
  ASSERT_TRUE(editor->WaitUntil([&] { return editor->Find("GainOut").box.height < knobHeight; }));
  ASSERT_TRUE(editor->WaitUntil([&] {
    return x.GetBox(editor->session->window->GetHandle()).width == editor->Inspect().front().box.width;
  })) << "the host follows the new size";
  Command("Style");
  editor->Click("maincoloreditor0");
  editor->Click(editor->Find("hex").At(0.6));
  // Eight presses remove up to eight characters before the caret, enough for a colour with alpha.
  for (int i = 0; i < 8; i++) editor->Key("BackSpace");
  editor->Type("2060ff");
  editor->Click("buttonok");
  editor->Click("ZBaseStyleConfiguration/ok");
  ASSERT_TRUE(editor->IsGone("ZBaseStyleConfiguration"));

  // Run at three stages; the trace names the one at which a check failed.
  const auto expectAsLeft = [&](const char* when) {
    SCOPED_TRACE(when);
    EXPECT_TRUE(editor->Shows("ChannelMode", "S"));
    EXPECT_TRUE(editor->Shows("upsampling", "2x"));
    EXPECT_TRUE(editor->Shows("GainOut", "-6.00 dB"));
    EXPECT_LT(editor->Find("GainOut").box.height, knobHeight);
    EXPECT_LE(GetSlotColorError({0x20, 0x60, 0xFF}), 8);  // a tint has the brightness of the style's own colour
    // Shows that 2x is at work in the processing and not just displayed.
    EXPECT_GT(editor->plugin->GetLatency(), 0);
    EXPECT_NEAR(editor->MeasureGain(1000), 0, 0.05) << "a sound that is the same on both channels has no side";
  };
  expectAsLeft("at once");
  // Only the editor is new here; the plug-in's instance lives on.
  editor->Close();
  editor->Open();
  expectAsLeft("in a new editor");

  const std::vector<uint8_t> project = editor->plugin->SaveState();
  editor.reset();
  StartHost();
  // Loaded between two blocks, so that the player is not processing at the same moment.
  ASSERT_TRUE(editor->session->player->BetweenBlocks([&] { return editor->plugin->LoadState(project); }));
  expectAsLeft("in a new host");
}

TEST_P(ShellScenarios, OpeningAndClosingTheEditorChangesNoSample) {
  for (const auto& [parameter, text] : {std::pair{"band 4 - Gain", "6 dB"},
                                        {"band 4 - Dynamics", "-18 dB"},
                                        {"band 4 - Release", "400 ms"},
                                        {"band 4 - Harmonics", "50%"},
                                        {"Soft saturation", "30%"}})
    editor->Automate(parameter, text);
  editor->Click("Graph/Analyzer");
  editor->Click("AGC");
  editor->Close();
  const std::vector<uint8_t> state = editor->plugin->SaveState();
  // From here on the recorder alone may run the plug-in; blocks from the player would change what
  // it holds from the past.
  editor->session->player.reset();

  // The blocks run beside the editor, so that a silence while a lock is held would be recorded too.
  const auto getLargestChange = [&](const std::function<void()>& whileOpen) {
    Recorder withEditor(*editor->plugin, state);
    {
      // Leaving the scope stops and joins the thread, so the count and the output are read below
      // without a race.
      const std::jthread audio([&](std::stop_token stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(500)))
          withEditor.RecordBlock();
      });
      for (int opening = 0; opening < 2; opening++) {
        editor->Open();
        whileOpen();
        editor->Close();
      }
    }
    EXPECT_EQ(editor->plugin->SaveState(), state);
    // More than one full round of 16 blocks, so both noise and silence were recorded.
    EXPECT_GT(withEditor.blockCount, 16);

    // A second instance that never has an editor plays the same input, as the reference.
    const auto twin = ZLoadedPlugin::Open(GetParam() == PluginFormat::VST2 ? BuiltLibrary() : BuiltBundle());
    Recorder(*twin, state).RecordBlock();  // what has played before begins within a sound
    Recorder without(*twin, state);
    while (without.blockCount < withEditor.blockCount) without.RecordBlock();
    // Both have run equally many blocks by now, so the outputs have the same length.
    return LargestDifference(without.output, withEditor.output);
  };
  // Zero is meant exactly: one sample that differs fails the test. The two calls reach
  // GainShapeGraph in different ways, by a right click and by the advanced dynamics.
  EXPECT_EQ(getLargestChange([&] {
              editor->Click("type4", EditorDriver::Right);
              editor->Find("GainShapeGraph");
            }),
            0);
  EXPECT_EQ(getLargestChange([&] {
              editor->Click("type4");
              editor->Click("Dynamics/Advanced");
              editor->Find("GainShapeGraph");
            }),
            0);
}

TEST_P(ShellScenarios, SizeHandleWorksBothWaysInEveryMode) {
  const auto picture = [&] {
    // Takes the pointer off the controls, so that no highlight under it makes two pictures differ.
    editor->MoveTo(NativePoint{0, 0});
    editor->Screenshot();
    return x.GetPixels(Frame().box);
  };

  for (const char* mode : {"Sliders", "Buttons", "Knobs"}) {
    SCOPED_TRACE(mode);
    Command(mode);
    ASSERT_TRUE(HostFollows());
    const NativeBox least = PullCorner({-200, -200});
    EXPECT_LE(least.height, 768 - 28) << "room for a title bar on a small screen";
    const int graphHeight = editor->Find("Graph").box.height;
    const std::vector<uint32_t> before = picture();

    const NativeBox large = PullCorner({250, 200});
    EXPECT_NEAR(large.width, least.width + 250, 4);
    EXPECT_NEAR(large.height, least.height + 200, 4);
    // The graph takes all of the added height; the other parts keep theirs.
    EXPECT_EQ(editor->Find("Graph").box.height - graphHeight, large.height - least.height);
    editor->SaveScreenshot(std::string("large-") + mode);

    // Further back than the 250 by 200 that were added, so the size stops at its minimum again.
    PullCorner({-400, -400});
    EXPECT_TRUE(editor->WaitUntil([&] { return picture() == before; })) << "no trace of the larger size is left";
  }
}

TEST_P(ShellScenarios, CollapsingTheBandListLetsTheEditorShrink) {
  const int height = Frame().box.height;
  editor->Click("Bands/Collapse");
  const int smaller = PullCorner({0, -300}).height;
  EXPECT_LT(smaller, height - 60);
  // The list opens again and the other panel is toggled too, yet the least height must stay the
  // same.
  editor->Click("Bands/Collapse");
  editor->Click("AutoEqualizer/Collapse");
  EXPECT_EQ(PullCorner({0, -300}).height, smaller) << "expanding takes its room from the graph";
  EXPECT_GT(editor->Find("Graph").box.height, 120);
  editor->SaveScreenshot("smallest");
}

TEST_P(ShellScenarios, BandActsOnMidOrSideAlone) {
  editor->Click("ChannelMode");
  editor->Choose("Mid + Side");
  editor->Click("type4");
  editor->Find("Channels");
  editor->SaveScreenshot("mid-side");
  // Typed once; the clicks on Channels below only change which part of the sound the band acts on.
  editor->TypeValue("EqBandSettingsDynamic/settings/Gain", "9");
  editor->Click("Channels/2");
  EXPECT_NEAR(editor->MeasureGain(632), 0, 0.05) << "a sound that is the same on both channels has no side";
  // A signal equal on both channels is all mid, so the 9 dB are now heard in full.
  editor->Click("Channels/0");
  EXPECT_NEAR(editor->MeasureGain(632), 9, 0.05);
}

}  // namespace
