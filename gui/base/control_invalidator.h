#pragma once

#include <atomic>

#include "gui/base/gui_timer.h"

class ZControl;

/// Lets any thread ask for the repainting of a control. Requests merge, and are served at the next tick of ZGuiTimer.
/// Made and destroyed on the GUI thread, and destroyed before its control: best a member of it.
class ZControlInvalidator {
 public:
  /// With a null control nothing is ever repainted.
  explicit ZControlInvalidator(ZControl* control);
  ~ZControlInvalidator();
  ZControlInvalidator(const ZControlInvalidator&) = delete;
  ZControlInvalidator& operator=(const ZControlInvalidator&) = delete;

  /// Whether there is a GUI and a control. Any thread.
  bool IsAttached() const;
  /// Any thread, the audio thread too.
  void InvalidateAll() { requested.store(true, std::memory_order_release); }

  /// Invalidates the controls that were asked for. For the message loop.
  static void ServeAll();

 private:
  ZControl* const control;
  std::atomic<bool> requested{false};
  ZGuiTimer tick;  // keeps the tick going
};
