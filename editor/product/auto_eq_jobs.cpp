/*
 * Follows a worker's job from the user interface. Await gives the job a short grace period, then
 * ShowProgress opens a modal window whose timer lets ReadProgress poll the core until the progress
 * turns negative. Messages that arrive meanwhile are queued, and Await shows them once the window
 * has closed.
 */
#include "editor/product/auto_eq_jobs.h"

#include "core/base/exception.h"
#include "gui/base/cursor_scope.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_window.h"
#include "product/auto_eq.h"

namespace {

constexpr int DelayMilliseconds = 200;  // a window for a shorter job would only flash

}  // namespace

ZAutoEqJobs::~ZAutoEqJobs() {
  core.StopJob();
}

void ZAutoEqJobs::Await(const char* status) {
  delay.After(DelayMilliseconds, [this, status] {
    // Negative progress means that no job is running: one that ended within the 200 ms gets no
    // window.
    if (core.GetProgress() < 0) return;
    ShowProgress(status);
    for (const Message& message : std::exchange(waitingMessages, {})) ShowMessage(message.text, message.isError);
  });
}

void ZAutoEqJobs::ShowProgress(const char* status) {
  const ZCursorScope waiting(ZStdCursor::Wait);
  ZProgressWindow window(Translate(status), &owner);
  ZGuiTimer poll;
  poll.EveryTick([&] { ReadProgress(window); });
  showsProgress = true;
  window.TopLevel.ShowModal(&owner);
  showsProgress = false;
}

void ZAutoEqJobs::ReadProgress(ZProgressWindow& window) {
  // A tick can still arrive once the window has its result, and must not close it again.
  if (window.TopLevel.ModalResult != ZResult::None) return;
  const double progress = core.GetProgress();
  if (progress < 0) return window.TopLevel.CloseWithOwnedWindows();
  try {
    if (progress > 0) window.SetStatusText(Translate("Analysing..."));
    window.SetProgress(progress);
  } catch (const ZException& cancelled) {
    core.StopJob();
    if (window.TopLevel.ModalResult != ZResult::None) return;  // closed with the editor
    // `showsProgress` is still true here, so this message is queued and appears after the window
    // has closed.
    ShowMessage(cancelled.message, true);
    window.TopLevel.Close(ZResult::Cancel);
  }
}

void ZAutoEqJobs::ShowMessage(const ZString& text, bool isError) {
  if (showsProgress)
    waitingMessages.push_back({text, isError});
  else if (isError)
    ZMessageDialogWindow::ShowError(text, &owner);
  else
    ZMessageDialogWindow::ShowInformation(text, &owner);
}
