/*
 * Saves a picture of a control's window as a PNG file under a numbered name, with a wait cursor
 * meanwhile.
 */
#include "gui/styles/snapshot.h"

#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/module.h"
#include "core/text/formatter.h"
#include "gfx/image_files.h"
#include "gui/base/control.h"
#include "gui/base/cursor_scope.h"
#include "gui/base/windows.h"

ZString GetSnapshotPath(const ZString& folder, const ZString& moduleName) {
  ZString name = moduleName;
  name.ReplaceNoCase("Tarnwell ", "");
  const ZString stem = CombinePaths(folder, name);
  for (int number = 0;; ++number) {
    ZString path = stem + Format("{0;02}.png", number);
    // Number 99 is returned even if it exists, which ends the search; from then on that file is
    // the target.
    if (number == 99 || !ZFile::PathExists(path)) return path;
  }
}

void SaveWindowSnapshot(ZControl& control) {
  ZWindows::RunGuarded(
      [&] {
        const ZCursorScope waiting(ZStdCursor::Wait);
        // Captured before the file is opened, so a failed capture doesn't touch any file.
        const ZBitmap image = control.Window->CaptureImage();
        const ZString home = ZFile::GetSpecialPath(ZFile::SpecialPath::UserProfile);
        ZFileReplacement file(GetSnapshotPath(home, ZModuleUser()->GetDisplayName()));
        SavePNG(image, file.Stream());
        file.Commit();
      },
      &control);
}
