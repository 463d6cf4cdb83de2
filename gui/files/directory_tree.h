// The tree of folders. A folder is read when its children are first needed, and forgotten when it is closed.
#pragma once

#include "gui/files/folder_reader.h"
#include "gui/trees/tree_control.h"

/// One folder. A folder that cannot be read has no children. One that does not answer in time has none yet.
class ZDirectoryTreeDynamic : public ZTreeNode {
 public:
  /// The name of the root is its whole path. With `showIcons`, folders choose their icon and font.
  ZDirectoryTreeDynamic(const ZString& name, bool showIcons, ZFolderReader& reader);

  ZString Name;

  ZString GetPath() const;

  ZString GetText() const override { return Name; }
  ZSharedContent GetContent() override;
  const ZList<ZTreeNode>& GetChildren() override;
  bool KnowsChildren() const override { return childrenRead; }
  bool HasChildren() override;
  void SetOpen(bool open) override;

 private:
  const bool showIcons;
  ZFolderReader& reader;
  bool childrenRead = false;
  std::optional<bool> hasSubfolders;        // found out when the row is first drawn
  std::optional<ZFolderReader::Look> look;  // likewise
};

class ZDirectoryTreeControl : public ZTreeControlT<ZDirectoryTreeDynamic> {
 public:
  /// An empty `rootPath` stands for "/".
  ZDirectoryTreeControl(ZControl* parent, const ZString& name, const ZString& rootPath = {}, bool showIcons = true);
  ~ZDirectoryTreeControl() override;

  /// `notify` posts OnNotify and OnSelect.
  void SetRootPath(const ZString& path, bool notify);
  ZString GetRootPath() const { return rootPath; }
  /// The root's while nothing is selected.
  ZString GetSelectedPath() const { return selected ? GetSelected()->GetPath() : rootPath; }
  /// Of the selected folder, from the root. Empty for the root.
  ZString GetRelativePath() const;

  /// With `partial`, the deepest folder of the path that exists. Never leaves the root.
  ZDirectoryTreeDynamic* FindNodeByPath(const ZString& relativePath, bool partial) const;
  /// Selects the deepest folder of the path that exists. Where one does not answer in time, that happens later, with
  /// events, unless the user has selected another meanwhile.
  void SelectPath(const ZString& relativePath, bool notify);
  /// Whether SelectPath still waits for a folder.
  bool IsSelectingPath() const { return destination.has_value(); }
  /// Opens the folder and reads it from the disk again. A selection below it moves to it.
  void ReadAgain(ZTreeNode& folder);
  /// Offers the volumes as the new root.
  void ShowDrivesMenu();

  const std::shared_ptr<ZFolderReader> Reader = std::make_shared<ZFolderReader>();

 private:
  struct Destination {
    ZString path;  // from the root
    const ZTreeNode* reached;
  };

  void OnFolderAnswer();

  const bool showIcons;
  std::optional<Destination> destination;  // of a SelectPath that waits for a folder
  ZString rootPath;
  std::unique_ptr<ZMenu> drivesMenu;
};
