#pragma once

#include "gui/files/directory_tree.h"
#include "gui/files/file_list_box.h"
#include "gui/widgets/panel.h"

/// "/" for a user who has none.
ZString GetHomeFolder();
/// Both paths are in normal form.
bool IsSameOrBelow(const ZString& path, const ZString& folder);

struct ZFileSelectorOptions {
  bool captions = false;
  bool treeActions = true;  // buttons that create, rename and delete folders, and jump to other roots
  bool listActions = true;  // buttons that rename and delete files
  bool treeIcons = true;
  bool listIcons = true;
  bool noIconsForOneExtension = true;
  bool listOnly = false;
};

/// A tree of folders, and beside it the files of the selected one. OnNotify fires when either selection changes.
class ZFileSelector : public ZPanel {
 public:
  /// The tree is limited to `root`, which is created when it is missing. Empty: the whole file system.
  ZFileSelector(ZControl* parent, const ZString& name, const ZString& root = {},
                std::optional<ZFile::FileTypes> types = {}, const ZFileSelectorOptions& options = {});

  ZDirectoryTreeControl* Tree;
  ZFileListBox* List;

  ZEvent<ZOnNotifyParams> OnDirectoryChanged;
  ZEvent<ZOnNotifyParams> OnListClick;
  ZEvent<ZOnNotifyParams> OnFileActivated;  // by a double click

  /// Without types all files are listed.
  void SetFileTypes(std::optional<ZFile::FileTypes> newTypes);
  /// Lists the selected folder again and selects a file. A folder that cannot be read disables the list.
  void RefreshFileList(const ZString& name = {});
  void SelectFile(const ZString& name) { List->SelectFile(name); }
  /// Without events.
  void SelectDirectory(const ZString& relativePath, const ZString& name = {});

  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  bool HasHelp() const override { return true; }
  void GetUsageHelp(ZXMLItem& item) const override;
  void LoadState(const ZXMLItem& item) override;

 private:
  void AddTreeActions(bool withLocations);
  /// Disables the buttons that would do nothing.
  void UpdateActions();
  /// Has the list and the owner follow the tree.
  void OnDirectorySelected();
  void OnCreateDirectory();
  void OnRenameDirectory();
  void OnDeleteDirectory();
  void OnDeleteFile();

  std::optional<ZFile::FileTypes> types;
  std::vector<ZControl*> folderButtons, fileButtons;  // need a folder that may be changed, or a file
};
