#pragma once

#include "gui/base/window.h"
#include "plugin/equalizer/band_fields.h"

class ZControlValue;
class ZEqualizerBase;
class ZEqualizerView;
class ZLayout;

/// What the windows of a band share: controls that edit a field of the band in place, report each edit, and follow
/// changes that are made elsewhere. Titles, labels and help texts are given untranslated.
class ZBandWindowBase : public ZWindow {
 public:
  void Actualise() override;

 protected:
  /// The view outlives the window. "{0}" in the title stands for the band's number.
  ZBandWindowBase(ZEqualizerView& view, int band, const ZString& name, const char* title);

  /// One value control: its name, label, field and help.
  struct Row {
    const char* name;
    const char* label;
    BandField field;
    const char* help = nullptr;
  };

  static ZControl& AddPanel(ZLayout& layout, const char* name, const char* caption, const char* help);
  /// Controls of the view's kind in a new grid. Knobs and value buttons stand `perRow` in a row, sliders one.
  void AddValues(ZControl& panel, int perRow, std::initializer_list<Row> rows);
  /// Makes the panel's last layout a grid with one label and one control in a row.
  static void UseTwoColumns(ZControl& panel);
  ZControlValue& AddSwitcher(ZControl& panel, const Row& row);
  ZCaptionButton& AddCaptionSwitch(ZControl& panel, const Row& row);
  /// A switch in the panel's caption that also enables the panel's controls.
  void AddEnableButton(ZControl& panel, BandField field, const char* help);
  /// Has any other control follow the band, and its edits heard. The field, if it edits one, is for GetControl.
  void Bind(ZControl& control, std::optional<BandField> field);
  /// Makes the edit heard and seen.
  virtual void OnBandValueChange();
  /// The first control that was bound to the field.
  ZControl& GetControl(BandField field) const;

  ZEqualizerView& view;
  ZEqualizerBase& equalizer;
  const int band;
  BandPoint& point;

 private:
  struct Binding {
    ZControl* control;
    std::optional<BandField> field;
  };

  void BindSwitch(ZCaptionButton& button, const char* help);

  std::vector<Binding> bindings;
  std::vector<ZCaptionButton*> switches;
};
