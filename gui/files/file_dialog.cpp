#include "gui/files/file_dialog.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/menu.h"
#include "gui/dialogs/message_box.h"
#include "gui/files/directory_look.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/widget_support.h"

ZFileDialog::ZFileDialog(const ZString& name, ZFileMode mode, const ZString& title, const ZString& root,
                         ZFile::FileTypes fileTypes, const ZFileSelectorOptions& options)
    : ZWindow(name), limited(!root.IsEmpty()), types(std::move(fileTypes)) {
  const ZRect screen = WindowSystem().GetWorkArea(GetScreenCursorPosition());
  TopLevel.InitializeWindow(nullptr, title, false, {}, {screen.Width() / 3, screen.Height() / 3});
  SaveSubControlState = TopLevel.CloseOnDeactivate = false;
  TopLevel.SaveStateOnAcceptOnly = true;
  SetHelp(
      Translate("<p><name>File selection window</name> serves to select a file to save data to or load from. You can "
                "see a file selector in the middle of the window. File selector contains a directory tree you use to "
                "move across the file system. In many cases the range is limited to a subtree to maintain better "
                "organisation. Next to the tree you can see list of files present in selected directory. There is a "
                "splitter between both of them you can use to change size of both of the lists.</p>"));
  AddPathField();
  pathField->SetVisible(!options.listOnly);
  AddSelector(root, options);
  AddRows(mode);

  ApplyFilter();
  if (limited || !GoToDirectory(GetHomeFolder())) pathField->SetText(GetCurrentPath());
  (nameField ? static_cast<ZControl*>(nameField) : Selector->List)->SetFocus();
  if (!options.listOnly) {
    // At the least size long names are cut, and the splitter could not be moved.
    ComputeMinimalSize();
    SetSize({std::min(MinSize.x + ScaleX(150), screen.Width()), Size.y});
  }
}

ZFileDialog::~ZFileDialog() = default;

void ZFileDialog::AddPathField() {
  pathField = &Add<ZEdit>("path");
  AddLabeledControl(*this, Translate("Path"), *pathField);
  pathField->SetHelp(
      Translate("<name>Path</name> contains current path. Write a different one and press enter to get into it."));
  pathField->OnEnterKey.AddHandler(this, [this](auto&) { SetPath(pathField->GetText(), false); });
}

void ZFileDialog::AddSelector(const ZString& root, const ZFileSelectorOptions& options) {
  Selector = &Add<ZFileSelector>("fileselector", root, types.empty() ? std::nullopt : std::optional(types), options);
  SetClientControl(Selector);
  Selector->Tree->MinVisibleRows = Selector->List->MinVisibleRows = 16;
  Selector->OnDirectoryChanged.AddHandler(this, [this](auto&) { pathField->SetText(GetCurrentPath()); });
  Selector->OnListClick.AddHandler(this, [this](auto&) {
    if (Selector->List->GetCurrentItem()) ShowFileName(Selector->List->GetSelectedText());
  });
  Selector->List->OnSelect.AddHandler(this, [this](auto&) {
    // By keys. Without the focus it is the list that moves, and the name may be the user's own.
    if (Selector->List->HasFocus() && Selector->List->GetCurrentItem()) ShowFileName(Selector->List->GetSelectedText());
  });
  Selector->OnFileActivated.AddHandler(this, [this](auto&) {
    ShowFileName(Selector->List->GetSelectedText());
    Accept();
  });
}

void ZFileDialog::AddRows(ZFileMode mode) {
  // The rows from the bottom up; the controls from the top down, which is the order of the Tab key.
  auto& buttonRow = AddLayout<ZLayoutBottom>();
  auto& customRow = AddLayout<ZLayoutBottom>();
  auto& filterRow = AddLayout<ZLayoutBottom>();
  auto& nameRow = AddLayout<ZLayoutBottom>();
  if (mode == ZFileMode::Save) {
    nameRow.Add<ZStatic>("filenamelabel", Translate("Filename"));
    nameField = &nameRow.Add<ZEdit>("filename");
    nameField->SetHelp(
        Translate("<name>Filename</name> contains current filename to save data to. It is modified automatically when "
                  "you select an existing file or you can modify it manually."));
  }
  if (!types.empty()) {
    filterButton = &filterRow.Add<ZButton>("filter", Translate("Filter"));
    filterButton->SetEnabled(types.size() > 1);
    filterButton->OnClicked.AddHandler(this, [this](auto&) { ShowFilterMenu(); });
    filterButton->SetHelp(
        Translate("<name>Filter button</name> changes current filter, which modifies files shown in the file list. It "
                  "may also define resulting file extension."));
  }
  CustomPanel = &customRow.Add<ZContainer>("custom");
  auto& ok = buttonRow.Add<ZButton>("ok", ZStdIcon::Ok);
  ok.SetDefault();
  ok.OnClicked.AddHandler(this, [this](auto&) { Accept(); });
  buttonRow.Add<ZButton>("cancel", ZStdIcon::Cancel).ModalValue = ZResult::Cancel;
}

ZString ZFileDialog::GetCurrentPath() const {
  return limited ? Selector->Tree->GetRelativePath() : Selector->Tree->GetSelectedPath();
}

ZString ZFileDialog::GetFullPath(const ZString& path) const {
  return NormalizePath(!limited && IsAbsolutePath(path) ? path : CombinePaths(Selector->Tree->GetRootPath(), path));
}

bool ZFileDialog::GoToDirectory(const ZString& path) {
  ZDirectoryTreeControl& tree = *Selector->Tree;
  const ZString root = tree.GetRootPath(), full = GetFullPath(path);
  if (!tree.Reader->IsAccessible(full).value_or(true)) return false;
  const bool inside = IsSameOrBelow(full, root);
  if (!inside && limited) return false;
  if (!inside) tree.SetRootPath({}, false);
  const ZString relative = inside ? full.Mid(root.Length()) : full;
  tree.SelectPath(relative, false);
  // The tree cannot pass a folder that may be entered but not listed, as "/home" is on shared machines.
  if (!limited && !tree.IsSelectingPath() && !tree.FindNodeByPath(relative, false)) tree.SetRootPath(full, false);
  Selector->RefreshFileList();
  pathField->SetText(GetCurrentPath());
  return true;
}

bool ZFileDialog::ReturnToDirectory(ZString path) {
  if (path == GetCurrentPath() && Selector->List->IsEnabled()) return true;
  while (!GoToDirectory(path)) {
    path = GetPathDirectory(path);
    if (path.IsEmpty() || path == "/") return false;
  }
  return true;
}

void ZFileDialog::SetPath(const ZString& path, bool isExplicit) {
  const bool isFile = Selector->Tree->Reader->GetKind(GetFullPath(path)) == PathKind::File;
  if (!GoToDirectory(isFile ? GetPathDirectory(path) : path))
    return ZMessageDialogWindow::ShowError(Translate("Sorry, this directory is not accessible."), this);
  explicitPath = isExplicit;
  if (!isFile) return;
  SetFileName(GetFileName(path), isExplicit);
  if (pathField->HasFocus()) (nameField ? static_cast<ZControl*>(nameField) : Selector->List)->SetFocus();  // for Enter
}

void ZFileDialog::SetFileName(const ZString& name, bool isExplicit) {
  explicitFileName = isExplicit;
  Selector->SelectFile(name);
  ShowFileName(name);
}

void ZFileDialog::ShowFileName(const ZString& name) {
  if (!nameField) return;
  shownFile = name;
  nameField->SetText(GetFieldText(name));
  nameField->SelectAll();
}

ZString ZFileDialog::GetFieldText(const ZString& name) const {
  return GetReadableName(HasExtension(name) ? RemoveFileExtension(name) : name);
}

bool ZFileDialog::HasExtension(const ZString& name) const {
  const ZString extension = GetExtension();
  return !extension.IsEmpty() && EqualNoCase(GetFileExtension(name), extension);
}

ZString ZFileDialog::GetExtension() const {
  return types.empty() ? ZString() : GetOnlyExtension({types[filterIndex]});
}

ZString ZFileDialog::GetFileNameWithExtension() const {
  if (!nameField) return Selector->List->GetSelectedText();
  // A click on "take.WAV" means that file, not "take.wav" beside it.
  const bool isShownFile = nameField->GetText() == GetFieldText(shownFile);
  ZString name = isShownFile ? shownFile : nameField->GetText();
  const ZString extension = GetExtension();
  if (name.IsEmpty() || extension.IsEmpty() || (isShownFile && HasExtension(name))) return name;
  return name + "." + extension;
}

ZString ZFileDialog::GetFilePath() const {
  const ZString name = GetFileNameWithExtension();
  if (!limited && IsAbsolutePath(name)) return NormalizePath(name);
  return CombinePaths(Selector->Tree->GetSelectedPath(), name);
}

ZString ZFileDialog::GetFilterText(int index) const {
  const FileType& type = types[index];
  return type.extensions.IsEmpty() ? type.description
                                   : Format("{0} ({1})", type.description, type.extensions.Join(";"));
}

void ZFileDialog::ApplyFilter() {
  if (types.empty()) return Selector->SetFileTypes(std::nullopt);
  Selector->SetFileTypes(ZFile::FileTypes{types[filterIndex]});
  filterButton->SetContent(GetFilterText(filterIndex));
}

void ZFileDialog::ShowFilterMenu() {
  filterMenu = std::make_unique<ZMenu>(nullptr, "FilterMenu");
  for (int i = 0; i < std::ssize(types); i++) {
    filterMenu->AddCommand(EscapeMarkup(GetFilterText(i)), std::nullopt, [this, i] {
      filterIndex = i;
      ApplyFilter();
    });
  }
  filterMenu->TopLevel.ShowModeless(this);
}

void ZFileDialog::Accept() {
  const ZString path = GetFilePath(), question = Translate("Are you sure you want to rewrite file \"{0}\"?");
  const std::optional<PathKind> kind = Selector->Tree->Reader->GetKind(path);
  const bool hasFolder =
      kind != PathKind::Missing || Selector->Tree->Reader->GetKind(GetPathDirectory(path)) == PathKind::Folder;
  if (!kind || !hasFolder)
    return ZMessageDialogWindow::ShowError(Translate("Sorry, this directory is not accessible."), this);
  const bool exists = kind != PathKind::Missing;
  if (GetFileNameWithExtension().IsEmpty() || kind == PathKind::Folder || (!nameField && !exists))
    return ZMessageDialogWindow::ShowInformation(Translate("You have to select a file."), this);
  if (nameField && exists && !ZMessageDialogWindow::ShowQuestion(Format(question, GetReadableName(path)), this)) return;
  TopLevel.Close(ZResult::Ok);
}

bool ZFileDialog::SaveState(ZXMLItem& item) {
  ZWindow::SaveState(item);
  Selector->SaveState(item.GetOrAddSubItem("Selector"));
  CustomPanel->SaveState(item.GetOrAddSubItem("Custom"));
  if (types.size() > 1) item.SetAttribute("filterindex", filterIndex);
  const ZString name = GetFileNameWithExtension();
  const bool isPath = !limited && IsAbsolutePath(name);
  item.SetAttribute("Path", isPath ? GetPathDirectory(name) : GetCurrentPath());
  item.SetAttribute("FileName", isPath ? GetFileName(name) : name);
  return true;
}

void ZFileDialog::LoadState(const ZXMLItem& item) {
  ZWindow::LoadState(item);
  const ZString startPath = GetCurrentPath();
  const ZString wantedPath = explicitPath ? startPath : item.GetAttribute("Path", startPath);
  const ZString wantedName =
      explicitFileName ? GetFileNameWithExtension() : item.GetAttribute("FileName", GetFileNameWithExtension());
  if (const ZXMLItem* selector = item.FindSubItem("Selector"); selector && !explicitFileName)
    Selector->LoadState(*selector);
  if (const ZXMLItem* custom = item.FindSubItem("Custom")) CustomPanel->LoadState(*custom);
  if (const int index = ReadInt(item, "filterindex", -1);
      index != filterIndex && index >= 0 && index < std::ssize(types)) {
    filterIndex = index;
    ApplyFilter();
  }
  if (!ReturnToDirectory(wantedPath)) GoToDirectory(startPath);
  Selector->SelectFile(wantedName);
  if (!explicitFileName) ShowFileName(wantedName);
}

void OpenFileDialog(ZControl& owner, std::unique_ptr<ZFileDialog> dialog,
                    std::function<void(const ZString& path)> onChosen) {
  const ZFileDialog& shown = *dialog;
  ShowDialog(owner, std::move(dialog), [&shown, onChosen = std::move(onChosen)](int result) {
    if (result == ZResult::Ok) onChosen(shown.GetFilePath());
  });
}
