#pragma once

#include "dsp/generator/shared_generator.h"
#include "gui/base/setting_watch.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/bar_graph.h"
#include "gui/widgets/panel.h"

class ZSignalEditorSlot;

/// The signal generator editor's page for the harmonics mode: the number of harmonics, and their levels and phases as
/// bars. Edits reach the generator at once and post OnNotify, on which the owner renders.
class HarmonicsPanel : public ZContainer {
 public:
  /// The events of `editor` report the edits.
  HarmonicsPanel(ZControl* parent, const ZString& name, SharedGenerator generator, ZSignalEditorSlot& editor);

  ZEvent<ZOnNotifyParams> OnGeneratorButton;

  /// Repaints if the harmonics have changed.
  void Actualise() override;

 private:
  using Values = std::array<float, ZSignalGenerator::MaximumHarmonics>;

  void AddButtons(ZSignalEditorSlot& editor);
  void AddBars(ZLayout& layout, ZBarGraph& bars, const char* name, const char* help, Values& field,
               ZEvent<ZOnItemParams<int>>& changed);
  void UpdateControls();
  void UpdateHarmonicAxis();
  /// Keeps the graphs from showing more harmonics than can be seen. Until the user zooms, they show as many.
  void FitViews();

  const SharedGenerator generator;
  GeneratorMirror mirror;
  int& count;  // the mirror's copy
  ZControl* countTracker = nullptr;
  ZBarGraph magnitudes, phases;
  ZAxisRenderer harmonicNumbers;
  ZAxisRendererPercents percentLabels;
  double fittingPart = 1;  // of the harmonics, when the graphs were last fitted
  ZSettingWatch watch{*this};
};
