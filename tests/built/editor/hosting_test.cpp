// The editor's life in a host, through both host formats.

#include <future>

#include "tests/built/built_plugin.h"
#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/process_use.h"
#include "tests/support/variable.h"
#include "tests/support/x11/desktop.h"

namespace {

// Takes the editor through what hosts do to it: opening and closing at awkward moments, from other
// threads, several at once, without a run loop or without a display. Most tests bring about one
// such event and then edit Output gain again, since an editor that merely opens may still be deaf
// to input. Where the two formats differ, the test asks for the format or drives the VST 3 view
// itself. Tests on threads and descriptors compare counts taken before and after.
struct Hosting : BuiltEditorTest {
  /// Shift and a click open a knob's text entry.
  void OpenDialog() {
    // The dialog is recognised by the growing number of controls. Shift is held until the function
    // ends, so it is still down when the click arrives.
    const size_t controls = editor.Inspect().size();
    const auto shift = editor.Hold("Shift_L");
    editor.Click("Depth");
    ASSERT_TRUE(editor.WaitUntil([&] { return editor.Inspect().size() > controls; }));
  }
  // Automation first puts the gain at 0 dB and the earlier edits are forgotten, so that only this
  // drag can explain the edit and the gain above 0.1 dB.
  void ExpectUsable() {
    editor.Automate("Output gain", "0 dB");
    editor.ForgetEdits();
    editor.Drag(editor.Find("GainOut").At(0.1), {0, -30});
    EXPECT_TRUE(editor.WasEdited("Output gain"));
    EXPECT_GT(editor.MeasureGain(1000), 0.1);
  }
};
BRENVIK_BOTH_FORMATS(Hosting);

TEST_P(Hosting, EditsAreHeardAndRecordedAndAutomationIsShown) {
  editor.SaveScreenshot("editor");
  editor.TypeValue("GainOut", "-6");
  EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
  EXPECT_TRUE(editor.WasEdited("Output gain"));
  EXPECT_NEAR(editor.MeasureGain(1000), -6, 0.01);

  editor.ForgetEdits();
  editor.Automate("Input gain", "3 dB");
  EXPECT_TRUE(editor.Shows("MainPluginParameters/Gain", "+3.00 dB"));
  EXPECT_TRUE(editor.GetEdits().empty()) << "automation is not reported back";

  // Dragging down in 20 steps must give a series of edits whose values do not rise anywhere, not
  // just one edit at the end.
  editor.Drag(editor.Find("Depth").At(0.1), {0, 60}, 20);
  EXPECT_TRUE(editor.WasEdited("Dry/wet"));
  ASSERT_GT(editor.GetEdits().size(), 5u);
  EXPECT_TRUE(std::ranges::is_sorted(editor.GetEdits(), std::greater(), &ZEditorSession::Edit::value));
}

// Hosts record in touch mode what lies between the begin and the end of a gesture.
TEST_P(Hosting, ADragIsOneGestureWhateverHappensMeanwhile) {
  // The number of gestures begun and not yet ended.
  const auto held = [&] { return editor.plugin->GetGestures().open.size(); };
  const auto startDrag = [&] {
    editor.Press(editor.Find("GainOut").At(0.1));
    editor.MoveBy({0, -20});
    ASSERT_TRUE(editor.WaitUntil([&] { return held() == 1; }));
  };
  const int before = editor.plugin->GetGestures().count;
  startDrag();
  for (int i = 0; i < 5; i++) editor.MoveBy({0, -5});
  EXPECT_EQ(held(), 1u) << "the user still holds the knob";
  editor.Release();
  EXPECT_TRUE(editor.WaitUntil([&] { return held() == 0; }));
  EXPECT_EQ(editor.plugin->GetGestures().count, before + 1);

  // Loading a state in the middle of a drag must not leave the gesture open once the button is
  // released.
  const std::vector<uint8_t> state = editor.plugin->SaveState();
  startDrag();
  ASSERT_TRUE(editor.plugin->LoadState(state));
  editor.MoveBy({0, -5});
  editor.Release();
  EXPECT_TRUE(editor.WaitUntil([&] { return held() == 0; }));

  // Closing ends the gesture before it returns, which is why this is checked without waiting. The
  // button is released only afterwards, when no editor is there to see it.
  startDrag();
  editor.Close();
  EXPECT_EQ(held(), 0u);
  editor.Release();
}

TEST_P(Hosting, EditorWorksWhileTheHostSleeps) {
  // The position and the index are looked up beforehand, because from here on the pointer is moved
  // through the display alone and the host gets no turn.
  const NativePoint knob = editor.Find("GainOut").At(0.1);
  const int index = editor.plugin->FindParameter("Output gain");
  x.MoveTo(knob);
  x.SetButton(1, true);
  EXPECT_TRUE(Eventually([&] {  // serves no host
    x.MoveBy({0, -2});
    return editor.plugin->GetValue(index) > 0.52;
  }));
  x.SetButton(1, false);
  // In VST 2 the edits must have arrived without any idle call. For VST 3 the driver's usual wait
  // is used.
  if (GetParam() == PluginFormat::VST2)
    EXPECT_TRUE(Eventually([&] { return !editor.session->TakeEdits().empty(); })) << "edits do not wait for idle calls";
  else
    EXPECT_TRUE(editor.WasEdited("Output gain"));
}

TEST_P(Hosting, SurvivesClosingInADragAMenuOrADialog) {
  editor.Press(editor.Find("Depth").At(0.1));
  editor.MoveBy({0, 10});
  editor.Close();
  editor.Release();
  editor.Open();
  editor.Click("/CaptionPanel/settings");
  ASSERT_TRUE(Eventually([&] { return editor.TryFind("MixerModeMenu").has_value(); }));
  editor.Close();
  editor.Open();
  EXPECT_FALSE(editor.TryFind("MixerModeMenu"));
  // The drag at the start changed Dry/wet, so it is put back before the gain is measured.
  editor.Automate("Dry/wet", "100%");
  OpenDialog();
  editor.SaveScreenshot("text-entry");
  editor.Close();
  editor.Open();
  ExpectUsable();
}

TEST_P(Hosting, SurvivesAParentThatDiesFirstAndOneOf32Bits) {
  // The host's window goes first, so the editor is closed when its parent no longer exists.
  editor.session->window.reset();
  editor.Close();
  editor.Open(true);
  ExpectUsable();
}

TEST_P(Hosting, OpensAgainAfterItsConnectionWasLost) {
  OpenDialog();
  // The child of the host's window is the plug-in's own, so it is the plug-in's connection that
  // ends and not the host's.
  EndClient(x, x.GetChildren(editor.session->window->GetHandle()).at(0), false);
  editor.Close();
  editor.Open();
  ExpectUsable();
}

// Only pixels are looked at, since asking the editor for its controls would paint it.
TEST_P(Hosting, EveryOpeningInTheSameWindowEndsInTheWholePicture) {
  const XWindow host = editor.session->window->GetHandle();
  const NativeBox box = x.GetBox(host);
  // The pointer rests in the corner for the reference picture and for all openings, so that it
  // makes no difference between them.
  editor.MoveTo(NativePoint{0, 0});
  editor.Screenshot();
  const std::vector<uint32_t> picture = x.GetPixels(box);
  const BusyServer others;
  for (int i = 0; i < 20; i++) {
    editor.plugin->CloseEditor();
    // The pauses run through 0, 9, 18 and 27 milliseconds, so that reopening meets the closed
    // editor at different stages.
    std::this_thread::sleep_for(std::chrono::milliseconds(i % 4 * 9));
    ASSERT_TRUE(editor.plugin->OpenEditor(host));
    // Happens for i = 2, 7, 12 and 17.
    if (i % 5 == 2) continue;  // closed again before it is painted
    EXPECT_TRUE(editor.WaitUntil([&] { return x.GetPixels(box) == picture; })) << "opening " << i;
  }
}

TEST_P(Hosting, OpensFromChangingThreads) {
  for (int i = 0; i < 5; i++) {
    // get() waits for the call to end, so the calls come from other threads but do not overlap.
    std::async(std::launch::async, [&] { editor.Close(); }).get();
    std::async(std::launch::async, [&] { editor.Open(); }).get();
  }
  ExpectUsable();
}

TEST_P(Hosting, SurvivesTheEndOfTheInstanceDuringAModalWindow) {
  auto other = std::make_unique<EditorDriver>(x, GetParam(), ZPoint{820, 40});
  const size_t controls = other->Inspect().size();
  other->Click("CaptionPanel/Help");
  ASSERT_TRUE(other->WaitUntil([&] { return other->Inspect().size() > controls; }));
  // Destroys the second instance while its help is still open. The first one has to work on.
  other.reset();
  ExpectUsable();
}

TEST_P(Hosting, UnusedKeysGoToTheHost) {
  std::vector<unsigned long> keys;
  editor.session->window->onKey = [&](unsigned long symbol) { keys.push_back(symbol); };
  editor.Drag(editor.Find("Depth").At(0.1), {0, 10});
  editor.Key("space");
  EXPECT_TRUE(editor.WaitUntil([&] { return keys == std::vector<unsigned long>{' '}; }));

  // "Go to start", "go to end" and the playhead: they act on controls only after Tab.
  keys.clear();
  editor.Drag(editor.Find("GainOut").At(0.1), {0, -10});
  const std::string gain = editor.ParameterText("Output gain");
  for (const char* key : {"Home", "End"}) editor.Key(key);
  editor.Click("container/presets/0");
  editor.Key("Right");
  // These are the X key symbols of Home, End and Right, in the order in which they were pressed.
  EXPECT_TRUE(editor.WaitUntil([&] { return keys == std::vector<unsigned long>{0xff50, 0xff57, 0xff53}; }));
  EXPECT_EQ(editor.ParameterText("Output gain"), gain);

  keys.clear();
  // The click and Tab lead the keyboard to GainOut, where End now sets the highest value, and the
  // host receives neither key.
  editor.Click(editor.Find("Gain").At(0.1));
  for (const char* key : {"Tab", "End"}) editor.Key(key);
  EXPECT_TRUE(editor.Shows("GainOut", "+24.00 dB"));
  EXPECT_EQ(keys, std::vector<unsigned long>());
}

TEST_P(Hosting, WheelWorksBeforeAnyClickAndLeavesTheKeyboardToTheHost) {
  std::vector<unsigned long> keys;
  editor.session->window->onKey = [&](unsigned long symbol) { keys.push_back(symbol); };
  // The host's window has the keyboard before the wheel turns, and the space must still arrive
  // there afterwards.
  SetFocus(x, editor.session->window->GetHandle());
  editor.Wheel("GainOut", 1);
  EXPECT_TRUE(editor.WasEdited("Output gain"));
  editor.Key("space");
  EXPECT_TRUE(editor.WaitUntil([&] { return keys == std::vector<unsigned long>{' '}; }));
}

TEST_P(Hosting, SeveralEditorsAtOnceLeaveNothingBehind) {
  EditorDriver second(x, GetParam(), {820, 40});
  // Counted with two editors open, so that only what the third one leaves behind makes a
  // difference.
  const size_t threads = CountThreads(), descriptors = CountDescriptors();
  {
    EditorDriver other(x, GetParam() == PluginFormat::VST2 ? PluginFormat::VST3 : PluginFormat::VST2, {400, 360});
    other.TypeValue("GainOut", "2");
    second.TypeValue("GainOut", "4");
    EXPECT_TRUE(other.Shows("GainOut", "+2.00 dB"));
    EXPECT_TRUE(second.Shows("GainOut", "+4.00 dB"));
    EXPECT_TRUE(editor.Shows("GainOut", "0.00 dB"));
  }
  // The instance that was edited may have started its courier thread.
  EXPECT_TRUE(Eventually([&] { return CountThreads() <= threads + 1; }));
  EXPECT_EQ(CountDescriptors(), descriptors);
}

// Members are built in this order and destroyed in reverse, so the home and the display outlast
// both editors.
struct TwoEditors : testing::TestWithParam<PluginFormat> {
  OwnHome home;  // where no dialog has a place yet, so that each lies over its editor
  VirtualDisplay x;
  EditorDriver editor{x, GetParam()}, second{x, GetParam(), {820, 40}};
};
BRENVIK_BOTH_FORMATS(TwoEditors);

TEST_P(TwoEditors, CloseTheirDialogsInAnyOrder) {
  // Set before the dialogs open, and it names this machine.
  home.Configure("Server=\"http://localhost\"");
  for (EditorDriver* const driver : {&editor, &second}) {
    driver->Click("/CaptionPanel/settings");
    driver->Choose("Contact support");
    driver->Find("note");
  }
  editor.Click("note/okbutton");  // there is nothing to send
  EXPECT_TRUE(editor.IsGone("note"));
  // The note has given way to a window with this button. Once that is closed the note is back, and
  // can be cancelled.
  editor.Click("closebutton");
  editor.Click("note/cancelbutton");
  EXPECT_TRUE(editor.IsGone("note"));
  editor.TypeValue("GainOut", "3");
  EXPECT_TRUE(editor.Shows("GainOut", "+3.00 dB"));

  // The second editor's note is still open and must go on taking text after the first editor has
  // closed.
  editor.Close();
  second.Click("note/text");
  second.Type("hello");
  EXPECT_TRUE(second.Shows("note/text", "hello"));
}

TEST_P(TwoEditors, ClosingOneLeavesWhatIsTypedInTheOther) {
  editor.Click("/CaptionPanel/settings");
  editor.Choose("Reset default editor size");
  // This question stays open and unanswered until its editor is closed below.
  editor.Find("yesbutton");
  second.Click("presetbutton");
  second.Click("tree/add");
  second.Find("Editor");
  second.Type("drums");
  editor.Close();
  // Typed without another click, so "drumsand" shows that the entry has kept both its text and the
  // keyboard.
  second.Type("and");
  EXPECT_NE(second.Find("Editor").text.find("drumsand"), std::string::npos) << second.Find("Editor").text;
  second.Key("Return");
  EXPECT_TRUE(second.IsGone("Editor"));
  second.Click("closebutton");
  editor.Open();
  editor.TypeValue("GainOut", "3");
  EXPECT_TRUE(editor.Shows("GainOut", "+3.00 dB"));
}

struct HostingWithWindowManager : BuiltEditorTest {
  HostingWithWindowManager() : BuiltEditorTest(VirtualDisplay::WindowManager::Openbox) {}
};
BRENVIK_BOTH_FORMATS(HostingWithWindowManager);

TEST_P(HostingWithWindowManager, TextEntryGetsTheKeyboard) {
  // The value is typed on the keyboard, so it arrives only if the text entry has been given the
  // focus.
  editor.TypeValue("GainOut", "1.5");
  EXPECT_TRUE(editor.Shows("GainOut", "+1.50 dB"));
}

// The reference points into the driver and so has to be declared after it. The cast holds because
// the driver is opened as VST 3.
struct VST3View : testing::Test {
  VirtualDisplay x;
  EditorDriver editor{x, PluginFormat::VST3};
  ZLoadedVST3& plugin = static_cast<ZLoadedVST3&>(*editor.plugin);
};

TEST_F(VST3View, NegotiatesSizesAndIgnoresViewsThatAreNeverAttached) {
  // The name has to match exactly, including its case. The cast gives the list a single type,
  // which a bare nullptr would prevent.
  for (const char* name : {"Editor", "", static_cast<const char*>(nullptr)})
    EXPECT_EQ(plugin.controller->createView(name), nullptr);
  {
    // This view refuses its only attachment and is released at the end of the block, while the
    // editor's real view stays open.
    const ZReference spare(plugin.controller->createView("editor"));
    EXPECT_EQ(spare->isPlatformTypeSupported("HWND"), vst3::False);
    EXPECT_EQ(spare->attached(&x, "HWND"), vst3::False);
  }
  ASSERT_TRUE(editor.TryFind("Depth")) << "the spare view has not closed the editor";

  const ZPoint minimal = editor.session->window->GetSize(), larger = minimal + ZPoint{120, 80};
  // A size that is too small is answered with the smallest one, here the size at which the editor
  // opened.
  EXPECT_EQ(plugin.ResizeEditor({10, 10}), minimal);
  EXPECT_EQ(plugin.ResizeEditor(larger), larger);
  vst3::ViewRect same{0, 0, larger.x, larger.y};
  EXPECT_EQ(plugin.view->onSize(&same), vst3::Ok);
  // The plug-in has its own connection, whose request the server may take after ours.
  EXPECT_TRUE(Eventually([&] {
    const NativeBox box = x.GetBox(x.GetChildren(editor.session->window->GetHandle()).at(0));
    return ZPoint{box.width, box.height} == larger;
  }));

  // One host takes the frame away before it removes the view.
  EXPECT_EQ(plugin.frame.runLoop.handlers.size(), 1u);
  // Taking the frame away already removes the handler from the host's run loop, and removed() must
  // still succeed afterwards.
  EXPECT_EQ(plugin.view->setFrame(nullptr), vst3::Ok);
  EXPECT_TRUE(plugin.frame.runLoop.handlers.empty());
  EXPECT_EQ(plugin.view->removed(), vst3::Ok);
  editor.Close();
  // The plug-in has given back all its references, and one is left on each object.
  EXPECT_EQ(plugin.frame.runLoop.references, 1u);
  EXPECT_EQ(plugin.frame.references, 1u);
}

TEST_F(VST3View, MayBeClosedAndReplacedFromInsideAnEdit) {
  bool wasReplaced = false;
  plugin.handler.onEdit = [&](uint32_t, double) {
    // Only the first edit replaces the editor. Without this, the edits that follow, such as the
    // typed value below, would replace it again and again.
    if (std::exchange(wasReplaced, true)) return;
    plugin.CloseEditor();
    EXPECT_TRUE(plugin.OpenEditor(editor.session->window->GetHandle()));
  };
  editor.Press(editor.Find("GainOut").At(0.1));
  editor.MoveBy({0, -20});
  EXPECT_TRUE(editor.WaitUntil([&] { return wasReplaced; }));
  editor.Release();
  editor.TypeValue("GainOut", "-6");
  EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
}

TEST_F(VST3View, CallsAHostWithoutARunLoopFromWithinItsOwnCallsOnly) {
  editor.Close();
  // Changed while the editor is closed, so that the next opening already finds no run loop.
  plugin.frame.offersRunLoop = false;
  editor.Open();
  std::set<std::thread::id> threads;
  plugin.handler.onEdit = [&](uint32_t, double) { threads.insert(std::this_thread::get_id()); };
  editor.Drag(editor.Find("GainOut").At(0.1), {0, -30});
  EXPECT_TRUE(editor.WaitUntil([&] { return editor.Find("GainOut").text != "0.00 dB"; }));
  std::this_thread::sleep_for(std::chrono::seconds(1));  // longer than VST 2.4 hosts are waited for
  EXPECT_TRUE(threads.empty());
  // This call into the plug-in is what lets the waiting edits out, and they arrive on the calling
  // thread and on no other.
  plugin.GetValue(0);
  EXPECT_EQ(threads, std::set{std::this_thread::get_id()});
}

TEST(VST2Editor, ItsSizeMayBeAskedForWhileAnotherThreadClosesIt) {
  VirtualDisplay x;
  EditorDriver editor(x, PluginFormat::VST2);
  std::atomic<bool> done = false;
  // Asks without a pause, also between CloseEditor and OpenEditor, and must get a size each time.
  const auto asking = std::async(std::launch::async, [&] {
    while (!done) EXPECT_TRUE(editor.plugin->GetEditorSize());
  });
  const XWindow parent = editor.session->window->GetHandle();
  for (int i = 0; i < 20; i++) {
    editor.plugin->CloseEditor();
    EXPECT_TRUE(editor.plugin->OpenEditor(parent));
  }
  // Ends the other thread's loop. Without it, the wait below would not return.
  done = true;
  asking.wait();
  editor.TypeValue("GainOut", "-6");
  EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
}

TEST(LastInstance, LeavesNoThreadAndNoConnection) {
  VirtualDisplay x;
  std::thread([] {}).join();  // the first thread of a process makes the thread sanitizer start one of its own, for good
  // The display is already up at this point, so what it uses is part of both counts.
  const size_t threads = CountThreads(), descriptors = CountDescriptors();
  for (PluginFormat format : {PluginFormat::VST2, PluginFormat::VST3})
    EditorDriver(x, format).TypeValue("GainOut", "1");
  // Threads may take a moment to disappear, so their number is waited for, and the descriptors are
  // counted after that.
  EXPECT_TRUE(Eventually([&] { return CountThreads() == threads; }));
  EXPECT_EQ(CountDescriptors(), descriptors);
}

TEST(WithoutDisplay, EditorFailsAndSoundGoesOn) {
  const ScopedVariable display("DISPLAY", nullptr);
  for (const std::string& path : {BuiltLibrary(), BuiltBundle()}) {
    const auto plugin = ZLoadedPlugin::Open(path);
    plugin->Prepare(48000, 512);
    EXPECT_FALSE(plugin->GetEditorSize());
    // No window stands behind this number. Opening has to fail, and closing the editor that did
    // not open must do no harm.
    EXPECT_FALSE(plugin->OpenEditor(1234));
    plugin->CloseEditor();
    ZSound sound;
    MakeSound("noise", 0.1, sound);
    EXPECT_NEAR(MeasurePeak(Play(*plugin, sound, 512)), MeasurePeak(sound), 0.01);
  }
}

}  // namespace
