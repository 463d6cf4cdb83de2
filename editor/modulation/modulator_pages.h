// The left half of the modulator editor: the tabs that choose the mode, and a page of settings for each mode.
#pragma once

#include "gui/widgets/panel.h"
#include "gui/widgets/value_controls.h"
#include "plugin/modulators/modulator.h"

class ZLayoutGrid;
class ZTabSet;

/// The controls are bound to the modulator, which outlives them. Edits of host parameters reach the host.
class ZModulatorPages : public ZContainer {
 public:
  ZModulatorPages(ZControl* parent, const ZString& name, ZLFO& modulator, ZPresetManagerBase& signalPresets,
                  ZValueControlKind kind);

  /// Shows the values and the mode, and enables the controls that have an effect.
  void Actualise() override;

 private:
  struct ValueRow {
    const char *name, *caption;
    ZParameterRecord& record;
    const char* help;
  };
  struct SwitchedPanel {
    ZControl* panel;
    const ZRelaxed<bool>* flag;
  };

  void BuildNormalPage(ZControl& page, ZPresetManagerBase& signalPresets);
  void BuildFollowerPage(ZControl& page);
  void BuildEnvelopePage(ZControl& page);
  void BuildRandomPage(ZControl& page);
  void BuildPitchPage(ZControl& page);

  /// Starts a grid with this many knobs or value buttons in a row. Trackers have a row each.
  ZLayoutGrid& AddGrid(ZControl& parent, int valuesPerRow) const;
  ZControl& AddValue(ZControl& parent, const ValueRow& row);
  void AddValues(ZControl& parent, std::initializer_list<ValueRow> rows);
  template <class Enum>
  ZControl& AddModeSwitcher(ZControl& parent, ZRelaxed<Enum>& mode, Enum initial);
  void AddSectionSwitch(ZControl& section, ZRelaxed<bool>& flag, const char* help);
  template <class Settings>
  void AddProjection(ZControl& page, Settings& settings, const char* help, const char* intervalHelp);
  void CreateSideChainCheckBox(ZControl& page);
  void ShowAdvancedSettings();
  void UpdateEnabledStates();

  ZLFO& modulator;
  const ZValueControlKind kind;
  ZTabSet* modeTabs = nullptr;
  int shownMode = -1;
  std::vector<ZControl*> boundControls;
  std::vector<ZControl*> freeRunningControls;   // without effect while the host gives the tempo
  std::vector<ZControl*> audioTriggerControls;  // without effect while notes start the envelope
  std::vector<SwitchedPanel> switchedPanels;
  std::unique_ptr<ZControl> advancedSettings;
};
