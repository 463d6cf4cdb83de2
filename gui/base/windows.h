#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/base/string.h"
#include "core/threads/event.h"
#include "core/threads/event_thread.h"

class NativeDisplay;
class ZControl;
class ZStyle;
class ZWindowSystem;

/// The GUI as a whole: the window system, the default style and the list of windows. There is at most one. It takes the
/// event thread over, which thereby becomes the GUI thread, and is destroyed when that thread ends.
class ZWindows final : public ZEventLoop {
 public:
  /// Makes the GUI and loads `style` for it; when there is a GUI already, answers that. The second form opens the
  /// user's display. Null when there is no display. Throws what the style's Load throws. GUI thread.
  static ZWindows* Create(std::unique_ptr<ZStyle> style, std::unique_ptr<NativeDisplay> display);
  static ZWindows* Create(std::unique_ptr<ZStyle> style);
  /// Null while there is no GUI. Any thread may ask; only the GUI thread uses the object.
  static ZWindows* Get();
  /// Uses the GUI of a host that is built on the same framework from now on. It stays the host's.
  static void Adopt(ZWindows* windows);

  ~ZWindows() override;

  /// Calls `handler`. What it throws is shown in an error box above the window of `owner`, or above the active window.
  /// False when it threw.
  static bool RunGuarded(const std::function<void()>& handler, ZControl* owner = nullptr);

  std::unique_ptr<ZWindowSystem> WindowSystem;
  /// The style of every window that has none of its own.
  std::unique_ptr<ZStyle> DefaultStyle;
  /// All windows, in the order of their creation.
  std::vector<ZControl*> Windows;
  /// The standard cursor that all windows show; -1 for none.
  int CursorOverride = -1;
  /// The GuiMilliseconds before which presses, releases and the wheel are swallowed.
  std::optional<uint32_t> IgnoreMouseUntil;
  static constexpr uint32_t IgnoreMouseMilliseconds = 100;
  /// Whether that moment is still to come.
  bool IgnoresMouse() const;
  /// Fired whenever a window takes the mouse for a drag, and whenever it gives the mouse up or loses it.
  ZCallback<ZOnNotifyParams> OnMouseCapture;
  /// Fired before a window of ours gets a press, a release, the wheel, a key or dropped files.
  ZCallback<ZOnItemParams<const ZControl*>> OnUserInput;
  /// The same for input that comes another way.
  void NoteUserInput(const ZControl& window) { OnUserInput.Fire({{nullptr, this}, &window}); }
  /// Shows an error box. Without it errors are dropped.
  std::function<void(ZControl* owner, const ZString& message)> ShowError;

 private:
  ZWindows();
  void Run() override;
  void WakeUp() override;

  bool showsError = false;
};
