// The window that is shown during long work.
//
// Work that may block (files, network, long computations) runs on a worker while the handler waits:
//
//     ZProgressWindow progress("Loading...", this);
//     auto spectrum = progress.RunJobForResult(worker, [path](ZJobProgress& job) { return Analyse(path, job); });
//     if (!spectrum) return;    // the editor is being closed
//
// Work that comes in short steps may stay on the GUI thread; the progress calls keep the windows alive:
//
//     ZProgressWindow progress("Converting", this, {.maximum = double(count)});
//     progress.TopLevel.ShowModelessAndUpdate();
//     for (auto& preset : presets) { Convert(preset); progress.AdvanceProgress(1); }
//
// Either way, "Cancel" ends in the ZException "Processing has been cancelled.".
#pragma once

#include <array>
#include <atomic>
#include <future>
#include <mutex>

#include "gui/base/control.h"

class ZProgressBar;
class ZStatic;
class ZWorker;

struct ZProgressOptions {
  double minimum = 0, maximum = 1;  // of all bars
  double value = 0;                 // of the first bar
  bool cancellable = true;
  int barCount = 1;
  ZString title;  // empty: "Wait please..."
};

/// How a job on a worker drives the first bar of its window. Any thread.
class ZJobProgress {
 public:
  /// These three throw as CheckCancelled does.
  void SetStatusText(const ZString& text);
  void SetStage(const ZString& text, double minimum, double maximum, double value);
  void SetProgress(double value);

  /// Nobody waits for the job any more.
  bool IsCancelled() const { return cancelled; }
  /// Throws "Processing has been cancelled." when it is.
  void CheckCancelled() const;

 private:
  friend class ZProgressWindow;

  struct Stage {
    double minimum, maximum, value;
  };
  /// What has changed since the window last looked.
  struct Report {
    std::optional<ZString> text;
    std::optional<Stage> stage;
    std::optional<double> value;
  };

  std::mutex lock;
  Report report;  // under lock
  std::atomic<bool> cancelled{false};
};

/// Up to four bars with a status line each, and the elapsed and remaining time. Each bar shows the progress within one
/// unit of the bar above it.
class ZProgressWindow : public ZControl {
 public:
  static constexpr int MaximumBars = 4;

  /// `parent` may be null.
  ZProgressWindow(const ZSharedContent& text, ZControl* parent, const ZProgressOptions& options = {});

  /// Shows the window modally until `job` has run on `worker`, and rethrows what the job throws. False when the window
  /// was closed meanwhile, as it is with its editor: return quietly then.
  ///
  /// A job that is cancelled is not waited for, so that a request that hangs never holds up the host. It must therefore
  /// own what it uses: capture by value, and refer only to objects that outlive the worker, never to controls.
  [[nodiscard]] bool RunJob(ZWorker& worker, std::function<void(ZJobProgress&)> job);
  /// The same for a job that returns something.
  template <class Job, class Result = std::invoke_result_t<Job, ZJobProgress&>>
  std::optional<Result> RunJobForResult(ZWorker& worker, Job job) {
    const auto result = std::make_shared<std::optional<Result>>();
    if (!RunJob(worker, [result, job = std::move(job)](ZJobProgress& progress) { result->emplace(job(progress)); }))
      return std::nullopt;
    return std::move(*result);
  }

  /// RunJob for network requests. The job gets a thread of its own, so a server that hangs holds up no other work.
  /// Cancelling or closing the window breaks the request off, and the job has ended when this returns.
  [[nodiscard]] bool RunRequest(const std::function<void(ZJobProgress&)>& job);

  // For work on the GUI thread. Each call throws when the work was cancelled or the window was closed, and, unless the
  // window is modal, may deliver any input and event. A bar that is set to its minimum restarts the time.

  void SetProgress(double value, int bar = 0);
  void AdvanceProgress(double step, int bar = 0);
  void SetStage(const ZSharedContent& text, double minimum, double maximum, double value, int bar = 0);
  void SetStatusText(const ZSharedContent& text, int bar = 0);
  void CheckCancelled() const;
  /// By the user, or because the window was closed.
  bool IsCancelled() const { return cancelled || closed; }

  /// Limited to 1 to MaximumBars.
  void SetBarCount(int count);
  /// Shown beside the times.
  void SetCustomStatistics(const ZString& text);
  /// What "Cancel" does: asks the user, and cancels after "Yes".
  void AskCancel();

  uint8_t GetExpandFlags() override { return 0; }
  void UpdatePlacement() override;
  void Refresh() override;

 protected:
  void OnHide() override;

 private:
  struct Stage {
    ZStatic* label = nullptr;
    ZProgressBar* bar = nullptr;
    double value = 0;  // without the share of the bars below
  };
  struct RunningJob {
    std::shared_ptr<ZJobProgress> progress;
    std::future<void> outcome;
    bool finished = false;  // it ended before the window was closed
  };

  Stage& GetStage(int bar);
  void CreateStatistics();
  /// False when the bar has that value already.
  bool StoreValue(double value, int bar);
  void StoreStage(double minimum, double maximum, double value, int bar);
  void ResetBarsBelow(int bar);
  /// Shows the stored values and the times.
  void UpdateBars();
  /// Paints, and delivers input and events.
  void Pump();
  void PumpIfDue();
  /// Shows what the running job has reported, and ends the modal loop when it is done.
  void ReadJobReport();

  std::array<Stage, MaximumBars> stages;
  int barCount = 1;
  ZStatic *statistics = nullptr, *customStatistics = nullptr;
  uint32_t startTime, lastPumpTime;  // of GuiMilliseconds
  bool cancelled = false;            // by the user
  bool closed = false;               // with its editor
  std::optional<RunningJob> runningJob;
};

/// The three lines of times, for `fraction` of the work done after `elapsedSeconds`.
ZString FormatProgressTimes(int64_t elapsedSeconds, double fraction);
