/*
 * Turns an analyzer's state into graphs of a ZGraphEditor. The constructor adds the graphs, sets
 * up the axes and marks the display as attached; a timer then calls UpdateGraphs. There the
 * settings are applied first, since they decide which curves are visible. The visible curves are
 * then fetched, and only after that shown, because the processors' curves need their common
 * maximum. The destructor marks the display as detached and takes the axis renderers back from the
 * editor.
 */
#include "editor/analyzer/analyzer_view.h"

#include <cmath>

#include "core/values/unit_text.h"
#include "dsp/analysis/advanced_analyzer.h"
#include "editor/equalizer/band_ranges.h"
#include "gui/graphs/graph_editor.h"

namespace {

ZAnalyzerCurveGraph::Look ReadLook(const ZSpectralAnalyzerAdvanced::CurveLook& settings) {
  return {.color = settings.overrideColor ? settings.color.Get() : ZColor(),
          .fill = settings.fill,
          .peaks = settings.peaks,
          .strip = settings.showColorValues,
          .stripFillsArea = settings.showColorValuesFill};
}

Spectrum CopyComparisonSpectrum(ZSpectralAnalyzerAdvanced& analyzer) {
  // The result is copied before the guard releases the lock, so the curve can work on it without
  // holding the lock.
  ZSynchronizerGuard hold(analyzer.GetLock());
  return analyzer.comparison;
}

}  // namespace

ZAnalyzerView::ZAnalyzerView(ZSpectralAnalyzerAdvanced& analyzer, ZSonogramHistory& history, ZGraphEditor& editor,
                             Axes axes)
    : Analyzer(analyzer),
      GraphEditor(editor),
      axes(axes),
      comparisonCurve(analyzer, [&analyzer] { return CopyComparisonSpectrum(analyzer); }),
      sonogram(analyzer, history) {
  editor.AddGraph(peakLabels, false);  // painted over all curves
  Insert(comparisonCurve);
  // Inserts the main and the right curve of kind 0, then those of kind 1, and so on;
  // UpdateGraphAppearance finds them by this order. A deque keeps references to its elements valid
  // while it grows at the end.
  for (int kind = 0; kind < BlockProcessorKinds; kind++)
    for (BlockProcessorSet* set : {&analyzer.GetDisplaySet(), &analyzer.GetRightDisplaySet()})
      Insert(processorCurves.emplace_back(analyzer, *set, BlockProcessorKind(kind)));
  for (const ZAnalyzerCurveGraph& curve : processorCurves) peakLabels.Add(curve);
  peakLabels.Add(comparisonCurve);
  editor.AddGraph(sonogram, false);
  SetupAxes();
  analyzer.PrepareDisplay();
  analyzer.displayAttached = true;
  UpdateGraphs();
  tick.EveryTick([this] { UpdateGraphs(); });
}

ZAnalyzerView::~ZAnalyzerView() {
  Analyzer.displayAttached = false;
  // The renderers are members of this view and the editor lives longer, so its pointers must not
  // stay. With Axes::Right the main axes have another owner and are left alone.
  if (axes == Axes::Right)
    GraphEditor.AxisYRight.Renderer = nullptr;
  else
    GraphEditor.AxisX.Renderer = GraphEditor.AxisY.Renderer = nullptr;
}

ZAnalyzerCurveGraph& ZAnalyzerView::Insert(ZAnalyzerCurveGraph& curve) {
  GraphEditor.AddGraph(curve, false);
  return curve;
}

void ZAnalyzerView::SetupAxes() {
  if (axes == Axes::Right) {
    GraphEditor.AxisYRight.ShowTexts = true;
    GraphEditor.AxisYRight.Renderer = &levelAxis;
    GraphEditor.SetYRightValueFormatter(FormatSignedDecibels);
    return;
  }
  GraphEditor.HoverReadout = true;
  GraphEditor.AxisX.Renderer = &frequencyAxis;
  GraphEditor.AxisY.Renderer = &levelAxis;
  GraphEditor.SetXValueFormatter(FormatLogFrequency);
  GraphEditor.SetYValueFormatter(FormatSignedDecibels);
  GraphEditor.SetPointFormatter([](ZGraphPoint point) {
    // x is a base-10 logarithm: 3 stands for 1000 Hz.
    const double frequency = std::pow(10, point.x);
    return FormatFrequency(frequency) + "\n" + FormatPitch(frequency) + "\n" + FormatSignedDecibels(point.y);
  });
}

void ZAnalyzerView::UpdateLevelAxis() {
  const int floor = Analyzer.GetResolution();
  // labelledFloor starts at 0, so the first negative floor passes and builds the labels; after
  // that only a change gets through.
  if (std::exchange(labelledFloor, floor) == floor) return;
  levelAxis.BuildLabels(floor, 0, 10, true);
  if (axes == Axes::Right)
    GraphEditor.RightExtent = {double(floor), 0};
  else
    GraphEditor.Extent = {BandRanges.MinX, BandRanges.MaxX, double(floor), 0};
  GraphEditor.UpdateLayout();  // the margins follow the labels
  if (OnResolutionChanged) OnResolutionChanged();
  GraphEditor.Invalidate();
}

void ZAnalyzerView::UpdateGraphAppearance() {
  const bool showsRight = Analyzer.channelMode == ZSpectralAnalyzerChannelMode::LeftAndRight;
  for (int kind = 0; kind < BlockProcessorKinds; kind++) {
    ZAnalyzerCurveGraph &main = processorCurves[2 * kind], &right = processorCurves[2 * kind + 1];
    main.SetVisible(Analyzer.enabled && Analyzer.processors[kind].enabled);
    right.SetVisible(main.Visible && showsRight);
    ZAnalyzerCurveGraph::Look look = ReadLook(Analyzer.processors[kind]);
    right.SetLook(look);
    // Set after the right curve took its copy, so only the main curve is marked as left, and only
    // while both channels are shown.
    look.left = showsRight;
    main.SetLook(look);
  }
  comparisonCurve.SetVisible(Analyzer.comparisonEnabled);
  comparisonCurve.SetLook(ReadLook(Analyzer.comparisonLook));
  UpdateLevelAxis();
  if (axes == Axes::Right) UpdateAxisColor();
}

void ZAnalyzerView::UpdateAxisColor() {
  ZColor color(150, 150, 150);
  const auto isVisible = [](const ZAnalyzerCurveGraph& curve) { return curve.Visible; };
  if (const auto first = std::ranges::find_if(processorCurves, isVisible); first != processorCurves.end())
    color = first->OwnColor;
  else if (comparisonCurve.Visible)
    color = comparisonCurve.OwnColor;
  if (std::exchange(GraphEditor.AxisYRight.Color, color) != color) GraphEditor.Invalidate();
}

void ZAnalyzerView::UpdateGraphs() {
  UpdateGraphAppearance();

  // The processors' curves are normalized together.
  std::optional<float> loudest;
  // The reference stays empty without a visible curve and is at least 0 with one: results of 0.2
  // and 0.7 give 0.7.
  for (ZAnalyzerCurveGraph& curve : processorCurves)
    if (curve.Visible) loudest = std::max(loudest.value_or(0), curve.Fetch());
  for (ZAnalyzerCurveGraph& curve : extraCurves)
    if (curve.Visible) curve.Fetch();
  if (comparisonCurve.Visible) comparisonCurve.Fetch();

  bool changed = sonogram.Update();
  int stripRow = 0;
  const auto show = [&](ZAnalyzerCurveGraph& curve, std::optional<float> reference) {
    if (!curve.Visible) return;
    // The operator |= does not short-circuit, so Show still runs for later curves once a change is
    // found.
    changed |= curve.Show(reference, stripRow);
    // A curve without a strip leaves its row to the next: if only the first and third need one,
    // they get rows 0 and 1.
    stripRow += curve.NeedsStripRow();
  };
  for (ZAnalyzerCurveGraph& curve : processorCurves) show(curve, loudest);
  for (ZAnalyzerCurveGraph& curve : extraCurves) show(curve, std::nullopt);
  show(comparisonCurve, std::nullopt);
  if (changed) GraphEditor.InvalidateRectangle(GraphEditor.GetGraphArea());
}
