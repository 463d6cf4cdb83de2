/*
 * Edits a sequence of steps, either a generator's or a plain one, as bars that the user draws.
 * Three copies carry the work: edited is what the controls change, stored is the model as last
 * seen, and backup is what Cancel returns to. Commit writes the differences between stored and
 * edited to the model at once, while Actualise brings the changes of others into all three copies.
 * The model is therefore up to date while the window is open, and closing without OK has to undo
 * the edits actively.
 */
#include "editor/shapes/step_sequencer_editor.h"

#include <cmath>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "core/base/rounding.h"
#include "core/module/module.h"
#include "core/values/value_number.h"
#include "dsp/generator/signal_generator.h"
#include "dsp/generator/signal_shapes.h"
#include "editor/presets/preset_buttons.h"
#include "editor/shapes/curve_icons.h"
#include "editor/shapes/envelope_operations.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/button_rows.h"
#include "gui/graphs/bar_graph.h"
#include "gui/graphs/function_graph.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "plugin/automation/model_editors.h"
#include "plugin/presets/curve_presets.h"

namespace {

constexpr int MinimumSteps = 2;

/// The wave that a generator makes of its steps.
class StepWave final : public ZFunctionGraph {
 public:
  void Render(const ZStepSequence& steps) {
    SetSteps(settings, steps);
    settings.RenderSteps(period, 1);
  }

 private:
  double ValueAt(double x) const override {
    // At x = 1 the product is the size of the period, one past its last entry, hence the limit.
    return period[std::clamp<size_t>(ToInteger<size_t>(x * period.size()), 0, period.size() - 1)];
  }

  ZSignalGeneratorSettings settings;
  ZSignalGeneratorSettings::Period period{};
};

}  // namespace

/// A generator's steps are edited as bars too, but shown as its wave.
class ZStepSequencerEditor::Bars final : public ZBarGraph {
 public:
  // Set for a generator only. A plain sequence leaves it empty and is painted as bars.
  std::optional<StepWave> wave;

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override {
    if (!wave) return ZBarGraph::Paint(editor, drawer);
    // The wave is drawn with the ranges and base of the bars, so that it lines up with the values
    // that the mouse sets through them.
    wave->Ranges = GetRanges();
    wave->BaseValue = Base;
    wave->Paint(editor, drawer);
  }
};

ZStepSequencerEditor::ZStepSequencerEditor(ZControl* owner, const ZString& name, ZSignalGenerator& generator,
                                           ZSignalEditorSlot* editor)
    : ZWindow(name), generator(&generator), signalEditor(editor), bars(std::make_unique<Bars>()) {
  bars->Minimum = -1;
  // Must precede Build, whose UpdateControls renders the wave if there is one.
  bars->wave.emplace();
  Build(owner);
}

ZStepSequencerEditor::ZStepSequencerEditor(ZControl* owner, const ZString& name, ZStepSequence& sequence, Range range,
                                           const ZAxisRenderer* valueTexts)
    : ZWindow(name), sequence(&sequence), bars(std::make_unique<Bars>()) {
  TopLevel.CloseOnDeactivate = false;  // a click into the host must not throw the steps away
  if (valueTexts) valueLabels = *valueTexts;
  // Changes the caller's sequence before Build copies it, so that backup too has a count within
  // the tracker's range: 1 becomes 2.
  sequence.Count = std::clamp(sequence.Count, MinimumSteps, ZStepSequence::MaximumSteps);
  bars->Minimum = range.Minimum;
  bars->Maximum = range.Maximum;
  bars->Base = range.Base;
  Build(owner);
}

ZStepSequencerEditor::~ZStepSequencerEditor() = default;

void ZStepSequencerEditor::Build(ZControl* owner) {
  TopLevel.InitializeWindow(owner, Translate("Step sequencer"), false, {}, {generator ? 720 : 620, 460});
  SetHelp(Translate(
      generator ? "<name>Step sequencer</name> divides the period into steps. Draw their values in the graph. A shape "
                  "that you choose on the left goes to each step that you draw."
                : "<name>Step sequencer</name> lets you draw the curve in steps."));
  SaveSubControlState = false;
  // All three copies start equal; Commit and Actualise work from their differences later.
  backup = edited = stored = ReadModel();

  // Bound afterwards: a new value would lengthen a generator's single step without anybody having edited it.
  auto count = std::make_unique<ZValueNumber<int>>(edited.Count, MinimumSteps, ZStepSequence::MaximumSteps);
  count->maximumIncrement = 10;
  count->Bind(&edited.Count);
  countTracker = &Add<ZTracker>("Count", std::move(count));
  AddLabeledControl(*this, Translate("Number of steps"), *countTracker);
  countTracker->OnNotify.AddHandler(this, [this](auto&) { Commit(); });

  // Only the first Count values are shown. Those beyond stay in edited and reappear when the count
  // is raised.
  bars->GetValues = [this] { return std::span<const float>(edited.Values).first(edited.Count); };
  bars->SetValue = [this](int index, double value) {
    // While no shape is chosen currentType is negative, and drawing changes the value of a step
    // but not its shape.
    if (currentType >= 0) edited.Types[index] = static_cast<int8_t>(currentType);
    edited.Values[index] = static_cast<float>(value);
    Commit();
  };
  if (generator) {
    AddCaptionButton("StepBaseLowest", Translate("Base on 0%"), true, &edited.BaseLowest)
        .OnClick.AddHandler(this, [this](auto&) { Commit(); });
    AddShapeButtons();
    AddRandomButtons();
  }
  graphEditor = &Add<ZGraphEditor>("graph");
  graphEditor->MinClientSize = {300, 200};
  graphEditor->AxisX.Renderer = &stepLabels;
  graphEditor->AxisY.Renderer = &valueLabels;
  graphEditor->EnableZoom(false, false);
  graphEditor->AddGraph(*bars);
  SetClientControl(graphEditor);
  CreateOkCancelButtons(*this, true).second->OnClicked.AddHandler(this, [this](auto&) { OnCancel(); });
  MoveLastLayoutTo(1);  // below the shapes too
  Presets.Setup(ZModuleUser()->GetMakerDataPath(), "ZStepSequence",
                [this](const ZStoreRecord& record) { StorePreset(record); });
  CreateRandomButton(Presets, *this);
  CreatePresetsButton(Presets, *this);

  UpdateControls();
  graphEditor->SetFocus();
  // Commit sets stored to what it has written, so an edit of this window does not count as a
  // change here.
  watch.Add([this] {
    if (ReadModel() != stored) Actualise();
  });
}

void ZStepSequencerEditor::AddShapeButtons() {
  constexpr ZPoint RestOfWindow{350, 90};
  auto& scroller = AddLayout<ZLayoutLeft>().Add<ZFittingScroller>("Types", RestOfWindow);
  ZControl& container = scroller.Container;
  const auto group = std::make_shared<ZButtonGroup>(&currentType);
  const auto add = [&](ZLayout& layout, int type) {
    auto& button = layout.Add<ZButton>("Type" + ZString::FromInteger(type), GetStepShapeIcon(type));
    button.JoinGroup(group, type);
    button.Unswitchable = true;
  };
  add(container.AddLayout<ZLayoutTop>(), 0);
  auto& grid = container.AddLayout<ZLayoutGrid>(4);
  for (int type = 1; type < StepShapeCount; type++) add(grid, type);
}

void ZStepSequencerEditor::AddRandomButtons() {
  auto& row = AddLayout<ZLayoutTop>();
  row.Add<ZButton>("RandomValues", Translate("Random values")).OnClicked.AddHandler(this, [this](auto&) {
    OnRandomValues();
  });
  row.Add<ZButton>("RandomShapes", Translate("Random shapes")).OnClicked.AddHandler(this, [this](auto&) {
    OnRandomShapes();
  });
}

// Each constructor sets either generator or sequence, and the other stays null; the tests of one
// pointer throughout the class rely on that.
ZStepSequence ZStepSequencerEditor::ReadModel() const {
  return generator ? CopySteps(*generator) : *sequence;
}

// Takes over only what differs between stored and the model. If somebody else moves step 3, backup
// and edited receive that step and keep their others, so a later Cancel does not take it back.
// Both need the old stored, which is why it is replaced after them.
void ZStepSequencerEditor::Actualise() {
  const ZStepSequence now = ReadModel();
  backup.ApplyChanges(stored, now);
  edited.ApplyChanges(stored, now);
  const bool baseChanged = std::exchange(stored, now).BaseLowest != now.BaseLowest;
  UpdateControls();
  if (baseChanged) UpdateLayout();
}

// Hands over only the differences from stored, so steps that others have changed in the meantime
// are not overwritten with old values.
void ZStepSequencerEditor::Commit() {
  if (generator)
    ChangeSteps(*generator, stored, edited);
  else
    sequence->ApplyChanges(stored, edited);
  const ZStepSequence before = std::exchange(stored, edited);
  // Without a signal editor the loop does not run. It covers all slots and not just the first
  // Count, because a preset can change those beyond.
  for (int i = 0; signalEditor && i < ZStepSequence::MaximumSteps; i++) {
    if (edited.Types[i] != before.Types[i])
      signalEditor->StepTypeChanged.Post(GlobalEventProcessor, {{nullptr, this}, i});
    if (edited.Values[i] != before.Values[i])
      signalEditor->StepChanged.Post(GlobalEventProcessor, {{nullptr, this}, i});
  }
  UpdateControls();
  PostNotify();
}

// Sets the base and the labels before the graph is redrawn with them.
void ZStepSequencerEditor::UpdateControls() {
  UpdateStepLabels();
  UpdateBase();
  if (bars->wave) bars->wave->Render(edited);
  countTracker->Actualise();
  graphEditor->Invalidate();
}

// Labels mark the borders between steps, so there is one more than there are steps: with 4 steps,
// 0 to 4 stand at 0, 0.25, 0.5, 0.75 and 1.
void ZStepSequencerEditor::UpdateStepLabels() {
  stepLabels.Labels.clear();
  for (int i = 0; i <= edited.Count; i++)
    stepLabels.Labels.push_back({ZString::FromInteger(i), static_cast<double>(i) / edited.Count});
}

// For a generator with BaseLowest the visible range and the labels start at 0 and the base is -1.
// Otherwise the base is 0 and they start at the bars' minimum, -1, labelled -100%.
void ZStepSequencerEditor::UpdateBase() {
  const bool lowest = generator && edited.BaseLowest;
  if (generator) bars->Base = lowest ? -1 : 0;
  const double minimum = graphEditor->Extent.MinY = lowest ? 0 : bars->Minimum;
  if (sequence && !valueLabels.Labels.empty()) return;  // the range of plain bars stays
  ZAxisRendererPercents percents;
  percents.BuildLabels(RoundHalfUp(100 * minimum), RoundHalfUp(100 * bars->Maximum), 20);
  valueLabels = percents;
}

// Works on a copy, so that saving leaves the edits untouched. Loaded values are brought into the
// range of the bars before they reach the model.
void ZStepSequencerEditor::StorePreset(const ZStoreRecord& record) {
  ZStepSequence steps = edited;
  StoreStepSequence(record, steps, generator != nullptr);
  if (record.saving) return;
  for (float& value : steps.Values)
    value =
        static_cast<float>(std::isfinite(value) ? std::clamp<double>(value, bars->Minimum, bars->Maximum) : bars->Base);
  for (int8_t& type : steps.Types) type = std::clamp<int8_t>(type, 0, StepShapeCount);
  edited = steps;
  Commit();
}

void ZStepSequencerEditor::OnRandomValues() {
  for (int i = 0; i < edited.Count; i++) edited.Values[i] = static_cast<float>(NextRandomSigned());
  Commit();
}

void ZStepSequencerEditor::OnRandomShapes() {
  for (int i = 0; i < edited.Count; i++) edited.Types[i] = static_cast<int8_t>(NextRandomWord() % StepShapeCount);
  Commit();
}

void ZStepSequencerEditor::OnCancel() {
  // Brings in the latest changes of others first, so that backup differs from the model only by
  // this window's edits, and Commit undoes just those.
  Actualise();
  edited = backup;
  Commit();
}

// Closing counts as Cancel and is never refused. If Cancel has already run, no step differs any
// more, but OnNotify is posted again.
bool ZStepSequencerEditor::QueryClose() {
  OnCancel();
  return true;
}
