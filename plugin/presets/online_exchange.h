#pragma once

#include <functional>
#include <optional>

#include "core/xml/xml_item.h"

class ZPresetManagerBase;

// Users exchange presets through a server: their own new ones go there, and those that it offers come into their file.
//
// The file remembers when that was last ("LastOnlineExchange") and which of the server's presets are new to it
// ("ExchangeIndex"). A preset with an "ExchangeIndex" of its own has come from there or was sent already.

/// Whether more than `days` have passed. A document that tells no date is due.
bool IsOnlineExchangeDue(const ZXMLItem& presets, int days);

/// Waits for the server, so on a worker. `page` is its address; without a host it can't be reached. `progress` is
/// called after each of five steps, the first of which connects. Returns how many presets have come. Throws "Could not
/// access the preset exchange server."; then nothing has been sent or received.
///
/// With `dueAfterDays`, for an exchange that nobody asked for, it ends at once when another window or host has begun
/// one meanwhile.
int ExchangePresetsOnline(ZPresetManagerBase& manager, const ZString& page, const std::function<void()>& progress = {},
                          std::optional<int> dueAfterDays = {});
