// What the buttons of modulators and multiparameters open: their editor windows and the smart-learn menu.
//
//     auto& windows = editor.AddPart<ZTargetWindows>(editor);
//     button.OnClicked.AddHandler(this, [&](auto&) { windows.ShowLFOEditor(i); });
//
// Whatever changes a button (learning, a name, a mode, a value) fires the editor's OnModulatorsChanged or
// OnMultiParameterChanged. The windows follow the same events and OnSettingsLoaded, so others who change a modulator
// or a multiparameter fire them too.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/threads/event.h"
#include "gfx/style_enums.h"
#include "gui/base/control_ref.h"
#include "gui/base/gui_timer.h"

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
  /// The "Auto-gain" button of a multiparameter's editor, which is `owner`. Unset, as for an effect without an
  /// output gain, there is no such button.
  std::function<void(ZControl& owner, int index)> AutoGainBanks;

  // While the modulator or multiparameter is learning, each of these four ends that and opens nothing.

  void ShowLFOEditor(int index);
  void OpenMultiParameterEditor(int index);
  void ShowModulatorSmartLearnMenu(int index, ZControl& owner);
  /// Includes the commands that reorder the multiparameters.
  void ShowMultiParameterSmartLearnMenu(int index, ZControl& owner);

 private:
  ZControl& Show(std::unique_ptr<ZControl> window);
  /// Nothing for null.
  void Close(ZControl* window);
  void DeleteClosedWindows();

  /// `window` is the container's editor, which closes when learning starts.
  void CreateLearnMenu(ZParameterToEditContainer& container, const ZControlRef<>& window);
  void AddMenuItem(const char* text, const char* hint, ZStdIcon icon, std::function<void()> command);
  /// False when it was not learning.
  bool StopLearning(ZParameterToEditContainer& container);
  void Reorder(int from, int to);
  void UpdateButtons();

  ZAdapterEditor& editor;
  std::vector<std::unique_ptr<ZControl>> windows;  // closed ones too, until it is safe to delete them
  std::vector<ZControlRef<>> modulatorEditors, multiParameterEditors;  // by index
  std::unique_ptr<ZMenu> menu;
  ZGuiTimer tick;
};
