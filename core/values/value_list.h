#pragma once

#include "core/values/enum_names.h"
#include "core/values/value.h"

class ZStringList;

/// A choice from names, kept as the number of the chosen one. Files hold the name; an unknown one changes nothing.
///
///     ZValueList channel(&settings.channel, ZEnumNames(MIDIChannelNames));
class ZValueList : public ZValue {
 public:
  /// Clamps the index and makes it the default.
  ZValueList(ZValueStorage<int> storage, const ZEnumNames& names) : ZValueList(storage, names, nullptr) {}
  /// `names` outlives the value.
  ZValueList(ZValueStorage<int> storage, const ZStringList& names) : ZValueList(storage, ZEnumNames({}), &names) {}

  int defaultValue;

  int Get() const { return storage.Get(); }
  /// Clamps the index to the list; 0 for an empty list.
  bool Set(int value);
  /// Binds another variable, without clamping it.
  void Bind(ZValueStorage<int> other) { storage = other; }

  ZString ToText() const override { return GetText(); }
  bool FromText(const ZString& text) override;

  ZString GetText() const override { return GetStepText(Get()); }
  ZString GetTextOf(double position) const override;
  const ZCharFilter& GetCharFilter() const override;

  bool SetToDefault() override { return Set(defaultValue); }
  void Clamp() override { Set(Get()); }
  /// All levels move by whole names.
  bool Step(int count, int level = 0) override;
  bool Increment(int notches) override { return Step(notches); }
  double GetNormalized() const override;
  bool SetNormalized(double position) override;

  int GetStepCount() const override;
  /// Empty for a number without a name.
  ZString GetStepText(int step) const override;
  bool SetStepOf(int step) override;

 protected:
  /// The number of a name, in any case; -1 for an unknown one.
  virtual int Find(const ZString& name) const;
  bool ParseText(const ZString& text) override;
  /// Reads "id", "default" and "value" of a definition. Without "default", "value" is the default too.
  void LoadNames(const ZXMLItem& item);

 private:
  ZValueList(ZValueStorage<int> storage, const ZEnumNames& names, const ZStringList* strings);
  int NumberAt(double position) const;

  ZValueStorage<int> storage;
  ZEnumNames names;
  const ZStringList* strings;  // stand in for `names`
};
