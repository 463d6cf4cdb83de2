// How a folder asks to be shown, through two hidden files in it. Files that cannot be read count as absent.
#pragma once

#include <optional>

#include "gfx/bitmap.h"
#include "gfx/style_enums.h"

/// A name from PathFromSystem for the eye only: "\" is shown as itself, bytes that are not UTF-8 as Latin-1, and
/// control characters, such as a line break, as U+FFFD.
ZString GetReadableName(const ZString& name);

/// The PNG picture ".directoryicon" of the folder, or of the nearest one above it that has one, at most `size` pixels
/// wide and high. Empty without one.
ZBitmap LoadDirectoryIcon(const ZString& path, int size = 16);

/// The attribute "font" of the folder's own XML file ".dirsettings".
std::optional<ZStdFont> ReadDirectoryFont(const ZString& path);
