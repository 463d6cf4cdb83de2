/*
 * Gives the windows of a band their common wiring. Helpers create controls on the band's fields
 * and register them in two lists, one for value controls and one for caption switches. An edit
 * reaches the view's UpdateFilters; the view then reports the changed band, and Actualise walks
 * both lists to refresh what they show.
 */
#include "editor/equalizer/band_window_base.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/equalizer/equalizer_view.h"
#include "gui/base/caption_button.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/grid_layout.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "plugin/equalizer/band_value.h"

// Keeps a reference to the band inside the equalizer, so the list of bands must not be reallocated
// while the window exists. The title counts from 1: band 0 is shown as 1.
ZBandWindowBase::ZBandWindowBase(ZEqualizerView& view, int band, const ZString& name, const char* title)
    : ZWindow(name), view(view), equalizer(view.Equalizer), band(band), point(equalizer.GetBands()[band]) {
  TopLevel.InitializeWindow(&view.GraphEditor, Format(Translate(title), band + 1));
  SaveSubControlState = false;
  view.OnBandChanged.AddHandler(this, [this](auto& params) {
    if (params.item == this->band) Actualise();
  });
}

ZControl& ZBandWindowBase::AddPanel(ZLayout& layout, const char* name, const char* caption, const char* help) {
  auto& panel = layout.Add<ZPanel>(name);
  panel.SetCaption(Translate(caption));
  panel.SetHelp(Translate(help));
  return panel;
}

void ZBandWindowBase::AddValues(ZControl& panel, int perRow, std::initializer_list<Row> rows) {
  // Each knob or value button gets two columns, so three per row make a grid of six.
  panel.AddLayout<ZLayoutGrid>(view.ValueControlKind == ZValueControlKind::Tracker ? 2 : 2 * perRow);
  for (const Row& row : rows) {
    ZControl& control = *CreateValueControl(panel, view.ValueControlKind, Translate(row.label), row.name,
                                            MakeBandValue(equalizer, band, row.field));
    if (row.help) control.SetHelp(Translate(row.help));
    Bind(control, row.field);
  }
}

void ZBandWindowBase::UseTwoColumns(ZControl& panel) {
  // Looks at the last layout alone, so consecutive switchers share one grid and their labels line
  // up.
  const auto* const grid = panel.Layouts.empty() ? nullptr : dynamic_cast<ZLayoutGrid*>(panel.Layouts.back().get());
  if (!grid || grid->GetColumns() != 2) panel.AddLayout<ZLayoutGrid>(2);
}

ZControlValue& ZBandWindowBase::AddSwitcher(ZControl& panel, const Row& row) {
  UseTwoColumns(panel);
  auto& switcher = panel.Add<ZSwitcher>(row.name, MakeBandValue(equalizer, band, row.field));
  AddLabeledControl(panel, Translate(row.label), switcher);
  switcher.SetHelp(Translate(row.help));
  Bind(switcher, row.field);
  return switcher;
}

ZCaptionButton& ZBandWindowBase::AddCaptionSwitch(ZControl& panel, const Row& row) {
  ZCaptionButton& button =
      panel.AddCaptionButton(row.name, Translate(row.label), true, GetBandSwitch(equalizer, band, row.field));
  BindSwitch(button, row.help);
  return button;
}

// The button keeps the panel as its target, and Actualise uses it to reach the controls to enable.
void ZBandWindowBase::AddEnableButton(ZControl& panel, BandField field, const char* help) {
  BindSwitch(panel.AddCaptionButton<ZCaptionButtonEnable>(GetBandSwitch(equalizer, band, field), &panel), help);
}

void ZBandWindowBase::BindSwitch(ZCaptionButton& button, const char* help) {
  button.Help = Translate(help);
  button.OnClick.AddHandler(this, [this](auto&) { view.UpdateFilters(); });
  switches.push_back(&button);
}

// Registration order counts: GetControl returns the earliest control with the field.
void ZBandWindowBase::Bind(ZControl& control, std::optional<BandField> field) {
  control.OnNotify.AddHandler(this, [this](auto&) { OnBandValueChange(); });
  bindings.push_back({&control, field});
}

void ZBandWindowBase::OnBandValueChange() {
  view.UpdateFilters();
}

ZControl& ZBandWindowBase::GetControl(BandField field) const {
  // The result is used without a check for the end, so the field must have been bound before.
  return *std::ranges::find(bindings, std::optional(field), &Binding::field)->control;
}

void ZBandWindowBase::Actualise() {
  for (const Binding& binding : bindings) binding.control->Actualise();
  for (ZCaptionButton* button : switches) {
    // A caption button may have no control of its own to refresh.
    if (button->Button) button->Button->Actualise();
    if (const auto* const enable = dynamic_cast<ZCaptionButtonEnable*>(button))
      enable->Target->SetChildrenEnabled(enable->SwitchState.Get());
  }
}
