#include "gui/files/directory_tree.h"

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "gui/dialogs/menu.h"
#include "gui/files/directory_look.h"
#include "gui/styledtext/document.h"

namespace {

/// The steps of a path, without those that lead nowhere ("" and ".").
ZStringList SplitPath(ZString path) {
  path.ReplaceChar(u'\\', "/");
  ZStringList parts, steps;
  path.Split(u'/', parts);
  for (const ZString& part : parts)
    if (!part.IsEmpty() && part != ".") steps.Add(part);
  return steps;
}

}  // namespace

ZDirectoryTreeDynamic::ZDirectoryTreeDynamic(const ZString& name, bool showIcons, ZFolderReader& reader)
    : Name(name), showIcons(showIcons), reader(reader) {
  Open = false;
}

ZString ZDirectoryTreeDynamic::GetPath() const {
  return Parent ? CombinePaths(static_cast<const ZDirectoryTreeDynamic*>(Parent)->GetPath(), Name) : Name;
}

ZSharedContent ZDirectoryTreeDynamic::GetContent() {
  ZSharedContent content(Parent ? GetReadableName(Name) : Translate("Root"));
  if (!Parent) {
    content.Edit().font = ZStdFont::Italic;
  } else if (showIcons) {
    if (!look) look = reader.GetLook(GetPath());
    if (!look) return content;
    content.Edit().font = look->font;
    if (!look->icon.IsEmpty()) content.Edit().image = &look->icon;
  }
  return content;
}

const ZList<ZTreeNode>& ZDirectoryTreeDynamic::GetChildren() {
  if (childrenRead) return children;
  const std::optional<ZStringList> names = reader.ListFolders(GetPath());
  if (!names) return children;
  childrenRead = true;
  for (const ZString& name : *names) AddChild<ZDirectoryTreeDynamic>(name, showIcons, reader);
  return children;
}

bool ZDirectoryTreeDynamic::HasChildren() {
  if (childrenRead) return !children.IsEmpty();
  if (!hasSubfolders) hasSubfolders = reader.HasSubfolders(GetPath());
  return hasSubfolders.value_or(true);
}

void ZDirectoryTreeDynamic::SetOpen(bool open) {
  Open = open;
  if (open || !std::exchange(childrenRead, false)) return;
  hasSubfolders = !children.IsEmpty();
  children.Clear();
}

ZDirectoryTreeControl::ZDirectoryTreeControl(ZControl* parent, const ZString& name, const ZString& rootPath,
                                             bool showIcons)
    : ZTreeControlT(parent, name), showIcons(showIcons) {
  if (showIcons && GetRowHeight() < ScaleY(18)) SetItemHeight(18);
  Reader->OnAnswer.AddHandler(this, [this](auto&) { OnFolderAnswer(); });
  SetRootPath(rootPath, false);
}

ZDirectoryTreeControl::~ZDirectoryTreeControl() = default;

void ZDirectoryTreeControl::SetRootPath(const ZString& path, bool notify) {
  rootPath = path.IsEmpty() ? "/" : NormalizePath(path);
  destination.reset();
  CreateRoot(rootPath, showIcons, *Reader).SetOpen(true);
  SetSelected(GetFirstItem(), false);
  Actualise();
  if (!notify) return;
  PostNotify();
  OnSelect.Post(GlobalEventProcessor, {{nullptr, this}});
}

ZString ZDirectoryTreeControl::GetRelativePath() const {
  ZString path;
  for (const ZTreeNode* node = selected; node && node->Parent; node = node->Parent)
    path = CombinePaths(node->GetText(), path);
  return path;
}

ZDirectoryTreeDynamic* ZDirectoryTreeControl::FindNodeByPath(const ZString& relativePath, bool partial) const {
  ZTreeNode* node = root.get();
  if (!node) return nullptr;
  for (const ZString& part : SplitPath(relativePath)) {
    ZTreeNode* next = part == ".." ? node->Parent : node->FindChild(part);
    if (!next) return partial ? static_cast<ZDirectoryTreeDynamic*>(node) : nullptr;
    node = next;
  }
  return static_cast<ZDirectoryTreeDynamic*>(node);
}

void ZDirectoryTreeControl::SelectPath(const ZString& relativePath, bool notify) {
  destination.reset();
  ZTreeNode* node = root.get();
  if (!node) return;
  for (const ZString& part : SplitPath(relativePath)) {
    ZTreeNode* next = part == ".." ? node->Parent : node->FindChild(part);
    if (part != ".." && node->KnowsChildren() && (!next || next->GetText() != part)) {
      ReadAgain(*node);  // the folder may be newer than the listing
      next = node->FindChild(part);
    }
    if (!next) {
      if (!node->KnowsChildren()) destination = {relativePath, node};
      break;
    }
    node = next;
  }
  Reveal(*node, notify);
}

void ZDirectoryTreeControl::OnFolderAnswer() {
  Actualise();
  const std::optional<Destination> interrupted = std::exchange(destination, std::nullopt);
  if (interrupted && interrupted->reached == selected) SelectPath(interrupted->path, true);
}

void ZDirectoryTreeControl::ReadAgain(ZTreeNode& folder) {
  SetOpen(folder, false);
  SetOpen(folder, true);
  Actualise();
}

void ZDirectoryTreeControl::ShowDrivesMenu() {
  drivesMenu = std::make_unique<ZMenu>(this);
  for (const auto& drive : ZFile::GetFileList({}, true, false))
    drivesMenu->AddCommand(EscapeMarkup(drive.name), std::nullopt,
                           [this, path = drive.name] { SetRootPath(path, true); });
  drivesMenu->TopLevel.ShowModeless(this);
}
