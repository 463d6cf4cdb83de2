/*
 * Loads or saves single settings as attributes of a store item, with one call for both directions:
 * store.saving decides whether the value is written or replaced. StoreField leaves out a value
 * equal to its default, so loading must pass the same default as saving did. StoreKept writes in
 * every case, and an absent attribute leaves the current value alone.
 */
#include "core/store_fields.h"

#include <cmath>

namespace {

// Far below the spacing of doubles of ordinary size (about 2.2e-16 at 1.0), so there only an equal
// value counts as the default.
constexpr double NoDifference = 1e-50;

template <class T>
void SaveUnless(bool isMissing, const ZStoreRecord& store, const ZString& key, T value) {
  // Removing matters when the item was saved before: otherwise the old attribute would come back
  // on loading.
  if (isMissing)
    store.item.RemoveAttribute(key);
  else
    store.item.SetAttribute(key, value);
}

}  // namespace

void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<bool>& value, bool missing) {
  if (store.saving)
    SaveUnless(value == missing, store, key, value.Get());
  else
    value = store.item.GetBool(key, missing);
}

void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<int>& value, int missing, int minimum,
                int maximum) {
  // The limits apply to loading only; saving writes the value as it is.
  if (store.saving)
    SaveUnless(value == missing, store, key, value.Get());
  else
    value = static_cast<int>(store.item.GetInteger(key, missing, minimum, maximum));
}

void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<double>& value, double missing, double minimum,
                double maximum) {
  if (store.saving)
    SaveUnless(std::abs(value - missing) < NoDifference, store, key, value.Get());
  else
    value = store.item.GetDouble(key, missing, minimum, maximum);
}

void StoreField(const ZStoreRecord& store, const ZString& key, ZString& text) {
  if (store.saving)
    SaveUnless(text.IsEmpty(), store, key, text);
  else
    text = store.item.GetAttribute(key);
}

void StoreKept(const ZStoreRecord& store, const ZString& key, ZRelaxed<bool>& value) {
  if (store.saving)
    store.item.SetAttribute(key, value.Get());
  else
    value = store.item.GetBool(key, value);
}

void StoreKept(const ZStoreRecord& store, const ZString& key, ZRelaxed<ZColor>& value) {
  if (store.saving)
    store.item.SetAttribute(key, ToHexadecimal(value));
  else if (const ZString* text = store.item.FindAttribute(key))
    value = ParseHexadecimal(*text);
}
