#pragma once

#include <functional>

#include "core/base/string.h"

class ZControl;

enum class ZFileMode { Load, Save };

/// Opens the file dialog for one type of files. `onChosen` gets the chosen path, unless the user cancels or `owner` is
/// gone by then. Dialogs of one `name` share the remembered folder and size. `extensions`: "wav;flac". For saving, a
/// single extension is appended to the typed name, and the user has agreed to replace a file that exists.
void ChooseFile(ZControl& owner, const ZString& name, ZFileMode mode, const ZString& title,
                const ZString& typeDescription, const ZString& extensions,
                std::function<void(const ZString& path)> onChosen);
