#include "gui/help/picture_folder.h"

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "gfx/image_files.h"
#include "gui/base/control.h"

namespace {

constexpr char TypeFolder[] = "controls/";
constexpr int MaxPathLength = 250;  // without number and extension

/// Whether Save can have written this line. Anything else must not be deleted.
bool IsPicturePath(const ZString& line) {
  const ZString name = line.FindNoCase(TypeFolder) == 0 ? line.Mid(sizeof TypeFolder - 1) : line;
  return name == ToFileName(name) && name.Mid(name.Length() - 4) == ".png";
}

}  // namespace

ZPictureFolder::ZPictureFolder(const ZString& page)
    : path(CombinePaths(GetPathDirectory(NormalizePath(page)), "images/")) {
  ZFile::CreatePath(path);
  const ZString listPath = path + RemoveExtension(page) + "_pictures.txt";
  DeleteListedPictures(listPath);
  list.Open(listPath, ZStdFileStream::Mode::Create);
}

void ZPictureFolder::DeleteListedPictures(const ZString& listPath) {
  if (!ZFile::PathExists(listPath)) return;
  ZStdFileStream old(listPath, ZStdFileStream::Mode::Read);
  for (ZString line; old.ReadTextLine(line);) {
    try {
      if (IsPicturePath(line)) ZFile::Delete(path + line);
    } catch (const ZException&) {
      // A picture that stays only costs the new one a number.
    }
  }
}

ZString ZPictureFolder::Save(const ZBitmap& picture, const ZString& name, bool ofControlType) {
  if (picture.IsEmpty()) return {};
  const ZString subfolder = ofControlType ? TypeFolder : "";
  ZFile::CreatePath(path + subfolder);
  const ZString base = subfolder + ToFileName(name).Mid(0, std::max(MaxPathLength - (path + subfolder).Length(), 0));
  ZString file = base + ".png";
  for (int number = 0; ZFile::PathExists(path + file); ++number) file = base + ZString::FromInteger(number) + ".png";

  list.WriteLine(file);
  list.Flush();
  ZStdFileStream stream(path + file, ZStdFileStream::Mode::Create);
  SavePNG(picture, stream);
  stream.Close();
  return file;
}

ZString GetQualifiedName(const ZControl& control, int maxPartLength) {
  const ZString outer = control.Parent ? GetQualifiedName(*control.Parent, maxPartLength) : ZString();
  const ZString own = maxPartLength < 0 ? control.Name : control.Name.Mid(0, maxPartLength);
  return outer.IsEmpty() || own.IsEmpty() ? outer + own : outer + "_" + own;
}

ZString ToFileName(ZString text) {
  for (const char16_t separator : {u'/', u'\\', u'\n'}) text.ReplaceChar(separator, "");
  return text;
}
