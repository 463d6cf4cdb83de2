/*
 * Translates between the normalized values of hosts and the model's own units, which the getter
 * and setter use. Reads and writes of the model take channelCountLock here, while editors are
 * asked to update after it is released. In the other direction, SendFirstOn and SendItemOn turn an
 * editor's events into automation for the host.
 */
#include "plugin/automation/model_parameters.h"

#include "plugin/base/audio_plugin.h"

ZParameterRecord ModelParameters::Form(ZString name, double minimum, double maximum, const ZUnit* unit) {
  return MakeNumberParameter(std::move(name), "", "", minimum, maximum, 0, "", unit);
}

ModelParameters::ModelParameters(const ZModelPlace& place, Forms forms, int settings, Getter get, Setter set)
    : onChange(place.onChange), forms(std::move(forms)), get(std::move(get)), set(std::move(set)), driven(settings) {
  count = settings;
  groupText = place.groupText;
  identifierText = place.identifierText;
  sortKey = place.sortKey;
}

void ModelParameters::SetValue(int index, double value, bool quiet) {
  {
    ZSynchronizerGuard hold(owner->channelCountLock);
    if (!set(index, GetForm(index).FromNormalized(value))) return;
    if (onChange) onChange();
  }
  if (!quiet) owner->NeedUpdateEditor(*this);
}

void ModelParameters::Drive(int index, double value) {
  AutomationAdapter::Drive(index, value);
  // Reads the value back instead of keeping the argument, since a setter may clamp or truncate it.
  // IsAsModulated compares exactly and would otherwise take such a setting for one that the user
  // changed.
  driven[index] = GetValue(index);
}

bool ModelParameters::IsAsModulated(int index) const {
  // Held across both reads so that they belong together. GetValue takes the same lock again, so it
  // must allow nesting.
  ZSynchronizerGuard hold(owner->channelCountLock);
  return FindUnmodulatedValue(index) && GetValue(index) == driven[index];
}

std::optional<double> ModelParameters::GetSetting(int index) const {
  ZSynchronizerGuard hold(owner->channelCountLock);
  return get(index);
}

double ModelParameters::GetValue(int index) const {
  const std::optional<double> setting = GetSetting(index);
  return setting ? GetForm(index).ToNormalized(*setting) : 0;
}

ZString ModelParameters::GetName(int index) const {
  const ZString& name = GetForm(index).name;
  // A single shared form named "Value" gives "Value 1" for index 0.
  return forms.size() > 1 ? name : name + " " + ZString::FromInteger(index + 1);
}

ZString ModelParameters::GetValueName(int index) const {
  const std::optional<double> setting = GetSetting(index);
  return setting ? GetForm(index).GetText(*setting) : ZString();
}

ZString ModelParameters::GetValueNameFrom01(int index, double value) const {
  const ZParameterRecord& form = GetForm(index);
  return form.GetText(form.FromNormalized(value));
}

double ModelParameters::ParseValueName(int index, const ZString& text) const {
  const ZParameterRecord& form = GetForm(index);
  // Several values may have one name. A host that hands back what it was shown means the present one.
  if (const std::optional<double> setting = GetSetting(index); setting && form.texts && form.GetText(*setting) == text)
    return form.ToNormalized(*setting);
  return form.ToNormalized(form.ParseText(text));
}

void ModelParameters::ConnectEvents() {
  if (connectEvents) connectEvents(*this);
}

void ModelParameters::SendFirstOn(ZEvent<ZOnNotifyParams>& event, int settings) {
  // Connecting again thus replaces the handler instead of adding a second one. It also means that
  // one adapter can have just one handler per event.
  event.RemoveTarget(this);
  event.AddHandler(this, [this, settings](ZOnNotifyParams&) {
    for (int i = 0; i < settings; i++)
      if (!IsAsModulated(i)) owner->SendAutomationIfChanged(firstIdentifier + i, GetValue(i));
  });
}

void ModelParameters::SendItemOn(ZEvent<ZOnItemParams<int>>& event, int first, int stride, bool withChange) {
  event.RemoveTarget(this);
  event.AddHandler(this, [=, this](ZOnItemParams<int>& params) {
    // With first 1 and stride 2, item 3 gives index 7. Items that lead outside the family are
    // dropped.
    const int index = first + stride * params.item;
    if (index < first || index >= count) return;
    if (withChange)
      SendAutomationValueWithChange(index, GetValue(index));
    else
      SendAutomation(index);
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
    if (onChange) onChange();
  }
  owner->NeedUpdateEditor(*this);
}
