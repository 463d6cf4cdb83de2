// The editor in Ardour, through both interfaces.

#include "tests/hosts/ardour_session.h"
#include "tests/support/x11/desktop.h"

namespace {

using Keys = std::vector<std::string>;

struct ArdourEditor : testing::TestWithParam<PluginFormat> {
  // The display reports a press as "+key" and a release as "-key". Releases are dropped, so that
  // the tests can compare presses alone.
  Keys TakeHostPresses() {
    Keys keys = editor.x.TakeHostKeys();
    std::erase_if(keys, [](const std::string& key) { return key.starts_with('-'); });
    return keys;
  }
  void PressWithControl(const char* key) {
    const EditorDriver::HeldKey control(editor.x, "Control_L");
    editor.x.Key(key);
  }

  // The time is read before the key goes out; read afterwards, it could already be that of the new
  // file, and the wait would run out. A failed ASSERT_TRUE leaves only this method, and its caller
  // goes on.
  void Save() {
    const auto savedBefore = ardour.GetSaveTime();
    PressWithControl("s");
    ASSERT_TRUE(Eventually([&] { return ardour.GetSaveTime() != savedBefore; }, HostedEditor::PatienceSeconds));
  }
  // Saving comes first because Ardour asks about a changed song instead of ending. If it does not
  // end in time, AwaitEnd answers nullopt, which is unequal to 0 and so fails here.
  void SaveAndQuit() {
    Save();
    PressWithControl("q");
    EXPECT_EQ(ardour.AwaitEnd(), 0);
  }

  // The order of these two counts: the editor's constructor leaves DISPLAY naming the host's
  // screen, and the session runs its first script as it is constructed.
  HostedEditor editor{GetParam(), VirtualDisplay::WindowManager::Absent};
  ArdourSession ardour{GetParam()};
};
BRENVIK_BOTH_FORMATS(ArdourEditor);

TEST_P(ArdourEditor, EditsAreSavedAndKeysReachWhomTheyAreMeantFor) {
  VirtualDisplay& x = editor.x;
  ardour.Start();
  ASSERT_TRUE(editor.Opens());
  // Ardour asks whether to save a song that has this mark.
  const auto isChanged = [&] { return FindTitleWith(x, "*song") != 0; };
  const auto isUnchanged = [&] { return !isChanged(); };
  EXPECT_FALSE(isChanged()) << "the editor has only been opened";
  editor.Click("AutoListen");
  EXPECT_TRUE(Eventually(isChanged)) << "a setting that is no parameter";
  Save();
  EXPECT_TRUE(Eventually(isUnchanged));
  editor.Click("AutoListen");
  EXPECT_TRUE(Eventually(isChanged)) << "the same setting, after the song was saved";
  editor.DragBand({50, -40});
  ASSERT_TRUE(editor.ShowsBandLikeTwin());
  // Makes sure that the band is audible. With a flat response, the gains compared at the end could
  // agree although the edit was lost.
  ASSERT_GT(editor.twin.MeasureGain(1000), 3);

  // The song lowers the output gain as soon as the transport rolls.
  ASSERT_TRUE(editor.LooksLikeTwin("GainOut"));
  const XWindow bandWindow = editor.OpenWindow("type4");
  WatchKeys(x, FindTopLevel(x, editor.window), editor.window);
  x.Key("space");
  // The twin has no song, so it is told by hand what the rolling song does to the host's plug-in.
  editor.twin.Automate("Output gain", "-6 dB");
  ASSERT_TRUE(editor.LooksLikeTwin("GainOut")) << "Space has not started the transport";
  const Keys presses = TakeHostPresses();
  EXPECT_TRUE(presses.empty() || presses == Keys{"+space"}) << "Ardour may take it in another window, but only once";
  ASSERT_TRUE(editor.CloseWindow(bandWindow));

  Save();
  EXPECT_TRUE(Eventually(isUnchanged));
  editor.OpenTextEntry("MainPluginParameters/Gain");
  // Emptied here, so that the check after the typing sees only keys of the text.
  x.TakeHostKeys();  // Shift
  editor.TypeAndEnter("-1.25 db");
  ASSERT_TRUE(editor.twin.Shows("MainPluginParameters/Gain", "-1.25 dB"));
  ASSERT_TRUE(editor.LooksLikeTwin("MainPluginParameters/Gain"));
  EXPECT_EQ(TakeHostPresses(), Keys{});
  EXPECT_TRUE(Eventually(isChanged)) << "Ardour hears of an edit in the next block";
  editor.SaveScreenshot("ardour-edited");

  SaveAndQuit();

  const std::vector<double> gains = ardour.Measure();
  ASSERT_EQ(gains.size(), 3u);
  EXPECT_NEAR(gains[0], editor.twin.MeasureGain(100), 0.05);
  EXPECT_NEAR(gains[1], editor.twin.MeasureGain(1000), 0.05);
  EXPECT_NEAR(gains[2], editor.twin.MeasureGain(8000), 0.05);

  // What the user holds while the transport rolls is recorded.
  for (const char* mode : {"Touch", "Latch"}) {
    ardour.Arm(mode);
    // The armed song starts at 0 dB, and Opens compares the band with the twin's, so the twin must
    // start there too.
    editor.twin.Automate("band 4 gain", "0 dB");
    ardour.Start();
    ASSERT_TRUE(editor.Opens()) << mode;
    editor.DragBand({20, 0});
    x.Key("space");
    std::this_thread::sleep_for(std::chrono::seconds(1));
    editor.DragBand({0, 30});
    editor.SaveScreenshot(std::string("ardour-recorded-") + mode);
    const double dragged = editor.twin.plugin->GetValue(editor.twin.plugin->FindParameter("band 4 gain"));
    x.Key("space");  // in latch mode Ardour would go on recording, and ask whether to save that too
    std::this_thread::sleep_for(std::chrono::seconds(1));
    SaveAndQuit();
    // One value near the dragged one is enough: in touch mode the gain leaves it again once the
    // marker is released. The tolerance is a hundredth of the range from 0 to 1.
    const auto isDragged = [&](double gain) { return std::abs(gain - dragged) < 0.01; };
    EXPECT_TRUE(std::ranges::any_of(ardour.GetRecordedGains(), isDragged)) << mode;
  }
}

}  // namespace
