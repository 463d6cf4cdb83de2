#pragma once

#include "core/values/enum_catalogue.h"
#include "core/values/value_list.h"

/// A value of an enumeration. Unlike a list it takes unknown and empty names as the enumeration's fallback.
///
///     ZValueEnum<ZLFOMode> mode(&lfo.mode);
template <class E>
class ZValueEnum : public ZValueList {
 public:
  explicit ZValueEnum(ZValueStorage<int> storage = 0) : ZValueList(storage, NamesOf(E())) {}

  void LoadDefinition(const ZXMLItem& item) override { LoadNames(item); }

 protected:
  int Find(const ZString& name) const override { return NamesOf(E()).Parse(name); }
};
