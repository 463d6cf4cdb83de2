// The online preset exchange as users see it: on a worker thread, behind a progress window.
#pragma once

#include <optional>

#include "core/base/string.h"

class ZControl;
class ZPresetManagerBase;

/// Returns the number of presets added, and throws when the exchange fails. Events are delivered meanwhile. Closing the
/// editor ends the request, without a result. The manager outlives the call. `dueAfterDays`: see ExchangePresetsOnline.
std::optional<int> RunOnlinePresetExchange(ZPresetManagerBase& manager, const ZString& page, ZControl& owner,
                                           std::optional<int> dueAfterDays = {});
/// "Exchange now!": runs the exchange and reports its outcome in a message box.
void ExchangePresetsNow(ZPresetManagerBase& manager, const ZString& page, ZControl& owner);
