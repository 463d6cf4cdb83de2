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
  if (!quiet) owner->NeedUpdateEditor(*this);
}

double ModelParameters::GetValue(int index) const {
  ZSynchronizerGuard hold(owner->channelCountLock);
  return GetForm(index).ToNormalized(get(index));
}

ZString ModelParameters::GetName(int index) const {
  const ZString& name = GetForm(index).name;
  return forms.size() > 1 ? name : name + " " + ZString::FromInteger(index + 1);
}

ZString ModelParameters::GetValueNameFrom01(int index, double value) const {
  const ZParameterRecord& form = GetForm(index);
  return form.GetText(form.FromNormalized(value));
}

double ModelParameters::ParseValueName(int index, const ZString& text) const {
  const ZParameterRecord& form = GetForm(index);
  return form.ToNormalized(form.ParseText(text));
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
