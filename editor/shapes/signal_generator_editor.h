// The control that edits the wave of a ZSignalGenerator: as a mix of shapes, or as the levels and phases of harmonics.
//
//     auto& shape = page.Add<ZSignalGeneratorEditor>("SignalGenerator", lfo.Signal, &presets, kind);
//     shape.SetControlType(ZControlType::Panel);
//     shape.SetCaption(Translate("Modulator shape"));    // the presets buttons need a caption bar
//     shape.AttachTo(lfo.signalEditor);                  // then plugin.ConnectEvents()
//
// Every edit renders the wave and posts OnNotify. The editor shows by itself what a host or a load changes, and keeps
// only a private generator in its window's state.
#pragma once

#include "core/threads/view_slot.h"
#include "dsp/generator/shared_generator.h"
#include "gui/base/setting_watch.h"
#include "gui/widgets/value_controls.h"
#include "plugin/automation/model_editors.h"

class HarmonicsPanel;
class ZButton;
class ZLayoutGrid;
class ZPresetManagerBase;
class ZSignalGeneratorViewer;
class ZSignalTypeMenu;

class ZSignalGeneratorEditor : public ZControl, public ZSignalEditorSlot {
 public:
  /// `presets` outlives the editor; with null the editor sets up a manager of its own. Trackers stand in for knobs. The
  /// four main values stand in two rows when `layoutWidth` is above 0, or is 0 with value buttons; else in four.
  ZSignalGeneratorEditor(ZControl* parent, const ZString& name, SharedGenerator generator, ZPresetManagerBase* presets,
                         ZValueControlKind kind, int layoutWidth = 0);
  ~ZSignalGeneratorEditor() override;

  /// Adds "signalgeneratoreditor", an editor of a private generator, to the elements of window definitions.
  static void RegisterXmlElement();

  const SharedGenerator Generator;
  /// The drawn shape was edited.
  ZEvent<ZOnNotifyParams> CustomShapeChanged;

  /// Makes this the editor that the generator's host parameters know, for as long as it lives.
  void AttachTo(ZViewSlot<ZSignalEditorSlot>& slot) { link = slot.Attach(*this); }

  void Actualise() override;
  void UpdateWindowLayout(ZSignalEditorSlot::Window window) override;
  /// "type" names a shape, in any letter case. Throws for an unknown one.
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  bool HasHelp() const override { return true; }
  void GetUsageHelp(ZXMLItem& item) const override;

 private:
  void AddPresetButtons();
  void AddModeButtons();
  void BuildShapePanel(ZControl& panel, bool wide);
  ZControlValue& AddValueRow(ZControl& parent, const char* label, const char* name, ZValueHolder value);
  ZControlValue& AddPercentRow(ZControl& parent, const char* label, const char* name, double& field, const char* help);
  void AddEditButton(ZLayoutGrid& grid, void (ZSignalGeneratorEditor::*open)(), const char* help);

  void UpdateControls();
  void UpdateModeControls();
  /// Ends every edit: hands the controls' values to the generator, renders, shows the result and notifies.
  void OnParameterChange();
  /// Fires the events of all settings of the current mode, so that the host hears of them.
  void ReportAllSettings();

  void OnEditCustomShape();
  void OpenStepSequencerEditor();
  void OnAdvancedButton();
  void OnGeneratorButton();
  void ShowSignalTypeMenu();
  void OnSignalTypeMenuItem(int64_t id);
  /// Shows `window` in place of the previous one of its kind.
  void OpenWindow(ZSignalEditorSlot::Window slot, std::unique_ptr<ZControl> window);

  const ZValueControlKind kind;
  bool ownsGenerator = false;
  std::unique_ptr<ZPresetManagerBase> ownPresets;
  ZPresetManagerBase* presets;

  GeneratorMirror mirror;
  const ZSignalGeneratorMode& mode;  // the mirror's copy

  ZButton *shapeButton = nullptr, *convertButton = nullptr, *harmonicsButton = nullptr;
  ZControl* shapePanel = nullptr;
  HarmonicsPanel* harmonicsPanel = nullptr;
  ZSignalGeneratorViewer* viewer = nullptr;
  std::vector<ZControl*> valueControls;

  std::array<std::unique_ptr<ZControl>, 3> windows;  // by ZSignalEditorSlot::Window
  std::unique_ptr<ZSignalTypeMenu> typeMenu;
  ZSettingWatch watch{*this};
  ZViewLink link;
};
