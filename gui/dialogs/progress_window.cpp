/*
 * Shows nested progress bars with times, for work on the GUI thread or on a worker. On the GUI
 * thread, each progress call checks for cancelling, stores its value, redraws and now and then
 * delivers messages. With a worker, RunJob blocks in a modal loop while a timer fetches the job's
 * latest report, which is the only state that both threads write under the lock. Cancelling sets a
 * flag, which the work finds at its next call.
 */
#include "gui/dialogs/progress_window.h"

#include <cmath>

#include "core/base/exception.h"
#include "core/base/list.h"
#include "core/text/date_time.h"
#include "core/text/formatter.h"
#include "core/threads/worker.h"
#include "gfx/line_breaker.h"
#include "gui/base/gui_timer.h"
#include "gui/base/loop_stack.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/message_box.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/static_controls.h"
#include "platform/socket.h"

namespace {

constexpr int ClockMilliseconds = 1000;
constexpr int JobPollMilliseconds = 40;
constexpr uint32_t PumpMilliseconds = 100;

/// A status may grow longer than the window is wide; there is room for two lines.
ZSharedContent Wrapped(ZSharedContent text) {
  if (text->textFlags == (ZTextFlags::Middle | ZTextFlags::SingleLine)) text.Edit().textFlags = ZTextFlags::Middle;
  return text;
}

ZException MakeCancelledError() {
  return ZException(Translate("Processing has been cancelled."));
}

}  // namespace

// 30 seconds at a fraction of 0.25 give an estimate of 120 and 90 remaining. A fraction near zero,
// or NaN, leaves both empty, which also avoids a division by zero. Limiting it to 1 keeps the
// remaining time from going negative.
ZString FormatProgressTimes(int64_t elapsedSeconds, double fraction) {
  ZString estimated, remaining;
  if (fraction > 1e-8) {
    const auto total = static_cast<int64_t>(elapsedSeconds / std::min(fraction, 1.0));
    estimated = TimeSpanToText(total);
    remaining = TimeSpanToText(total - elapsedSeconds);
  }
  return Format(Translate("Elapsed: {0}\nEstimated: {1}\nRemaining: {2}"), TimeSpanToText(elapsedSeconds), estimated,
                remaining);
}

void ZJobProgress::SetStatusText(const ZString& text) {
  CheckCancelled();
  const std::lock_guard hold(lock);
  report.text = text;
}

void ZJobProgress::SetStage(const ZString& text, double minimum, double maximum, double value) {
  CheckCancelled();
  const std::lock_guard hold(lock);
  // Replaces the whole report, so an unread value of the previous stage is dropped. ReadJobReport
  // applies the value after the stage and would otherwise put the old one into the new range.
  report = {.text = text, .stage = Stage{minimum, maximum, value}};
}

void ZJobProgress::SetProgress(double value) {
  CheckCancelled();
  const std::lock_guard hold(lock);
  // Only the latest value is kept, so many calls between two polls cost a single update.
  report.value = value;
}

void ZJobProgress::CheckCancelled() const {
  if (cancelled) throw MakeCancelledError();
}

ZProgressWindow::ZProgressWindow(const ZSharedContent& text, ZControl* parent, const ZProgressOptions& options)
    : ZControl(nullptr), startTime(GuiMilliseconds()), lastPumpTime(startTime - PumpMilliseconds) {
  TopLevel.InitializeWindow(parent, options.title.IsEmpty() ? Translate("Wait please...") : options.title, true);
  SetShowHelp(ZCaptionFlags::Minimize);
  FrameBorder = true;
  TopLevel.ResizableX = TopLevel.ResizableY = TopLevel.DragByCaptionOnly = false;
  TopLevel.AutoSaveState = TopLevel.SizesAdapted = TopLevel.CloseOnEscape = TopLevel.CloseOnDeactivate = false;

  const int margin = ScaleX(8);
  AddLayout<ZLayoutOccupyBorder>(margin, margin, margin, margin);
  auto& cancel = AddLayout<ZLayoutBottom>().Add<ZButton>("cancel", ZStdButton::Cancel);
  // A click must not end the modal loop by itself; AskCancel decides that.
  cancel.ModalValue = ZResult::None;
  cancel.SetVisible(options.cancellable);
  cancel.OnClicked.AddHandler(this, [this](auto&) { AskCancel(); });
  CreateStatistics();

  auto& column = AddLayout<ZLayoutVertical>();
  // All bars are created now, and SetBarCount only shows or hides them, so the pointers in
  // `stages` are valid for any count.
  for (Stage& stage : stages) {
    stage.label = &column.Add<ZStatic>("info", &stage == &stages[0] ? text : ZString(), true);
    stage.label->LayoutBorder = {ScaleX(10), ScaleY(10)};
    stage.label->MinClientSize.y = 40;
    stage.bar = &column.Add<ZProgressBar>("progress", options.minimum, options.maximum);
    stage.bar->LayoutBorder = {ScaleX(3), ScaleY(3)};
    stage.bar->MinClientSize.y = 18;
    stage.value = options.minimum;
  }
  StoreValue(options.value, 0);
  SetBarCount(options.barCount);
  UpdateBars();
}

void ZProgressWindow::CreateStatistics() {
  auto& container = AddLayout<ZLayoutBottom>().Add<ZContainer>("StatisticsContainer");
  container.AddLayout<ZLayoutLeft>().Add<ZStatic>("image", ZContentData{.image = ZStdBitmap::Notice});
  auto& row = container.AddLayout<ZLayoutHorizontal>();
  statistics = &row.Add<ZStatic>("Statistics");
  statistics->MinClientSize.x = 250;
  customStatistics = &row.Add<ZStatic>("CustomStatistics");
}

void ZProgressWindow::SetBarCount(int count) {
  barCount = std::clamp(count, 1, MaximumBars);
  for (int i = 0; i < MaximumBars; i++) {
    stages[i].label->SetVisible(i < barCount);
    stages[i].bar->SetVisible(i < barCount);
  }
  TopLevel.MinimalSizeComputed = false;
  UpdateLayout();
}

void ZProgressWindow::SetCustomStatistics(const ZString& text) {
  customStatistics->SetContent({text, ZTextFlags::Middle});
  TopLevel.MinimalSizeComputed = false;
  UpdateLayout();
}

void ZProgressWindow::CheckCancelled() const {
  if (IsCancelled()) throw MakeCancelledError();
}

void ZProgressWindow::SetProgress(double value, int bar) {
  CheckCancelled();
  // An unchanged value neither redraws nor delivers messages, but the check above has still been
  // made.
  if (!StoreValue(value, bar)) return;
  UpdateBars();
  PumpIfDue();
}

void ZProgressWindow::AdvanceProgress(double step, int bar) {
  // Adds to the stored value, not the shown one: a bar at 3 that shows 3.5 because of the bar
  // below goes to 4.
  SetProgress(GetStage(bar).value + step, bar);
}

void ZProgressWindow::SetStage(const ZSharedContent& text, double minimum, double maximum, double value, int bar) {
  CheckCancelled();
  GetStage(bar).label->SetContent(Wrapped(text));
  StoreStage(minimum, maximum, value, bar);
  UpdateBars();
  PumpIfDue();
}

void ZProgressWindow::SetStatusText(const ZSharedContent& text, int bar) {
  CheckCancelled();
  GetStage(bar).label->SetContent(Wrapped(text));
  // Doesn't wait for the interval, so the text can appear before the caller's next long step.
  Pump();
}

ZProgressWindow::Stage& ZProgressWindow::GetStage(int bar) {
  // The limit is MaximumBars, not the current count, so a hidden bar can be prepared too.
  if (bar < 0 || bar >= MaximumBars) ThrowIndexOutOfRange();
  return stages[bar];
}

bool ZProgressWindow::StoreValue(double value, int bar) {
  Stage& stage = GetStage(bar);
  if (std::isnan(value)) return false;
  value = std::max(std::min(value, stage.bar->GetMaximum()), stage.bar->GetMinimum());
  // Comes before the comparison, so setting the minimum again restarts the time as well.
  if (value == stage.bar->GetMinimum()) startTime = GuiMilliseconds();
  if (std::exchange(stage.value, value) == value) return false;
  ResetBarsBelow(bar);
  return true;
}

void ZProgressWindow::StoreStage(double minimum, double maximum, double value, int bar) {
  Stage& stage = GetStage(bar);
  if (bar == 0 && value == minimum) startTime = GuiMilliseconds();
  value = std::isnan(value) ? minimum : std::max(std::min(value, maximum), minimum);
  // An unchanged stage returns here and leaves the bars below at their progress.
  if (value == stage.value && minimum == stage.bar->GetMinimum() && maximum == stage.bar->GetMaximum()) return;
  stage.value = value;
  stage.bar->SetRange(minimum, maximum, value);
  ResetBarsBelow(bar);
}

void ZProgressWindow::ResetBarsBelow(int bar) {
  for (int i = bar + 1; i < barCount; i++) stages[i].value = stages[i].bar->GetMinimum();
}

void ZProgressWindow::UpdateBars() {
  double share = 0;
  // From the bottom up, since each bar adds its share to the one above. With the lower bar at 2 of
  // 4 and the upper at 3 of 10, the upper shows 3.5, and the times are computed for 0.35.
  for (int i = barCount - 1; i >= 0; i--) {
    stages[i].bar->SetPosition(stages[i].value + share);
    share = stages[i].bar->GetRelativeValue();
  }
  const ZString times = FormatProgressTimes((GuiMilliseconds() - startTime) / 1000, share);
  if (times != statistics->GetContent()->GetText()) statistics->SetContent({times, ZTextFlags::Middle});
}

void ZProgressWindow::PumpIfDue() {
  if (GuiMilliseconds() - lastPumpTime >= PumpMilliseconds) Pump();
}

void ZProgressWindow::Pump() {
  // A modal loop does this itself. Here a click on "Cancel" would keep the caller, perhaps a timer, waiting for the
  // user's answer, and nobody would see that the work is done.
  if (TopLevel.IsDialog() && !TopLevel.IsModeless()) return;
  const ZLoopScope scope(this, [this] { closed = true; });
  // Set before the messages are delivered, so that a progress call made by one of their handlers
  // isn't due at once and doesn't nest another pump.
  lastPumpTime = GuiMilliseconds();
  UpdateWindow();
  WindowSystem().ProcessMessages();
}

void ZProgressWindow::UpdatePlacement() {
  ZControl::UpdatePlacement();
  // A running timer keeps its interval, which is why RunJob stops it before showing the window.
  if (TopLevel.IsShown() && !TimerRunning) SetTimer(runningJob ? JobPollMilliseconds : ClockMilliseconds);
}

void ZProgressWindow::Refresh() {
  if (runningJob) ReadJobReport();
  UpdateBars();
}

void ZProgressWindow::OnHide() {
  closed = true;
  SetTimer(0);
  ZControl::OnHide();
}

void ZProgressWindow::AskCancel() {
  const ZControlRef<> self = this;
  // The window may be destroyed while the question is open, so `self` is tested before any member
  // is touched.
  if (!ZMessageDialogWindow::ShowQuestion(Translate("Are you sure you want to cancel the operation?"), this) || !self)
    return;
  cancelled = true;
  if (runningJob) TopLevel.Close(ZResult::Cancel);
}

bool ZProgressWindow::RunJob(ZWorker& worker, std::function<void(ZJobProgress&)> job) {
  const auto progress = std::make_shared<ZJobProgress>();
  // A worker that is finishing drops the task, which makes the future ready too.
  auto task = std::make_shared<std::packaged_task<void()>>([progress, job = std::move(job)] {
    // A job cancelled before its turn ends here without having started.
    progress->CheckCancelled();
    job(*progress);
  });
  // Must be set before the window is shown, as the timer's interval and Refresh depend on it.
  runningJob = RunningJob{progress, task->get_future()};
  worker.Post([task = std::move(task)] { (*task)(); });
  SetTimer(0);
  TopLevel.ShowModal(TopLevel.GetOwner());
  SetTimer(0);
  // Set on every way out, so a job that is still running learns that nobody waits.
  progress->cancelled = true;

  RunningJob ended = *std::exchange(runningJob, std::nullopt);
  // Cancelling wins even if the job has finished meanwhile.
  if (cancelled) throw MakeCancelledError();
  if (!ended.finished) return false;
  // get() rethrows the job's exception. A task that was dropped unrun gives a future_error
  // instead, which counts as a closed window.
  try {
    ended.outcome.get();
    return true;
  } catch (const std::future_error&) {
    return false;
  }
}

bool ZProgressWindow::RunRequest(const std::function<void(ZJobProgress&)>& job) {
  ZWorker worker;
  return RunJob(worker, [&](ZJobProgress& progress) {
    // Created inside the job, so it acts on the worker's thread. RunJob sets the flag before it
    // returns or throws, which lets the request break off before `worker` is destroyed.
    const NetworkCancelScope scope([&] { return progress.IsCancelled(); });
    job(progress);
  });
}

void ZProgressWindow::ReadJobReport() {
  ZJobProgress::Report report;
  {
    const std::lock_guard hold(runningJob->progress->lock);
    // Leaves an empty report behind and keeps the lock short; the controls are updated after it is
    // released.
    std::swap(report, runningJob->progress->report);
  }
  if (report.text) stages[0].label->SetContent(Wrapped(*report.text));
  if (report.stage) StoreStage(report.stage->minimum, report.stage->maximum, report.stage->value, 0);
  if (report.value) StoreValue(*report.value, 0);
  const bool isReady = runningJob->outcome.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  // A result that is already set, as after cancelling, stands, and `finished` stays false.
  if (!isReady || TopLevel.ModalResult != ZResult::None) return;
  runningJob->finished = true;
  TopLevel.CloseWithOwnedWindows();  // the question whether to cancel is void now
}
