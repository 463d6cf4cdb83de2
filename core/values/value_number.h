#pragma once

#include <cstdint>
#include <optional>

#include "core/values/value.h"

struct ZUnit;

/// A number in a range. T is double, float, int, int64_t or int16_t; files keep 12 digits of a double and six decimals
/// of a float.
///
///     ZValueNumber<double> gain(&band.gain, -24, 24);
///     gain.format = "{+0.2} dB";
///
/// NaN is never stored.
template <class T>
class ZValueNumber : public ZValue {
 public:
  /// Clamps the number and makes it the default. A unit, if given, formats and parses the texts.
  ZValueNumber(ZValueStorage<T> storage, T minimum, T maximum, const ZUnit* unit = nullptr);

  // Whoever changes the range calls Clamp. A minimum above the maximum wins.

  T minimum;
  T maximum;
  T increment;         // one step: a thousandth of the range, of whole numbers at least 1
  T maximumIncrement;  // the largest that a step grows to
  T defaultValue;
  T neutral = 0;           // see GetNeutralPosition
  ZString format = "{0}";  // the text of a number without unit

  T Get() const { return storage.Get(); }
  /// Clamps the number to the range.
  bool Set(T value);
  /// Binds another variable, without clamping it.
  void Bind(ZValueStorage<T> other) { storage = other; }

  ZString ToText() const override;
  /// Does not clamp.
  bool FromText(const ZString& text) override;
  /// "min", "max", "default", "value", "inc", "maxinc" and "format". Without "default", "value" is the default too.
  void LoadDefinition(const ZXMLItem& item) override;

  ZString GetText() const override { return FormatNumber(Get()); }
  ZString GetTextOf(double position) const override { return FormatNumber(NumberAt(position)); }
  const ZCharFilter& GetCharFilter() const override;

  bool SetToDefault() override { return Set(defaultValue); }
  void Clamp() override { Set(Get()); }
  bool Step(int count, int level = 0) override;
  /// Whole numbers move one step for every four notches, but one at least.
  bool Increment(int notches) override;
  double GetNormalized() const override;
  bool SetNormalized(double position) override;
  double GetNeutralPosition() const override;
  int GetStepCount() const override;

 protected:
  /// By the unit, else by the format.
  virtual ZString FormatNumber(T value) const;
  virtual std::optional<T> ReadNumber(const ZString& text) const;
  /// The nearest number that the value may take.
  virtual T Held(T value) const;
  virtual T NumberAt(double position) const;
  bool ParseText(const ZString& text) override;

  ZString FormatPlain(T value) const;

 private:
  /// Nothing for a text that the format would not write.
  std::optional<T> ReadShown(const ZString& text) const;

  ZValueStorage<T> storage;
  const ZUnit* unit;
};
