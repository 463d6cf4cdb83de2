/*
 * Drives message boxes, text prompts, note and viewer windows and the progress window with
 * simulated keys, clicks and clock steps, and checks what the blocking calls hand back. A modal
 * call returns only when its loop ends, so a test first registers its user actions with InModal
 * and then makes the call that runs them. The progress tests share the fixture under a second
 * suite name and also check how reported steps pump events, move the times and throw after a
 * cancel. Where a job runs on a worker thread, semaphores fix the order between it and the GUI.
 */
#include <semaphore>

#include "core/base/exception.h"
#include "core/threads/worker.h"
#include "core/xml/xml_item.h"
#include "gui/base/gui_timer.h"
#include "gui/base/loop_stack.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/note_window.h"
#include "gui/dialogs/progress_window.h"
#include "gui/dialogs/text_entry.h"
#include "gui/dialogs/viewer_window.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/static_controls.h"
#include "tests/support/failure_message.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/test_display.h"

namespace {

using namespace ZKeyCode;

struct Dialogs : GuiTest {
  Dialogs() {
    // The switch outlives the fixture, so the destructor turns it off again for the tests that
    // follow. While it is on, a window that follows the default closes when it loses activation,
    // which gives the ClickOutside calls below their meaning.
    CloseOnDeactivateDefault = true;
    editor.TopLevel.PluginEditor = true;
    Show(editor);
  }
  ~Dialogs() override { CloseOnDeactivateDefault = false; }

  // Registers the keys for the next modal loop. The script runs after this method has returned, so
  // it holds its own copy of the keys.
  void PressInModal(std::vector<uint32_t> keys) {
    InModal([this, keys](ZControl&) {
      for (const uint32_t key : keys) Key(key);
    });
  }

  // Parent of the dialogs. As a member it outlives the windows that a test body creates on its
  // stack.
  ZWindow editor;
};

TEST_F(Dialogs, QuestionIsTrueOnlyForYes) {
  // Enter takes the default button, so it answers true or false with defaultYes. Tab moves from
  // the default No to Yes. Escape is false even where Yes is the default.
  const struct {
    bool defaultYes;
    std::vector<uint32_t> keys;
    bool answer;
  } cases[] = {{true, {Enter}, true}, {false, {Enter}, false}, {false, {Tab, Enter}, true}, {true, {Escape}, false}};
  for (const auto& c : cases) {
    PressInModal(c.keys);
    EXPECT_EQ(ZMessageDialogWindow::ShowQuestion("Sure?", &editor, c.defaultYes), c.answer);
  }
}

TEST_F(Dialogs, ErrorBoxShowsItsWholeTextAndSurvivesAClickIntoTheHost) {
  ZString text;
  // The sentence has 18 characters, so the text has 1080 and must wrap to stay below the width
  // checked in the script.
  for (int i = 0; i < 60; i++) text += "A <long> message. ";
  // A wait cursor would otherwise stay over the box. The box has to lift the override while it is
  // open, which reads as -1, and put the same cursor back once it has closed.
  SetCursorOverride(static_cast<int>(ZStdCursor::Wait));
  InModal([&](ZControl& box) {
    EXPECT_EQ(box.GetCaption(), "Error");
    EXPECT_EQ(WindowSystem().GetCursorOverride(), -1);
    auto& label = Find<ZStatic>(box, "Info");
    // The height that the text needs at the label's width must not exceed the label's height, or
    // the last lines would be cut off.
    EXPECT_LE(label.ComputePlasticSize(false, label.BorderRect.Width()), label.BorderRect.Height());
    EXPECT_LT(box.Size.x, 1366);
    // Takes the activation away from the box. A result of None afterwards means that the modal
    // loop still runs and that the button is what ends it.
    ClickOutside();
    EXPECT_EQ(box.TopLevel.ModalResult, ZResult::None);
    Click(Find(box, "closebutton"));
  });
  ZMessageDialogWindow::ShowError(text, &editor);
  EXPECT_EQ(WindowSystem().GetCursorOverride(), static_cast<int>(ZStdCursor::Wait));
}

TEST_F(Dialogs, BoxBreaksAPathThatIsWiderThanTheScreen) {
  ZString text = "Could not delete ";
  // Gives 540 characters without a blank, so wrapping between words alone cannot make the path
  // fit.
  for (int i = 0; i < 60; i++) text += "/a_folder";
  InModal([&](ZControl& box) {
    auto& label = Find<ZStatic>(box, "Info");
    EXPECT_LE(label.ComputePlasticSize(false, label.BorderRect.Width()), label.BorderRect.Height());
    EXPECT_LT(box.Size.x, box.GetWorkArea().Width());
    // A narrow column would also satisfy the width check; the height limit makes the box use a
    // reasonable part of the width.
    EXPECT_LT(box.Size.y, 300);
    Key(Enter);
  });
  ZMessageDialogWindow::ShowError(text, &editor);
}

TEST_F(Dialogs, BoxOfATextThatIsLongerThanTheScreenKeepsItsButtonInReach) {
  ZString page;
  // The 3000 line ends make the text far taller than the work area, so the box height has to be
  // limited apart from the text. The script closes the box through its button, which therefore
  // must remain clickable.
  for (int i = 0; i < 3000; i++) page += "<p>Not found</p>\n";
  InModal([&](ZControl& box) {
    EXPECT_LT(box.Size.y, box.GetWorkArea().Height());
    Click(Find(box, "closebutton"));
  });
  ZMessageDialogWindow::ShowError(page, &editor);
}

TEST_F(Dialogs, TextEntryIsAsLargeAsItsOwnPromptAndKeysNeed) {
  // Opens one dialog, notes its size from inside the loop and closes it with Enter. The answer is
  // of no interest here and is dropped.
  const auto measure = [&](const char* prompt, const ZCharFilter& filter) {
    ZPoint size;
    InModal([&](ZControl& dialog) {
      size = dialog.Size;
      Key(Enter);
    });
    (void)ZEditTextDialog::Execute(&editor, prompt, "1", {.filter = &filter});
    return size;
  };
  const ZPoint value = measure("", ZCharFilter::IntegerFilter), name = measure("Name", ZCharFilter::AllFilter);
  EXPECT_LT(value.x, name.x);
  EXPECT_LT(value.y, name.y);
  // Measured again after the larger dialog: the size must come from the dialog's own content and
  // not from the one shown before.
  EXPECT_EQ(measure("", ZCharFilter::IntegerFilter), value);
}

TEST_F(Dialogs, TextEntryStartsSelectedAndAnswersOnlyAfterOk) {
  // The old text starts selected, so '7' replaces it instead of being added, and Delete leaves an
  // empty text. An empty text is still an answer, while Escape gives no value at all.
  const struct {
    std::vector<uint32_t> keys;
    std::optional<ZString> answer;
  } cases[] = {{{Enter}, "old"}, {{'7', Enter}, "7"}, {{Delete, Enter}, ""}, {{'7', Escape}, std::nullopt}};
  for (const auto& c : cases) {
    PressInModal(c.keys);
    EXPECT_EQ(ZEditTextDialog::Execute(&editor, "Name", "old"), c.answer);
  }
  // The filter drops the 'a', the '1' replaces the selected "0", and the on-screen key appends 5,
  // which makes "15".
  InModal([&](ZControl& dialog) {
    Type("a1");
    Click(Find(dialog, "Keyboard/Numbers/5"));
    Click(Find(dialog, "Ok"));
  });
  EXPECT_EQ(ZEditTextDialog::Execute(&editor, {}, "0", {.filter = &ZCharFilter::IntegerFilter}), "15");
}

TEST_F(Dialogs, ModelessTextEntryHandsSeveralLinesOverOnOk) {
  // Collects what the callback receives. The round that ends with Cancel must add nothing, so one
  // text is left at the end.
  std::vector<ZString> texts;
  for (const char* button : {"Cancel", "Ok"}) {
    const auto dialog =
        ZEditTextDialog::ExecuteModeless(&editor, "Info", "b", &editor, [&](const ZString& t) { texts.push_back(t); });
    // The dialog is modeless and already open, so the input follows the call directly. Typing goes
    // in front of the existing "b" and Enter starts a new line instead of confirming, which gives
    // "a\nb".
    Type("a");
    Key(Enter);
    ClickOutside();
    Click(Find(*dialog, button));
  }
  EXPECT_EQ(texts, std::vector<ZString>{"a\nb"});
}

TEST_F(Dialogs, NoteWindowRemembersTheAddressButNotTheNote) {
  // The window is built anew in each round, so whatever the second one shows at the start was kept
  // outside the first.
  for (const char* expected : {"first", "second"}) {
    ZNoteWindow note(&editor, "Note");
    InModal([&](ZControl&) {
      // An empty address field has the focus at the start. In the second round the address is
      // already there and nothing is typed, so the check below can only succeed with the
      // remembered one.
      if (note.GetEmail().IsEmpty()) Type("a@b");
      Click(Find(note, "text"));
      Type(expected);
      Click(Find(note, "okbutton"));
    });
    EXPECT_EQ(note.TopLevel.ShowModal(&editor), ZResult::Ok);
    EXPECT_EQ(note.GetEmail(), "a@b");
    EXPECT_EQ(note.GetText(), expected);
  }
}

TEST_F(Dialogs, AuthorIsTypedAtOnceAndWrittenWithoutEmptyFields) {
  ZNoteWindowWithAttachement window("Submit");
  Show(window);
  // No click comes first: the name field must have the focus as soon as the window is shown.
  Type("me");
  Find<ZEdit>(window, "note").SetText("notes");
  ZXMLItem item;
  window.WriteAuthor(item);
  // Only the name was filled in among the fields that become attributes, so a second attribute
  // would mean that an empty field was written. The note goes into the item's text instead.
  EXPECT_EQ(item.GetAttributes().size(), 1u);
  EXPECT_EQ(item.GetAttribute("Name"), "me");
  EXPECT_EQ(item.text, "notes");
}

TEST_F(Dialogs, ViewerOfALongTextFitsOnTheScreen) {
  ZString text;
  for (int i = 0; i < 2000; i++) text += "Much help. ";
  ZViewerWindow viewer(&editor, "Help", {text, 0});
  PressInModal({Enter});
  EXPECT_EQ(viewer.TopLevel.ShowModal(&editor), ZResult::Ok);
  // The "Help" given to the constructor does not appear as the caption.
  EXPECT_EQ(viewer.GetCaption(), "Information");
  EXPECT_LT(viewer.Size.y, 768);
}

using Progress = Dialogs;
constexpr const char* Cancelled = "Processing has been cancelled.";

TEST_F(Progress, InnerBarMovesTheOuterOneAndTheTimesFollow) {
  // The outer bar runs to 10 and a second bar refines its current step.
  ZProgressWindow progress("Work", &editor, {.maximum = 10, .barCount = 2});
  progress.TopLevel.ShowModelessAndUpdate();
  const auto& bar = Find<ZProgressBar>(progress, "progress");
  // Reads the label anew at each call, since its text changes with the progress and the clock.
  const auto times = [&] { return Find<ZStatic>(progress, "Statistics").GetContent()->GetText().ToUTF8(); };
  EXPECT_EQ(times(), "Elapsed: 0 min, 0 sec\nEstimated: \nRemaining: ");
  progress.SetProgress(2);
  // Bar 1 stands at half of its range from 0 to 1, which counts as half a step of the outer bar: 2
  // + 0.5 = 2.5.
  progress.SetStage("Inner", 0, 1, 0.5, 1);
  EXPECT_EQ(bar.GetPosition(), 2.5);
  // After 90 seconds 2.5 of 10, a quarter, is done. The estimate is 90 / 0.25 = 360 seconds, of
  // which 270 remain.
  Advance(90000);
  EXPECT_EQ(times(), "Elapsed: 1 min, 30 sec\nEstimated: 6 min, 0 sec\nRemaining: 4 min, 30 sec");
  // The next outer step starts from the whole position 2, not from 2.5, so the share of the inner
  // bar is not counted twice.
  progress.AdvanceProgress(1);
  EXPECT_EQ(bar.GetPosition(), 3);
  // Going back restarts the time measurement, and without any progress there is nothing to
  // estimate from.
  progress.SetProgress(-5);
  EXPECT_EQ(times(), "Elapsed: 0 min, 0 sec\nEstimated: \nRemaining: ");
}

TEST_F(Progress, PumpsAtMostTenTimesASecond) {
  ZProgressWindow progress("Work", &editor, {.maximum = 1000});
  progress.TopLevel.ShowModelessAndUpdate();
  int pumps = 0;
  for (int i = 1; i <= 1000; i++) {
    // At most one entry waits in the queue, and it is renewed only after a pump has taken it, so
    // the counter equals the number of pumps. With 1 ms per step the loop lasts one second, which
    // allows one pump per 100 ms.
    if (GetDisplay().queue.empty()) GetDisplay().queue.push_back([&] { pumps++; });
    progress.SetProgress(i);
    GetDisplay().now++;
  }
  // The entry left over refers to the local counter and must not run after this test.
  GetDisplay().queue.clear();
  EXPECT_EQ(pumps, 10);
}

TEST_F(Progress, NextCallThrowsAfterYes) {
  ZProgressWindow progress("Work", &editor);
  progress.TopLevel.ShowModelessAndUpdate();
  ClickOutside();
  for (const char* answer : {"nobutton", "yesbutton"}) {
    // Also proves that "No" has no effect: in the second round this call would throw if the first
    // answer had cancelled the work.
    progress.SetStatusText("Still working");
    // Must be registered before the click, because the click on cancel opens the question and
    // returns only after it is answered.
    InModal([&](ZControl& box) { Click(Find(box, answer)); });
    Click(Find(progress, "cancel"));
  }
  EXPECT_EQ(MessageOf([&] { progress.SetProgress(0.5); }), Cancelled);
  // The window can still be laid out after the cancel has been thrown.
  EXPECT_NO_THROW(progress.UpdateLayout());
}

TEST_F(Progress, WorkThatEndsDuringTheQuestionTakesTheQuestionWithIt) {
  ZProgressWindow progress("Work", &editor, {.maximum = 100});
  int done = 0;
  // Declared after the window and so destroyed before it, since the tick uses the window.
  ZGuiTimer timer;
  timer.EveryTick([&] {
    // The user clicks while a step of the work is reported.
    if (done == 10) GetDisplay().queue.push_back([&] { Find<ZButton>(progress, "cancel").Click({}); });
    progress.SetProgress(++done);
    if (done < 100) return;
    // Stopped before closing, so that no further tick counts beyond 100 or reports to a closed
    // window.
    timer.Stop();
    progress.TopLevel.CloseWithOwnedWindows();
  });
  // The outer script runs in the loop of the progress window, the inner one in that of the
  // question. The inner one is registered first because the question opens within Advance(1000);
  // its own Advance then lets the timer finish the work while the question is still open.
  InModal([&](ZControl&) {
    InModal([&](ZControl&) { Advance(10000); });
    Advance(1000);
  });
  progress.TopLevel.ShowModal(&editor);
  EXPECT_EQ(done, 100);
}

TEST_F(Progress, DeletingTheEditorCancelsTheWorkFirst) {
  bool deleted = false;
  {
    ZProgressWindow progress("Work", &editor);
    progress.TopLevel.ShowModelessAndUpdate();
    // Stands for a host that wants to delete the editor while work is running. RunAfterLoopsOf
    // holds the deletion back until the work has left the stack.
    GlobalEventProcessor.Post([&] { ZLoopStack::RunAfterLoopsOf(&editor, [&] { deleted = true; }); });
    progress.SetProgress(0.1);
    EXPECT_EQ(MessageOf([&] { progress.SetProgress(0.2); }), Cancelled);
    // The progress window still exists at this point, so the deletion must still be waiting. It
    // runs with the events processed after the block.
    EXPECT_FALSE(deleted);
  }
  GlobalEventProcessor.ProcessEvents();
  EXPECT_TRUE(deleted);
}

TEST_F(Progress, JobReportsAndGivesItsResultOrFailure) {
  // Keeps the job at a quarter until the script has looked at the window. Without it the job could
  // end before the bar is read.
  std::binary_semaphore mayEnd(0);
  ZWorker worker;
  ZProgressWindow progress("Work", &editor);
  InModal([&](ZControl&) {
    // The report comes from the worker thread and reaches the bar later, so the script waits for
    // 100 / 400 = 0.25 instead of reading at once.
    EXPECT_TRUE(WaitUntil([&] { return Find<ZProgressBar>(progress, "progress").GetRelativeValue() == 0.25; }));
    EXPECT_EQ(Find<ZStatic>(progress, "info").GetContent()->GetText(), "Analysing...");
    mayEnd.release();
    EXPECT_TRUE(WaitUntil([&] { return progress.TopLevel.ModalResult != ZResult::None; }));
  });
  const auto result = progress.RunJobForResult(worker, [&](ZJobProgress& job) {
    job.SetStage("Analysing...", 0, 400, 0);
    job.SetProgress(100);
    mayEnd.acquire();
    return 42;
  });
  EXPECT_EQ(result, 42);

  // The same window serves a second job. An exception thrown on the worker thread has to come out
  // of RunJob on the calling thread with its message intact.
  InModal([&](ZControl&) { EXPECT_TRUE(WaitUntil([&] { return progress.TopLevel.ModalResult != ZResult::None; })); });
  EXPECT_EQ(MessageOf([&] { (void)progress.RunJob(worker, [](auto&) { throw ZException("No file."); }); }), "No file.");
}

TEST_F(Progress, HangingJobHoldsUpNeitherCancelNorClosing) {
  for (const bool byUser : {true, false}) {
    std::binary_semaphore started(0), mayEnd(0);
    bool sawCancel = false;
    ZWorker worker;
    ZProgressWindow progress("Work", &editor);
    InModal([&](ZControl&) {
      // Blocks until the job is running, so that the cancel or the closing meets a job in progress
      // and not one that has yet to start.
      started.acquire();
      if (!byUser) return editor.TopLevel.CloseWithOwnedWindows();
      InModal([&](ZControl& box) { Click(Find(box, "yesbutton")); });
      Click(Find(progress, "cancel"));
    });
    // Ignores the cancel until mayEnd is released, and only then asks whether it was cancelled.
    const auto hang = [&](ZJobProgress& job) {
      started.release();
      mayEnd.acquire();
      sawCancel = job.IsCancelled();
    };
    // RunJob must come back while the job still hangs. A cancel by the user throws; closing the
    // editor makes it return false without an exception.
    EXPECT_EQ(MessageOf([&] { EXPECT_FALSE(progress.RunJob(worker, hang)); }), byUser ? Cancelled : "no exception");
    // Released only now, which proves that RunJob did not wait for the job. Finish then waits for
    // the job's end, so sawCancel is written before it is read here; in the reverse order Finish
    // would block forever.
    mayEnd.release();
    worker.Finish();
    EXPECT_TRUE(sawCancel);
  }
}

}  // namespace
