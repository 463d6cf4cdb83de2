// What the buttons of the preset window do. The window may be deleted while one of its dialogs is open: the functions
// that ask answer "cancelled" then.

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/presets/preset_window.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/text_entry.h"
#include "gui/files/choose_file.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"

namespace {

// The window is tested after the question returns, so a "yes" for a window deleted meanwhile
// counts as "no".
bool Confirm(ZControlRef<> window, const ZString& question, bool defaultYes = true) {
  return ZMessageDialogWindow::ShowQuestion(question, window, defaultYes) && window;
}

/// `{0}` in the question is the preset's name.
bool ConfirmFor(const ZXMLItem* preset, ZControlRef<> window, const char* question) {
  // A preset that is no longer found, or has no name, appears as "Unnamed preset" in the question.
  const ZString name = preset ? preset->GetAttribute("name") : ZString();
  return Confirm(window, Format(Translate(question), name.IsEmpty() ? Translate("Unnamed preset") : name));
}

/// Directly in the folder.
bool HasPreset(const ZXMLItem& folder, const ZString& name) {
  for (const ZXMLItem& preset : ZXMLItemsNamed(folder, "preset"))
    if (preset.GetAttribute("name") == name) return true;
  return false;
}

std::optional<ZString> AskFolderName(ZControlRef<> window, const char* prompt, const ZString& proposal) {
  const auto name = ZEditTextDialog::Execute(window, Translate(prompt), proposal);
  // A name entered for a window that is gone is dropped, so callers need to test only the result.
  return window ? name : std::nullopt;
}

}  // namespace

// The action gets a Run of its own, so that its errors are handled like those of a button even if
// the file is chosen after the button's handler has returned.
void ZPresetWindow::AskForFile(ZFileMode mode, const char* title, std::function<void(const ZString& path)> action) {
  ChooseFile(*this, "ExportPresets", mode, Translate(title), Translate("Preset directories"), "zpresets",
             [this, action = std::move(action)](const ZString& path) { Run([&](auto&) { action(path); }); });
}

void ZPresetWindow::SetCurrentPreset(const ZPresetPlace& preset) {
  // The place is looked up in the document as it is now, so call this after changing the document.
  type.manager.SetCurrentPreset(document->Root(), preset.Find(document->Root()));
}

void ZPresetWindow::LoadSelectedPreset() {
  const auto place = GetSelectedPreset();
  if (!place) return;
  if (document->Refresh()) {
    // A preset's place will do here, as Rebuild drops the preset from it. The list keeps only its
    // row number, which may now belong to another preset, so the one meant is selected again.
    ShowDocument(*place);
    SelectPreset(place->Get(document->Root()));
  }
  // Loading comes first: if it throws, the manager's current preset stays as it was.
  type.manager.LoadPresetData(place->Get(document->Root()));
  SetCurrentPreset(*place);
}

void ZPresetWindow::AddNewPreset() {
  // Noted before the question, because the nodes may be rebuilt while it is open.
  const ZPresetPlace selected = GetSelectedFolder();
  int number = CountListedPresets() + 1;
  auto name = type.AskPresetName(number - 1, *this);
  if (!name) return;
  // Another window may have deleted the folder meanwhile, or taken the name that was proposed here too.
  if (document->Refresh()) ShowDocument(selected);
  // If the folder no longer exists, the preset goes to the top folder.
  const ZPresetPlace folder = selected.Find(document->Root()) ? selected : ZPresetPlace();
  // Only an untouched proposal is counted up: with "Preset 5" taken it becomes "Preset 6". A name
  // that the user typed stays, even if it occurs twice. Types with a preview have empty names and
  // skip the loop.
  while (*name == ZPresetType::ProposeName(number) && HasPreset(*folder.Find(document->Root()), *name))
    name = ZPresetType::ProposeName(++number);
  // The settings are taken after the dialog, as they are at this moment.
  const ZPresetPlace added = document->AddPreset(folder, type.manager.MakePreset(*name));
  ShowDocument(added);
  SetCurrentPreset(added);
  // Comes last, as the window may be deleted by closing.
  TopLevel.Close(ZResult::Cancel);
}

void ZPresetWindow::ReplaceSelectedPreset() {
  const auto place = GetSelectedPreset();
  // Nothing is refreshed before the question, so the name in it is the one the list shows.
  if (!place || !ConfirmFor(place->Find(document->Root()), this, "Are you sure you want to replace preset \"{0}\"?"))
    return;
  const ZPresetPlace replaced = document->ReplacePreset(*place, type.manager.MakePreset({}));
  ShowDocument(replaced);
  SetCurrentPreset(replaced);
  TopLevel.Close(ZResult::Cancel);
}

void ZPresetWindow::DeleteSelectedPreset() {
  const auto place = GetSelectedPreset();
  if (!place || !ConfirmFor(place->Find(document->Root()), this, "Are you sure you want to delete preset \"{0}\"?"))
    return;
  document->Delete(*place);
  // The place of the deleted preset still leads to its folder. The list keeps its row number, so
  // the preset that moved up is selected; after the last row it is the first.
  ShowDocument(*place);
}

void ZPresetWindow::OnNewFolder() {
  const ZPresetPlace parent = GetSelectedFolder();
  // The new folder becomes the selected one, since AddFolder returns its place.
  if (const auto name = AskFolderName(this, "Enter name of the new folder", Translate("New folder ")))
    ShowDocument(document->AddFolder(parent, *name));
}

void ZPresetWindow::RenameSelectedFolder() {
  const ZPresetPlace folder = GetSelectedFolder();
  // The top folder has no steps, and back() on an empty vector would be undefined.
  if (folder.folders.empty()) return;
  if (const auto name = AskFolderName(this, "Enter new name of the folder", folder.folders.back().name))
    ShowDocument(document->RenameFolder(folder, *name));
}

void ZPresetWindow::DeleteSelectedFolder() {
  ZPresetPlace folder = GetSelectedFolder();
  if (folder.folders.empty() ||
      !Confirm(this,
               Translate("Are you sure you want to delete selected folder including all presets and subfolders?")))
    return;
  document->Delete(folder);
  // Without its last step the place names the parent, which is shown next.
  folder.folders.pop_back();
  ShowDocument(folder);
}

void ZPresetWindow::ExportPresetDirectory() {
  // The folder is captured at the click, so a different selection made before the file is chosen
  // does not matter.
  AskForFile(ZFileMode::Save, "Export preset directory", [this, folder = GetSelectedFolder()](auto& path) {
    // Brings in what others have written, so that the export holds the current state; the nodes
    // must then be rebuilt.
    if (document->Refresh()) ShowDocument(folder);
    document->ExportFolder(folder, path);
  });
}

void ZPresetWindow::ImportPresetDirectory() {
  AskForFile(ZFileMode::Load, "Import preset directory", [this, folder = GetSelectedFolder()](auto& path) {
    // Read before the question: a file that cannot be read fails here, with nothing asked and
    // nothing replaced.
    const ZXMLItem imported = document->ReadExportedFolder(path);
    const char* const question =
        folder.folders.empty()
            ? "This will replace ALL presets and folders with those from the file. To keep them, choose \"No\", add a "
              "folder and import into it. Are you sure you want to continue?"
            : "This will replace all presets and subfolders in the selected folder with those from the file. Are you "
              "sure you want to continue?";
    // "No" is the default because the import discards what the folder holds.
    if (!Confirm(this, Translate(question), false)) return;
    document->ImportFolder(folder, imported);
    // The empty place selects the top folder, whichever folder was imported into.
    ShowDocument({});
  });
}
