/*
 * Converts between a span of numbers and numbered entries of one XML item. The record's saving
 * flag picks the direction, and the key is built the same way for both, so a list must be loaded
 * with the name and first number it was saved with.
 */
#include "dsp/generator/numbered_attributes.h"

#include <algorithm>

#include "core/text/number_text.h"

namespace {

// A subitem named like the key wins over an attribute of that name.
ZString ReadEntry(const ZXMLItem& item, const ZString& key) {
  const ZXMLItem* const entry = item.FindSubItem(key);
  return entry ? entry->GetRequiredAttribute("value") : item.GetAttribute(key);
}

}  // namespace

void SerializeFloatList(const ZStoreRecord& store, std::span<float> values, const ZString& name, int firstNumber) {
  for (float& value : values) {
    const ZString key = name + ZString::FromInteger(firstNumber++);
    if (store.saving)
      store.item.SetAttribute(key, ZString::FromDouble(value, 6));
    else
      value = static_cast<float>(std::clamp(StringToDouble(ReadEntry(store.item, key)), -1e30, 1e30));
  }
}

// Saving a zero removes its attribute, so that no value from an earlier save stays in the item.
// Loading clamps before the cast: 200 becomes 127 instead of wrapping to -56.
void SerializeValueList(const ZStoreRecord& store, std::span<int8_t> values, const ZString& name, int firstNumber) {
  for (int8_t& value : values) {
    const ZString key = name + ZString::FromInteger(firstNumber++);
    if (!store.saving)
      value = static_cast<int8_t>(std::clamp<int64_t>(StringToInteger(ReadEntry(store.item, key)), -128, 127));
    else if (value == 0)
      store.item.RemoveAttribute(key);
    else
      store.item.SetAttribute(key, value);
  }
}
