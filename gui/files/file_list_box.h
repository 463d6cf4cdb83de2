// The list of what one folder holds: files first, then folders, each by name.
#pragma once

#include "gui/files/folder_reader.h"
#include "gui/lists/list_box.h"

class ZFileListBoxItem : public ZListItem {
 public:
  ZString FileName;
  ZString DisplayName;
  bool IsDirectory = false;
  ZBitmap Icon;  // only folders can have one

  ZString GetText() const override { return FileName; }
  ZSharedContent GetContent() const override;
};

/// The extension of types that have exactly one between them; else empty.
ZString GetOnlyExtension(const ZFile::FileTypes& types);

class ZFileListBox : public ZListBoxT<ZFileListBoxItem> {
 public:
  /// The system has no icons for files: `showIcons` only makes room for those of folders.
  ZFileListBox(ZControl* parent, const ZString& name, bool showDirectories = false, bool showIcons = true);

  ZEvent<ZOnNotifyParams> OnFilled;  // also by a late answer

  /// Before the first Fill. At first the list has a reader of its own.
  void SetReader(std::shared_ptr<ZFolderReader> newReader);
  /// Without types it lists every file. When they allow a single extension, that one is not shown. A folder that cannot
  /// be read gives an empty, disabled list. One that does not answer in time gives an empty list, which is filled
  /// later.
  void Fill(const ZString& folder, const std::optional<ZFile::FileTypes>& types);
  const ZString& GetPath() const { return path; }
  /// Both are empty when the current item is no file.
  ZString GetSelectedText() const;
  ZString GetSelectedFilePath() const;
  /// Makes the item of that name the only selected one, without events, now or when the list is filled. Nothing when
  /// there is none.
  void SelectFile(const ZString& name);
  /// Asks for a new name for the current item.
  void Rename();

 private:
  ZString GetDisplayName(const ZFileListBoxItem& item) const;
  void SortItems();

  void ShowFiles(const ZFolderReader::Listing& listing);
  void OnFolderAnswer();

  const bool showDirectories;
  std::shared_ptr<ZFolderReader> reader;
  ZString path;
  std::optional<ZFile::FileTypes> types;
  ZString hiddenExtension;
  bool isWaiting = false;  // for the folder's answer
  ZString awaitedFile;     // to be selected then
};
