#include "gui/files/choose_file.h"

#include "gui/files/file_dialog.h"

std::optional<ZString> ChooseFile(ZControl* owner, const ZString& name, ZFileMode mode, const ZString& title,
                                  const ZString& typeDescription, const ZString& extensions) {
  ZFileType type{typeDescription};
  extensions.Split(u';', type.extensions);
  type.extensions.Sort();
  ZFileDialog dialog(name, mode, title, {}, {type});
  if (dialog.ShowModal(owner) != ZResult::Ok) return std::nullopt;
  return dialog.GetFilePath();
}
