#pragma once

#include <functional>

#include "core/base/string.h"
#include "core/values/value_storage.h"

class ZCharFilter;
class ZXMLItem;

/// Replaces the texts of a value, for what knows its own, such as a parameter.
struct ZValueTextConverter {
  std::function<ZString()> getText;
  std::function<void(const ZString&)> setFromText;
  /// The text that the value would have at a position. Without it, the value's own counts.
  std::function<ZString(double position)> getTextOf = nullptr;

  explicit operator bool() const { return getText != nullptr; }
};

/// A setting that users see, change and store: a number with its unit, a choice from names.
///
/// Controls display it and change it by a normalized position from 0 to 1, or step by step. Operations that change a
/// value clamp it to its range and return whether it changed. Values have no lock of their own: threads that share one
/// must agree on a lock.
class ZValue {
 public:
  ZValue() = default;
  ZValue(const ZValue&) = delete;
  ZValue& operator=(const ZValue&) = delete;
  virtual ~ZValue() = default;

  ZString name = "value";  // of the attribute that files keep the value in
  ZValueTextConverter textConverter;

  // Files.

  /// The serialized form: complete, and independent of how the value is displayed.
  virtual ZString ToText() const = 0;
  /// Returns false, and keeps the value, for a text that cannot be parsed.
  virtual bool FromText(const ZString& text) = 0;
  virtual void Save(ZXMLItem& item) const;
  /// Without the attribute the value takes its default.
  virtual void Load(const ZXMLItem& item);
  /// Reads what a window's definition says of the value: "id" is its name.
  virtual void LoadDefinition(const ZXMLItem& item);

  // Texts for users.

  virtual ZString GetDisplayText() const { return textConverter ? textConverter.getText() : GetText(); }
  /// The text that would be displayed at a position.
  ZString GetDisplayTextOf(double position) const {
    return textConverter.getTextOf ? textConverter.getTextOf(position) : GetTextOf(position);
  }
  virtual ZString GetText() const = 0;
  /// The text that the value would have at a position.
  virtual ZString GetTextOf(double position) const = 0;
  /// Parses user input. Every text that the value displays round-trips.
  virtual bool SetFromText(const ZString& text);
  /// The kind of characters that the value is made of: it chooses the keys of the on-screen keyboard.
  virtual const ZCharFilter& GetCharFilter() const = 0;

  // Changes.

  virtual bool SetToDefault() = 0;
  /// Clamps the bound variable after others have changed it.
  virtual void Clamp() = 0;
  /// Arrow keys and repeating buttons: each level doubles the steps.
  virtual bool Step(int count, int level = 0) = 0;
  /// Notches of the mouse wheel.
  virtual bool Increment(int notches) = 0;
  virtual double GetNormalized() const = 0;
  /// True when the position maps to a different value, even if clamping then undoes the change.
  virtual bool SetNormalized(double position) = 0;
  /// Where the value is neutral: at 0, or at the default. Position 0 if that does not lie inside the range.
  virtual double GetNeutralPosition() const { return 0; }

  // Menus: the value as a list of steps. Continuous values have none.

  virtual int GetStepCount() const { return 0; }
  virtual ZString GetStepText(int step) const { return GetTextOf(PositionOfStep(step)); }
  /// The columns that the menu of steps shall have; 0 leaves that to the menu.
  virtual int GetMenuColumns() const { return 0; }
  virtual bool SetStepOf(int step) { return SetNormalized(PositionOfStep(step)); }

 protected:
  /// Reads a text of the value itself, without a converter.
  virtual bool ParseText(const ZString& text) = 0;

 private:
  double PositionOfStep(int step) const;
};
