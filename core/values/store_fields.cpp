/*
 * Each function moves one attribute between an XML item and a variable; `store.saving` picks the
 * direction, so one list of calls serves both ways. The StoreField overloads with a `missing` use
 * it both to leave a value out and as the fallback when loading, so changing it also changes what
 * files without the attribute mean. The StoreKept overloads write unconditionally and fall back to
 * the present value. Ranges take effect only while loading; saving writes what the variable holds.
 */
#include "core/values/store_fields.h"

namespace {

template <class T>
void SaveUnless(bool isMissing, const ZStoreRecord& store, const ZString& key, const T& value) {
  // An item that is saved into again may still have the attribute. Left there, the old value would
  // load in place of `missing`.
  if (isMissing)
    store.item.RemoveAttribute(key);
  else
    store.item.SetAttribute(key, value);
}

}  // namespace

void StoreField(const ZStoreRecord& store, const ZString& key, bool& value, bool missing) {
  if (store.saving)
    SaveUnless(value == missing, store, key, value);
  else
    value = store.item.GetBool(key, missing);
}

void StoreField(const ZStoreRecord& store, const ZString& key, int& value, int missing, int minimum, int maximum) {
  if (store.saving)
    SaveUnless(value == missing, store, key, value);
  else
    value = static_cast<int>(store.item.GetInteger(key, missing, minimum, maximum));
}

void StoreField(const ZStoreRecord& store, const ZString& key, double& value, double missing, double minimum,
                double maximum) {
  // Files hold 12 digits: what reads back as `missing` is it, else a second save would differ from the first.
  constexpr int Digits = 12;
  // Compared as texts: with a `missing` of 0.1, a value of 0.1 + 1e-15 yields the same digits and
  // is left out.
  if (store.saving)
    SaveUnless(ZString::FromDouble(value, Digits) == ZString::FromDouble(missing, Digits), store, key, value);
  else
    value = store.item.GetDouble(key, missing, minimum, maximum);
}

void StoreField(const ZStoreRecord& store, const ZString& key, ZString& text) {
  if (store.saving)
    SaveUnless(text.IsEmpty(), store, key, text);
  else
    text = store.item.GetAttribute(key);
}

void StoreKept(const ZStoreRecord& store, const ZString& key, bool& value) {
  if (store.saving)
    store.item.SetAttribute(key, value);
  else
    value = store.item.GetBool(key, value);
}

void StoreKept(const ZStoreRecord& store, const ZString& key, int& value, int minimum, int maximum) {
  if (store.saving)
    store.item.SetAttribute(key, value);
  else
    value = static_cast<int>(store.item.GetInteger(key, value, minimum, maximum));
}

void StoreKept(const ZStoreRecord& store, const ZString& key, double& value, double minimum, double maximum) {
  if (store.saving)
    store.item.SetAttribute(key, value);
  else
    value = store.item.GetDouble(key, value, minimum, maximum);
}

void StoreKept(const ZStoreRecord& store, const ZString& key, ZColor& value) {
  // The color travels as hexadecimal text; a null pointer, for an absent attribute, leaves `value`
  // untouched.
  if (store.saving)
    store.item.SetAttribute(key, ToHexadecimal(value));
  else if (const ZString* text = store.item.FindAttribute(key))
    value = ParseHexadecimal(*text);
}
