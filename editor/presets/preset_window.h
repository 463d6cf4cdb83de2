// The window in which users load presets and organize them in folders. ShowPresetWindow opens it.
#pragma once

#include "editor/presets/preset_type.h"
#include "gui/base/window.h"
#include "plugin/presets/preset_document.h"

class ZButton;
class ZPresetTree;
enum class ZFileMode;

/// Other windows, instances and hosts write the same file. Every action therefore notes its folder or preset as a
/// ZPresetPlace, asks its questions, applies its change to what the file holds by then, and shows the file anew.
class ZPresetWindow : public ZWindow {
 public:
  /// `document` is open. The type's manager outlives the window.
  ZPresetWindow(const ZPresetType& type, std::unique_ptr<ZPresetDocument> document, ZControl& owner);

  /// Lists the presets of the selected folder. The list keeps its position.
  void Actualise() override;
  void UpdatePlacement() override;
  void LoadState(const ZXMLItem& item) override;

 private:
  class List;
  using Action = std::function<void(ZPresetWindow&)>;

  void CreateTree(ZControl& parent);
  void CreateList(ZControl& parent);
  ZButton& AddButton(ZControl& parent, const char* name, const char* text, ZStdIcon icon, const Action& action);
  /// After a failure, shows what the file holds and then the error.
  void Run(Action action);  // a copy, since it may delete the window
  /// Runs `action` when the user has chosen a file.
  void AskForFile(ZFileMode mode, const char* title, std::function<void(const ZString& path)> action);
  /// Rebuilds tree and list after the document has changed.
  void ShowDocument(const ZPresetPlace& folder);
  void SelectPreset(const ZXMLItem& preset);
  int CountListedPresets() const;
  ZPresetPlace GetSelectedFolder() const;
  std::optional<ZPresetPlace> GetSelectedPreset() const;

  // The actions (preset_window_actions.cpp).

  void LoadSelectedPreset();
  void AddNewPreset();
  void ReplaceSelectedPreset();
  void DeleteSelectedPreset();
  void OnNewFolder();
  void RenameSelectedFolder();
  void DeleteSelectedFolder();
  void ExportPresetDirectory();
  void ImportPresetDirectory();
  /// Previous and next step on from this preset.
  void SetCurrentPreset(const ZPresetPlace& preset);

  const ZPresetType type;
  const std::unique_ptr<ZPresetDocument> document;
  const ZXMLItem* pendingPreset = nullptr;  // the manager's current preset, until the saved state has been applied
  ZPresetTree* tree = nullptr;
  List* list = nullptr;
  std::vector<ZControl*> folderButtons, presetButtons;  // need a folder below the top one, or a preset
};
