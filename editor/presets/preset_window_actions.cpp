// What the buttons of the preset window do. The window may be deleted while one of its dialogs is open: the functions
// that ask answer "cancelled" then.

#include "core/base/exception.h"
#include "editor/presets/preset_window.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/text_entry.h"
#include "gui/files/choose_file.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"

namespace {

bool Confirm(ZControlRef<> window, const char* question) {
  return ZMessageDialogWindow::ShowQuestion(Translate(question), window, true) && window;
}

std::optional<ZString> AskFolderName(ZControlRef<> window, const char* prompt, const ZString& proposal) {
  const auto name = ZEditTextDialog::Execute(window, Translate(prompt), proposal);
  return window ? name : std::nullopt;
}

}  // namespace

void ZPresetWindow::AskForFile(ZFileMode mode, const char* title, std::function<void(const ZString& path)> action) {
  ChooseFile(*this, "ExportPresets", mode, Translate(title), Translate("Preset directories"), "zpresets",
             [this, action = std::move(action)](const ZString& path) { Run([&](auto&) { action(path); }); });
}

void ZPresetWindow::SetCurrentPreset(const ZPresetPlace& preset) {
  const std::vector<ZXMLItem*> presets = CollectPresetItems(document->Root());
  const auto found = std::ranges::find(presets, preset.Find(document->Root()));
  type.manager.CurrentIndex = found == presets.end() ? -1 : static_cast<int>(found - presets.begin());
}

void ZPresetWindow::LoadSelectedPreset() {
  const auto place = GetSelectedPreset();
  if (!place) return;
  if (document->Refresh()) {
    ShowDocument(*place);
    SelectPreset(place->Get(document->Root()));
  }
  type.manager.LoadPresetData(place->Get(document->Root()));
  SetCurrentPreset(*place);
}

void ZPresetWindow::AddNewPreset() {
  const ZPresetPlace folder = GetSelectedFolder();
  const auto name = type.AskPresetName(CountListedPresets(), *this);
  if (!name) return;
  const ZPresetPlace added = document->AddPreset(folder, type.manager.MakePreset(*name));
  ShowDocument(added);
  SetCurrentPreset(added);
  TopLevel.Close(ZResult::Cancel);
}

void ZPresetWindow::ReplaceSelectedPreset() {
  const auto place = GetSelectedPreset();
  if (!place || !Confirm(this, "Are you sure you want to replace selected preset?")) return;
  const ZPresetPlace replaced = document->ReplacePreset(*place, type.manager.MakePreset({}));
  ShowDocument(replaced);
  SetCurrentPreset(replaced);
  TopLevel.Close(ZResult::Cancel);
}

void ZPresetWindow::DeleteSelectedPreset() {
  const auto place = GetSelectedPreset();
  if (!place || !Confirm(this, "Are you sure you want to delete selected preset?")) return;
  document->Delete(*place);
  ShowDocument(*place);
}

void ZPresetWindow::OnNewFolder() {
  const ZPresetPlace parent = GetSelectedFolder();
  if (const auto name = AskFolderName(this, "Enter name of the new folder", Translate("New folder ")))
    ShowDocument(document->AddFolder(parent, *name));
}

void ZPresetWindow::RenameSelectedFolder() {
  const ZPresetPlace folder = GetSelectedFolder();
  if (folder.folders.empty()) return;
  if (const auto name = AskFolderName(this, "Enter new name of the folder", folder.folders.back().name))
    ShowDocument(document->RenameFolder(folder, *name));
}

void ZPresetWindow::DeleteSelectedFolder() {
  ZPresetPlace folder = GetSelectedFolder();
  if (folder.folders.empty() ||
      !Confirm(this, "Are you sure you want to delete selected folder including all presets and subfolders?"))
    return;
  document->Delete(folder);
  folder.folders.pop_back();
  ShowDocument(folder);
}

void ZPresetWindow::ExportPresetDirectory() {
  AskForFile(ZFileMode::Save, "Export preset directory", [this, folder = GetSelectedFolder()](auto& path) {
    if (document->Refresh()) ShowDocument(folder);
    document->ExportFolder(folder, path);
  });
}

void ZPresetWindow::ImportPresetDirectory() {
  AskForFile(ZFileMode::Load, "Import preset directory", [this, folder = GetSelectedFolder()](auto& path) {
    const ZXMLItem imported = ZPresetDocument::ReadExportedFolder(path);
    if (!Confirm(this,
                 "This function will replace remove all presets in selected directory and replace them with presets "
                 "loaded from the file. Are you sure you want to continue?"))
      return;
    document->ImportFolder(folder, imported);
    ShowDocument({});
  });
}
