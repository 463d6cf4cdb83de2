/*
 * Feeds raw events from a simulated display to the window system and checks what comes out as
 * input, activation, modal results, timer calls and painting. Tests send or queue events, let
 * Settle or Advance run them, and compare the log and counters of a Probe. The clock is a plain
 * number in the display, so tests can set it to any moment. The fixture's window is a plugin
 * editor; the tests of modal loops add a second editor to see that closing one leaves the other's
 * work alone as far as possible.
 */
#include "gui/base/window_system.h"

#include <thread>

#include "core/base/exception.h"
#include "gfx/alpha_mask.h"
#include "gui/base/control_invalidator.h"
#include "gui/base/loop_stack.h"
#include "gui/base/windows.h"
#include "gui/base/windows_module.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/probe.h"
#include "tests/support/gui/test_display.h"

namespace {

struct ProbeWindow : ZWindow {
  // The owner is optional, since ShowModal and ShowModeless are given one when a test uses the
  // window as a dialog.
  explicit ProbeWindow(ZControl* owner = nullptr) {
    TopLevel.InitializeWindow(owner, "Probe", false, {}, {200, 150});
    TopLevel.KeepWindowSize = true;
  }
  Probe& probe = Add<Probe>();
};

class WindowSystemTest : public GuiTest {
 protected:
  WindowSystemTest() {
    window.TopLevel.PluginEditor = true;
    Show(window);
  }
  void Post(std::function<void()> job) { GlobalEventProcessor.Post(std::move(job)); }

  ProbeWindow window;
  Probe& probe = window.probe;
};

TEST_F(WindowSystemTest, InactiveWindowTakesPressesButNoMovesOrKeys) {
  ClickOutside();
  EXPECT_FALSE(window.TopLevel.IsActive());
  MoveTo(probe);
  Wheel(probe, 1);
  Key('A');
  EXPECT_EQ(probe.moves, 0);
  // A key that no active window takes is handed back to the display instead of being dropped.
  EXPECT_EQ(GetDisplay().unusedKeys, std::vector<uint32_t>{'A'});

  Click(probe);
  EXPECT_TRUE(window.TopLevel.IsActive());
  EXPECT_EQ(probe.TakeLog(), "down up ");

  ClickOutside();
  // With this flag the wheel gets through, but it does not activate the window as a press does.
  // One step down arrives as -120.
  probe.InputWhenInactive = true;
  Wheel(probe, -1);
  EXPECT_EQ(probe.TakeLog(), "wheel-120 ");
  EXPECT_FALSE(window.TopLevel.IsActive());

  probe.InputWhenInactive = false;
  // Set on the window alone, the flag also covers the probe inside it.
  window.InputWhenInactive = true;
  Wheel(probe, 1);
  EXPECT_FALSE(window.TopLevel.IsActive());
  Click(probe);
  EXPECT_TRUE(window.TopLevel.IsActive());
  EXPECT_EQ(probe.TakeLog(), "wheel120 down up ");
}

TEST_F(WindowSystemTest, UnusedDoubleClickComesAgainAsPress) {
  DoubleClick(probe);
  EXPECT_EQ(probe.TakeLog(), "down up double up ");
  // Refusing the double click makes the same press come again as a plain one, so the log has
  // "double down " where it had "double ".
  probe.onInput = [](const ZSystemEvent& event) { return !event.IsDoubleClick(); };
  DoubleClick(probe, ZKeys::RightButton);
  EXPECT_EQ(probe.TakeLog(), "down up double down up ");
}

TEST_F(WindowSystemTest, RightButtonDoesNothingWhileTheLeftIsDown) {
  Press(probe);
  RightClick(probe);
  // The right button goes down while the left is held and comes up after it. Its release must be
  // ignored as well, or the probe would see an "up " without a "down ".
  Press(probe, ZKeys::RightButton);
  Release();
  Release(ZKeys::RightButton);
  EXPECT_EQ(probe.TakeLog(), "down up ");
  RightClick(probe);
  EXPECT_EQ(probe.TakeLog(), "down up ");
}

TEST_F(WindowSystemTest, InputHandlingCanBeSwitchedOff) {
  // The first argument is for the mouse, the second for the keys: the first round leaves only "+65
  // 'a' -65 " in the log, the second only "down up ".
  WindowSystem().SetInputHandling(false, true);
  Click(probe);
  Key('A');
  WindowSystem().SetInputHandling(true, false);
  Click(probe);
  Key('B');
  EXPECT_EQ(probe.TakeLog(), "+65 'a' -65 down up ");
}

TEST_F(WindowSystemTest, KeyThatOpensADialogDoesNotWorkIt) {
  ProbeWindow dialog;
  probe.onInput = [&](const ZSystemEvent& event) {
    if (event.Type == ZSystemEvent::KeyDown) dialog.TopLevel.ShowModeless(&window);
    return true;
  };
  KeyDown(ZKeyCode::Space);
  // The repeat arrives when the dialog is already up and reaches neither log. The release still
  // goes to the probe that got the press, which gives "+32 -32 ".
  KeyDown(ZKeyCode::Space, 0, true);
  KeyUp(ZKeyCode::Space);
  EXPECT_EQ(probe.TakeLog(), "+32 -32 ");
  Key('A');
  EXPECT_EQ(dialog.probe.TakeLog(), "+65 'a' -65 ");
}

TEST_F(WindowSystemTest, PressOnTheOwnerClosesADialogAndIsSwallowed) {
  ProbeWindow dialog;
  InModal([&](ZControl&) {  // queued, so that the loop can return between the events
    GetDisplay().QueueMoveTo(GetNative(window).handle, {100, 100}, 0);
    for (const auto type : {RawInput::Type::Press, RawInput::Type::Release})
      GetDisplay().QueueMouse({.type = type, .button = RawInput::Left});
  });
  EXPECT_EQ(dialog.TopLevel.ShowModal(&window), ZResult::Cancel);
  // Whatever is still queued is now delivered 500 ms late, well past the 100 ms checked in the
  // next test, and must be swallowed all the same.
  GetDisplay().now += 500;  // the code behind the dialog was slow
  Settle();
  EXPECT_EQ(probe.TakeLog(), "");
  EXPECT_TRUE(window.TopLevel.IsActive());
  Click(probe);
  EXPECT_EQ(probe.TakeLog(), "down up ");
}

TEST_F(WindowSystemTest, PressesButNotMovesAreSwallowedFor100MsAfterAWindowHides) {
  ProbeWindow other(&window);
  Show(other);
  other.TopLevel.HideWindow();
  // The waits add up: the first press comes 99 ms after the hiding and is swallowed, the second at
  // 100 ms and counts.
  for (const auto& [wait, log] : {std::pair(99, ""), std::pair(1, "down ")}) {
    Advance(wait);
    GetDisplay().QueueMoveTo(GetNative(window).handle, {100, 100}, 0);
    GetDisplay().QueueMouse({.type = RawInput::Type::Press, .button = RawInput::Left});
    Settle();
    EXPECT_EQ(probe.TakeLog(), log);
  }
  // Both moves arrived, also the one at 99 ms whose press was swallowed.
  EXPECT_EQ(probe.moves, 2);
}

TEST_F(WindowSystemTest, PressBesideAWindowThatAKeyHasClosedCountsAtOnce) {
  // With the window at the origin, a point in the window is the same point on the screen, so it
  // can be compared with the rectangle of the other window.
  window.TopLevel.SetWindowRect({0, 0, 400, 300});
  ProbeWindow other(&window);
  other.probe.onInput = [&](const ZSystemEvent& event) {
    if (event.Type == ZSystemEvent::KeyDown) other.TopLevel.HideWindow();
    return true;
  };
  // The other window covers 100 to 200 in both directions. The press at 150 hits where it was and
  // is swallowed; the press at 50 was never over it and counts although no time has passed.
  for (const auto& [point, log] : {std::pair(NativePoint{150, 150}, ""), std::pair(NativePoint{50, 50}, "down ")}) {
    Show(other);
    other.TopLevel.SetWindowRect({100, 100, 200, 200});
    // Queued ahead of the press, so the other window is already hidden when the press is handled.
    GetDisplay().QueueKey({.type = RawInput::Type::KeyDown, .keyCode = ZKeyCode::Enter});
    GetDisplay().QueueMoveTo(GetNative(window).handle, point, 0);
    GetDisplay().QueueMouse({.type = RawInput::Type::Press, .button = RawInput::Left});
    Settle();
    EXPECT_EQ(probe.TakeLog(), log);
  }
}

TEST_F(WindowSystemTest, OnlyThePressThatClosesADialogIsSwallowed) {
  window.TopLevel.SetWindowRect({0, 0, 400, 300});
  ProbeWindow dialog;
  dialog.TopLevel.ShowModeless(&window);
  dialog.TopLevel.SetWindowRect({100, 100, 200, 200});
  // Both points lie beside the dialog, which spans 100 to 200. The press at 50 closes it and is
  // swallowed with its release; the one at 350 follows without any time between them and must
  // count.
  for (const int x : {50, 350}) {
    GetDisplay().QueueMoveTo(GetNative(window).handle, {x, 50}, 0);
    for (const auto type : {RawInput::Type::Press, RawInput::Type::Release})
      GetDisplay().QueueMouse({.type = type, .button = RawInput::Left});
  }
  Settle();
  EXPECT_FALSE(dialog.TopLevel.IsShown());
  EXPECT_EQ(probe.TakeLog(), "down up ") << "the second, which a busy machine delivers at once";
}

TEST_F(WindowSystemTest, MouseWorksWeeksAfterAWindowWasHidden) {
  ProbeWindow other(&window);
  Show(other);
  other.TopLevel.HideWindow();
  // 30 days are 2,592,000,000 ms, more than the 2,147,483,647 a signed 32-bit number holds. A
  // signed difference would turn negative and look like less than 100 ms. The u keeps the product
  // itself from overflowing.
  GetDisplay().now += 30u * 24 * 60 * 60 * 1000;
  GetDisplay().QueueMoveTo(GetNative(window).handle, {100, 100}, 0);
  GetDisplay().QueueMouse({.type = RawInput::Type::Press, .button = RawInput::Left});
  Settle();
  EXPECT_EQ(probe.TakeLog(), "down ");
}

TEST_F(WindowSystemTest, PressOnTheHostClosesADialogUnlessItHitsAMixer) {
  window.TopLevel.AttachToNativeParent(1);
  ProbeWindow dialog;
  dialog.TopLevel.ShowModeless(&window);
  // The title of the foreign window under the pointer decides: here the dialog stays active, while
  // the same click with the title "Song" closes it.
  GetDisplay().foreignTitle = "Song - MIXER";
  ClickOutside();
  EXPECT_TRUE(dialog.TopLevel.IsActive());
  GetDisplay().foreignTitle = "Song";
  ClickOutside();
  EXPECT_FALSE(dialog.TopLevel.IsWindowVisible());
  EXPECT_EQ(GetActiveWindow(), nullptr) << "the editor must leave the keyboard to the host";
}

TEST_F(WindowSystemTest, PressOnTheHostLeavesTheKeyboardThereWhicheverWindowOwnsTheDialog) {
  window.TopLevel.AttachToNativeParent(1);
  ProbeWindow tool(&window), popup, dialog;
  // Keeps the tool window open through both rounds, while popup has the default and closes
  // together with its dialog.
  tool.TopLevel.CloseOnDeactivate = false;
  Show(tool);
  for (ZControl* owner : {&tool, &popup}) {
    // Shown only for its own round, because the click outside in the first round would already
    // have closed it.
    if (owner == &popup) popup.TopLevel.ShowModeless(&window);
    dialog.TopLevel.ShowModeless(owner);
    ClickOutside();
    EXPECT_FALSE(dialog.TopLevel.IsWindowVisible());
    EXPECT_EQ(GetActiveWindow(), nullptr);
  }
  EXPECT_TRUE(tool.TopLevel.IsWindowVisible());
  EXPECT_FALSE(popup.TopLevel.IsWindowVisible());
}

TEST_F(WindowSystemTest, DialogThatStaysOpenBlocksItsOwner) {
  ProbeWindow dialog;
  // The click on the owner then neither closes the dialog nor reaches the probe.
  dialog.TopLevel.CloseOnDeactivate = false;
  dialog.TopLevel.ShowModeless(&window);
  Click(probe);
  EXPECT_EQ(probe.TakeLog(), "");
  EXPECT_TRUE(dialog.TopLevel.IsActive());
}

TEST_F(WindowSystemTest, ModalLoopResults) {
  const auto closeRequest = [this](ZControl& dialog) { GetNative(dialog).events.CloseRequest(); };
  // The first Close wins over a later one, and 0 is a result like any other and ends the loop. A
  // close request gives 0 here, hiding the dialog gives 2, and quitting gives 0.
  const struct {
    std::function<void(ZControl&)> script;
    int result;
  } cases[] = {
      {[](ZControl& dialog) { dialog.TopLevel.Close(1), dialog.TopLevel.Close(2); }, 1},
      {[](ZControl& dialog) { dialog.TopLevel.Close(0); }, 0},
      {closeRequest, 0},
      {[](ZControl& dialog) { WindowSystem().Hide(dialog); }, 2},
      {[](ZControl&) { WindowSystem().PostQuit(); }, 0},
  };
  // One dialog serves all cases, so each way of ending the loop must leave it fit to be shown
  // again.
  ProbeWindow dialog;
  for (const auto& c : cases) {
    InModal(c.script);
    EXPECT_EQ(dialog.TopLevel.ShowModal(&window), c.result) << &c - cases;
  }
}

TEST_F(WindowSystemTest, HandlerMayDeleteItsWindow) {
  // The window goes at the first press, in the middle of the double click or at the key, so in the
  // first two cases more events follow for a window that no longer exists.
  for (const auto deadly : {ZSystemEvent::LeftDown, ZSystemEvent::LeftDoubleClick, ZSystemEvent::KeyDown}) {
    auto other = std::make_unique<ProbeWindow>();
    Show(*other);
    other->probe.onInput = [&](const ZSystemEvent& event) {
      // This also destroys the function that is running, so nothing it has captured may be touched
      // afterwards.
      if (event.Type == deadly) other.reset();
      // Reporting the event as unused is the harder case, because the caller would normally go on
      // handling it in the deleted window.
      return false;
    };
    DoubleClick(other->probe);
    Key('A');
    EXPECT_EQ(other, nullptr);
    // Only the fixture's own window is still registered.
    EXPECT_EQ(ZWindows::Get()->Windows.size(), 1u);
  }
}

TEST_F(WindowSystemTest, ExceptionsBecomeErrorBoxesAndLaterEventsStillRun) {
  probe.onInput = [](const ZSystemEvent& event) -> bool {
    if (event.Type == ZSystemEvent::MouseWheel) throw ZException("Wheel.");
    return true;
  };
  Wheel(probe, 1);
  bool ran = false;
  Post([] { throw std::runtime_error("posted"); });
  Post([&] { ran = true; });
  ZGuiTimer timer;
  // Due about ten times in the 100 ms below, yet its error is expected only once.
  timer.Every(10, [] { throw ZException("Timer."); });
  Advance(100);
  EXPECT_TRUE(ran);
  // The text of a ZException is shown as it is; another exception gets a prefix.
  EXPECT_EQ(TakeErrors(), (std::vector<ZString>{"Wheel.", "SYSTEM EXCEPTION! posted", "Timer."}));
}

TEST_F(WindowSystemTest, PumpIsBounded) {
  int delivered = 0;
  // One call handles at most 1024 of these, so that a flood of events cannot hold the caller
  // forever; the other 2000 - 1024 = 976 are left for the next call.
  GetDisplay().queue.assign(2000, [&] { delivered++; });
  EXPECT_EQ(WindowSystem().ProcessMessages(), 1024);
  EXPECT_EQ(delivered, 1024);
  EXPECT_EQ(WindowSystem().ProcessMessages(), 976);
}

TEST_F(WindowSystemTest, EditorIsDeletedOnlyAfterTheCodeBehindItsLoops) {
  ProbeWindow otherEditor, below, own, above, next;
  otherEditor.TopLevel.PluginEditor = true;
  Show(otherEditor);
  // None of the dialogs may close merely because the next one takes the activation.
  for (ZControl* dialog : {&below, &own, &above, &next}) dialog->TopLevel.CloseOnDeactivate = false;
  std::string order;
  const auto run = [&](const char* name, ZControl& dialog, ZControl* owner) {
    const int result = dialog.TopLevel.ShowModal(owner);
    order += name + std::to_string(result) + " ";
  };
  // The loops nest: below runs the posted job that starts own, and own runs the one that starts
  // above. The call for next stands behind own in the same job, so it begins only when own has
  // returned.
  InModal([&](ZControl&) {
    Post([&] {
      run("own", own, &window);
      run("ownerless", next, nullptr);  // starts too late: ends at once
    });
  });
  InModal([&](ZControl&) { Post([&] { run("above", above, &otherEditor); }); });
  // Asked for in the innermost loop. The code behind own can only return after above has, so the
  // dialog of the other editor is cancelled too.
  InModal([&](ZControl&) { ZLoopStack::RunAfterLoopsOf(&window, [&] { order += "deleted "; }); });
  InModal([&](ZControl& dialog) { dialog.TopLevel.CloseWithOk(); });
  run("below", below, &otherEditor);
  // The loops unwind from the inside with 2 for cancelled, and the deletion waits for the whole
  // posted job. The loop of below lies beneath all that, so it goes on and ends with its own 1.
  EXPECT_EQ(order, "above2 own2 ownerless2 deleted below1 ");
}

TEST_F(WindowSystemTest, ClosedEditorIsDeletedWhenTheUserHasFinishedTheDialogOfAnother) {
  ProbeWindow otherEditor, own, above;
  window.TopLevel.PluginEditor = otherEditor.TopLevel.PluginEditor = true;
  own.TopLevel.CloseOnDeactivate = above.TopLevel.CloseOnDeactivate = false;
  std::string order;
  const auto run = [&](const char* name, ZControl& dialog, ZControl& owner) {
    const int result = dialog.TopLevel.ShowModal(&owner);
    order += name + std::to_string(result) + " ";
  };
  InModal([&](ZControl&) { Post([&] { run("above", above, otherEditor); }); });
  InModal([&](ZControl& dialog) {
    // With false as last argument the other editor's dialog is not cancelled. It is still open
    // after Settle and returns 1 from CloseWithOk; only then is own cancelled with 2.
    ZLoopStack::RunAfterLoopsOf(
        &window, [&] { order += "deleted "; }, false);
    Settle();
    dialog.TopLevel.CloseWithOk();
  });
  run("own", own, window);
  // No loop is left beneath to run the deletion, so the queue needs a turn here.
  Settle();
  EXPECT_EQ(order, "above1 own2 deleted ");
}

TEST_F(WindowSystemTest, LongJobIsCancelledOnlyForItsOwnEditor) {
  ProbeWindow otherEditor;
  otherEditor.TopLevel.PluginEditor = true;
  std::string order;
  {
    // While this scope lives it counts as a loop of window, and its function is called when
    // something waits for that editor's loops to end.
    const ZLoopScope job(&window, [&] { order += "cancelled "; });
    // Nothing of the other editor is running, so this runs at the next Settle and does not cancel
    // the job.
    ZLoopStack::RunAfterLoopsOf(&otherEditor, [&] { order += "other "; });
    Settle();
    // Cancels the job at once but must wait until the scope has ended, which is why "own " comes
    // after "returned ".
    ZLoopStack::RunAfterLoopsOf(&window, [&] { order += "own "; });
    Settle();
    order += "returned ";
  }
  Settle();
  EXPECT_EQ(order, "other cancelled returned own ");
}

TEST_F(WindowSystemTest, TimersRunAtTheirMomentsAcrossTheClocksWrap) {
  // The clock wraps to 0 after 46 ms, between the first runs of the timers and the repeats.
  GetDisplay().now = UINT32_MAX - 45;
  std::string order;
  ZGuiTimer once, repeater;
  auto dying = std::make_unique<ZGuiTimer>();
  once.After(35, [&] { order += "once "; });
  // Deletes the timer, and with it this function, while it runs; the log is written first for that
  // reason.
  dying->Every(20, [&] { order += "dying ", dying.reset(); });
  // The first run, at 40 ms, logs nothing and restarts the timer at 25 ms, which gives repeats at
  // 65 and 90. The next would be at 115, after the 100 ms are over.
  repeater.Every(40, [&] { repeater.Every(25, [&] { order += "repeat "; }); });
  Advance(100);
  EXPECT_EQ(order, "dying once repeat repeat ");
  EXPECT_FALSE(once.IsRunning());
}

TEST_F(WindowSystemTest, ControlTimerEndsWithItsControl) {
  auto other = std::make_unique<ProbeWindow>();
  Show(*other);
  probe.paints = other->probe.paints = 0;
  probe.SetTimer(40);
  other->probe.SetTimer(100);
  Advance(200);
  // 200 / 40 = 5 paints here and 200 / 100 = 2 in the other window, so each timer keeps its own
  // pace.
  EXPECT_EQ(probe.paints, 5);
  EXPECT_EQ(other->probe.paints, 2);
  probe.SetTimer(0);
  other.reset();
  Advance(200);
  EXPECT_EQ(probe.paints, 5);
  // -1 says that no timer is waiting: one was stopped with 0, the other went with its window.
  EXPECT_EQ(ZGuiTimer::GetMillisecondsToNext(), -1);
}

TEST_F(WindowSystemTest, InvalidatorMergesRequestsAndPaintsInTheSameTick) {
  ZControlInvalidator invalidator(&probe);
  EXPECT_TRUE(invalidator.IsAttached());
  EXPECT_FALSE(ZControlInvalidator(nullptr).IsAttached());
  probe.paints = 0;
  // The requests come from another thread. Joining it first makes sure that both are in before
  // time goes on and that they are merged into one paint.
  std::thread([&] { invalidator.InvalidateAll(), invalidator.InvalidateAll(); }).join();
  Advance(520);
  EXPECT_EQ(probe.paints, 1);

  ZGuiTimer tick;  // started between two ticks
  tick.EveryTick([&] { invalidator.InvalidateAll(); });
  Advance(30);
  EXPECT_EQ(probe.paints, 2);
}

TEST_F(WindowSystemTest, OnlyChangesReachTheScreenAndOnlyWhileItCanBeSeen) {
  TestWindow& native = GetNative(window);
  native.putPixels = probe.paints = 0;
  probe.InvalidateRectangle({0, 0, 9, 9});
  Advance(500);
  // The edges of a rectangle are inclusive, so 0 to 9 is 10 by 10 pixels.
  EXPECT_EQ(native.putPixels, 100);
  // The exposed 20 by 20 adds 400 pixels to the 100. They come from the existing picture, as the
  // paint count stays 1.
  native.events.Exposed({0, 0, 20, 20});
  Settle();
  EXPECT_EQ(native.putPixels, 500);
  EXPECT_EQ(probe.paints, 1);

  // While the host hides the window even Refresh paints nothing; the new colour has to turn up
  // once the window can be seen again, without a further request.
  native.hiddenByHost = true;
  probe.color = {0, 0, 200};
  probe.Refresh();
  Settle();
  EXPECT_EQ(probe.paints, 1);
  native.hiddenByHost = false;
  EXPECT_EQ(GetPixel(probe), probe.color);
}

TEST_F(GuiTest, ControlsMayAcceptFilesAfterTheirWindowWasShown) {
  ProbeWindow window;
  Show(window);
  EXPECT_FALSE(DropFiles(window.probe, {"/a.wav"}));
  window.probe.AcceptFiles = true;
  window.probe.Invalidate();
  Settle();
  EXPECT_TRUE(DropFiles(window.probe, {"/a.wav"}));
}

TEST_F(WindowSystemTest, MaximizeRemembersTheFirstRectangle) {
  const NativeBox before = GetNative(window).box;
  // Without a Maximize before it, Restore must change nothing.
  WindowSystem().Restore(window);
  EXPECT_EQ(GetNative(window).box, before);
  WindowSystem().Maximize(window);
  // The second call must not take the maximized rectangle for the one to go back to.
  WindowSystem().Maximize(window);
  EXPECT_EQ(GetNative(window).box, GetDisplay().workArea);
  EXPECT_EQ(window.Size, (ZPoint{1920, 1080}));
  WindowSystem().Restore(window);
  EXPECT_EQ(GetNative(window).box, before);
}

TEST_F(WindowSystemTest, ShapeKeepsPixelsFromCoverage100) {
  ZAlphaMask mask(4, 2);
  std::ranges::copy(std::initializer_list<uint8_t>{100, 255, 99, 200}, mask.GetRow(1));
  WindowSystem().SetWindowShape(window, mask);
  // In row 1 the values 100 and 255 form one box of width 2, 99 falls out, and 200 makes a box of
  // its own. Row 0 was left empty and adds none.
  EXPECT_EQ(GetNative(window).shape, (std::vector<NativeBox>{{0, 1, 2, 1}, {3, 1, 1, 1}}));
}

TEST_F(WindowSystemTest, CursorOverrideShowsAtOnce) {
  MoveTo(probe);
  const NativeCursor* arrow = GetNative(window).cursor;
  SetCursorOverride(static_cast<int>(ZStdCursor::Link));
  // No mouse move comes in between; the cursor changes under a resting pointer.
  EXPECT_NE(GetNative(window).cursor, arrow);
  ClearCursorOverride();
  EXPECT_EQ(GetNative(window).cursor, arrow);
}

TEST_F(WindowSystemTest, ScaleReachesWindowsAndTheScreen) {
  SetScale(2);
  ProbeWindow large;
  // The 200 by 150 given to InitializeWindow are multiplied by the scale of 2.
  EXPECT_EQ(large.Size, (ZPoint{400, 300}));
  Show(large);
  EXPECT_EQ(GetNative(large).screen.GetSize(), large.Size);
}

TEST_F(WindowSystemTest, ModuleServices) {
  struct Module : ZWindowsModule {
    Module() : ZWindowsModule("/library.so", "Library") {}
    void RegisterStyle(bool registered) const override { log += registered ? "on " : "off "; }
    mutable std::string log;
  } module;
  ArgumentRecord name{{ArgumentSlot::Borrowing("Flat")}}, nothing{};
  EXPECT_EQ(module.CallService("zwindowscreatestyle", name), 0);
  EXPECT_EQ(module.CallService("ZWindowsRegisterStyle", name), 0);
  EXPECT_EQ(module.CallService("ZWindowsRegisterStyle", nothing), 0);
  EXPECT_EQ(module.log, "on off ");

  // Kept so that it can be handed back: the configuration call without an argument makes Get
  // return null, and the fixture's window still needs the object.
  ZWindows* windows = ZWindows::Get();
  ArgumentRecord hosts{{ArgumentSlot::Borrowing(windows)}};
  module.CallService("ZWindowsConfiguration", nothing);
  EXPECT_EQ(ZWindows::Get(), nullptr);
  module.CallService("ZWindowsConfiguration", hosts);
  EXPECT_EQ(ZWindows::Get(), windows);
}

}  // namespace
