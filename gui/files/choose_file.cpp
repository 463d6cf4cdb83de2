#include "gui/files/choose_file.h"

#include "gui/files/file_dialog.h"

void ChooseFile(ZControl& owner, const ZString& name, ZFileMode mode, const ZString& title,
                const ZString& typeDescription, const ZString& extensions,
                std::function<void(const ZString& path)> onChosen) {
  ZFileType type{typeDescription};
  extensions.Split(u';', type.extensions);
  type.extensions.Sort();
  const ZFile::FileTypes types{type};
  OpenFileDialog(owner, std::make_unique<ZFileDialog>(name, mode, title, ZString(), types), std::move(onChosen));
}
