// The folder "images" beside a documentation page.
#pragma once

#include "core/io/file_stream.h"

class ZBitmap;
class ZControl;

/// Stores pictures under names that no file has yet. The folder may be one of the user's own, and it serves all pages
/// beside it, so it is never emptied: a list for each page names its pictures, and its next run deletes only those.
class ZPictureFolder {
 public:
  /// Creates the folder beside `page` and deletes the pictures of the page's last run. Throws when the list can't be
  /// written.
  explicit ZPictureFolder(const ZString& page);

  /// Returns the file's path from the folder: `name`, a number if needed, and ".png". An empty picture is not stored
  /// and gives an empty path. `ofControlType` puts it into the subfolder "controls".
  ZString Save(const ZBitmap& picture, const ZString& name, bool ofControlType = false);

 private:
  void DeleteListedPictures(const ZString& listPath);

  const ZString path;
  ZStdFileStream list;
};

/// The names from the window down to the control, joined by "_", each cut to `maxPartLength` unless that is negative.
ZString GetQualifiedName(const ZControl& control, int maxPartLength);
/// The text without path separators.
ZString ToFileName(ZString text);
