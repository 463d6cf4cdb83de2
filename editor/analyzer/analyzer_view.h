// Shows a spectrum analyzer in a graph editor: its curves, its sonogram and its level axis.
//
//     view = std::make_unique<ZAnalyzerView>(analyzer, history, graph, ZAnalyzerView::Axes::Right);
//
// At every tick the view reads the analyzer and compares the picture with the last one. So it follows the settings
// whoever changes them, and repaints only when something looks different. It never takes a lock of the audio thread.
#pragma once

#include <deque>

#include "editor/analyzer/curve_graph.h"
#include "editor/analyzer/peak_labels.h"
#include "editor/analyzer/sonogram_graph.h"
#include "gui/base/gui_timer.h"
#include "gui/graphs/axis_renderer.h"

class ZAnalyzerView {
 public:
  enum class Axes {
    Main,   // the analyzer sets the frequency axis and the left axis, and shows the values at the pointer
    Right,  // the main axes are somebody else's; levels are labelled at the right
  };

  /// Appends the analyzer's graphs to `editor`. The analyzer is fed while the view lives. All three outlive the view.
  ZAnalyzerView(ZSpectralAnalyzerAdvanced& analyzer, ZSonogramHistory& history, ZGraphEditor& editor, Axes axes);
  ~ZAnalyzerView();
  ZAnalyzerView(const ZAnalyzerView&) = delete;
  ZAnalyzerView& operator=(const ZAnalyzerView&) = delete;

  ZSpectralAnalyzerAdvanced& Analyzer;
  ZGraphEditor& GraphEditor;

  /// Adds a hidden curve, made as ZAnalyzerCurveGraph(Analyzer, source...), which is normalized by itself. It lives as
  /// long as the view.
  template <class... Source>
  ZAnalyzerCurveGraph& AddExtraCurve(Source&&... source) {
    return Insert(extraCurves.emplace_back(Analyzer, std::forward<Source>(source)...));
  }

  /// The lower end of the display has moved.
  std::function<void()> OnResolutionChanged;

  /// Makes the next picture now. Each call is one step of the curves' decay.
  void UpdateGraphs();

 private:
  ZAnalyzerCurveGraph& Insert(ZAnalyzerCurveGraph& curve);
  void SetupAxes();
  void UpdateLevelAxis();
  /// The axis of levels belongs to the first curve that is shown, and is grey without one.
  void UpdateAxisColor();
  void UpdateGraphAppearance();

  const Axes axes;
  ZAxisRendererFrequencyLog frequencyAxis;
  ZAxisRendererVolumedBValues levelAxis;
  int labelledFloor = 0;  // dB

  ZAnalyzerCurveGraph comparisonCurve;
  std::deque<ZAnalyzerCurveGraph> processorCurves;  // of each processor, the main signal and then the right channel
  ZPeakLabelGraph peakLabels;
  ZSonogramGraph sonogram;
  std::deque<ZAnalyzerCurveGraph> extraCurves;
  ZGuiTimer tick;
};
