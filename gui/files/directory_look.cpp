#include "gui/files/directory_look.h"

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/text/code_points.h"
#include "core/xml/xml_item.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/image_files.h"
#include "platform/utf8.h"

ZString GetReadableName(const ZString& name) {
  ZString readable;
  for (int i = 0; i < name.Length(); i++) {
    const char16_t character = StandsForRawByte(GetCodePointAt(name, i)) ? name[++i] & 0xFF : name[i];
    readable += ZString::FromChar(character < u' ' ? u'\uFFFD' : character);
  }
  return readable;
}

ZBitmap ZDirectoryIcons::Load(const ZString& path) {
  for (ZString folder = path; !folder.IsEmpty(); folder = folder == "/" ? ZString() : GetPathDirectory(folder)) {
    const ZString file = CombinePaths(folder, ".directoryicon");
    if (!ZFile::PathExists(file)) continue;
    if (ZBitmap icon = Decode(file); !icon.IsEmpty()) return icon;
  }
  return {};
}

ZBitmap ZDirectoryIcons::Decode(const ZString& file) {
  constexpr int Size = 16;
  const std::u16string key = file.ToWide();
  {
    const std::lock_guard hold(lock);
    if (const auto known = decoded.find(key); known != decoded.end()) return known->second;
  }
  ZBitmap icon;
  try {
    ZStdFileStream stream(file, ZStdFileStream::Mode::Read);
    const ZBitmap picture = LoadPNG(stream);
    const int longest = std::max({picture.GetWidth(), picture.GetHeight(), Size});
    icon = ScaleDown(picture, {picture.GetWidth() * Size / longest, picture.GetHeight() * Size / longest});
  } catch (const ZException&) {
  }
  const std::lock_guard hold(lock);  // not while reading, which may take for ever
  return decoded.emplace(key, std::move(icon)).first->second;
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
