/*
 * Ties a value control or a button to one multiparameter, in both directions. User edits go to the
 * model and the host and then fire the editor's change event, while changes from elsewhere return
 * through FollowMultiParameter. The helper objects are adopted by the control they serve.
 */
#include "editor/modulation/multiparameter_controls.h"

#include "core/values/value_units.h"
#include "editor/modulation/adapter_editor.h"
#include "gui/base/setting_watch.h"
#include "gui/widgets/button.h"
#include "gui/widgets/control_value.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/parameters/edited_field.h"

void BindMultiParameterValue(ZControlValue& control, ZAdapterEditor& editor, int index) {
  ZMultiParameter& model = editor.Adapter.MultiParameters[index];
  // A text out of reach sets nothing, so the parameters stay as they are, too.
  const auto apply = [&editor, &model](double edited) {
    editor.Adapter.SendAutomation(model.GetIdentifier(), edited);
    model.ApplyValue(false);
  };
  ZEditedField& field = control.AdoptObject(std::make_unique<ZEditedField>(
      model.Value.value, apply, [&] { return editor.Adapter.FindUnmodulatedValue(model.GetIdentifier()); }));
  // Ownership moves to the control below, but the object stays where it is, so the reference
  // remains valid for the callback that refreshes the default.
  auto owned = std::make_unique<ZValuePercents>(&field);
  ZValuePercents& value = *owned;
  value.textConverter = {[&model] { return model.GetValueText(); },
                         [&model](const ZString& text) { model.SetValueFromText(text); },
                         [&model](double position) { return model.FormatValue(model.Value, position); }};
  control.SetValue(std::move(owned));

  editor.FollowMultiParameter(index, control, [&] {
    // Read again at each change, because the multiparameter's window can make the current value
    // the new default.
    value.defaultValue = model.Value.defaultValue;
    control.Actualise();
    control.UpdateLayout();  // another mode or first parameter has other texts
  });
  control.OnNotify.AddHandler(&control, [&](auto&) {
    editor.OnMultiParameterChanged.Fire({{nullptr, &control}, model.index});
  });
}

void BindMultiParameterSwitch(ZButton& button, ZAdapterEditor& editor, int index) {
  ZMultiParameter& model = editor.Adapter.MultiParameters[index];
  const auto update = [&] { button.SetSwitched(model.IsSwitchedOn()); };
  editor.FollowMultiParameter(index, button, update);
  // After a change by the host, the transition starts only with the next audio block.
  button.AdoptObject(std::make_unique<ZSettingWatch>(button)).Add([&model, update] {
    if (model.IsSwitch()) update();
  });
  button.OnClicked.AddHandler(&button, [&](auto&) {
    // StartSwitch does two things: it begins the transition and returns the value that is reported
    // as the edit.
    editor.ReportEdit(model.Value, model.StartSwitch());
    editor.OnMultiParameterChanged.Fire({{nullptr, &button}, model.index});
  });
}
