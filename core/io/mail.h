#pragma once

#include "core/base/string.h"

/// Opens a new message in the user's mail program. False when none could be started.
[[nodiscard]] bool OpenMailClient(const ZString& address, const ZString& subject);
