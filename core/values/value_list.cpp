/*
 * Keeps a choice as an index into `strings` if that is set, else into `names`. Find turns texts
 * into indexes and NumberAt does so for positions; Set then clamps the index and writes it if it
 * differs. GetStepCount supplies the limit for all of this.
 */
#include "core/values/value_list.h"

#include <algorithm>

#include "core/base/char_filter.h"
#include "core/base/list.h"
#include "core/base/rounding.h"
#include "core/base/string_compare.h"
#include "core/xml/xml_item.h"

ZValueList::ZValueList(ZValueStorage<int> storage, const ZEnumNames& names, const ZStringList* strings)
    : storage(storage), names(names), strings(strings) {
  // Clamped first, so that the default taken from the variable is an index inside the list.
  Clamp();
  defaultValue = Get();
}

bool ZValueList::Set(int value) {
  const int old = Get();
  // An empty list has the upper limit 0, not -1, since std::clamp needs limits in order.
  const int held = std::clamp(value, 0, std::max(GetStepCount() - 1, 0));
  if (held == old) return false;
  storage.Set(held);
  return true;
}

bool ZValueList::FromText(const ZString& text) {
  const int found = Find(text);
  // Even an unknown name sets the present index again, which clamps it if others moved it outside
  // the list.
  Set(found >= 0 ? found : Get());
  return found >= 0;
}

bool ZValueList::ParseText(const ZString& text) {
  const int found = Find(text);
  return found >= 0 && SetStepOf(found);
}

bool ZValueList::SetStepOf(int step) {
  if (Set(step)) return true;
  // A choice is written even if it is there already: a modulator may have just passed it.
  if (step >= 0 && step < GetStepCount()) storage.Set(step);
  return false;
}

void ZValueList::LoadNames(const ZXMLItem& item) {
  ZValue::LoadDefinition(item);
  const ZString* const byDefault = item.FindAttribute("default");
  const ZString* const value = item.FindAttribute("value");
  // "default" goes through the variable and is read back, so it is remembered as clamped. "value"
  // must follow, or the default would replace the choice.
  if (byDefault) FromText(*byDefault);
  if (byDefault) defaultValue = Get();
  if (value) FromText(*value);
  if (value && !byDefault) defaultValue = Get();
}

int ZValueList::Find(const ZString& name) const {
  if (!strings) return names.Find(name);
  const auto found =
      std::find_if(strings->begin(), strings->end(), [&](const ZString& s) { return EqualNoCase(s, name); });
  return found == strings->end() ? -1 : static_cast<int>(found - strings->begin());
}

ZString ZValueList::GetTextOf(double position) const {
  return GetStepText(NumberAt(position));
}

const ZCharFilter& ZValueList::GetCharFilter() const {
  return ZCharFilter::AllFilter;
}

bool ZValueList::Step(int count, int) {
  // Added as double, where a large count cannot overflow.
  return Set(ToInteger<int>(static_cast<double>(Get()) + count));
}

double ZValueList::GetNormalized() const {
  const int count = GetStepCount();
  return count > 1 ? static_cast<double>(Get()) / (count - 1) : 0;
}

int ZValueList::NumberAt(double position) const {
  // The 0.5 selects the nearest name: with 5 names, 0.7 * 4 + 0.5 = 3.3 gives 3.
  return ToInteger<int>(position * std::max(GetStepCount() - 1, 0) + 0.5);
}

bool ZValueList::SetNormalized(double position) {
  const int value = NumberAt(position);
  // Compared before clamping: with the last of 5 names chosen, position 1.5 maps to 6 and counts
  // as a change, although the index stays 4.
  const bool changes = value != Get();
  Set(value);
  return changes;
}

int ZValueList::GetStepCount() const {
  return strings ? strings->Count() : names.Count();
}

ZString ZValueList::GetStepText(int step) const {
  // The index may lie outside the list, for example after Bind, which does not clamp.
  if (step < 0 || step >= GetStepCount()) return {};
  return strings ? (*strings)[step] : names.GetName(step);
}
