/*
 * Runs the preset exchange as a job behind a progress window and returns how many presets came in.
 * ExchangePresetsNow adds the handling of errors and the closing message.
 */
#include "editor/presets/exchange_progress.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "gui/base/windows.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_window.h"
#include "plugin/presets/online_exchange.h"

std::optional<int> RunOnlinePresetExchange(ZPresetManagerBase& manager, const ZString& page, ZControl& owner,
                                           std::optional<int> dueAfterDays) {
  ZProgressWindow window(Translate("Searching for internet connection for online preset exchange"), &owner,
                         {.maximum = 5, .cancellable = false});
  int added = 0;
  const bool finished = window.RunRequest([&, page](ZJobProgress& progress) {
    int step = 0;
    const auto advance = [&] {
      try {
        // Until the first step is reported, the window speaks of the search for a connection; the
        // text changes just once.
        if (++step == 1) progress.SetStatusText(Translate("Performing online preset exchange"));
        progress.SetProgress(step);
      } catch (const ZException&) {
        // Cancelling ends the requests. What the server has accepted by then must still be marked in the file.
      }
    };
    added = ExchangePresetsOnline(manager, page, advance, dueAfterDays);
  });
  // 0 means that the exchange ended without new presets, an empty result that it did not finish.
  return finished ? std::optional(added) : std::nullopt;
}

void ExchangePresetsNow(ZPresetManagerBase& manager, const ZString& page, ZControl& owner) {
  // Events are delivered during the exchange, so the owner may be deleted before it returns.
  const ZControlRef<> survivor = &owner;
  std::optional<int> added;
  ZWindows::RunGuarded([&] { added = RunOnlinePresetExchange(manager, page, owner); }, &owner);
  // `added` is empty after an exception or an unfinished request. The owner is checked before it
  // serves as the parent of the message box.
  if (!added || !survivor) return;
  ZMessageDialogWindow::ShowInformation(
      *added > 0 ? Format(Translate("{0} presets have been added."), *added)
                 : Translate("There are no new presets available. Note that presets are managed by our administrators "
                             "and this is done usually once a week."),
      &owner);
}
