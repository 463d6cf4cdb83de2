// Shows an equalizer in a graph editor, and owns the windows of its bands. Serves both the seven dynamic bands of the
// product and the six plain bands of a side-chain.
//
//     auto& graph = panel.Add<ZGraphEditor>("EqEditor");
//     view = std::make_unique<ZEqualizerView>(equalizer, graph, ZValueControlKind::Knob);
//
// The view compares the bands with what it showed last, at every tick and after its own edits. So whoever changes them
// (a control, the host, a modulator, a preset), graph, list and windows follow without being told.
#pragma once

#include "editor/equalizer/areas_graph.h"
#include "editor/equalizer/auto_listen_graph.h"
#include "editor/equalizer/pull_point_graph.h"
#include "editor/equalizer/response_graph.h"
#include "gui/base/setting_watch.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/line_graph.h"
#include "gui/widgets/value_controls.h"
#include "plugin/equalizer/equalizer_base.h"

class ZEqualizerView final : public ZEventTarget {
 public:
  enum class WindowKind {
    Popup,     // blocks the graph's window, and closes with a click elsewhere
    Floating,  // stays beside it
  };

  /// Adds the equalizer's graphs, axes, texts and help to `editor`. The equalizer and the graph editor outlive the
  /// view. Destroying the view closes its windows and ends all listening.
  ZEqualizerView(ZEqualizerBase& equalizer, ZGraphEditor& editor, ZValueControlKind valueControlKind);
  ~ZEqualizerView() override;

  ZEqualizerBase& Equalizer;
  ZGraphEditor& GraphEditor;
  const ZValueControlKind ValueControlKind;  // of the band windows
  /// Whether the two channels are mid and side. Null means left and right.
  std::function<bool()> IsMidSide;
  /// The owner fires it with the number of channels when these are others, so that open windows follow.
  ZCallback<ZOnItemParams<int>> OnChannelsChanged;

  /// Fired with the index of each band whose settings differ from those shown so far.
  ZCallback<ZOnItemParams<int>> OnBandChanged;

  // Optional parts of the display.

  /// Lines that drag the frequencies of the two pass filters (log10 of Hz), in front of all graphs added so far.
  void InsertPassLines(const ZValueStorage<double>& highPass, const ZValueStorage<double>& lowPass);
  /// The slopes of the pass filters: "HPType" and "LPType".
  void CreatePassTypeControls(ZLayout& layout);
  /// "Areas" and "AutoListen". The presets of the areas are kept in `presetFolder`.
  void CreateGraphButtons(ZLayout& layout, const ZString& presetFolder);
  /// False hides the markers and the response, while something else takes their place.
  void ShowBands(bool show);
  /// False takes the pass filters' lines out of the way; the filters stay.
  void ShowPassLines(bool show);

  // Windows. Each call replaces the previous window of its kind.

  void ShowBandWindow(int band, WindowKind kind);
  /// Only for dynamic bands.
  void ShowAdvancedDynamicSettingsWindow(int band, WindowKind kind);

  /// A control has written a setting, to which it is bound: the edit is heard and seen.
  void UpdateFilters();
  /// Shows at once whatever has changed.
  void Actualise();

 private:
  void SetupGraphEditor();
  void ShowWindow(ZControl& window, WindowKind kind);
  void ShowAreasEditor(ZControl& button, const ZString& presetFolder);
  void UpdateShapeGraphs();
  void OnTick();

  ZAxisRendererFrequencyLog frequencyAxis;
  ZAxisRendererVolumedBValues gainAxis;
  BandGraphType bandGraph;
  ZAutoListenGraph autoListenGraph;
  EqShapeGraph firstShape, secondShape;
  ZAreasGraph areasGraph;
  ZLineGraphVerticalLogFrequency highPassLine, lowPassLine;

  std::vector<std::vector<double>> shownBands;  // every number of each band
  std::vector<double> shownSettings;            // the numbers outside the bands
  std::vector<ZControl*> settingControls;       // show those
  std::unique_ptr<ZControl> bandWindow, advancedWindow;
  ZSettingWatch watch;
};
