// Tells the host that the user has changed something that is no parameter, so that it asks before it closes a project
// with unsaved work.
//
// No setting has to report itself. The state from before the user's input is compared with the one from after it: a
// new setting that is saved is also told of. Nothing is compared while the user does nothing.
#pragma once

#include <optional>

#include "core/base/byte_buffer.h"
#include "core/threads/event.h"
#include "gui/base/gui_timer.h"

class ZAdapterEditor;

/// A part of the editor. GUI thread.
class ZUnsavedChanges final : public ZEventTarget {
 public:
  explicit ZUnsavedChanges(ZAdapterEditor& editor);
  ~ZUnsavedChanges() override;

 private:
  void BeforeInput();
  void OnTimer();
  void Compare();
  void Rest();

  ZAdapterEditor& editor;
  std::optional<ZByteBuffer> before;   // the state before the input; nothing at rest
  bool isCompared = false;             // since the last input
  uint32_t lastInput = 0;              // GuiMilliseconds
  std::optional<uint32_t> lastReport;  // the same
  ZGuiTimer timer;                     // runs while `before` is set
};
