// The dialog "Analyzer settings". Its controls edit the analyzer directly, so it has no Cancel.
#pragma once

#include "dsp/analysis/advanced_analyzer.h"
#include "editor/shapes/envelope_graph.h"
#include "gui/base/setting_watch.h"
#include "gui/base/window.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/widgets/value_controls.h"
#include "plugin/presets/preset_manager.h"

struct ZAnalyzerWindowOptions {
  bool extended = true;    // with "Enable" and "Averaging"
  bool smoothness = true;  // false when the owner controls it in another place
  bool comparison = true;  // the comparison's panel, and the buttons that copy and paste spectra
  ZValueControlKind kind = ZValueControlKind::Tracker;
};

class ZAnalyzerWindow final : public ZWindow {
 public:
  /// The analyzer outlives the window.
  ZAnalyzerWindow(ZControl* owner, ZSpectralAnalyzerAdvanced& analyzer, const ZAnalyzerWindowOptions& options);

 private:
  void AddSwitches(ZControl& body);
  void AddMainValues(ZControl& body);
  void AddBasicPanel(ZControl& page);
  void AddSonogramPanel(ZControl& page);
  void AddPrefilterControls(ZControl& page);
  void SetupPresets();

  /// The user's edits in the control take effect, and the control follows other changes of the setting.
  template <class T>
  void Connect(ZControl& control, ZRelaxed<T>& setting, const char* help);
  /// Adds a control of the chosen kind to the parent's last layout.
  template <class T, class Value>
  void AddValue(ZControl& parent, ZValueControlKind kind, const char* label, const char* name, ZRelaxed<T>& setting,
                std::unique_ptr<Value> value, const char* help);
  template <class T, class Value>
  void AddSwitcher(ZControl& parent, const char* label, const char* name, ZRelaxed<T>& setting,
                   std::unique_ptr<Value> value, const char* help);

  // processor_panel.cpp
  void AddAppearancePanel(ZControl& page);
  /// `help` explains the column's toggle. The generated help explains the controls below it in the `documented` column.
  ZControl& BuildProcessorPanel(ZLayout& toggles, ZLayout& panels, const char* title, ZRelaxed<bool>& enabled,
                                ZSpectralAnalyzerAdvanced::CurveLook& look, const char* help, bool documented);

  ZSpectralAnalyzerAdvanced& analyzer;
  const ZAnalyzerWindowOptions options;
  ZAxisRendererFrequencyLog frequencyAxis;
  ZAxisRendererVolumedBValues gainAxis;
  ZEnvelopeGraph prefilterGraph;
  ZPresetManagerBase settingsPresets, prefilterPresets;
  ZSettingWatch watch{*this};
};
