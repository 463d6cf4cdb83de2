#pragma once

#include "core/base/char_filter.h"
#include "core/values/value_number.h"
#include "plugin/adapter/target_model.h"
#include "plugin/base/audio_plugin.h"

/// A normalized number of a target, shown and typed in the units of the target's parameter.
template <class T>
class ZTargetValue final : public ZValueNumber<T> {
 public:
  /// `number` is a member of `target`, which outlives the value.
  ZTargetValue(const ZAudioPlugin& plugin, const ZTargetValues& target, T& number)
      : ZValueNumber<T>(&number, 0, 1), plugin(plugin), target(target) {
    this->defaultValue = 0.5;
  }

  /// A parameter's values may have names.
  const ZCharFilter& GetCharFilter() const override { return ZCharFilter::AllFilter; }

 private:
  ZString FormatNumber(T value) const override { return plugin.GetParameterValueNameFrom01(target.ParameterID, value); }
  std::optional<T> ReadNumber(const ZString& text) const override {
    return static_cast<T>(plugin.ParseParameterValueName(target.ParameterID, text));
  }

  const ZAudioPlugin& plugin;
  const ZTargetValues& target;
};
