/*
 * Wraps one ZValue behind the same interface. Positions, and the notches of Increment, pass
 * through the curve; texts, steps, files and the default go straight to the wrapped value. That
 * value alone holds the number, so a change made through the scale shows wherever else the value
 * is used.
 */
#pragma once

#include <memory>

#include "core/values/value.h"
#include "core/values/value_curve.h"

/// Puts a curve between a control's positions and those of a value. Everything else, including the name, is delegated.
class ZValueScale : public ZValue {
 public:
  // The reference is bound to the object before the pointer moves into `owned`. Moving the pointer
  // leaves the object where it is, so the reference stays valid.
  ZValueScale(std::unique_ptr<ZValue> value, ZValueCurve curve) : ZValueScale(*value, curve) {
    owned = std::move(value);
  }
  /// `value` outlives the scale.
  ZValueScale(ZValue& value, ZValueCurve curve) : value(value), curve(curve) {}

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
  // Steps are those of the value, so the curve does not change their size.
  bool Step(int count, int level = 0) override { return value.Step(count, level); }
  /// A thousandth of the scale for each notch.
  bool Increment(int notches) override;
  double GetNormalized() const override;
  bool SetNormalized(double position) override;
  double GetNeutralPosition() const override;

  int GetStepCount() const override { return value.GetStepCount(); }
  ZString GetStepText(int step) const override { return value.GetStepText(step); }
  int GetMenuColumns() const override { return value.GetMenuColumns(); }
  bool SetStepOf(int step) override { return value.SetStepOf(step); }

 protected:
  bool ParseText(const ZString& text) override { return value.SetFromText(text); }

 private:
  // Null when the scale was built from a reference; otherwise it owns the object that `value`
  // refers to.
  std::unique_ptr<ZValue> owned;
  ZValue& value;
  ZValueCurve curve;
};
