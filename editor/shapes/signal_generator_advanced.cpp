/*
 * Builds a window for the custom sample, the shape modifiers, the added harmonics and two
 * transformation curves of a shared generator. Trackers and curve switches edit the mirror's
 * copies and commit them, while the curves are shared with the generator and need no commit. Edits
 * post a notification, and many also fire an event of the editor slot. A watch refreshes the
 * controls when the generator was changed elsewhere.
 */
#include "editor/shapes/signal_generator_advanced.h"

#include "core/base/exception.h"
#include "editor/shapes/envelope_editor.h"
#include "editor/shapes/generator_values.h"
#include "editor/shapes/sample_file.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "plugin/automation/model_editors.h"

namespace {

/// Takes only its zoom from the window's state: the switch in its caption belongs to the generator.
struct TransformEditor final : ZEnvelopeEditorControl {
  using ZEnvelopeEditorControl::ZEnvelopeEditorControl;

  // Deliberately does not call the base class, which would restore more than the graph. If the
  // state has no item for the graph, the zoom stays as it is.
  void LoadState(const ZXMLItem& item) override {
    if (const ZXMLItem* const graph = item.FindSubItem(GraphEditor.Name)) GraphEditor.LoadState(*graph);
  }
};

ZPanel& AddPanel(ZControl& container, const char* name, const char* caption, const char* help) {
  auto& panel = container.AddLayout<ZLayoutTop>().Add<ZPanel>(name);
  panel.SetCaption(Translate(caption));
  panel.SetHelp(Translate(help));
  return panel;
}

}  // namespace

// `sample` refers to the mirror's copy of the custom sample, so it is current after each Refresh.
// Members are initialised in the order of their declaration, so `mirror` has to be declared before
// it.
ZSignalGeneratorEditorAdvanced::ZSignalGeneratorEditorAdvanced(ZControl* owner, SharedGenerator shared,
                                                               ZSignalEditorSlot& editor)
    : ZWindow("AdvancedShapeEditor"),
      generator(std::move(shared)),
      mirror(generator),
      sample(*mirror.Add(generator->CustomSample)) {
  TopLevel.InitializeWindow(owner, Translate("Advanced settings"));
  MinClientSize.x = 300;
  CreateOkCancelButtons(*this, false);

  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&scroller);
  ZControl& body = scroller.Container;
  auto& container = body.AddLayout<ZLayoutTop>().Add<ZContainer>("Container");
  // The trackers in this container show the generator's values, which a saved window state must
  // not overwrite. The curve editors lie outside of it, so their zoom can still be restored.
  container.EnableSaveState = false;
  BuildSamplePanel(container);
  BuildShapePanel(container, editor);
  BuildHarmonicsPanel(container, editor);

  auto& operations = generator->Operations;
  auto& curves = body.AddLayout<ZLayoutHorizontal>();
  AddTransform(curves, "Transform", "Shape transformation",
               "<name>Shape transformation graph</name> lets you perform arbitrary modification on the graph shape. Y "
               "axis represents position in the source signal attached to position in the target signal.",
               operations.Transform, operations.TransformEnable);
  AddTransform(curves, "AmplitudeTransform", "Amplitude transformation",
               "<name>Amplitude transformation graph</name> lets you perform arbitrary modification on the graph "
               "amplitude. X axis represents original values, Y axis defines resulting values.",
               operations.AmplitudeTransform, operations.AmplitudeTransformEnable);
  // Needs both transforms in the list, so it comes after the two calls of AddTransform.
  UpdateTransformEnabled();

  watch.Add([this] { Actualise(); });
}

void ZSignalGeneratorEditorAdvanced::BuildSamplePanel(ZControl& container) {
  samplePanel = &AddPanel(container, "CustomSample", "Custom sample",
                          "<name>Custom sample panel</name> contains parameters of the custom sample you can load and "
                          "mix with the other sources.");
  // The depth has no use without a sample. Actualise sets this again when a sample arrives or
  // goes.
  samplePanel->SetChildrenEnabled(sample != nullptr);
  // Passes no report, so a change of the depth only posts the notification and fires no event of
  // the slot.
  AddTracker(*samplePanel, Translate("Depth"), "Depth", MakeBoundValue(mirror.Add(generator->CustomSampleDepth), 0));
  samplePanel->AddCaptionButton("Load", Translate("Load sample")).OnClick.AddHandler(this, [this](auto&) {
    OnLoadSample();
  });
}

void ZSignalGeneratorEditorAdvanced::BuildShapePanel(ZControl& container, ZSignalEditorSlot& editor) {
  auto& panel = AddPanel(container, "Shape", "Shape",
                         "<name>Shape panel</name> contains parameters modifying shape of the signal.");
  auto& operations = generator->Operations;
  // Copied into each tracker's handler and called long after this function has returned, so the
  // slot must outlive the window. `addPercents` captures by reference and may only be used within
  // this function.
  const auto report = [this, &editor] { editor.ShapeModifierChanged.Fire(this); };
  const auto addPercents = [&](const char* label, const char* name, double& field) {
    AddTracker(panel, Translate(label), name, MakeBoundValue(mirror.Add(field), 0, -1, 1), report);
  };
  AddTracker(panel, Translate("Phase"), "Phase",
             MakeBoundValue<ZValueDegreesFrom01>(mirror.Add(operations.Phase), 0, -1, 1), report);
  addPercents("Skew", "Skew", operations.Skew);
  addPercents("Full skew", "FullSkew", operations.FullSkew);
  addPercents("Halve", "Halve", operations.Halve);
}

void ZSignalGeneratorEditorAdvanced::BuildHarmonicsPanel(ZControl& container, ZSignalEditorSlot& editor) {
  auto& panel = AddPanel(container, "Harmonics", "Harmonics",
                         "<name>Harmonics panel</name> lets you add separate harmonics of the original signal.");
  panel.AddLayout<ZLayoutGrid>(3);
  auto& operations = generator->Operations;
  for (int i = 0; i < std::ssize(operations.HarmonicLevels); i++) {
    // The first harmonic is the signal itself, so index 0 stands for the 2nd: its level tracker is
    // named "2" and its phase tracker "2phase". The events below carry the index, not this number.
    const ZString number = ZString::FromInteger(i + 2);
    AddTracker(panel, number, number, MakeBoundValue(mirror.Add(operations.HarmonicLevels[i]), 0, -1, 1),
               [this, &editor, i] {
                 editor.AddedHarmonicLevelChanged.Fire({{nullptr, this}, i});
               });
    // The empty label adds the phase without a caption, so the number, the level and the phase
    // fill the three columns of one grid row.
    AddTracker(panel, "", number + "phase",
               MakeBoundValue<ZValueDegreesFrom01>(mirror.Add(operations.HarmonicPhases[i]), 0), [this, &editor, i] {
                 editor.AddedHarmonicPhaseChanged.Fire({{nullptr, this}, i});
               });
  }
}

void ZSignalGeneratorEditorAdvanced::AddTracker(ZControl& panel, const ZString& label, const ZString& name,
                                                ZValueHolder value, std::function<void()> report) {
  auto& tracker = panel.Add<ZTracker>(name, std::move(value));
  // An unlabelled tracker goes into the panel's last layout, so the panel must already have one.
  if (label.IsEmpty())
    panel.Layouts.back()->PrepareControl(tracker);
  else
    AddLabeledControl(panel, label, tracker);
  // The value is committed before anyone is told, so that the generator is up to date for the
  // owner and for the slot's listeners. Calling an empty `report` would throw, hence the check.
  tracker.OnNotify.AddHandler(this, [this, report = std::move(report)](auto&) {
    mirror.Commit();
    PostNotify();
    if (report) report();
  });
  trackers.push_back(&tracker);
}

void ZSignalGeneratorEditorAdvanced::AddTransform(ZLayout& layout, const char* name, const char* caption,
                                                  const char* help, ZEnvelope& curve, bool& enabled) {
  // The editor works on the generator's curve through ShareCurve, so its handler has nothing to
  // commit.
  auto& control = layout.Add<TransformEditor>(name, generator.ShareCurve(curve));
  control.SetControlType(ZControlType::Panel);
  control.SetCaption(Translate(caption), ZCaptionType::Small);
  control.SetHelp(Translate(help));
  control.OnNotify.AddHandler(this, [this](auto&) { PostNotify(); });

  // The caption button switches the mirror's copy through this pointer. The handler then commits
  // it and enables or disables the curve's controls to match.
  bool* const state = mirror.Add(enabled);
  control.AddCaptionButton("Enabled", ZStdIcon::Enable, true, state).OnClick.AddHandler(this, [this](auto&) {
    mirror.Commit();
    UpdateTransformEnabled();
    PostNotify();
  });
  transforms.push_back({&control, state});
}

void ZSignalGeneratorEditorAdvanced::UpdateTransformEnabled() {
  for (const Transform& transform : transforms) transform.control->SetChildrenEnabled(*transform.enabled);
}

// Trackers are repainted because their bound variables have changed beneath them. What is enabled
// depends on the sample and the switches, so it is worked out again as well.
void ZSignalGeneratorEditorAdvanced::Actualise() {
  if (!mirror.Refresh()) return;
  InvalidateControls(trackers);
  samplePanel->SetChildrenEnabled(sample != nullptr);
  UpdateTransformEnabled();
}

void ZSignalGeneratorEditorAdvanced::OnLoadSample() {
  ChooseSampleFile(*this, Translate("Load custom sample"), [this](const SampleFile& file) {
    generator->SetCustomSample(file.sound->samples);
    // The sample went straight to the generator, so the mirror must be refreshed before `sample`
    // is set and the depth tracker enabled.
    Actualise();
    PostNotify();
  });
}
