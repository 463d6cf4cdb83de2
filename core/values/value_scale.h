#pragma once

#include <memory>

#include "core/values/value.h"

/// Wraps a value in a skewed taper that gives its low end more resolution: position p maps to the wrapped value's
/// position p to the power. Everything else, including the name, is delegated.
class ZValueScale : public ZValue {
 public:
  enum class Power { Square = 2, Fourth = 4 };

  ZValueScale(std::unique_ptr<ZValue> value, Power power) : ZValueScale(*value, power) { owned = std::move(value); }
  /// `value` outlives the scale.
  ZValueScale(ZValue& value, Power power) : value(value), power(static_cast<int>(power)) {}

  ZString ToText() const override { return value.ToText(); }
  bool FromText(const ZString& text) override { return value.FromText(text); }
  void Save(ZXMLItem& item) const override { value.Save(item); }
  void Load(const ZXMLItem& item) override { value.Load(item); }
  void LoadDefinition(const ZXMLItem& item) override { value.LoadDefinition(item); }

  ZString GetDisplayText() const override { return value.GetDisplayText(); }
  ZString GetText() const override { return value.GetDisplayText(); }
  ZString GetTextOf(double position) const override;
  bool SetFromText(const ZString& text) override { return value.SetFromText(text); }
  const ZCharFilter& GetCharFilter() const override { return value.GetCharFilter(); }

  bool SetToDefault() override { return value.SetToDefault(); }
  void Clamp() override { value.Clamp(); }
  bool Step(int count, int level = 0) override { return value.Step(count, level); }
  /// A thousandth of the scale for each notch.
  bool Increment(int notches) override;
  double GetNormalized() const override;
  bool SetNormalized(double position) override;

  int GetStepCount() const override { return value.GetStepCount(); }
  ZString GetStepText(int step) const override { return value.GetStepText(step); }
  int GetMenuColumns() const override { return value.GetMenuColumns(); }
  bool SetStepOf(int step) override { return value.SetStepOf(step); }

 protected:
  bool ParseText(const ZString& text) override { return value.SetFromText(text); }

 private:
  std::unique_ptr<ZValue> owned;
  ZValue& value;
  int power;
};
