#include "core/values/enum_names.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"

ZString ZEnumNames::GetName(int value) const {
  return names[value >= 0 && value < Count() ? value : fallback];
}

int ZEnumNames::Find(const ZString& name) const {
  for (int i = 0; i < Count(); i++)
    if (EqualNoCase(names[i], name)) return i;
  return -1;
}

int ZEnumNames::Parse(const ZString& name) const {
  const int found = name.IsEmpty() ? fallback : Find(name);
  if (found >= 0) return found;
  if (unknownThrows) throw ZException(Format(unknownThrows, name));
  return fallback;
}
