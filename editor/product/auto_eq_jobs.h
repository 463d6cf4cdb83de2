// What the user sees of the automatic equalizer's jobs, which run on the plug-in's worker: a progress window for those
// that take a while, and their messages.
#pragma once

#include <vector>

#include "core/base/string.h"
#include "gui/base/gui_timer.h"

class FelquistCore;
class ZControl;
class ZProgressWindow;

class ZAutoEqJobs {
 public:
  /// Windows and boxes belong to `owner`. Both outlive this object.
  ZAutoEqJobs(FelquistCore& core, ZControl& owner) : core(core), owner(owner) {}
  /// Cancels the running job.
  ~ZAutoEqJobs();

  /// For a job that was just started. Returns at once; the progress window opens unless the job is soon done.
  /// `status` is a literal, shown until the job has made progress.
  void Await(const char* status);
  /// In a modal box, after the progress window has closed.
  void ShowMessage(const ZString& text, bool isError);

 private:
  struct Message {
    ZString text;
    bool isError;
  };

  void ShowProgress(const char* status);
  void ReadProgress(ZProgressWindow& window);

  FelquistCore& core;
  ZControl& owner;
  bool showsProgress = false;
  std::vector<Message> waitingMessages;
  ZGuiTimer delay;
};
