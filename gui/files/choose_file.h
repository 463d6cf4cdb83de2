#pragma once

#include <optional>

#include "core/base/string.h"

class ZControl;

enum class ZFileMode { Load, Save };

/// Shows the file dialog for one type of files and answers the chosen path; nothing when the user cancelled. Dialogs of
/// one `name` share the remembered folder and size. `extensions`: "wav;flac". For saving, a single extension is
/// appended to the typed name, and the user has agreed to replace a file that exists.
std::optional<ZString> ChooseFile(ZControl* owner, const ZString& name, ZFileMode mode, const ZString& title,
                                  const ZString& typeDescription, const ZString& extensions);
