// The editor of a gradient of five colours: a row of colour buttons above a strip that shows the gradient.
//
//     auto& colors = panel.Add<ZValueToColorEditor>("Colors", &analyzer.sonogramColors);
//     colors.SetCaption(Translate("Colors"));
//     colors.CreatePresetsButton();
#pragma once

#include <array>

#include "gui/base/control.h"
#include "plugin/presets/preset_manager.h"

/// Posts `OnNotify` whenever a colour has changed, by a button or by a preset.
class ZValueToColorEditor : public ZControl {
 public:
  static constexpr int ColorCount = 5;
  using Gradient = std::array<ZRelaxed<ZColor>, ColorCount>;

  /// The gradient outlives the editor. Without one, the buttons keep colours of their own and the strip stays empty.
  ZValueToColorEditor(ZControl* parent, const ZString& name, Gradient* gradient);

  /// Adds the gradient presets to this control's caption bar.
  void CreatePresetsButton();

  ZPresetManagerBase Presets;

  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;

 private:
  void StoreColors(const ZStoreRecord& record);

  Gradient* const gradient;
};
