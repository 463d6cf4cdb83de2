/*
 * Joins a folder tree and a file list so that the list shows the folder selected in the tree. A
 * change of folder goes through OnDirectorySelected, which fills the list before it tells the
 * owner. The folder buttons change the disk first, then the tree, and then call it themselves.
 * Both controls share the tree's folder reader, and the buttons are enabled anew whenever the list
 * has been filled, even by a late answer.
 */
#include "gui/files/file_selector.h"

#include "core/base/exception.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/text_entry.h"
#include "gui/files/directory_look.h"
#include "gui/files/rename_prompt.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/splitter.h"
#include "gui/widgets/usage_help.h"

namespace {

ZButton* AddAction(ZLayout& row, const ZString& name, const char* text, std::function<void()> action) {
  auto& button = row.Add<ZButton>(name, Translate(text));
  button.TabStop = false;
  button.OnClicked.AddHandler(&button, [action = std::move(action)](auto&) { action(); });
  return &button;
}

/// False after an error box.
bool TryOnDisk(ZControl& owner, const std::function<void()>& change) {
  // Other kinds of exceptions pass through to the caller.
  try {
    change();
    return true;
  } catch (const ZException& error) {
    ZMessageDialogWindow::ShowError(error.message, &owner);
    return false;
  }
}

/// The root row and the home folder are selected by default, and a slip would cost the user everything: they and the
/// folders above them are neither renamed nor deleted.
bool MayChange(const ZDirectoryTreeDynamic* folder) {
  if (!folder || !folder->Parent) return false;
  // With the home folder "/home/user", the folders "/home/user" and "/home" are refused, while
  // "/home/user/docs" may be changed.
  return !IsSameOrBelow(GetHomeFolder(), folder->GetPath());
}

}  // namespace

ZString GetHomeFolder() {
  try {
    return ZFile::GetSpecialPath(ZFile::SpecialPath::UserProfile);
  } catch (const ZException&) {
    return "/";
  }
}

bool IsSameOrBelow(const ZString& path, const ZString& folder) {
  // The added slash keeps "/data2/x" from counting as below "/data": its first six characters are
  // "/data2", not "/data/". The top folder needs its own case, since "/" with a slash added would
  // be "//", which no path in normal form starts with.
  return folder == "/" || path == folder || path.Mid(0, folder.Length() + 1) == folder + "/";
}

ZFileSelector::ZFileSelector(ZControl* parent, const ZString& name, const ZString& root,
                             std::optional<ZFile::FileTypes> fileTypes, const ZFileSelectorOptions& options)
    : ZPanel(parent, name, false), types(std::move(fileTypes)) {
  TabStop = false;
  if (!root.IsEmpty()) ZFile::CreatePath(root);
  // With listOnly both controls sit directly in this panel. The tree is still made, though hidden
  // at the end, because the list takes its folder and its reader from it.
  ZSplitter* splitter = options.listOnly ? nullptr : &Add<ZSplitter>("splitter");
  ZControl& holder = splitter ? static_cast<ZControl&>(*splitter) : *this;

  Tree = &holder.Add<ZDirectoryTreeControl>("DirectoryTree", root, options.treeIcons);
  Tree->OnSelect.AddHandler(this, [this](auto&) { OnDirectorySelected(); });
  Tree->OnItemOpen.AddHandler(this, [this](auto&) {
    if (Tree->GetSelectedPath() != List->GetPath()) OnDirectorySelected();  // closing moves the selection silently
  });
  if (options.treeActions) AddTreeActions(root.IsEmpty());

  // Rows get no extra height for icons when the types leave a single extension, unless the options
  // turn that rule off.
  const bool oneExtension = types && !GetOnlyExtension(*types).IsEmpty();
  List = &holder.Add<ZFileListBox>("FileList", false,
                                   options.listIcons && !(options.noIconsForOneExtension && oneExtension));
  // This has to come before the first Fill. With one reader, the limit on questions under way
  // counts for tree and list together.
  List->SetReader(Tree->Reader);
  List->OnSelect.AddHandler(this, [this](auto&) { Notify(); });
  List->OnClick.AddHandler(this, [this](auto&) { OnListClick.Fire(this); });
  List->OnItemDoubleClick.AddHandler(this, [this](auto&) { OnFileActivated.Fire(this); });
  if (options.listActions) {
    auto& row = List->AddLayout<ZLayoutBottom>();
    List->MoveLastLayoutTo(0);
    fileButtons = {AddAction(row, "rename", "Rename", [this] { List->Rename(); }),
                   AddAction(row, "delete", "Delete", [this] { OnDeleteFile(); })};
  }
  List->OnFilled.AddHandler(this, [this](auto&) { UpdateActions(); });  // it follows the tree
  // Nothing has been listed by this constructor yet, so the buttons need a first state.
  UpdateActions();

  Tree->UseParentHelp = List->UseParentHelp = true;
  Tree->MinVisibleRows = List->MinVisibleRows = 4;
  if (options.captions) {
    Tree->SetCaption(Translate("Directory tree"), ZCaptionType::Small);
    List->SetCaption(Translate("Available files"), ZCaptionType::Small);
  }
  if (splitter) {
    List->MinClientSize.x = 300;  // the tree's rows of buttons would leave little room for the names
    splitter->UseParentHelp = true;
    splitter->SetGrid(2, 1);
    splitter->SetCellControl(0, 0, Tree);
    splitter->SetCellControl(1, 0, List);
    SetClientControl(splitter);
  } else {
    Tree->SetVisible(false);
    SetClientControl(List);
  }
}

// The location buttons give the tree another root, which would lead out of a fixed one. They are
// therefore added only when the selector was made without a root.
void ZFileSelector::AddTreeActions(bool withLocations) {
  auto& actions = Tree->AddLayout<ZLayoutBottom>();
  Tree->MoveLastLayoutTo(0);  // below the scroll bar, too
  AddAction(actions, "create", "Create", [this] { OnCreateDirectory(); });
  folderButtons = {AddAction(actions, "rename", "Rename", [this] { OnRenameDirectory(); }),
                   AddAction(actions, "delete", "Delete", [this] { OnDeleteDirectory(); })};
  if (!withLocations) return;

  auto& locations = Tree->AddLayout<ZLayoutBottom>();
  Tree->MoveLastLayoutTo(1);
  const auto goTo = [this](ZFile::SpecialPath kind) {
    // The special path is looked up at the click, not while the window is built.
    return [this, kind] { Tree->SetRootPath(ZFile::GetSpecialPath(kind), true); };
  };
  AddAction(locations, "0", "Root", [this] { Tree->SetRootPath({}, true); });
  AddAction(locations, "1", "Documents", goTo(ZFile::SpecialPath::UserDocuments));
  AddAction(locations, "2", "Home", goTo(ZFile::SpecialPath::UserProfile));
  AddAction(locations, "3", "Desktop", goTo(ZFile::SpecialPath::UserDesktop));
  AddAction(locations, "Drives", "Drives", [this] { Tree->ShowDrivesMenu(); });
}

void ZFileSelector::UpdateActions() {
  SetControlsEnabled(folderButtons, MayChange(Tree->GetSelected()));
  SetControlsEnabled(fileButtons, List->GetCurrentItem());
}

void ZFileSelector::SetFileTypes(std::optional<ZFile::FileTypes> newTypes) {
  types = std::move(newTypes);
  // The selected name is read before the list is emptied, so the file stays selected if the new
  // types still admit it.
  RefreshFileList(List->GetSelectedText());
}

void ZFileSelector::RefreshFileList(const ZString& name) {
  // Fill forgets any awaited name, so SelectFile must follow it. If the folder has not answered
  // yet, the list keeps the name and selects the file later.
  List->Fill(Tree->GetSelectedPath(), types);
  SelectFile(name);
}

void ZFileSelector::SelectDirectory(const ZString& relativePath, const ZString& name) {
  // No event comes from this selection, so the list has to be filled here.
  Tree->SelectPath(relativePath, false);
  RefreshFileList(name);
}

void ZFileSelector::OnDirectorySelected() {
  // Listing the same folder again keeps its selected file; another folder starts without one. The
  // list still holds the old path at this point, which is how the two cases are told apart.
  RefreshFileList(Tree->GetSelectedPath() == List->GetPath() ? List->GetSelectedText() : ZString());
  OnDirectoryChanged.Fire(this);
  Notify();
}

void ZFileSelector::OnCreateDirectory() {
  auto name = ZEditTextDialog::Execute(Tree, Translate("Enter new directory name"), {});
  // The selection is checked after the dialog, because the tree may have changed while it was
  // open.
  if (!name || !Tree->GetSelected()) return;
  name->Trim();
  TryOnDisk(*Tree, [&] { ZFile::CreatePath(CombinePaths(Tree->GetSelectedPath(), *name)); });
  // The new folder has no row until its parent is read again, so this must precede the selection.
  // The disk call above takes the full path, while SelectPath takes one relative to the tree's
  // root.
  Tree->ReadAgain(*Tree->GetSelected());
  Tree->SelectPath(CombinePaths(Tree->GetRelativePath(), *name), false);
  OnDirectorySelected();
}

void ZFileSelector::OnRenameDirectory() {
  ZDirectoryTreeDynamic* folder = Tree->GetSelected();
  if (!MayChange(folder)) return;
  const auto name = RenameAfterPrompt(*Tree, folder->GetPath(), folder->Name);
  // The node may be gone after the prompt. The old pointer is only compared here, and used again
  // once it proves to be the selected node.
  if (!name || folder != Tree->GetSelected()) return;
  folder->Name = *name;
  Tree->Actualise();
  OnDirectorySelected();
}

void ZFileSelector::OnDeleteDirectory() {
  ZDirectoryTreeDynamic* folder = Tree->GetSelected();
  if (!MayChange(folder)) return;
  // Taken before the question, so that what gets deleted is the folder the user was asked about,
  // even if the selection moves meanwhile.
  const ZString path = folder->GetPath();
  const ZString question = Translate("Are you sure you want to delete directory \"{0}\" and all subdirectories?");
  if (!ZMessageDialogWindow::ShowQuestion(Format(question, GetReadableName(folder->Name)), Tree)) return;
  const bool deleted = TryOnDisk(*Tree, [&] { ZFile::DeleteTree(path); });
  // Another selection means that the node may no longer exist, so the tree is left alone.
  if (folder != Tree->GetSelected()) return;
  if (deleted)
    Tree->RemoveNode(*folder, false);
  else
    Tree->ReadAgain(*folder);  // a part of it may be gone
  OnDirectorySelected();
}

void ZFileSelector::OnDeleteFile() {
  const ZString path = List->GetSelectedFilePath();
  // Past this line there is a current item and it is a file, which the question below relies on.
  if (path.IsEmpty()) return;
  const ZString question = Translate("Are you sure you want to delete file \"{0}\"?");
  if (!ZMessageDialogWindow::ShowQuestion(Format(question, GetReadableName(List->GetCurrentItem()->DisplayName)), List))
    return;
  TryOnDisk(*List, [&] { ZFile::Delete(path); });
  // Listed again after a failure too, so that the list shows what is really on the disk.
  RefreshFileList();
}

void ZFileSelector::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(
      item, "File selector",
      "File selector contains a directory tree you use to move across the file system. In many cases the range is "
      "limited to a subtree to maintain better organisation. Next to the tree you can see list of files present in "
      "selected directory. There is a splitter between both of them you can use to change size of both of the lists.");
}

// Twice, because the list finds its file only when the tree stands in the right folder.
void ZFileSelector::LoadState(const ZXMLItem& item) {
  // Loads the state of the whole panel except for one control, which is left out by switching off
  // its EnableSaveState for that time.
  const auto loadWithout = [&](ZControl& other) {
    other.EnableSaveState = false;
    ZPanel::LoadState(item);
    other.EnableSaveState = true;
  };
  // The tree is restored first, then the list is filled from its folder, and only then can the
  // list's own state find its file.
  loadWithout(*List);
  Tree->OnSelect.CancelQueued();  // it would have the folder listed a second time
  OnDirectorySelected();
  loadWithout(*Tree);
}
