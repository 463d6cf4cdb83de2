// The window system on a real X server, with its own GUI thread. The test's thread is the host and the user.

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <future>
#include <thread>

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "gfx/alpha_mask.h"
#include "gui/base/gui_thread.h"
#include "gui/base/gui_timer.h"
#include "gui/base/style.h"
#include "gui/base/window.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/start_gui.h"
#include "platform/limited_wait.h"
#include "tests/support/gui/probe.h"
#include "tests/support/own_folders.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/variable.h"
#include "tests/support/x11/desktop.h"
#include "tests/support/x11/virtual_display.h"

namespace {

using Manager = VirtualDisplay::WindowManager;
// A probe window counts as visible once a pixel inside it reads as Red. Blue equals the colour {0,
// 0, 200} that one test gives its probe.
constexpr uint32_t Red = 0xC80000, Blue = 0x0000C8;

// Hands the job's value back to the test's thread. The job captures by reference, which works
// because RunOnGuiThread waits for its end; an exception of the job comes out of that call, so an
// empty result is not read.
template <class Job>
auto OnGui(Job job) {
  std::optional<decltype(job())> result;
  RunOnGuiThread([&] { result = job(); });
  return *result;
}

// Asks again and again on the GUI thread, so the condition may read windows and probes without a
// lock. A failure returns from the current function alone: inside a helper such as OpenDialog, the
// test itself goes on.
#define AWAIT_GUI(condition) ASSERT_TRUE(Eventually([&] { return OnGui([&] { return bool(condition); }); }))
// The same in the test's own thread, for what the X server or an atomic can tell. A condition that
// reads windows belongs in AWAIT_GUI.
#define AWAIT(condition) ASSERT_TRUE(Eventually([&] { return bool(condition); }))

std::string Shell(const std::string& command) {
  // A newline at the end of the output stays in the result, so comparisons have to include it.
  return ChildProcess({"sh", "-c", command}).Read();
}

// Has a fixed place and size, so that the tests can click and read pixels at coordinates known
// beforehand. Must be made and destroyed on the GUI thread.
struct ProbeWindow : ZWindow {
  ProbeWindow(const char* title, ZPoint pos, ZPoint size) {
    TopLevel.InitializeWindow(nullptr, title, false, pos, size);
    TopLevel.KeepWindowSize = true;
    // Otherwise the position given here would not hold. The test of centred windows turns this on
    // again for its dialog.
    TopLevel.MoveToScreenCenter = false;
  }
  Probe& probe = Add<Probe>();
};

// Each test gets a fresh display, GUI thread, host window and embedded editor, once per window
// manager in its instantiation. The editor sits in the host's top left corner, so editor
// coordinates are screen coordinates minus 100 in both directions.
class X11Test : public testing::TestWithParam<Manager> {
 protected:
  void SetUp() override {
    host = x.CreateHostWindow({100, 100, 600, 500});
    ASSERT_TRUE(OnGui([] { return StartGui(); }));
    RunOnGuiThread([this] {
      CloseOnDeactivateDefault = true;
      editor = std::make_unique<ProbeWindow>("Editor", ZPoint{}, ZPoint{400, 300});
      editor->TopLevel.PluginEditor = true;
      dialog = std::make_unique<ProbeWindow>("Dialog", ZPoint{800, 200}, ZPoint{200, 150});
    });
    Embed(host);
  }
  void TearDown() override {
    // A dialog may still be in its modal loop when a test ends, so the windows go only after the
    // loops of the editor have returned. They go here, on the GUI thread, since the members' own
    // destructors run on the test's thread.
    RunOnGuiThreadAfterLoopsOf([this] { return editor.get(); }, [this] { dialog.reset(), editor.reset(); });
  }

  // Can be called again with another parent after the first is gone; editorId is then that of the
  // new native window.
  void Embed(XWindow parent) {
    RunOnGuiThread([&] {
      editor->TopLevel.AttachToNativeParent(parent);
      editor->TopLevel.ShowWindow();
      editorId = WindowSystem().GetNativeHandle(*editor);
    });
    // Clicks and keys sent before the window is on the screen would go to whatever lies there
    // instead.
    AWAIT(x.GetPixel(InEditor) == Red);
  }
  /// Waits until the log has this text, and empties it.
  void ExpectLog(ProbeWindow& window, const std::string& expected) {
    (void)Eventually([&] { return OnGui([&] { return window.probe.log.size() >= expected.size(); }); });
    // The wait ends by length and its outcome is ignored, so wrong or short text arrives at this
    // comparison, which prints both. Whatever is logged later stays for the next call.
    EXPECT_EQ(OnGui([&] { return window.probe.TakeLog(); }), expected);
  }
  void ExpectHostKeys(const std::string& expected) {
    std::string keys;
    (void)Eventually([&] {
      // Each call yields the keys since the one before, so the pieces are joined until they are
      // long enough. A press and a release of the space bar read "+space-space".
      for (const std::string& key : x.TakeHostKeys()) keys += key;
      return keys.size() >= expected.size();
    });
    EXPECT_EQ(keys, expected);
  }
  // Two calls in a row at the same point could count as a double click, and the log would then
  // begin with "double"; tests that click again choose another point.
  void ClickEditor(NativePoint point = InEditor) {
    AWAIT_GUI(!ZWindows::Get()->IgnoresMouse());
    x.Click(point);
    ExpectLog(*editor, "down up ");
    // Keys follow the focus, which comes some time after the press, so a key sent sooner could go
    // elsewhere.
    AWAIT(x.GetFocus() == editorId);
  }
  void OpenDialog() {
    // Marks the dialog as open: it stays -1 until ShowModal returns with a ZResult. It must be
    // reset before the job is posted, or it could overwrite the answer.
    result = -1;
    // Posted, because ShowModal returns when the dialog closes, and a call that waits for it would
    // block the test that has to close it.
    GlobalEventProcessor.Post([this] { result = dialog->TopLevel.ShowModal(editor.get()); });
    AWAIT(x.GetPixel(InDialog) == Red);
    // In Wayland sessions, keys only reach windows that the compositor knows.
    const bool isMenu = dialog->GetControlType() == ZControlType::Menu;
    // A menu gets its keys while the editor's window keeps the focus; a dialog takes the focus
    // itself.
    AWAIT(x.GetFocus() == (isMenu ? editorId : x.FindWindow("Dialog")));
  }

  // InEditor is the editor's centre, (200, 150) in its own coordinates. InHost lies right of and
  // below the editor, which ends at (500, 400), but inside the host, which ends at (700, 600).
  // InDialog is inside the dialog's place of 800 to 1000 by 200 to 350.
  static constexpr NativePoint InEditor{300, 250}, InHost{650, 550}, InDialog{900, 280};
  // The order of these members matters: they are destroyed from the last to the first, so the GUI
  // thread ends while its display still runs.
  VirtualDisplay x{GetParam()};
  ZEventThreadUser guiThread;
  XWindow host = 0, editorId = 0;
  std::unique_ptr<ProbeWindow> editor, dialog;
  // Written by the GUI thread when the modal loop returns, and read by the test's thread.
  std::atomic<int> result{-1};
};

TEST_P(X11Test, MouseInput) {
  // The host's corner with the editor's own size: the editor is embedded without an offset.
  EXPECT_EQ(x.GetBox(editorId), (NativeBox{100, 100, 400, 300}));
  ClickEditor({250, 250});
  // One at a time: a window manager loses presses that follow each other within microseconds.
  for (const auto& [button, log] : {std::pair(3, "down up "), {3, "double up "}, {4, "wheel120 "}, {5, "wheel-120 "}}) {
    // The second right click at the same point is a double click; the first is not, as a left
    // click came before it. Buttons 4 and 5 are the wheel, up and down, and arrive as 120 and
    // -120.
    x.Click(InEditor, button);
    ExpectLog(*editor, log);
  }

  // A drag goes on beyond the window's edge.
  x.SetButton(1, true);
  x.MoveTo({900, 50});
  // The held button keeps the events coming to the editor. Its origin is at (100, 100), so the
  // screen's (900, 50) becomes (800, -50).
  AWAIT_GUI(editor->probe.last.Pos() == (ZPoint{800, -50}) && editor->probe.LeftPressed);
  x.SetButton(1, false);
  ExpectLog(*editor, "down up ");
  // Hovering ends with the release at the latest, as the pointer is outside by then.
  AWAIT_GUI(!editor->probe.Hovered);
}

// Drags in which the control puts the pointer back while it reads how far the mouse went. The sum
// has to equal the pixels moved, with none lost or counted twice, however motions and warps
// overtake each other.
struct HeldPointerTest : X11Test {
  /// As knobs do: counts the pixels to the right, and puts the pointer back after each motion.
  void StartDrag() {
    RunOnGuiThread([&] {
      editor->probe.onInput = [&](const ZSystemEvent& event) {
        if (event.Type != ZSystemEvent::MouseMove || !(event.Keys & (ZKeys::LeftButton | ZKeys::RightButton)))
          return true;
        // This is the motion that the warp itself causes, or one that goes nowhere. Putting the
        // pointer back again would answer each warp with another.
        if (event.Pos() == anchor) return true;
        sum += event.X - anchor.x;
        // If the pointer cannot be put back, the next motion has to count from where it is now.
        // With anchor 200 and an event at 203, the sum grows by 3; an event at 206 then adds 3
        // more from the new anchor 203, not 6.
        if (!editor->SetCursorPosition(anchor)) anchor = event.Pos();
        return true;
      };
    });
    x.MoveTo(InEditor);
    x.SetButton(1, true);
  }
  void EndDrag(int expected) {
    x.SetButton(1, false);
    // The release is logged after the motions before it have been handled, so the sum is final
    // when it is read.
    ExpectLog(*editor, "down up ");
    EXPECT_EQ(OnGui([&] { return sum; }), expected);
  }

  void DragFast(int sumBefore) {
    for (int drag = 1; drag <= 20; drag++) {
      // No button is down here, so the handler leaves the anchor alone while this thread sets it.
      // Each drag counts from where the pointer is said to be.
      anchor = OnGui([&] { return editor->GetCursorPosition(); });
      x.SetButton(1, true);
      for (int i = 0; i < 10; i++) x.MoveBy({1, 0});
      x.SetButton(1, false);           // at once
      ExpectLog(*editor, "down up ");  // the next drag begins soon, and at the same place, but is no double click
      // Each drag adds its ten pixels: after a sum of 260, the third one has to end at 290.
      EXPECT_EQ(OnGui([&] { return sum; }), sumBefore + 10 * drag);
    }
  }

  // InEditor in the editor's coordinates, where StartDrag presses the button. Differences are
  // taken from here.
  ZPoint anchor{200, 150};
  int sum = 0;
};

TEST_P(HeldPointerTest, CountsEveryPixelOnceAndStays) {
  StartDrag();
  for (int moved = 3; moved <= 60; moved += 3) {
    x.MoveBy({3, 0});
    // Lets each motion be handled, and the pointer be put back, before the next one.
    AWAIT_GUI(sum == moved);
  }
  for (int i = 0; i < 200; ++i) x.MoveBy({1, 0});  // without waiting: these moves race with the warps
  AWAIT_GUI(sum == 260);
  EndDrag(260);
  // The pointer stays where the first motion of three pixels brought it, although the mouse went
  // 260 pixels.
  EXPECT_EQ(x.GetPointer(), (NativePoint{InEditor.x + 3, InEditor.y}));
  DragFast(260);
}

TEST_P(HeldPointerTest, CountsEveryPixelOfFastDragsFromTheFirstOn) {
  StartDrag();
  // The first drag ends without a motion, so nothing has put the pointer back when the fast drags
  // begin.
  EndDrag(0);
  x.Click(InEditor, 3);  // or the first drag would begin with a double click
  ExpectLog(*editor, "down up ");
  DragFast(0);
}

// As on a busy machine.
TEST_P(HeldPointerTest, CountsEveryPixelOfStrokesThatItLearnsOfLate) {
  StartDrag();
  EndDrag(0);
  x.Click(InEditor, 3);
  ExpectLog(*editor, "down up ");
  std::vector<int> presses;
  RunOnGuiThread([&] {
    // Wraps the handler of StartDrag, which goes on counting. Each press is noted and becomes the
    // anchor, so every stroke is measured from its own start.
    editor->probe.onInput = [&, move = editor->probe.onInput](const ZSystemEvent& event) {
      if (event.IsPress()) presses.push_back((anchor = event.Pos()).x);
      return move(event);
    };
  });
  const auto stroke = [&] {
    x.SetButton(1, true);
    for (int i = 0; i < 10; i++) x.MoveBy({1, 0});
    x.SetButton(1, false);
  };
  // The same strokes are made before and after a drag in which the pointer was put back step by
  // step, since the places of the presses differ between the two.
  for (const bool knowsWarps : {false, true}) {
    sum = 0;
    presses.clear();
    // The strokes are made on the GUI thread itself, which cannot handle an event until this job
    // ends. It then finds all four strokes in its queue at once.
    RunOnGuiThread([&] {
      for (int i = 0; i < 3; i++) stroke();
      // A motion without a button is a deliberate one, so the next press has to be reported where
      // the pointer went.
      x.MoveBy({50, 0});
      stroke();
    });
    ExpectLog(*editor, "down up down up down up down up ");
    EXPECT_EQ(OnGui([&] { return sum; }), 40);
    // At first, each press lies ten pixels after the last. Once warps are known, the first three
    // count as made at one place. The fourth is at 3 * 10 + 50 = 80 pixels from the first in both
    // rounds.
    const int first = presses[0], step = knowsWarps ? 0 : 10;
    EXPECT_EQ(presses, (std::vector{first, first + step, first + 2 * step, first + 80})) << "the last was aimed";
    if (knowsWarps) break;
    // Twenty single pixels, each handled before the next, bring the sum from 40 to 60 and prepare
    // the second round.
    x.SetButton(1, true);
    for (int moved = 41; moved <= 60; moved++) {
      x.MoveBy({1, 0});
      AWAIT_GUI(sum == moved);
    }
    EndDrag(60);
  }
}

// As with the pointers of remote desktops.
TEST_P(HeldPointerTest, CountsEveryPixelOnceIfTheDeviceGoesOnFromWhereItIs) {
  StartDrag();
  for (int moved = 3; moved <= 60; moved += 3) {
    // Absolute positions take no notice of the pointer being put back. Counting each from the
    // anchor would give 3 + 6 = 9 after two steps instead of 6.
    x.MoveTo({InEditor.x + moved, InEditor.y});
    AWAIT_GUI(sum == moved);
  }
  EndDrag(60);
}

TEST_P(HeldPointerTest, AppearsWhereItWasHoweverSoonTheDragEnds) {
  StartDrag();
  x.MoveBy({3, 0});
  AWAIT_GUI(sum == 3);
  EndDrag(3);
  // The release follows the first motion closely, so the warp may still be under way. The pointer
  // must end up at the place that this motion reached.
  AWAIT(x.GetPointer() == (NativePoint{InEditor.x + 3, InEditor.y}));

  x.MoveTo(InEditor);
  x.SetButton(1, true);
  x.MoveBy({5, 0});
  // Any change of the sum will do: it shows that the motion was handled and the pointer is being
  // held.
  AWAIT_GUI(sum != 3);
  // The window leaves its parent with the button still down, so the drag ends without a release,
  // and the pointer has to be back all the same.
  RunOnGuiThread([this] { editor->TopLevel.AttachToNativeParent(0); });
  AWAIT(x.GetPointer() == (NativePoint{InEditor.x + 5, InEditor.y}));
}

TEST_P(X11Test, KeysAndTheirText) {
  ClickEditor();
  for (const char* name : {"a", "Delete", "Left", "Next", "F2", "comma"}) x.Key(name);
  // A key gives its code on press and release, with its text between them if it has one. The comma
  // gives just text.
  ExpectLog(*editor, "+65 'a' -65 +46 -46 +37 -37 +34 -34 +113 -113 ',' ");
  for (const char* modifier : {"Shift_L", "Control_L"}) {
    x.SetKey(modifier, true);
    x.Key("c");
    x.SetKey(modifier, false);
  }
  // Shift changes the text to a capital, while Control leaves the letter without text.
  ExpectLog(*editor, "+16 +67 'C' -67 -16 +17 +67 -67 -17 ");

  x.SetKey("Up", true);
  // A held key repeats as "*38". How many repeats come depends on time, so just the beginning and
  // the end of the log are compared.
  AWAIT_GUI(editor->probe.log.starts_with("+38 *38 *38 "));
  x.SetKey("Up", false);
  AWAIT_GUI(editor->probe.log.ends_with("*38 -38 "));
  EXPECT_TRUE(x.TakeHostKeys().empty());
}

TEST_P(X11Test, DeadKeysComposeEvenIfTheUsersInputMethodDoesNotRun) {
  const ScopedVariable inputMethod("XMODIFIERS", "@im=absent");
  ClickEditor();
  // Makes a key of the display's keyboard a dead one before it is typed.
  ReplaceKeySymbol(x, "grave", "dead_acute");
  x.Key("dead_acute");
  x.Key("e");
  // Neither key appears with its code: composition uses both up and leaves the finished letter.
  ExpectLog(*editor, "'é' ");
  // A null pointer asks for the locale without changing it. Composing text must not switch the
  // locale of the whole process.
  EXPECT_STREQ(setlocale(LC_CTYPE, nullptr), "C") << "it is the host's";
}

TEST_P(X11Test, KeysAreTypedEvenIfTheUsersInputMethodHangs) {
  AddHangingInputMethod(x, "hanging");
  // This input method is there, unlike the absent one above, but typing must not depend on its
  // answer.
  const ScopedVariable inputMethod("XMODIFIERS", "@im=hanging");
  ClickEditor();
  x.Key("a");
  ExpectLog(*editor, "+65 'a' -65 ");
}

TEST_P(X11Test, UnusedKeysGoToTheHost) {
  ClickEditor();
  // The result of onInput says whether the event was used. Just events with the character 'a' are,
  // so the space is left for the host.
  RunOnGuiThread([&] { editor->probe.onInput = [](const ZSystemEvent& event) { return event.Char == 'a'; }; });
  x.Key("a");
  x.Key("space");
  ExpectHostKeys("+space-space");

  RunOnGuiThread([&] {
    dialog->probe.onInput = editor->probe.onInput;
    dialog->TopLevel.SetOwner(editor.get());
    dialog->TopLevel.ShowWindow();
    dialog->TopLevel.ActivateWindow();
  });
  // Without this wait, the keys could still go to the window that had the focus before.
  AWAIT(x.GetFocus() == x.FindWindow("Dialog"));
  for (const char* key : {"a", "Delete", "space"}) x.Key(key);
  // The probe refuses Delete as well, but from a dialog the host is to get the space alone.
  ExpectHostKeys("+space-space");
}

TEST_P(X11Test, WindowsStayAboveTheHostButNotAboveOtherPrograms) {
  RunOnGuiThread([&] {
    WindowSystem().CreateWindow(*dialog, true);
    dialog->TopLevel.SetOwner(editor.get());
    dialog->Pos = {250, 250};
    dialog->TopLevel.ShowWindow();
  });
  // The pixel lies in the dialog, but the editor below it is Red too, so the window is also looked
  // up by its title.
  AWAIT(x.GetPixel({350, 350}) == Red && x.FindWindow("Dialog"));
  const std::string properties =
      Shell("xprop -id " + std::to_string(x.FindWindow("Dialog")) + " _NET_WM_STATE _NET_WM_WINDOW_TYPE");
  EXPECT_NE(properties.find("SKIP_TASKBAR"), properties.npos) << properties;
  EXPECT_NE(properties.find("TYPE_DIALOG"), properties.npos) << properties;
  // The rest needs a window manager that restacks windows on request.
  if (GetParam() == Manager::Absent) return;

  // Covers the whole screen, and with it the host, the editor and the dialog.
  const XWindow browser = x.CreateHostWindow({0, 0, 1600, 1000}, "Browser");
  RaiseWindow(x, browser);
  AWAIT(x.GetPixel({350, 350}) != Red);
  RaiseWindow(x, host);
  AWAIT(x.GetPixel({350, 350}) == Red);
}

TEST_P(X11Test, HoverAndWheelLeaveTheKeyboardToTheHost) {
  RunOnGuiThread([this] { editor->InputWhenInactive = true; });
  // The focus is put on the host first, so that the last checks can tell whether hovering or the
  // wheel took it away.
  SetFocus(x, host);
  x.MoveTo(InEditor);
  AWAIT_GUI(editor->probe.Hovered);
  x.Click(InEditor, 4);
  ExpectLog(*editor, "wheel120 ");
  ReplaceKeySymbol(x, "grave", "dead_acute");
  for (const char* name : {"space", "dead_acute", "e"}) x.Key(name);
  ExpectHostKeys("+space-space+dead_acute-dead_acute+e-e");  // the host composes its own accents
  EXPECT_EQ(x.GetFocus(), host);
  x.MoveTo(InHost);
  AWAIT_GUI(!editor->probe.Hovered && !editor->TopLevel.IsActive());
}

TEST_P(X11Test, DialogsAndMenusTakeTheKeyboardAndCloseAtAnOutsidePress) {
  for (const auto type : {ZControlType::Window, ZControlType::Menu}) {
    RunOnGuiThread([&] { dialog->SetControlType(type); });
    for (const NativePoint outside : {InEditor, InHost, NativePoint{1400, 900}}) {
      SCOPED_TRACE(testing::Message() << "type " << int(type) << ", press at " << outside.x);
      // Away from InEditor, so that the outside press there does not become the second half of a
      // double click.
      ClickEditor({200, 200});
      OpenDialog();
      EXPECT_EQ(x.GetBox(x.FindWindow("Dialog")), (NativeBox{800, 200, 200, 150}));
      x.Click(InDialog);
      ExpectLog(*dialog, "down up ");
      x.Key("b");
      ExpectLog(*dialog, "+66 'b' -66 ");
      // Neither a click nor a key inside has ended the modal loop.
      EXPECT_EQ(result, -1);
      x.Click(outside);
      AWAIT(result == ZResult::Cancel && !x.FindWindow("Dialog"));
      // A press in the host moves the focus there if a window manager does it. Where no particular
      // window is expected, focus is 0 and the check below passes.
      const bool focusesHost = outside == InHost && GetParam() == Manager::Openbox;
      const XWindow focus = outside == InEditor ? editorId : focusesHost ? host : 0;
      AWAIT(!focus || x.GetFocus() == focus);
    }
  }
}

TEST_P(X11Test, WindowThatAppearsWhileTheUserIsInTheHostLeavesItTheKeyboard) {
  x.Click(InHost);
  SetFocus(x, host);
  // The new window must find the user already in the host, or it would be right to take the
  // keyboard.
  AWAIT_GUI(WindowSystem().IsUserElsewhere());
  RunOnGuiThread([this] {
    dialog->TopLevel.SetOwner(editor.get());
    dialog->TopLevel.ShowWindow();
  });
  AWAIT(x.GetPixel(InDialog) == Red);
  // A window manager may give a new window the focus a little later, so the check waits until it
  // has done its work.
  x.AwaitWindowManager();
  EXPECT_EQ(x.GetFocus(), host);
}

TEST_P(X11Test, ClicksDragsAndMenusWorkWhereOnlyTheHostsWindowKeepsTheFocus) {
  // Passes the focus from the editor's window back to the host, as some hosts do.
  const FocusGuard guard(editorId, host);
  const auto staysWithHost = [&] {
    // That nothing happens can only be seen by waiting. The calls during these 100 milliseconds
    // make sure that the GUI thread gets to its events.
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(100);
    while (std::chrono::steady_clock::now() < end) (void)OnGui([] { return true; });
    return x.GetFocus() == host;
  };
  x.MoveTo(InEditor);
  x.SetButton(1, true);
  ExpectLog(*editor, "down ");
  EXPECT_TRUE(staysWithHost());
  // Losing the focus at once must not end the press, or no drag would work in such a host.
  EXPECT_TRUE(OnGui([&] { return editor->probe.LeftPressed; }));
  x.SetButton(1, false);
  ExpectLog(*editor, "up ");

  RunOnGuiThread([&] { dialog->SetControlType(ZControlType::Menu); });
  // OpenDialog would not do here: it waits for the focus to be on the editor, and the guard gives
  // it to the host.
  GlobalEventProcessor.Post([this] { result = dialog->TopLevel.ShowModal(editor.get()); });
  AWAIT(x.GetPixel(InDialog) == Red);
  EXPECT_TRUE(staysWithHost());
  x.Key("b");
  ExpectLog(*dialog, "+66 'b' -66 ");
  // The menu has used the key, although the host has the focus. Once the menu is closed, the keys
  // must reach the host again.
  EXPECT_TRUE(x.TakeHostKeys().empty());
  x.Click(InHost);
  AWAIT(result == ZResult::Cancel);
  x.Key("space");
  ExpectHostKeys("+space-space");
}

TEST_P(X11Test, AnOnScreenKeyboardLeavesTheDialogOpenThatItTypesInto) {
  const XWindow keyboard = x.CreateHostWindow({800, 600, 300, 200}, "Keyboard");
  RefuseKeyboard(x, keyboard, GetParam() == Manager::Absent);
  OpenDialog();
  // This is outside the dialog, but in a window that refuses the keyboard, so it must not count as
  // an outside press. The click in the host further down still does.
  x.Click({900, 700});
  x.Key("b");
  ExpectLog(*dialog, "+66 'b' -66 ");
  x.Click(InHost);
  AWAIT(result == ZResult::Cancel);
}

TEST_P(X11Test, SecondHalfOfADoubleClickDoesNotWorkTheDialogThatTheFirstOpened) {
  ClickEditor({200, 200});
  RunOnGuiThread([&] {
    dialog->Pos = {250, 200};  // it covers the place of the click
    editor->probe.onInput = [&](const ZSystemEvent& event) {
      // Opens at the release of the first click, so that the second press falls on the dialog
      // instead of the editor.
      if (event.IsRelease()) dialog->TopLevel.ShowModeless(editor.get());
      return true;
    };
  });
  bool inTime = false;
  // The second click has to follow within 400 milliseconds to be part of a double click. A slow
  // machine gets ten tries, and the test is skipped if none was quick enough.
  for (int tries = 0; tries < 10 && !inTime; ++tries) {
    // Else the last try's click would count, or the window manager would still answer the end of its dialog.
    if (tries > 0) std::this_thread::sleep_for(std::chrono::seconds(1));
    AWAIT_GUI(!ZWindows::Get()->IgnoresMouse());
    const auto start = std::chrono::steady_clock::now();
    x.Click(InEditor);
    AWAIT(x.FindWindow("Dialog") && x.GetFocus() == x.FindWindow("Dialog"));
    x.Click(InEditor);
    inTime = std::chrono::steady_clock::now() - start < std::chrono::milliseconds(400);  // else it was another click
    x.Key("b");
    // The key serves as a mark: when its release is logged, the click before it has been handled
    // too, and anything it did to the dialog is in the log.
    AWAIT_GUI(dialog->probe.log.ends_with("-66 "));
    // Taken after a slow try as well, so that its click does not show up in the next one.
    const std::string log = OnGui([&] { return dialog->probe.TakeLog(); });
    if (inTime) {
      EXPECT_EQ(log, "+66 'b' -66 ");
    }
    RunOnGuiThread([&] { dialog->TopLevel.HideWindow(); });
  }
  if (!inTime) GTEST_SKIP() << "the machine is too busy for a double click";
}

TEST_P(X11Test, TextTypedBeforeTheLastEntryHasGoneIsForTheNext) {
  RunOnGuiThread([&] { dialog->TopLevel.ShowModeless(editor.get()); });
  AWAIT(x.FindWindow("Dialog") && x.GetFocus() == x.FindWindow("Dialog"));
  // Optional, so that the window can be both made and destroyed on the GUI thread while the test's
  // thread waits for its log.
  std::optional<ProbeWindow> next;
  RunOnGuiThread([&] {  // as on a busy machine
    // The key is sent while the first dialog has the focus, but this thread handles it after the
    // job, when that dialog is hidden and the next is open.
    x.Key("b");
    dialog->TopLevel.HideWindow();
    next.emplace("Next", ZPoint{800, 500}, ZPoint{200, 150});
    next->TopLevel.ShowModeless(editor.get());
  });
  ExpectLog(*next, "+66 'b' -66 ");
  RunOnGuiThread([&] { next.reset(); });
}

TEST_P(X11Test, EditorHasTheKeyboardAgainAfterADialog) {
  ClickEditor();
  OpenDialog();
  x.RequestClose(x.FindWindow("Dialog"));
  // Closing the window itself gives None, whereas a press outside gives Cancel.
  AWAIT(result == ZResult::None && x.GetFocus() == editorId);
  AWAIT_GUI(editor->TopLevel.IsActive());
}

TEST_P(X11Test, DraggedDialogFollowsThePointer) {
  OpenDialog();
  x.MoveTo({850, 212});
  x.SetButton(1, true);
  // Twenty steps of (5, 2) make (100, 40), which takes the dialog from (800, 200) to (900, 240).
  for (int i = 1; i <= 20; i++) x.MoveTo({850 + 5 * i, 212 + 2 * i});
  x.SetButton(1, false);
  AWAIT(x.GetBox(x.FindWindow("Dialog")) == (NativeBox{900, 240, 200, 150}));
  // The window's own idea of its place must agree with the server's, and the drag must have ended
  // with the release.
  AWAIT_GUI(dialog->Pos == (ZPoint{900, 240}) && !dialog->TopLevel.IsTracking());
}

TEST_P(X11Test, HostDeletesTheEditorOnlyAfterItsDialogHasReturned) {
  OpenDialog();
  // The dialog is still open when this is called. The call has to end its loop first, so result is
  // Cancel by the time the job runs.
  RunOnGuiThreadAfterLoopsOf([this] { return editor.get(); }, [&] { EXPECT_EQ(result, ZResult::Cancel); });
  // An exception of the job reaches the thread that asked for it, instead of an error box.
  EXPECT_THROW(RunOnGuiThread([] { throw ZException("For the caller."); }), ZException);
}

TEST_P(X11Test, CallThatFailsOnTheGuiThreadItselfHoldsUpNoOther) {
  OpenDialog();
  std::atomic<int> answer{-1};
  // The posted job runs inside the dialog's loop, so that loop cannot return before the job does.
  // The call has to give up with false instead of waiting forever.
  GlobalEventProcessor.Post([&] { answer = RunOnGuiThreadAfterLoopsOf([this] { return editor.get(); }, [] {}); });
  AWAIT(answer == false);
  // The failed call must leave no state behind that keeps other threads' calls waiting.
  EXPECT_TRUE(RunOnGuiThreadWithin(10000, [] {}));
}

TEST_P(X11Test, FailingHandlerShowsAnErrorBox) {
  GlobalEventProcessor.Post([] { throw ZException("Broken."); });
  // The box needs the focus before Return is sent, or the key would go to another window.
  AWAIT(x.FindWindow("Error") && x.GetFocus() == x.FindWindow("Error"));
  x.Key("Return");
  AWAIT(!x.FindWindow("Error"));
}

TEST_P(X11Test, SurvivesAParentThatGoesFirstAndOneOfAnotherDepth) {
  x.MoveTo(InEditor);
  x.SetButton(1, true);
  ExpectLog(*editor, "down ");
  // The server destroys child windows with their parent, so the editor loses its native window
  // while a button is pressed in it.
  x.Destroy(host);
  RunOnGuiThread([&] { editor->probe.Refresh(); });
  // The release can no longer reach the destroyed window, so the press has to end without it.
  AWAIT_GUI(!editor->probe.LeftPressed);
  x.SetButton(1, false);
  RunOnGuiThread([&] {
    editor->TopLevel.HideWindow();
    editor->TopLevel.AttachToNativeParent(0);
    // The parent no longer exists. Showing the editor must then neither fail nor leave it as a
    // window of its own on the screen.
    editor->TopLevel.AttachToNativeParent(host);
    editor->TopLevel.ShowWindow();
  });
  EXPECT_EQ(x.FindWindow("Editor"), 0u);
  // A host window of depth 32 needs an embedded window that can live in it; the wait in Embed
  // shows that it is painted.
  Embed(x.CreateHostWindow({100, 100, 600, 500}, "Deep", 32));
  ClickEditor({200, 200});  // not where the old window was pressed: that would be a double click
}

TEST_P(X11Test, AbsurdSizesFromTheHostEndAtTheScreen) {
  ResizeWindow(x, editorId, {32767, 32767});
  // The size ends at that of the screen, 1600 by 1000, and a sensible request afterwards is
  // followed again.
  AWAIT_GUI(editor->Size == (ZPoint{1600, 1000}));
  ResizeWindow(x, editorId, {400, 300});
  AWAIT_GUI(editor->Size == (ZPoint{400, 300}));
  ClickEditor();
}

TEST_P(X11Test, SurvivesTheEndOfItsConnection) {
  OpenDialog();
  std::this_thread::sleep_for(std::chrono::milliseconds(500));  // in the middle of a request, Xlib would report it
  EndClient(x, editorId, true);
  // The open dialog could get no more input, so its loop has to end by itself.
  AWAIT(result == ZResult::Cancel);
  // The host knows nothing of the lost connection and goes on calling, so each of these calls has
  // to come back without an exception.
  const auto callAsTheHostMay = [this] {
    editor->RefreshCursor();
    editor->TopLevel.HideWindow();
    editor->TopLevel.AttachToNativeParent(0);
    editor->TopLevel.AttachToNativeParent(host);
    editor->TopLevel.ShowWindow();
    editor->probe.Refresh();
  };
  RunOnGuiThread(callAsTheHostMay);
  {
    // A failed start must not spoil a later one: the second attempt follows as soon as the old
    // variable is back.
    const ScopedVariable display("DISPLAY", "nowhere");
    EXPECT_FALSE(OnGui([] { return StartGui(); }));
  }
  EXPECT_TRUE(OnGui([] { return StartGui(); }));
  // The old editor outlived its connection and must cope with the new one as well.
  RunOnGuiThread(callAsTheHostMay);
  // Replaces the old editor on the GUI thread. PluginEditor has to be set again before Embed
  // attaches the new one.
  RunOnGuiThread([this] {
    editor = std::make_unique<ProbeWindow>("Editor", ZPoint{}, ZPoint{400, 300});
    editor->TopLevel.PluginEditor = true;
  });
  Embed(host);
  ClickEditor();
}

TEST_P(X11Test, RestsWhenItsConnectionEndsWithEventsInTheQueue) {
  RunOnGuiThread([this] {
    // The moves are made on the GUI thread, so that their events are still unhandled when the
    // connection ends.
    x.MoveTo(InHost);
    x.MoveTo(InEditor);
    (void)editor->GetCursorPosition();  // its answer comes behind the events
    EndClient(x, editorId, false);
    (void)editor->GetCursorPosition();
  });
  // A thread that kept polling the dead connection would use about 200 milliseconds of processor
  // time during the sleep. Less than 10 are allowed, for the whole process.
  EXPECT_TRUE(Eventually([] {
    const std::clock_t before = std::clock();  // the processor's time
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    return std::clock() - before < CLOCKS_PER_SEC / 100;
  }));
}

TEST_P(X11Test, NothingIsPaintedWhileTheHostHidesItsWindow) {
  x.SetMapped(host, false);
  // Tries to paint and compares the count. It is repeated, since painting goes on until the GUI
  // thread has learned that the host is hidden.
  const auto paintsNothing = [&] {
    const int before = editor->probe.paints;
    editor->probe.color = {0, 0, 200};
    editor->probe.Refresh();
    return editor->probe.paints == before;
  };
  AWAIT_GUI(paintsNothing());
  RunOnGuiThread([&] { editor->probe.color = {0, 0, 200}; });
  x.SetMapped(host, true);
  // The middle of the editor, reckoned from its present place, as a window manager may have moved
  // the host when it came back.
  AWAIT(x.GetPixel({x.GetBox(editorId).x + 200, x.GetBox(editorId).y + 150}) == Blue);
}

TEST_P(X11Test, ShapeSizeAndMinimizing) {
  RunOnGuiThread([&] {
    WindowSystem().CreateWindow(*dialog, true);
    dialog->AutoDetectMinimalSize = false;  // which would find nothing that can grow
    dialog->TopLevel.ShowWindow();
  });
  AWAIT(x.GetPixel(InDialog) == Red);
  ResizeWindow(x, x.FindWindow("Dialog"), {300, 250});
  // (1080, 430) lies in the enlarged dialog, which ends at (1100, 450), but not in the old one,
  // which ended at (1000, 350).
  AWAIT(x.GetPixel({1080, 430}) == Red);
  AWAIT_GUI(dialog->Size == (ZPoint{300, 250}) && dialog->Pos == (ZPoint{800, 200}));

  ZAlphaMask leftPart(300, 250);
  // Fills the left 150 of 300 columns, up to 950 on the screen. InDialog at 900 stays visible, and
  // the host of the other pixel at 1080 is cut away.
  for (int y = 0; y < 250; y++) std::fill_n(leftPart.GetRow(y), 150, 255);
  RunOnGuiThread([&] { WindowSystem().SetWindowShape(*dialog, leftPart); });
  AWAIT(x.GetPixel({1080, 430}) != Red && x.GetPixel(InDialog) == Red);

  // Minimizing is the window manager's work.
  if (GetParam() == Manager::Absent) return;
  RunOnGuiThread([&] { WindowSystem().Minimize(*dialog); });
  AWAIT_GUI(WindowSystem().IsMinimized(*dialog));
  RunOnGuiThread([&] { WindowSystem().Restore(*dialog); });
  AWAIT_GUI(!WindowSystem().IsMinimized(*dialog));
  AWAIT(x.GetPixel(InDialog) == Red);
}

TEST_P(X11Test, WorkArea) {
  // A point far outside still gives the area of the screen. Right and bottom are the last pixels
  // inside, hence 1599 and 999.
  EXPECT_EQ(OnGui([] { return WindowSystem().GetWorkArea({-5000, 70000}); }), (ZRect{0, 0, 1599, 999}));
  SetWorkArea(x, {0, 30, 1600, 940});
  // The area begins at 30 and is 940 high, so its last row is 969.
  EXPECT_EQ(OnGui([] { return WindowSystem().GetWorkArea(); }), (ZRect{0, 30, 1599, 969}));
}

TEST_P(X11Test, WindowsOpenOverTheirOwnerAndOnTheScreen) {
  const auto openAt = [this](ZPoint size) {
    return OnGui([&] {
      dialog->TopLevel.HideWindow();
      dialog->TopLevel.SetOwner(editor.get());
      dialog->Size = size;
      // Undoes the setting of ProbeWindow, so that the window is centred over its owner.
      dialog->TopLevel.MoveToScreenCenter = true;
      dialog->TopLevel.ShowWindow();
      return dialog->Pos;
    });
  };
  const int frame = GetParam() == Manager::Absent ? 0 : 30;  // a window manager may shift the host's window
  const ZPoint small = openAt({200, 150}), large = openAt({900, 700});
  // The editor's centre is near (300, 250), so a dialog of 200 by 150 begins near (200, 175); the
  // exact result is one less in each direction.
  EXPECT_NEAR(small.x, 199, frame);
  EXPECT_NEAR(small.y, 174, frame);
  // Centred, this one would begin near (-150, -100), so it is moved to the corner of the screen.
  EXPECT_EQ(large, ZPoint());
}

// Adds nothing to X11Test, but as a suite of its own it can run without a window manager alone.
class X11TransferTest : public X11Test {};

TEST_P(X11TransferTest, OtherProgramsPasteWhatWeCopy) {
  const std::string text = "Grüße 𝄞";
  ZClipboard::SetText(ZString::FromUTF8(text));
  AWAIT(Shell("xclip -o -selection clipboard") == text);
  ZClipboard::SetData(RegisterClipboardType("zeqb"), ZByteBuffer({1, 0, 255}));
  // The length is given because the data contains a zero byte, at which a plain literal would end.
  AWAIT(Shell("xclip -o -selection clipboard -t zeqb") == std::string("\1\0\xFF", 3));
  // The new data replaces the text, so no text format is offered any longer.
  EXPECT_EQ(Shell("xclip -o -selection clipboard -t TARGETS"), "zeqb\nTARGETS\n");
}

TEST_P(X11TransferTest, WePasteWhatOtherProgramsCopy) {
  // Turns a failed paste into the word "nothing", so that it can be compared and awaited like any
  // text.
  const auto paste = [](uint32_t format) {
    try {
      if (format == ZClipboard::UnicodeText) return ZClipboard::GetText().ToUTF8();
      const ZByteBuffer data = ZClipboard::GetData(format);
      return std::string(data.Data(), data.Data() + data.Size());
    } catch (const ZException&) {
      return std::string("nothing");
    }
  };
  const struct {
    const char* target;
    uint32_t format;
    std::string data;
  } cases[] = {{"UTF8_STRING", ZClipboard::UnicodeText, "Grüße 𝄞"},
               {"zeqb", RegisterClipboardType("zeqb"), std::string(3 << 20, 'x')}};  // comes in pieces
  TemporaryFolder folder;
  // Starts with a text of our own, so that the pastes below have to notice that another program
  // has taken over.
  RunOnGuiThread([] { ZClipboard::SetText("Ours"); });
  AWAIT_GUI(paste(ZClipboard::UnicodeText) == "Ours");
  for (const auto& c : cases) {
    // The process has to live while we paste, since the owner of a selection delivers its data on
    // request. It ends with each round of the loop.
    const ChildProcess owner(
        {"xclip", "-quiet", "-selection", "clipboard", "-t", c.target, folder.Write("data", c.data).ToUTF8()});
    AWAIT_GUI(paste(c.format) == c.data);
  }
  {
    const ChildProcess text({"xclip", "-quiet", "-selection", "clipboard", folder.Write("text", "text").ToUTF8()});
    AWAIT_GUI(paste(ZClipboard::UnicodeText) == "text");
    EXPECT_EQ(OnGui([&] { return paste(cases[1].format); }), "nothing") << "it would answer any request with its text";
  }
  AWAIT(Shell("xclip -o -selection clipboard -t TARGETS 2>/dev/null").empty());  // the last owner has ended
  EXPECT_EQ(OnGui([&] { return paste(ZClipboard::UnicodeText); }), "nothing");
}

// All editors wait meanwhile.
TEST_P(X11TransferTest, APasteInAnyFormatTakesTwoSecondsAtMost) {
  const SlowClipboard owner;
  const auto start = std::chrono::steady_clock::now();
  RunOnGuiThread([] { EXPECT_THROW(ZClipboard::GetText(), ZException); });
  // One second more than the limit in the test's name, for a busy machine.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST_P(X11TransferTest, DroppedFilesReachTheControlUnderThePointer) {
  x.MoveTo(InEditor);
  // The probe does not accept files yet, so the drag is refused.
  EXPECT_FALSE(DragAndDrop(x, host, editorId, "text/uri-list", "file:///nobody/takes/it"));
  RunOnGuiThread([&] { editor->probe.AcceptFiles = true; });
  EXPECT_FALSE(DragAndDrop(x, host, editorId, "text/plain", "file:///text"));
  EXPECT_TRUE(DragAndDrop(x, host, editorId, "text/uri-list",
                          "# two files\r\nfile:///songs/a%20b.wav\r\nhttp://far/away\r\nfile://here/100%/%C3%A9\r\n"));
  // The remark and the web address are left out. %20 and %C3%A9 are decoded, the host name "here"
  // is dropped, and a percent sign without digits stays as it is.
  ExpectLog(*editor, "/songs/a b.wav|/100%/é|");

  // Some programs look at top-level windows only.
  EXPECT_TRUE(DragAndDrop(x, host, host, "text/uri-list", "file:///song"));
  ExpectLog(*editor, "/song|");
  RunOnGuiThread([&] { editor->TopLevel.AttachToNativeParent(0); });
  // Once the editor has left the host's window, drops there are no longer taken for it.
  EXPECT_FALSE(DragAndDrop(x, host, host, "text/uri-list", "file:///song"));
}

// The prefix is empty, so the names of the tests end in "/Bare" or "/Openbox".
INSTANTIATE_TEST_SUITE_P(, X11Test, testing::Values(Manager::Absent, Manager::Openbox),
                         [](const auto& info) { return info.param == Manager::Absent ? "Bare" : "Openbox"; });
INSTANTIATE_TEST_SUITE_P(, HeldPointerTest, testing::Values(Manager::Absent), [](const auto&) { return "Bare"; });
INSTANTIATE_TEST_SUITE_P(, X11TransferTest, testing::Values(Manager::Absent), [](const auto&) { return "Bare"; });

TEST(GuiThread, LeavesNothingBehindAndStartsAgain) {
  const auto count = [](const char* folder) {
    return std::ranges::distance(std::filesystem::directory_iterator(folder));
  };
  std::thread([] {}).join();  // with the first one, the thread sanitizer starts one of its own
  // Made before anything is counted, so that its own files are in both counts.
  const VirtualDisplay x;
  const auto files = count("/proc/self/fd"), threads = count("/proc/self/task");
  // The second round shows that a new GUI thread works after the first has ended.
  for (int round = 0; round < 2; round++) {
    {
      const ZEventThreadUser user;
      EXPECT_TRUE(OnGui([] { return StartGui(); }));
      GlobalEventProcessor.Post([] { throw ZException("A box that is still open at the end."); });
      // The modal loop of the box must be running when the user of the thread goes, so that its
      // end has to break off the loop.
      AWAIT_GUI(WindowSystem().GetModalWindow());
    }
    EXPECT_EQ(ZWindows::Get(), nullptr);
    EXPECT_EQ(count("/proc/self/fd"), files);
    // The system may list a thread for a moment after it has ended, so this count is awaited while
    // that of the files is not.
    AWAIT(count("/proc/self/task") == threads);
  }
}

TEST(GuiThread, HandsTheClipboardOverWhenItEnds) {
  VirtualDisplay x;
  // A pointer, so that the GUI thread can be ended at a chosen moment, while the clipboard manager
  // is serving.
  auto user = std::make_unique<ZEventThreadUser>();
  EXPECT_TRUE(OnGui([] { return StartGui(); }));
  RunOnGuiThread([] { ZClipboard::SetText("kept"); });
  EXPECT_EQ(ServeAsClipboardManager(x, "UTF8_STRING", [&] { user.reset(); }), "kept");
}

TEST(GuiThread, ShowsWindowsOnAServerWithoutColouredPointers) {
  // The server picks a free display and writes its number to the standard output, from which the
  // variable below is made. It runs without RENDER, which coloured pointers need.
  ChildProcess server({"Xvfb", "-displayfd", "1", "-extension", "RENDER", "-nolisten", "tcp", "-noreset"});
  const ScopedVariable display("DISPLAY", ":" + server.Read('\n'));
  const ZEventThreadUser user;
  EXPECT_TRUE(OnGui([] { return StartGui(); }));
  RunOnGuiThread([] {
    // Lives and dies within this job, and so on the GUI thread.
    ProbeWindow window("Window", {}, {400, 300});
    window.TopLevel.ShowWindow();
    EXPECT_NO_THROW(WindowSystem().SetCursor(window, *DefaultStyle().GetCursor(ZStdCursor::Link)));
  });
}

TEST(GuiThread, EventsGoOnWithoutADisplay) {
  const ScopedVariable display("DISPLAY", nullptr);
  const ZEventThreadUser user;
  EXPECT_FALSE(OnGui([] { return StartGui(); }));
  // The failed start leaves the thread running, and it still takes jobs.
  EXPECT_TRUE(OnGui([] { return IsGuiThread(); }));
}

TEST(StuckWindow, IsLeftAloneWhereTheServerIsStuckToo) {
  const int server = socket(AF_INET, SOCK_STREAM, 0);  // takes connections, but never answers
  // The port is left at zero, so the system chooses a free one, which getsockname reads back.
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof(address);
  ASSERT_EQ(bind(server, reinterpret_cast<sockaddr*>(&address), size), 0);
  ASSERT_EQ(listen(server, 1), 0);
  ASSERT_EQ(getsockname(server, reinterpret_cast<sockaddr*>(&address), &size), 0);
  // Display N is at port 6000 + N, so port 41000 would be display 35000.
  const ScopedVariable display("DISPLAY", "127.0.0.1:" + std::to_string(ntohs(address.sin_port) - 6000));
  // Runs in a thread of its own, so that the test can notice a call that does not return.
  const std::future<void> hidden = std::async(std::launch::async, [] { HideStuckWindow(1); });
  EXPECT_EQ(hidden.wait_for(std::chrono::seconds(10)), std::future_status::ready);
  close(server);  // ends the attempt
  hidden.wait();
  ReleaseLateJobs();
}

}  // namespace
