// The windows in which users choose the style, its scale and its main colours. Every change shows at once in all
// windows of the style; only "cancel" takes the changes back.
#pragma once

#include <array>

#include "core/values/value_units.h"
#include "gui/base/control.h"
#include "gui/base/gui_timer.h"
#include "gui/lists/list_box.h"
#include "plugin/presets/preset_manager.h"

class ZBaseStyle;
class ZFittingScroller;
class ZTexturedStyle;

/// The four main colours, and buttons that load and save the whole definition.
class ZBaseStyleConfiguration : public ZControl {
 public:
  ZBaseStyleConfiguration(ZControl* owner, ZBaseStyle& style);

  ZBaseStyle& EditedStyle;
  bool Changed = false;  // the style has been loaded anew, be it by "cancel"
  ZPresetManagerBase PresetManager;

 protected:
  struct WithoutControls {};
  ZBaseStyleConfiguration(ZControl* owner, ZBaseStyle& style, WithoutControls);

  /// Puts the colour buttons into `panel`, and their presets into its caption bar.
  void AddMainColors(ZControl& panel);
  void AddOkAndCancel(ZLayout& row);
  /// Loads the style and shows it in all its windows.
  void Reload();
  virtual void OnScaleChanged() {}

 private:
  void StorePreset(const ZStoreRecord& record);
  void OnMainColorChanged();
  void OnCancelClick();
  void OnLoadDefinitionClick();
  void OnSaveDefinitionClick();

  ZXMLItem Configuration;  // as it was when the window opened
  std::array<ZColor, 4> mainColors;
};

/// The available styles, the scale and the main colours.
class ZTexturedStyleConfiguration : public ZBaseStyleConfiguration {
 public:
  ZTexturedStyleConfiguration(ZControl* owner, ZTexturedStyle& style);

 private:
  void AddStyleList(ZLayout& column);
  void AddSizePanel(ZLayout& column);
  void OnStyleSettingsChanged();
  void SelectStyleInUse();
  /// Makes the window as small as the new scale allows.
  void OnScaleChanged() override;
  /// Sizes the window for its screen, and moves all of it there.
  void FitOnScreen();

  const ZTexturedStyle& texturedStyle;
  ZValueStepPercents ResizeXValue, ResizeYValue;
  ZFittingScroller* body = nullptr;
  ZStringListBox* StyleList = nullptr;
  ZGuiTimer dragWatch;
};

/// For ZBaseStyle::ConfigurationWindow. Opens the window that suits the style; `onClosed` gets its `Changed`.
void ShowStyleConfiguration(ZBaseStyle& style, ZControl& owner, std::function<void(bool changed)> onClosed);
