/*
 * Binds a count tracker and two bar graphs to the signal generator. The tracker edits the mirror's
 * copy of the count, which Commit then passes on, while a dragged bar is written straight to the
 * generator; the graphs read back through the mirror. Both kinds of edit post a notification. The
 * watch brings in changes made elsewhere and then fits the views.
 */
#include "editor/shapes/harmonics_panel.h"

#include "core/base/exception.h"
#include "editor/shapes/generator_values.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "plugin/automation/model_editors.h"

HarmonicsPanel::HarmonicsPanel(ZControl* parent, const ZString& name, SharedGenerator shared, ZSignalEditorSlot& editor)
    : ZContainer(parent, name),
      generator(std::move(shared)),
      mirror(generator),
      count(*mirror.Add(generator->Harmonics.Count)) {
  countTracker =
      &Add<ZTracker>("Count", MakeBoundValue<ZValueNumber<int>>(&count, 32, 1, ZSignalGenerator::MaximumHarmonics));
  countTracker->EnableSaveState = false;
  AddLabeledControl(*this, Translate("Count"), *countTracker);
  // Commit comes first, so that the generator already holds the new count when the owner renders
  // on the notification.
  countTracker->OnNotify.AddHandler(this, [this](auto&) {
    mirror.Commit();
    UpdateControls();
    PostNotify();
  });

  AddButtons(editor);
  percentLabels.BuildLabels(0, 100, 50);
  auto& graphs = AddLayout<ZLayoutVertical>();
  AddBars(graphs, magnitudes, "Magnitudes",
          "<name>Magnitudes graph</name> contains levels of the individual harmonics.", generator->Harmonics.Magnitudes,
          editor.HarmonicMagnitudeChanged);
  AddBars(graphs, phases, "Phases", "<name>Phases graph</name> contains phases of the individual harmonics.",
          generator->Harmonics.Phases, editor.HarmonicPhaseChanged);
  UpdateHarmonicAxis();

  // The views are fitted on each call, even when the mirror has nothing new, since resizing the
  // graphs changes how many bars fit.
  watch.Add([this] {
    Actualise();
    FitViews();
  });
}

void HarmonicsPanel::AddButtons(ZSignalEditorSlot& editor) {
  auto& column = AddLayout<ZLayoutLeft>();
  auto& open = column.Add<ZButton>("Generator", ZStdIcon::Process);
  open.MinClientSize.x = 32;
  open.SetHelp(
      Translate("<name><img icon=process> button</name> shows a powerful harmonics generator, which can create "
                "unlimited number of various timbres and even analyze a sample and extract harmonics from it."));
  open.OnClicked.AddHandler(this, [this](auto&) { OnGeneratorButton.Fire(this); });

  auto& random = column.Add<ZButton>("Random", Translate("Randomize"));
  random.SetHelp(Translate(
      "<name>Randomize button</name> selects random parameters for the harmonics generator, so you can use it "
      "to instantly get a random sound character. Hold <control>Ctrl</control> to slightly modify existing "
      "generator settings instead of completely changing them."));
  random.OnClicked.AddHandler(this, [this, &random, &editor](auto&) {
    generator->Randomize(random.ClickKeys & ZKeys::Ctrl ? 0.1 : 1);
    generator->AnalyzeSamplePitch();
    PostNotify();
    editor.Randomized.Fire(this);
  });
}

void HarmonicsPanel::AddBars(ZLayout& layout, ZBarGraph& bars, const char* name, const char* help, Values& field,
                             ZEvent<ZOnItemParams<int>>& changed) {
  // Only the first `count` values are shown, so the count must stay between 0 and the array's
  // size: `first` has no defined result beyond it.
  bars.GetValues = [this, values = mirror.Add(field)] { return std::span<const float>(*values).first(count); };
  bars.SetValue = [this, &field](int index, double value) {
    generator->CancelSynthesis();
    generator.Write(field[index], static_cast<float>(value));
  };
  bars.OnChange.AddHandler(this, [this, &changed](ZOnItemParams<int>& bar) {
    PostNotify();
    changed.Fire({{nullptr, this}, bar.item});
  });

  auto& graphEditor = layout.Add<ZGraphEditor>(name);
  graphEditor.SetHelp(Translate(help));
  graphEditor.AxisX.Renderer = &harmonicNumbers;
  graphEditor.AxisY.Renderer = &percentLabels;
  graphEditor.MinClientSize.y = 72;
  graphEditor.EnableZoom(true, false);  // many harmonics would be too narrow to edit
  graphEditor.AddGraph(bars);
}

void HarmonicsPanel::Actualise() {
  if (mirror.Refresh()) UpdateControls();
}

void HarmonicsPanel::UpdateControls() {
  UpdateHarmonicAxis();
  countTracker->Actualise();
  magnitudes.Invalidate();
  phases.Invalidate();
}

void HarmonicsPanel::FitViews() {
  const ZRect& area = magnitudes.GetEditor()->GetGraphArea();  // both have the same width
  // `fittingPart` stays as it is here, so a later call can still fit the views once the graphs
  // have a size.
  if (area.IsEmpty()) return;
  // With room for 100 bars and 400 harmonics the part is 0.25; with 50 harmonics it is capped at
  // 1. The inner maximum avoids dividing by a count of zero.
  const double part = std::min(1.0, ZBarGraph::CountFittingBars(area) / std::max(1.0, 1.0 * count));
  for (const ZBarGraph* bars : {&magnitudes, &phases}) {
    ZGraphEditor& editor = *bars->GetEditor();
    ZGraphRanges view = editor.GetView();
    // A view that still matches the last fit counts as not zoomed and follows the part both ways.
    // Any other view is only narrowed, from its left edge: with a part of 0.25, 0.3 to 0.9 becomes
    // 0.3 to 0.55.
    const bool isFitted = view.MinX == 0 && view.MaxX == fittingPart;
    if (isFitted ? part == fittingPart : view.MaxX - view.MinX <= part) continue;
    view.MinX = std::min(view.MinX, 1 - part);
    view.MaxX = view.MinX + part;
    editor.SetView(view);
  }
  // Set after the loop, because both graphs are compared with the previous part.
  fittingPart = part;
}

// With a count of 4, the labels 0 to 4 stand at 0, 0.25, 0.5, 0.75 and 1. A count of zero leaves
// the axis without labels.
void HarmonicsPanel::UpdateHarmonicAxis() {
  harmonicNumbers.Labels.clear();
  for (int i = 0; count > 0 && i <= count; i++)
    harmonicNumbers.Labels.push_back({ZString::FromInteger(i), static_cast<double>(i) / count});
}
