/*
 * Translates between a host's positions from 0 to 1 and the values of a parameter record, and
 * passes each change on to those who depend on it. A new position is converted and stored in the
 * record first; then OnValueSet tells the effect or the callbacks and asks the owner for an editor
 * update. UpdateEditor later brings the value to the controls. An edit in a control takes the
 * other way, through EditedField and SendAutomationValue.
 */
#include "plugin/effect/parameter_adapters.h"

#include "core/base/string_compare.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/effect.h"

// EditedField is initialized before the member `record`, so its two functions must not be called
// during construction. They go through `this` because the plain name would mean the constructor's
// parameter, which is gone by the time they run.
ParameterMainBase::ParameterMainBase(ZParameterRecord& record, ZString groupName)
    : EditedField(
          record.value, [this](double edited) { SendAutomationValue(0, this->record.ToNormalized(edited)); },
          [this] { return FindUnmodulatedRecordValue(); }),
      record(record),
      groupName(std::move(groupName)) {}

std::optional<double> ParameterMainBase::FindUnmodulatedRecordValue() const {
  const auto position = FindUnmodulatedValue(0);
  return position ? std::optional(record.FromNormalized(*position)) : std::nullopt;
}

void ParameterMainBase::SetValue(int index, double value, bool quiet) {
  record.Set(record.FromNormalized(value));
  OnValueSet(quiet);
}

ZString ParameterMainBase::GetID(int index) const {
  return JoinWithDash(JoinWithDash(identifierText, record.GetTitle()), groupName);
}

ZString ParameterMainBase::GetValueNameFrom01(int index, double value) const {
  // Hosts that draw a boolean as a line have always been shown "On" from the first step above 0.
  if (record.kind == ZParameterKind::Boolean) return record.GetText(value != 0);
  return record.GetText(record.FromNormalized(value));
}

double ParameterMainBase::ParseValueName(int index, const ZString& text) const {
  return record.ToNormalized(record.ParseText(text));
}

ZParameterType ParameterMainBase::GetType(int index) const {
  switch (record.kind) {
    case ZParameterKind::Integer:
      return ZParameterType::Integer;
    case ZParameterKind::Enumeration:
      return ZParameterType::Enumeration;
    case ZParameterKind::Boolean:
    case ZParameterKind::Group:
      return ZParameterType::Switch;
    default:
      return ZParameterType::Continuous;
  }
}

double ParameterMainBase::GetDefaultValue(int index) const {
  // Switches have no default of their own towards the host: projects rely on the middle.
  return GetType(index) == ZParameterType::Switch ? 0.5 : record.ToNormalized(record.defaultValue);
}

// Enumerations and switches jump even if their record is marked as smoothed, since there is
// nothing meaningful between two choices.
bool ParameterMainBase::IsInterpolated(int index) const {
  return record.smoothed && (record.kind == ZParameterKind::Number || record.kind == ZParameterKind::Integer);
}

// The record's own value stays as it is; the target is kept beside it, and counts until ClearRamp
// lowers the flag.
void ParameterMainBase::SetRamp(int index, double value) {
  record.rampValue = record.FromNormalized(value);
  record.ramping = true;
}

ParameterBase::ParameterBase(ZPlugin& effect, ZParameterRecord& record, int recordIndex, ZString groupName)
    : ParameterMainBase(record, std::move(groupName)), effect(effect), recordIndex(recordIndex) {}

// A quiet change stops here: the record has its new value, but neither the effect nor the editor
// is told.
void ParameterBase::OnValueSet(bool quiet) {
  if (quiet) return;
  effect.SetParameter(recordIndex);
  if (record.updatesEffect) effect.RequestUpdate();
  if (owner) owner->NeedUpdateEditor(*this);
}

void ParameterBase::UpdateEditor() {
  if (effect.parametersView) effect.parametersView->UpdateParameterControl(recordIndex);
}

// Unlike in ParameterBase, `quiet` holds back only the editor. The callbacks run in either case,
// after the record has been set, so they can read the new value from it.
void ParameterBaseCustom::OnValueSet(bool quiet) {
  if (!quiet && owner) owner->NeedUpdateEditor(*this);
  for (auto& callback : changeCallbacks) callback(*this);
}

void ParameterBaseCustom::UpdateEditor() {
  onChange.Post(GlobalEventProcessor, {{nullptr, this}});
}

// Compares addresses, so a copy of a record is not found even if it is equal. Adapters of other
// classes are skipped by the cast.
ParameterMainBase* FindParameterAdapter(const ZAudioPlugin& plugin, const ZParameterRecord& record) {
  for (AutomationAdapter* adapter : plugin.GetAutomationAdapters())
    if (auto* parameter = dynamic_cast<ParameterMainBase*>(adapter); parameter && &parameter->GetRecord() == &record)
      return parameter;
  return nullptr;
}
