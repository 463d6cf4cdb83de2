#pragma once

#include <type_traits>

#include "core/base/relaxed.h"
#include "core/values/color.h"
#include "core/values/enum_catalogue.h"
#include "core/xml/xml_item.h"

// One attribute of an item, saved or loaded by the same call. Loaded numbers are clamped to their range.

// A value that equals `missing` is not written, and an absent attribute loads as `missing`.

void StoreField(const ZStoreRecord& store, const ZString& key, bool& value, bool missing);
void StoreField(const ZStoreRecord& store, const ZString& key, int& value, int missing, int minimum, int maximum);
void StoreField(const ZStoreRecord& store, const ZString& key, double& value, double missing, double minimum,
                double maximum);
/// Empty texts are not written.
void StoreField(const ZStoreRecord& store, const ZString& key, ZString& text);

// Always written. Without the attribute the value stays as it is.

void StoreKept(const ZStoreRecord& store, const ZString& key, bool& value);
void StoreKept(const ZStoreRecord& store, const ZString& key, int& value, int minimum, int maximum);
void StoreKept(const ZStoreRecord& store, const ZString& key, double& value, double minimum, double maximum);
void StoreKept(const ZStoreRecord& store, const ZString& key, ZColor& value);
/// By name. One that nobody knows loads as the enumeration's fallback.
template <class E>
requires std::is_enum_v<E>
void StoreKept(const ZStoreRecord& store, const ZString& key, E& value) {
  if (store.saving)
    store.item.SetAttribute(key, EnumText(value));
  else if (const ZString* name = store.item.FindAttribute(key))
    value = ParseEnum<E>(*name);
}

/// As StoreKept, but an absent attribute loads as `missing`.
template <class E>
void StoreEnum(const ZStoreRecord& store, const ZString& key, ZRelaxed<E>& value, E missing) {
  E loaded = store.saving ? value.Get() : missing;
  StoreKept(store, key, loaded);
  if (!store.saving) value = loaded;
}

// The same for settings that threads share.

template <class T, class... Range>
void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<T>& value, Range... range) {
  T plain = value;
  StoreField(store, key, plain, range...);
  if (!store.saving) value = plain;
}

template <class T, class... Range>
void StoreKept(const ZStoreRecord& store, const ZString& key, ZRelaxed<T>& value, Range... range) {
  T plain = value;
  StoreKept(store, key, plain, range...);
  if (!store.saving) value = plain;
}
