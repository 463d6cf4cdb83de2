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

  explicit operator bool() const { return getText != nullptr; }
};

/// A setting that users see, change and store: a number with its unit, a choice from names.
///
/// Controls show and move it, the slider's way by a position from 0 to 1, or step by step. Operations that change a
/// value keep it in its range and say whether it changed. Values have no lock: all threads that use one agree on a
/// lock.
class ZValue {
 public:
  ZValue() = default;
  ZValue(const ZValue&) = delete;
  ZValue& operator=(const ZValue&) = delete;
  virtual ~ZValue() = default;

  ZString name = "value";  // of the attribute that files keep the value in
  ZValueTextConverter textConverter;

  // Files.

  /// The form for files: it says all of the value, and doesn't depend on how the value is shown.
  virtual ZString ToText() const = 0;
  /// False for a text that says nothing of the kind; the value then stays as it was.
  virtual bool FromText(const ZString& text) = 0;
  virtual void Save(ZXMLItem& item) const;
  /// Without the attribute the value takes its default.
  virtual void Load(const ZXMLItem& item);
  /// Reads what a window's definition says of the value: "id" is its name.
  virtual void LoadDefinition(const ZXMLItem& item);

  // Texts for users.

  virtual ZString GetDisplayText() const { return textConverter ? textConverter.getText() : GetText(); }
  virtual ZString GetText() const = 0;
  /// The text that the value would have at a position.
  virtual ZString GetTextOf(double position) const = 0;
  /// Takes what a user has typed. Any text that the value shows brings the value back.
  virtual bool SetFromText(const ZString& text);
  /// The kind of characters that the value is made of: it chooses the keys of the on-screen keyboard.
  virtual const ZCharFilter& GetCharFilter() const = 0;

  // Changes.

  virtual bool SetToDefault() = 0;
  /// Brings a variable that others have changed into the range.
  virtual void Clamp() = 0;
  /// Arrow keys and repeating buttons: each level doubles the steps.
  virtual bool Step(int count, int level = 0) = 0;
  /// Notches of the mouse wheel.
  virtual bool Increment(int notches) = 0;
  virtual double GetNormalized() const = 0;
  /// True when the position means another value than the present one, even where the range then holds it back.
  virtual bool SetNormalized(double position) = 0;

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
