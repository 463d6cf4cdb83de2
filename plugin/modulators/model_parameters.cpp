/*
 * Presents a model's settings to the host on a scale of 0 to 1, while the model keeps them in
 * their own units. Values pass through the get and set callbacks under the plug-in's
 * channelCountLock, and the setting's form converts between scales and texts. Editor events travel
 * the other way and become automation for the host.
 */
#include "plugin/modulators/model_parameters.h"

#include "plugin/audio_plugin.h"

ModelParameters::ModelParameters(Forms forms, int settings, std::function<double(int)> get,
                                 std::function<void(int, double)> set)
    : forms(std::move(forms)), get(std::move(get)), set(std::move(set)) {
  count = settings;
}

void ModelParameters::SetValue(int index, double value, bool quiet) {
  {
    ZSynchronizerGuard hold(owner->channelCountLock);
    set(index, GetForm(index).FromNormalized(value));
  }
  // Comes after the inner block, so the lock taken there is released before the editor is
  // notified.
  if (!quiet) owner->NeedUpdateEditor(*this);
}

double ModelParameters::GetSetting(int index) const {
  ZSynchronizerGuard hold(owner->channelCountLock);
  return get(index);
}

double ModelParameters::GetValue(int index) const {
  return GetForm(index).ToNormalized(GetSetting(index));
}

// With one form for all settings, index 0 of a form named "Step" gives "Step 1"; with several,
// each form's own name is used as it is.
ZString ModelParameters::GetName(int index) const {
  const ZString& name = GetForm(index).name;
  return forms.size() > 1 ? name : name + " " + ZString::FromInteger(index + 1);
}

ZString ModelParameters::GetValueName(int index) const {
  return GetForm(index).GetText(GetSetting(index));
}

// Converts the value it is given and never reads the model, so it needs no lock.
ZString ModelParameters::GetValueNameFrom01(int index, double value) const {
  const ZParameterRecord& form = GetForm(index);
  return form.GetText(form.FromNormalized(value));
}

double ModelParameters::ParseValueName(int index, const ZString& text) const {
  const ZParameterRecord& form = GetForm(index);
  return form.ToNormalized(form.ParseText(text));
}

void ModelParameters::ConnectEvents() {
  if (connectEvents) connectEvents(*this);
}

// The old handler goes first, so connecting again replaces it and a change isn't sent to the host
// twice.
void ModelParameters::SendAllOn(ZEvent<ZOnNotifyParams>& event) {
  event.RemoveTarget(this);
  event.AddHandler(this, [this](ZOnNotifyParams&) { SendAllAutomation(); });
}

void ModelParameters::SendOn(ZEvent<ZOnNotifyParams>& event, int index) {
  event.RemoveTarget(this);
  event.AddHandler(this, [this, index](ZOnNotifyParams&) { SendAutomation(index); });
}

void ModelParameters::SendItemOn(ZEvent<ZOnItemParams<int>>& event, bool withChange) {
  event.RemoveTarget(this);
  event.AddHandler(this, [this, withChange](ZOnItemParams<int>& params) {
    if (withChange)
      SendAutomationValueWithChange(params.item, GetValue(params.item));
    else
      SendAutomation(params.item);
  });
}

void ModelParameters::UpdateEditor() {
  if (updateEditor) updateEditor();
}

void ModelParameters::Randomize(double amount) {
  if (!randomize) return;
  {
    ZSynchronizerGuard hold(owner->channelCountLock);
    randomize(amount);
  }
  owner->NeedUpdateEditor(*this);
}
