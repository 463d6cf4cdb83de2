#pragma once

#include "gui/base/setting_watch.h"
#include "gui/base/window.h"
#include "plugin/equalizer/areas.h"
#include "plugin/presets/preset_manager.h"

class ZCaptionButton;
class ZEdit;
class ZValueHolder;

/// "Area settings": edits the frequency areas of an equalizer. Every change takes effect at once and posts OnNotify.
///
///     auto window = std::make_unique<ZAreasWindow>(&editor, equalizer.areas, module.GetMakerDataPath());
///     window->OnNotify.AddHandler(this, [&](auto&) { graphEditor.Invalidate(); });
///     ShowDialog(editor, std::move(window));
///
/// The controls work on a copy of the areas. When a preset or the host loads others, the window shows those.
class ZAreasWindow : public ZWindow {
 public:
  /// The areas outlive the window.
  ZAreasWindow(ZControl* owner, ZAreas& areas, const ZString& presetFolder);

  /// Of the type "ZEqualizerAreasEditor".
  ZPresetManagerBase Presets;

  void Actualise() override;

 private:
  class List;

  void AddGlobals(ZControl& body);
  void AddList(ZControl& body);
  void AddProperties(ZControl& body);
  void AddTracker(ZControl& panel, const ZString& name, const char* label, ZValueHolder value);
  void BindSelected();
  /// Hands the edited copy to the model.
  void Commit();
  void OnAdd();
  void OnDelete();

  ZAreas& areas;
  ZAreaSettings stored;          // what the model held when it was last read or written
  ZAreaSettings edited;          // the global controls and the list are bound to it
  ZAreaSettings::Item selected;  // the property controls are bound to it
  int selectedIndex = -1;

  List* list = nullptr;
  ZCaptionButton* deleteButton = nullptr;
  ZControl* properties = nullptr;
  ZEdit* nameEdit = nullptr;
  std::vector<ZControl*> boundControls;
  ZSettingWatch watch{*this};
};
