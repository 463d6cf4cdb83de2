/*
 * Builds the window of one multiparameter from a panel of names and modes and a panel of targets,
 * whose lower part is either a range page or a bank page. Each edit writes to the model and then
 * calls NotifyEditor, which fires the editor's change event with this multiparameter's index. The
 * window handles that event itself by calling Actualise, so its own edits and those made elsewhere
 * take the same way back to the controls. The last seen texts and mode keep such a refresh from
 * overwriting input that has not reached the model yet.
 */
#include "editor/modulation/multiparameter_editor.h"

#include "core/base/exception.h"
#include "core/values/value_enum.h"
#include "core/values/value_scale.h"
#include "core/values/value_units.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/bank_panel.h"
#include "editor/modulation/multiparameter_help.h"
#include "editor/modulation/target_panel.h"
#include "gui/dialogs/text_entry.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tracker.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/parameter_adapters.h"

namespace Texts = MultiParameterHelp;

namespace {

// The switcher edits the given variable directly, so the variable must outlive the control.
template <class Enum>
ZControl& AddSwitcher(ZControl& panel, const char* name, ZRelaxed<Enum>& mode) {
  auto value = std::make_unique<ZValueEnum<Enum>>(&mode);
  value->defaultValue = 0;
  return panel.Add<ZSwitcher>(name, std::move(value));
}

// Two layers: the inner value has the record's range, default and steps, and the outer one applies
// the record's curve to it. The inner value edits the parameter's own storage.
std::unique_ptr<ZValue> MakeSwitchTime(ZMultiParameter& multiParameter) {
  ZParameterRecord& record = multiParameter.SwitchTime;
  auto seconds = std::make_unique<ZValueTimeMS>(GetEditedStorage<double>(multiParameter.plugin, record), record.minimum,
                                                record.maximum);
  seconds->defaultValue = record.defaultValue;
  seconds->increment = 0.001;
  seconds->maximumIncrement = 0.01;
  return std::make_unique<ZValueScale>(std::move(seconds), record.curve);
}

}  // namespace

MultiParameterEditor::MultiParameterEditor(ZAdapterEditor& editor, ZMultiParameter& multiParameter,
                                           const std::function<void(ZControl&, int)>& autoGain)
    : ZTargetEditor(
          editor, multiParameter,
          {"MultiParameterEditor", "Multiparameter ", "FMultiParameter", "TarnwellMultiParameter", "MultiParameter"}),
      multiParameter(multiParameter) {
  MinClientSize.x = 700;
  AddClipboardButtons("Copy", "Paste");
  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameAndCaption);
  SetClientControl(&scroller);
  AddGlobalPanel(scroller.Container);
  const int index = multiParameter.index;
  // An empty autoGain is passed on as an empty function. A lambda wrapped around it would count as
  // set, and the button would have nothing to call.
  AddParametersPanel(scroller.Container,
                     autoGain ? [this, autoGain, index] { autoGain(*this, index); } : std::function<void()>());
  // Both panels must exist by now, since the refresh uses the edits, the targets, the pages and
  // the banks without checking their pointers.
  Actualise();
  editor.OnMultiParameterChanged.AddHandler(this, [this, index](ZOnItemParams<int>& changed) {
    if (changed.item == index) Actualise();
  });
  watch.Add([this] {
    if (bankPage->IsVisible()) banks->UpdateControls();  // the indicators follow whatever moves the value
  });
}

void MultiParameterEditor::AddGlobalPanel(ZControl& body) {
  auto& panel = body.AddLayout<ZLayoutTop>().Add<ZPanel>("global");
  // Four columns hold two pairs of label and control. The switch time spans three beside its
  // label, and the two buttons below take two each, so these rows are full as well.
  auto& grid = panel.AddLayout<ZLayoutGrid>(4);
  nameEdit = &AddTextField(panel, "Name", &ZMultiParameter::Name, Texts::Name);
  groupEdit = &AddTextField(panel, "Group", &ZMultiParameter::Group, Texts::Group);
  // This switcher edits chosenMode and not the model, because a change of mode has to go through
  // SetMode. The value mode below is written straight into the model.
  auto& mode = AddSwitcher(panel, "Mode", chosenMode);
  mode.OnNotify.AddHandler(this, [this](auto&) { OnModeChosen(); });
  AddValue(panel, mode, "Mode", Texts::Mode);
  AddValue(panel, AddSwitcher(panel, "ValueMode", multiParameter.ValueMode), "Value mode", Texts::ValueMode);

  switchTime = &panel.Add<ZTracker>("SwitchTime", MakeSwitchTime(multiParameter));
  AddValue(panel, *switchTime, "Switch time", Texts::SwitchTime);
  grid.SetSpan(*switchTime, 3);

  auto& setDefault = grid.Add<ZButton>("SetDefault", Translate("Set current value as default"));
  grid.SetSpan(setDefault, 2);
  setDefault.SetHelp(Translate(Texts::SetDefault));
  setDefault.OnClicked.AddHandler(this, [this](auto&) {
    multiParameter.Value.defaultValue = multiParameter.Value.Get();
    // Controls bound with BindMultiParameterValue take the new default from this notification.
    NotifyEditor();
  });
  auto& information = grid.Add<ZButton>("Info", Translate("Edit information about the multiparameter"));
  grid.SetSpan(information, 2);
  information.SetHelp(
      Translate("<name>Edit information button</name> lets you write what the multiparameter is for. A multiparameter "
                "with a name shows this as its help beside the active presets."));
  information.OnClicked.AddHandler(this, [this](auto&) { EditInformation(); });
}

void MultiParameterEditor::AddParametersPanel(ZControl& body, std::function<void()> autoGain) {
  targets = &body.Add<ZTargetPanel>("MultiParamParameters", multiParameter);
  body.SetClientControl(targets);
  targets->MinClientSize.x = 150;
  targets->SetHelp(Translate(Texts::ParametersPanel));
  targets->OnNotify.AddHandler(this, [this](auto&) { NotifyEditor(); });
  targets->AddList(targets->AddLayout<ZLayoutLeft>(), Texts::AddButton).MinClientSize.x = 290;
  targets->AddLayout<ZLayoutGrid>(2);
  targets->AddParameterButton(*targets, Texts::Parameter);
  // Both pages work on the targets of the same panel. UpdateModeControls decides which of them is
  // shown.
  pages = &targets->AddLayout<ZLayoutSwitch>();

  normalPage = &pages->Add<ZContainer>("Normal");
  targets->AddRangeControls(*normalPage, kind);
  normalPage->SetClientControl(&targets->AddShape(*normalPage));

  bankPage = &pages->Add<ZContainer>("Bank");
  bankPage->AddLayout<ZLayoutTop>().PrepareControl(targets->AddFlag(*bankPage, "Interpolate", "Interpolate values",
                                                                    &ZTargetValues::Interpolate, Texts::Interpolate));
  banks = &bankPage->Add<ZBankPanel>(editor, multiParameter, *targets, std::move(autoGain));
  bankPage->SetClientControl(banks);
  banks->OnNotify.AddHandler(this, [this](auto&) { NotifyEditor(); });
}

// The name serves as the control's name and, translated, as its label. The member pointer tells
// which text of the multiparameter the edit changes, so name and group share one handler.
ZEdit& MultiParameterEditor::AddTextField(ZControl& panel, const char* name, ZString ZMultiParameter::*field,
                                          const char* help) {
  auto& edit = panel.Add<ZEdit>(name);
  edit.SetHelp(Translate(help));
  AddLabeledControl(panel, Translate(name), edit);
  edit.OnNotify.AddHandler(this, [this, &edit, field](auto&) {
    SetText(multiParameter, field, edit.GetText());
    NotifyEditor();
  });
  return edit;
}

void MultiParameterEditor::AddValue(ZControl& panel, ZControl& control, const char* label, const char* help) {
  AddLabeledControl(panel, Translate(label), control);
  control.SetHelp(Translate(help));
  control.OnNotify.AddHandler(this, [this](auto&) { NotifyEditor(); });
  // Actualise invalidates the controls collected here, so that they show the model's values again.
  // The text fields are left out, as UpdateTexts handles them.
  boundControls.push_back(&control);
}

void MultiParameterEditor::OnModeChosen() {
  // The assignment is evaluated before the call, so a refresh during or after SetMode finds
  // lastMode already equal to the new mode and leaves the switcher alone.
  multiParameter.SetMode(lastMode = chosenMode);
  // In the modes with a button the value starts at the switched-off end, so 0 is reported as an
  // edit.
  if (multiParameter.IsSwitch()) editor.ReportEdit(multiParameter.Value, 0);
}

void MultiParameterEditor::EditInformation() {
  // Copied into the callback, since the dialog is modeless and answers after this method has
  // returned. The comparison is thus with the text the user was first shown, not with the current
  // one.
  const ZString shown = multiParameter.GetTexts().info;
  informationWindow = ZEditTextDialog::ExecuteModeless(this, Translate("Specify multiparameter information"), shown,
                                                       this, [this, shown](const ZString& text) {
                                                         if (text == shown)
                                                           return;  // another slot may have brought a text of its own
                                                         SetText(multiParameter, &ZMultiParameter::Info, text);
                                                         NotifyEditor();
                                                       });
}

void MultiParameterEditor::SaveTo(ZXMLItem& item) {
  editor.Adapter.RunUnmodulated([&] { multiParameter.SaveTo(item); });
}

void MultiParameterEditor::LoadFrom(ZXMLItem& item) {
  editor.Adapter.LoadMultiParameter(multiParameter, item);
}

void MultiParameterEditor::NotifyEditor() {
  editor.OnMultiParameterChanged.Fire({{nullptr, this}, multiParameter.index});
}

void MultiParameterEditor::Actualise() {
  UpdateTexts();
  // Suppose the model is in Normal and the user has just picked Banks: a refresh before
  // OnModeChosen finds lastMode and the model both at Normal and keeps the choice. Only a mode set
  // elsewhere differs from lastMode and replaces it.
  if (lastMode != multiParameter.Mode) chosenMode = lastMode = multiParameter.Mode;
  InvalidateControls(boundControls);
  targets->UpdateControls();
  UpdateModeControls();
}

// An edit is written only when the model has changed: what the user has just typed may not have reached the model yet.
void MultiParameterEditor::UpdateTexts() {
  // If the model and lastTexts both hold "Cut" while the edit already says "Cuto", the first test
  // fails and the typing stays. The second test avoids setting a text that the edit already shows.
  const ZMultiParameter::Texts texts = multiParameter.GetTexts();
  if (texts.name != lastTexts.name && texts.name != nameEdit->GetText()) nameEdit->SetText(texts.name);
  if (texts.group != lastTexts.group && texts.group != groupEdit->GetText()) groupEdit->SetText(texts.group);
  // Stored after both comparisons, which need the texts of the previous refresh.
  lastTexts = texts;
}

void MultiParameterEditor::UpdateModeControls() {
  switchTime->SetEnabled(multiParameter.IsSwitch());
  const bool hasBanks = multiParameter.Mode == ZMultiParameterMode::Banks;
  // Done before the page is switched, so that the banks are up to date when they appear.
  if (hasBanks) banks->UpdateControls();
  // Two tests are needed because both pages may be visible at first. In Banks mode the bank page
  // then passes the first test, and only the second one notices that the normal page must go. When
  // the right page alone is visible, nothing is switched.
  if (bankPage->IsVisible() != hasBanks || normalPage->IsVisible() == hasBanks)
    pages->ShowOnly(hasBanks ? bankPage : normalPage, true);
}
