// Dialogs in which users may stay for long.
//
// A modal loop returns only after those that were started later, and all editors of a process share one thread: an
// older dialog of one editor could not close before a newer one of another. So these dialogs need no loop:
//
//     auto window = std::make_unique<ZColorEditor>(...);
//     ZColorEditor& editor = *window;
//     ShowDialog(*this, std::move(window), [this, &editor](int result) {
//       if (result == ZResult::Ok) TakeColor(editor.GetEditedColor());
//     });
#pragma once

#include <functional>
#include <memory>

class ZControl;

/// Shows `dialog` over `owner`, whose window it blocks, and returns at once. When it has closed, and its last events
/// are delivered, `onClosed` gets its result. Then it is deleted. `owner` may be any control of a window.
///
/// The dialog may use what `onClosed` holds. It belongs to `owner` and is deleted with it, without that call. Closing
/// the editor cancels the dialog: `onClosed` still finds everything in place, but must open nothing.
void ShowDialog(ZControl& owner, std::unique_ptr<ZControl> dialog, std::function<void(int result)> onClosed = {});

/// The dialogs that ShowDialog has opened.
class ZOpenDialogs {
 public:
  /// Finishes one that has got a result; false without one. The message loop calls it after each event.
  static bool FinishClosed();
  /// Cancels the dialogs above `window`, calls their `onClosed` and deletes them.
  static void FinishAbove(const ZControl& window);
  /// For a control that is being destroyed.
  static void DeleteOf(const ZControl& owner);
};
