/*
 * Adapters inherit their shared behaviour here: values are read and written through the virtual
 * GetValue and SetValue, while reports to the host go to `owner` under `firstIdentifier + index`.
 */
#include "plugin/base/automation_adapter.h"

#include "core/base/random.h"
#include "core/values/unit_text.h"
#include "plugin/base/audio_plugin.h"

void AutomationAdapter::Drive(int index, double value) {
  if (std::abs(value - GetValue(index)) > SmallestChange) SetValue(index, value, false);
}

double AutomationAdapter::ParseValueName(int index, const ZString& text) const {
  return std::clamp(ReadNumber(text).value_or(0), 0.0, 1.0);
}

void AutomationAdapter::Randomize(double amount) {
  if (!IsRandomizable()) return;
  for (int i = 0; i < count; i++) {
    const double random = NextRandom01();
    // With an amount of 0.2 a value moves by up to 0.2 either way: a random 0.75 adds 0.1. From 1
    // on, the old value no longer counts.
    const double value = amount >= 1 ? random : GetValue(i) + (random - 0.5) * 2 * amount;
    SetValue(i, std::clamp(value, 0.0, 1.0), true);
  }
}

void AutomationAdapter::SendAutomation(int index) {
  SendAutomationValue(index, GetValue(index));
}

void AutomationAdapter::SendAutomationValue(int index, double value) {
  if (owner) owner->SendAutomation(firstIdentifier + index, value);
}

std::optional<double> AutomationAdapter::FindUnmodulatedValue(int index) const {
  return owner ? owner->FindUnmodulatedValue(firstIdentifier + index) : std::nullopt;
}

void AutomationAdapter::SendAutomationValueWithChange(int index, double value) {
  // The detour goes downwards, or upwards near 0, so that it stays within 0 to 1.
  SendAutomationValue(index, value > 1e-10 ? value - 1e-10 : value + 1e-10);
  SendAutomationValue(index, value);
}

void AutomationAdapter::SendAllAutomation() {
  for (int i = 0; i < count; i++) SendAutomation(i);
}
