/*
 * Edits an envelope model through two pages: one with numeric stages, one with separately drawn
 * attack and release shapes. Value controls write into a local copy of the settings, from which a
 * handler passes the changed field to the model; drawn shapes are edited in the model directly.
 * Either way the panel then rereads the model, redraws and notifies its listeners. A watch
 * compares the model with the last snapshot, so changes from elsewhere take the same path of
 * rereading, but without a notification.
 */
#include "editor/shapes/adsr_editor.h"

#include "core/base/exception.h"
#include "core/values/value_scale.h"
#include "core/values/value_units.h"
#include "editor/shapes/generator_values.h"
#include "gui/base/caption_button.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/selector.h"

namespace {

using Setting = double ZADSRSettings::*;

/// The items of the selector.
enum CustomPart { Preview, AttackPart, ReleasePart };

template <class Value>
std::unique_ptr<Value> MakeValue(ZADSRSettings& settings, Setting setting, double minimum, double maximum) {
  // Binds to the address of the field, so `settings` must stay in place as long as the value
  // lives. The default is read from a freshly constructed ZADSRSettings and so follows that
  // struct's initial values.
  return MakeBoundValue<Value>(&(settings.*setting), ZADSRSettings().*setting, minimum, maximum);
}

/// Without zoom, texts and axis lines.
ZGraphEditor& AddPlainGraphEditor(ZControl& page, ZGraph& graph) {
  auto& editor = page.Add<ZGraphEditor>("envelope");
  editor.MinClientSize = {250, 80};
  editor.EnableZoom(false, false);
  editor.AxisX.ShowTexts = editor.AxisY.ShowTexts = editor.AxisLines = false;
  editor.AddGraph(graph);
  return editor;
}

/// Shows a copy of the whole envelope, over 0 to 1 whatever its length.
void ShowPicture(ZEnvelopeGraph& graph, ZEnvelope envelope) {
  // The length becomes 1: an envelope that ends at 2.5 is scaled by 0.4. The argument is a copy,
  // so the model keeps its real times.
  ScaleCurveX(envelope, 1 / envelope.MaxX);
  graph.Active = false;
  graph.SetEnvelope(SharedEnvelope(std::move(envelope)));
}

}  // namespace

ZADSREditor::ZADSREditor(ZControl* parent, const ZString& name, ZADSR& model, ZValueControlKind kind,
                         const ZADSREditorOptions& options)
    : ZPanel(parent, name),
      Model(model),
      kind(kind == ZValueControlKind::Knob ? ZValueControlKind::ValueButton : kind) {
  SaveSubControlState = false;
  if (!options.compact) MinClientSize.x = 250;
  AddCustomShapeButton(options.captionOwner ? *options.captionOwner : *this);
  pages = &AddLayout<ZLayoutSwitch>();
  BuildNormalPage(options);
  BuildCustomPage(options);
  // Comes after both pages, since it uses their controls, the selector and the pencil button. The
  // qualified name states that this class's version runs, as virtual calls in a constructor do not
  // reach derived classes.
  ZADSREditor::Actualise();

  // The snapshot is kept in the closure and refilled at each check. The panel's own edits update
  // `stored` at once, so they do not look like foreign changes here. The button is compared as
  // well, because its state can differ while the snapshots agree.
  watch.Add([this, now = ZADSR::Snapshot()]() mutable {
    if (!IsShowing()) return;
    Model.CopyTo(now);
    if (now != stored || customShapeButton->SwitchState.Get() != now.customShape) Actualise();
  });
}

ZADSREditor::ZADSREditor(ZControl* parent, const ZString& name, std::unique_ptr<ZADSR> model, ZValueControlKind kind,
                         const ZADSREditorOptions& options)
    : ZADSREditor(parent, name, *model, kind, options) {
  // The first constructor has already bound Model to the object. Moving the pointer hands over
  // ownership without moving the object, so that reference stays valid.
  AdoptObject(std::move(model));
}

void ZADSREditor::AddCustomShapeButton(ZControl& captionOwner) {
  customShapeButton = &captionOwner.AddCaptionButton("CustomShape", ZStdIcon::Pencil, true);
  customShapeButton->Help = Translate(
      "<name><img icon=pencil> button</name> enables custom shape mode, which lets you draw your own attack and "
      "release stages using the envelope system. Both parts are then automatically connected to form the resulting "
      "envelope.");
  customShapeButton->OnClick.AddHandler(this, [this](auto&) {
    Model.SetCustomShape(customShapeButton->SwitchState.Get());
    NotifyChange();
  });
}

ZControlValue& ZADSREditor::AddValue(ZControl& parent, const char* name, const char* caption, Setting setting,
                                     ZValueHolder value) {
  ZControlValue& control = *CreateValueControl(parent, kind, Translate(caption), name, std::move(value));
  // The control has already changed its field in `edited`. Passing on just that field keeps the
  // other fields of the copy, which may be older than the model, from overwriting newer values.
  control.OnNotify.AddHandler(this, [this, setting](auto&) {
    Model.Set(setting, edited.*setting);
    NotifyChange();
  });
  valueControls.push_back(&control);
  return control;
}

// The name doubles as the caption. The fourth-power scale gives short times more of the control's
// travel than a linear one would.
ZControlValue& ZADSREditor::AddTime(ZControl& parent, const char* name, Setting setting) {
  return AddValue(
      parent, name, name, setting,
      std::make_unique<ZValueScale>(MakeValue<ZValueTimeMS>(edited, setting, 0, 10), ZValueCurve::FourthPower));
}

void ZADSREditor::BuildNormalPage(const ZADSREditorOptions& options) {
  ZControl& page = *(normalPage = &pages->Add<ZContainer>("EditorNormal"));
  auto& grid = page.AddLayout<ZLayoutGrid>(options.compact ? 2 : 4);
  const auto bold = [](ZControl& control) { control.LinkedControl->SetFont(ZStdFont::Bold); };
  // A value takes two cells, so stages without a shape skip two to keep the times in one column:
  // Delay and a gap, then Attack and its shape, seven rows in all. The compact grid has room for
  // one value in a row and skips nothing, which makes ten rows.
  const auto skipShape = [&] { grid.SkipCells(options.compact ? 0 : 2); };
  const auto addShape = [&](const char* name, const char* longCaption, Setting setting) {
    AddValue(page, name, options.compact ? longCaption : "Shape", setting,
             MakeValue<ZValuePercents>(edited, setting, -1, 1));
  };
  using S = ZADSRSettings;
  AddTime(page, "Delay", &S::Delay);
  skipShape();
  bold(AddTime(page, "Attack", &S::Attack));
  addShape("AttackShape", "Attack shape", &S::AttackShape);
  AddTime(page, "Hold", &S::Hold);
  skipShape();
  bold(AddTime(page, "Decay", &S::Decay));
  addShape("DecayShape", "Decay shape", &S::DecayShape);
  bold(AddValue(page, "Sustain", "Sustain", &S::Sustain, MakeValue<ZValueVolume>(edited, &S::Sustain, 0, 1)));
  skipShape();
  bold(AddTime(page, "Release", &S::Release));
  addShape("ReleaseShape", "Release shape", &S::ReleaseShape);
  AddValue(page, "Smoothing", "Smoothing", &S::Smoothing, MakeValue<ZValuePercents>(edited, &S::Smoothing, 0, 1));

  ZGraphEditor& editor = AddPlainGraphEditor(page, normalGraph);
  if (!options.graphInLayout) return page.SetClientControl(&editor);
  page.AddLayout<ZLayoutRight>().PrepareControl(editor);
  page.MoveLastLayoutTo(0);  // beside all values
}

// `values` is the page itself, or a container at its left when the graph stands beside the values;
// the controls below are added to whichever it is.
void ZADSREditor::BuildCustomPage(const ZADSREditorOptions& options) {
  ZControl* values = customPage = &pages->Add<ZContainer>("EditorCustom");
  if (options.graphInLayout) {
    values = &customPage->AddLayout<ZLayoutLeft>().Add<ZContainer>("editorcustomcontainer");
    values->MinClientSize.x = 150;
  }
  values->AddLayout<ZLayoutGrid>(options.graphInLayout ? 2 : 4);
  AddTime(*values, "Attack", &ZADSRSettings::Attack);
  AddTime(*values, "Release", &ZADSRSettings::Release);

  selector = &values->AddLayout<ZLayoutTop>().Add<ZSelector>("Selector");
  selector->SetHelp(
      Translate("<name>Selector</name> lets you select current part of the custom envelope. <value>Preview</value> "
                "displays the resulting envelope. <value>Attack</value> lets you edit attack part of the envelope and "
                "<value>Release</value> lets you edit the release part."));
  selector->Vertical = options.graphInLayout;
  for (const char* item : {"Preview", "Attack", "Release"}) selector->AddItem(Translate(item));
  selector->OnNotify.AddHandler(this, [this](auto&) { UpdateGraphs(); });

  customPage->SetClientControl(&AddPlainGraphEditor(*customPage, customGraph));
  customGraph.OnChange.AddHandler(this, [this](auto&) { NotifyChange(); });
}

// The copy must be refreshed before the controls are invalidated, since they read their values
// from it.
void ZADSREditor::Actualise() {
  Model.CopyTo(stored);
  edited = stored.settings;
  InvalidateControls(valueControls);
  UpdateGraphs();

  ZControl* const page = stored.customShape ? customPage : normalPage;
  // At the first call both pages have the same visibility, which forces the switch. Later the
  // pages are touched only if the wrong one shows or the button disagrees, so ordinary edits cause
  // no page change.
  if (normalPage->IsVisible() == customPage->IsVisible() || !page->IsVisible() ||
      customShapeButton->SwitchState.Get() != stored.customShape) {
    customShapeButton->SwitchState.Set(stored.customShape);
    pages->ShowOnly(page, true);
  }
}

void ZADSREditor::UpdateGraphs() {
  ShowPicture(normalGraph, stored.envelope);
  const int part = selector->GetSelected();
  // Must run for Preview too. Going from Attack to Preview and back has to count as a change, or
  // the graph would keep showing the preview picture. The initial -1 matches no item, so the first
  // call counts as a change as well.
  const bool otherPart = std::exchange(customGraphPart, part) != part;
  if (part == Preview) {
    ShowPicture(customGraph, stored.envelope);
  } else if (otherPart) {  // attaching the same shape again would end the drag that is changing it
    customGraph.Active = true;
    customGraph.SetEnvelope(SharedEnvelope(part == AttackPart ? Model.EnvelopeAttack : Model.EnvelopeRelease,
                                           Model.Lock, [&model = Model] { model.UpdateEnvelope(); }));
  }
}

// Rereading comes first, so listeners find the panel up to date. During a drag in the custom graph
// this passes through UpdateGraphs, which leaves the attached shape alone because the selected
// part is the same.
void ZADSREditor::NotifyChange() {
  Actualise();
  EnvelopeChanged.Fire(this);
  Notify();
}
