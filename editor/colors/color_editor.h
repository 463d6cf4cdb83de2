// The panel in which users pick a colour: palette, colour field, sliders, hexadecimal text, clipboard and presets.
#pragma once

#include "core/values/value_storage.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/panel.h"
#include "plugin/presets/preset_manager.h"

class ZColorEditorField;
class ZEdit;
class ZTracker;

/// Posts `OnNotify` after every change that the user makes.
class ZColorEditor : public ZPanel {
 public:
  ZColorEditor(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& color = ZColor(255, 255, 255));

  /// (GetColor is the style's colour, as for every control.)
  ZColor GetEditedColor() const { return color.Get(); }
  /// Binds or sets the colour (ZValueStorage::Assign). Does not notify.
  void SetColor(const ZValueStorage<ZColor>& color);

  ZPresetManagerBase Presets;

  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;

 private:
  void AddCaptionButtons();
  void AddPalette();
  void AddSliders();
  ZTracker& AddSlider(const char* name, uint8_t* component);

  /// Takes the colour into all components. Grey keeps the hue, and black the saturation too.
  void Decompose(ZColor next);
  /// The user has set `next`.
  void EditColor(ZColor next);
  /// The user has set `hsv`, which stays as it is: the way through RGB and back would round it.
  void EditHSV();
  void ShowComponents();
  void ShowHexText();

  void Copy();
  void Paste();
  void ReadColor(const ZXMLItem& item);

  ZValueStorage<ZColor> color;
  ZColor rgba;  // what the sliders are bound to
  ZColorHSV hsv{255, 255, 255};
  ZColorEditorField* field = nullptr;
  ZEdit* hexEdit = nullptr;
  std::vector<ZControl*> sliders;
  ZCheckBoxGroup modes;
};

/// Makes "coloreditor" and "colorselectbutton" known to window definitions.
void RegisterColorElements();
