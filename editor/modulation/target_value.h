#pragma once

#include "core/base/char_filter.h"
#include "core/values/value_number.h"
#include "plugin/adapter/target_model.h"
#include "plugin/base/audio_plugin.h"

/// A normalized number of a target, shown and typed in the units of the target's parameter.
template <class T>
class ZTargetValue final : public ZValueNumber<T> {
 public:
  ZTargetValue(const ZAudioPlugin& plugin, ZValueStorage<int> parameter, ZValueStorage<T> number, T defaultValue)
      : ZValueNumber<T>(number, 0, 1), plugin(plugin), parameter(parameter) {
    this->defaultValue = defaultValue;
  }
  /// `number` is a member of `target`, which outlives the value.
  ZTargetValue(const ZAudioPlugin& plugin, ZTargetValues& target, T& number)
      : ZTargetValue(plugin, &target.ParameterID, &number, 0.5) {}

  /// A parameter's values may have names.
  const ZCharFilter& GetCharFilter() const override { return ZCharFilter::AllFilter; }

 private:
  ZString FormatNumber(T value) const override { return plugin.GetParameterValueNameFrom01(parameter.Get(), value); }
  std::optional<T> ReadNumber(const ZString& text) const override {
    return static_cast<T>(plugin.ParseParameterValueName(parameter.Get(), text));
  }

  const ZAudioPlugin& plugin;
  const ZValueStorage<int> parameter;
};
