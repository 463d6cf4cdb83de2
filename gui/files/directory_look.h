// How a folder asks to be shown, through two hidden files in it. Files that cannot be read count as absent.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "gfx/bitmap.h"
#include "gfx/style_enums.h"

/// A name from PathFromSystem for the eye only: "\" is shown as itself, bytes that are not UTF-8 as Latin-1, and
/// control characters, such as a line break, as U+FFFD.
ZString GetReadableName(const ZString& name);

/// The icons of folders. Each picture is decoded once, however many folders show it. Any thread.
class ZDirectoryIcons {
 public:
  /// The PNG picture ".directoryicon" of the folder, or of the nearest one above it that has one, at most 16 pixels
  /// wide and high. Empty without one.
  ZBitmap Load(const ZString& path);

 private:
  ZBitmap Decode(const ZString& file);

  std::mutex lock;
  std::map<std::u16string, ZBitmap> decoded;  // by file; empty for one that is no picture. Under lock
};

/// The attribute "font" of the folder's own XML file ".dirsettings".
std::optional<ZStdFont> ReadDirectoryFont(const ZString& path);
