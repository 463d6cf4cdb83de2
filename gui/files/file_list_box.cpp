/*
 * Fills the list from a folder reader that may answer at once or later. Fill asks it and hands the
 * result to ShowFiles, which builds, sorts and draws the items. Without an answer it shows none
 * and waits, and OnFolderAnswer repeats the same Fill when the reader reports. Paths and renaming
 * go by FileName, while rows are drawn and sorted by DisplayName, which may lack the extension.
 */
#include "gui/files/file_list_box.h"

#include "core/base/string_compare.h"
#include "core/io/path_text.h"
#include "gui/files/directory_look.h"
#include "gui/files/rename_prompt.h"

ZSharedContent ZFileListBoxItem::GetContent() const {
  ZSharedContent content(GetReadableName(DisplayName));
  content.Edit().alignment = ZAlignment::LeftCenter;
  if (!Icon.IsEmpty())
    content.Edit().image = &Icon;
  else if (IsDirectory)
    content.Edit().image = ZStdIcon::Directory;
  return content;
}

// A single type with "png" gives "png"; "jpg" and "jpeg" together give an empty string, and so
// does an empty list of types.
ZString GetOnlyExtension(const ZFile::FileTypes& types) {
  ZStringList all;
  for (const ZFileType& type : types)
    for (const ZString& extension : type.extensions) all.Add(extension);
  return all.Count() == 1 ? all[0] : ZString();
}

ZFileListBox::ZFileListBox(ZControl* parent, const ZString& name, bool showDirectories, bool showIcons)
    : ZListBoxT(parent, name), showDirectories(showDirectories) {
  if (showIcons && GetRowHeight() < ScaleY(18)) SetItemHeight(18);
  SetReader(std::make_shared<ZFolderReader>());
}

void ZFileListBox::SetReader(std::shared_ptr<ZFolderReader> newReader) {
  if (reader) reader->OnAnswer.RemoveTarget(this);
  reader = std::move(newReader);
  reader->OnAnswer.AddHandler(this, [this](auto&) { OnFolderAnswer(); });
}

void ZFileListBox::Fill(const ZString& folder, const std::optional<ZFile::FileTypes>& newTypes) {
  path = folder;
  types = newTypes;
  hiddenExtension = types ? GetOnlyExtension(*types) : ZString();
  awaitedFile = ZString();
  // No value means no answer in time. The list is then empty but enabled, unlike that of an
  // unreadable folder, whose listing has isReadable false.
  const std::optional<ZFolderReader::Listing> listing = reader->List(path, showDirectories, types);
  isWaiting = !listing;
  ShowFiles(listing.value_or(ZFolderReader::Listing{.isReadable = true}));
}

void ZFileListBox::ShowFiles(const ZFolderReader::Listing& listing) {
  SetEnabled(listing.isReadable);
  items.Clear();
  for (const auto& [entry, icon] : listing.items) {
    auto item = std::make_unique<ZFileListBoxItem>();
    item->FileName = entry.name;
    item->IsDirectory = entry.isDirectory;
    item->DisplayName = GetDisplayName(*item);
    item->Icon = icon;
    items.Add(std::move(item));
  }
  SortItems();
  Actualise();
  OnFilled.Fire(this);
}

void ZFileListBox::OnFolderAnswer() {
  if (!isWaiting) return;
  // The reader may be shared, so this can be the answer to another question. Then Fill gets
  // nothing again, and SelectFile puts back the awaited name that Fill has cleared.
  const ZString file = awaitedFile;
  Fill(ZString(path), types);
  SelectFile(file);
}

ZString ZFileListBox::GetDisplayName(const ZFileListBoxItem& item) const {
  return item.IsDirectory || hiddenExtension.IsEmpty() ? item.FileName : RemoveExtension(item.FileName);
}

void ZFileListBox::SortItems() {
  std::vector<std::unique_ptr<ZListItem>> sorted(items.Count());
  // Taking from the end leaves the indexes of the remaining items valid.
  for (int i = items.Count() - 1; i >= 0; i--) sorted[i] = items.Take(i);
  std::ranges::stable_sort(sorted, [](const auto& first, const auto& second) {
    const auto &a = static_cast<const ZFileListBoxItem&>(*first), &b = static_cast<const ZFileListBoxItem&>(*second);
    // For a file against a folder this is true, so files come first.
    return a.IsDirectory != b.IsDirectory ? b.IsDirectory : CompareNoCase(a.DisplayName, b.DisplayName) < 0;
  });
  for (auto& item : sorted) items.Add(std::move(item));
}

ZString ZFileListBox::GetSelectedText() const {
  const ZFileListBoxItem* item = GetCurrentItem();
  return item && !item->IsDirectory ? item->FileName : ZString();
}

ZString ZFileListBox::GetSelectedFilePath() const {
  const ZString name = GetSelectedText();
  return name.IsEmpty() ? name : CombinePaths(path, name);
}

void ZFileListBox::SelectFile(const ZString& name) {
  if (isWaiting) awaitedFile = name;
  const int index = FindItemByText(name);
  if (index < 0) return;
  SetSelected(index, false);
  SelectAll(false, false);
  SetItemSelected(index, true, false);
}

void ZFileListBox::Rename() {
  const ZFileListBoxItem* current = GetCurrentItem();
  if (!current) return;
  // Copies, because the item is destroyed if the list is filled while the prompt is open. With
  // "txt" hidden, "notes.txt" is offered as "notes" with the suffix ".txt".
  const ZString oldName = current->FileName, shownName = current->DisplayName;
  const ZString suffix = current->IsDirectory || hiddenExtension.IsEmpty() ? ZString() : "." + hiddenExtension;
  const auto name = RenameAfterPrompt(*this, CombinePaths(path, oldName), shownName, suffix);
  const int index = FindItemByText(oldName);  // the list may have been filled again meanwhile
  if (!name || index < 0) return;
  ZFileListBoxItem& item = GetItem(index);
  item.FileName = *name;
  item.DisplayName = GetDisplayName(item);
  // Sorting moves items to other indexes, so the selection is set again by name.
  SortItems();
  SelectFile(*name);
  Actualise();
}
