// What the buttons of modulators and multiparameters open: their editor windows and the smart-learn menu.
//
//     auto& windows = editor.AddPart<ZTargetWindows>(editor);
//     button.OnClicked.AddHandler(this, [&](auto&) { windows.ShowLFOEditor(i); });
//
// Whatever changes a button (learning, a name, a mode, a value) fires the editor's OnModulatorsChanged or
// OnMultiParameterChanged. The windows follow the same events and OnSettingsLoaded, so others who change a modulator
// or a multiparameter fire them too.
#pragma once

#include <array>
#include <functional>
#include <memory>

#include "core/threads/event.h"

class ZAdapterEditor;
class ZControl;
class ZMenu;
class ZParameterToEditContainer;

class ZTargetWindows : public ZEventTarget {
 public:
  explicit ZTargetWindows(ZAdapterEditor& editor);
  /// Closes the windows and ends all learning.
  ~ZTargetWindows() override;

  /// The menu command "Attach MIDI controller" of the multiparameter with this index. Absent while unset.
  std::function<void(int index)> AttachController;
  /// The "Auto-gain" button of a multiparameter's editor, which is `owner`. Absent while unset.
  std::function<void(ZControl& owner, int index)> AutoGainBanks;

  // While the modulator or multiparameter is learning, each of these four ends that and opens nothing.

  void ShowLFOEditor(int index);
  void OpenMultiParameterEditor(int index);
  void ShowModulatorSmartLearnMenu(int index, ZControl& owner);
  /// Includes the commands that reorder the multiparameters.
  void ShowMultiParameterSmartLearnMenu(int index, ZControl& owner);

 private:
  using WindowSlot = std::unique_ptr<ZControl>;

  /// False when it was not learning.
  bool StopLearning(ZParameterToEditContainer& container);
  void CreateLearnMenu(ZParameterToEditContainer& container, WindowSlot& window);
  void Open(WindowSlot& slot, const std::function<WindowSlot()>& create);
  void Close(WindowSlot& slot);
  void UpdateButtons();

  ZAdapterEditor& editor;
  std::array<WindowSlot, 4> modulatorEditors, multiParameterEditors;
  std::unique_ptr<ZMenu> menu;
};
