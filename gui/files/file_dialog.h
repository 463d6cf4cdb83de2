// The window in which the user picks a file to load, or names one to save. Most callers only need ChooseFile.
#pragma once

#include "gui/base/window.h"
#include "gui/files/choose_file.h"
#include "gui/files/file_selector.h"

class ZButton;
class ZEdit;

/// Open it with OpenFileDialog, or with ShowDialog and read GetFilePath after ZResult::Ok. It remembers the folder,
/// file and filter of its last accepted use, and before that starts in the home folder.
class ZFileDialog : public ZWindow {
 public:
  using FileType = ZFileType;

  /// With a `root` the dialog is limited to that folder, and its paths are relative to it; else they are full paths.
  /// Without types all files are listed.
  ZFileDialog(const ZString& name, ZFileMode mode, const ZString& title, const ZString& root = {},
              ZFile::FileTypes types = {}, const ZFileSelectorOptions& options = {});
  ~ZFileDialog() override;

  ZFileSelector* Selector;
  ZContainer* CustomPanel;  // for the caller's controls

  /// An explicit choice is not replaced by the remembered one. Shows an error box for a folder that cannot be read. The
  /// path of a file leads to its folder and selects it.
  void SetPath(const ZString& path, bool isExplicit);
  void SetFileName(const ZString& name, bool isExplicit);
  /// As the path field shows it.
  ZString GetCurrentPath() const;
  ZString GetFileNameWithExtension() const;
  ZString GetFilePath() const;

  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;

 private:
  // The parts of the window, in the order of the Tab key.

  void AddPathField();
  void AddSelector(const ZString& root, const ZFileSelectorOptions& options);
  /// File name, filter, the caller's panel and buttons, as far as the mode needs them.
  void AddRows(ZFileMode mode);

  /// In normal form, from what a user writes.
  ZString GetFullPath(const ZString& path) const;
  /// False, and nothing changed, when the folder cannot be read.
  bool GoToDirectory(const ZString& path);
  /// Goes to a remembered folder, or to the nearest one above it that is still there. False when only the top is left.
  bool ReturnToDirectory(ZString path);
  /// The current type's, if it has exactly one.
  ZString GetExtension() const;
  /// Whether the name ends in that extension, in any case.
  bool HasExtension(const ZString& name) const;
  /// How the name field shows a file: without that extension.
  ZString GetFieldText(const ZString& name) const;
  ZString GetFilterText(int index) const;
  void ApplyFilter();
  void ShowFilterMenu();
  void ShowFileName(const ZString& name);
  /// Closes the dialog if a file is chosen and, for saving, may be replaced.
  void Accept();

  const bool limited;
  const ZFile::FileTypes types;
  int filterIndex = 0;
  bool explicitPath = false, explicitFileName = false;
  ZString shownFile;  // what was last put into the name field, with its extension
  ZEdit* pathField;
  ZEdit* nameField = nullptr;  // for saving only
  ZButton* filterButton = nullptr;
  std::unique_ptr<ZMenu> filterMenu;
};

/// `onChosen` gets the chosen path, unless the user cancels or `owner` is gone by then.
void OpenFileDialog(ZControl& owner, std::unique_ptr<ZFileDialog> dialog,
                    std::function<void(const ZString& path)> onChosen);
