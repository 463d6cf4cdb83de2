#pragma once

#include <optional>

#include "core/base/string.h"

class ZControl;

/// Asks for a new name for a file or folder that is shown as `shownName`, appends `suffix`, and renames it inside its
/// folder, never onto another one. Answers the new name; nothing when the user cancelled, or after an error box.
std::optional<ZString> RenameAfterPrompt(ZControl& owner, const ZString& path, const ZString& shownName,
                                         const ZString& suffix = {});
