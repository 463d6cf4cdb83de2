#include "gui/files/directory_look.h"

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/xml/xml_item.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/image_files.h"

ZString GetReadableName(const ZString& name) {
  ZString readable;
  for (int i = 0; i < name.Length(); i++) {
    const bool standsForByte = name[i] == 0xDBFF && name[i + 1] >> 8 == 0xDE;  // U+10FE00 + byte
    const char16_t character = standsForByte ? name[++i] & 0xFF : name[i];
    readable += ZString::FromChar(character < u' ' ? u'\uFFFD' : character);
  }
  return readable;
}

ZBitmap LoadDirectoryIcon(const ZString& path, int size) {
  for (ZString folder = path; !folder.IsEmpty(); folder = folder == "/" ? ZString() : GetPathDirectory(folder)) {
    const ZString file = CombinePaths(folder, ".directoryicon");
    if (!ZFile::PathExists(file)) continue;
    try {
      ZStdFileStream stream(file, ZStdFileStream::Mode::Read);
      const ZBitmap icon = LoadPNG(stream);
      const int longest = std::max({icon.GetWidth(), icon.GetHeight(), size});
      return ScaleDown(icon, {icon.GetWidth() * size / longest, icon.GetHeight() * size / longest});
    } catch (const ZException&) {
    }
  }
  return {};
}

std::optional<ZStdFont> ReadDirectoryFont(const ZString& path) {
  const ZString file = CombinePaths(path, ".dirsettings");
  if (!ZFile::PathExists(file)) return std::nullopt;
  try {
    ZXMLItem settings;
    settings.LoadFromFile(file);
    if (const ZString* font = settings.FindAttribute("font")) return ParseEnum<ZStdFont>(*font);
  } catch (const ZException&) {
  }
  return std::nullopt;
}
