#pragma once

#include "core/base/relaxed.h"
#include "core/values/color.h"
#include "core/values/enum_catalogue.h"
#include "core/xml/xml_item.h"

// One attribute of an item, saved or loaded by the same call. A value that equals `missing` is not written, and an
// absent attribute loads as `missing`. Loaded numbers are clamped to their range.

void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<bool>& value, bool missing);
void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<int>& value, int missing, int minimum,
                int maximum);
void StoreField(const ZStoreRecord& store, const ZString& key, ZRelaxed<double>& value, double missing, double minimum,
                double maximum);
/// Empty texts are not written.
void StoreField(const ZStoreRecord& store, const ZString& key, ZString& text);

/// By name, and always written. A name that nobody knows loads as the enumeration's fallback.
template <class E>
void StoreEnum(const ZStoreRecord& store, const ZString& key, ZRelaxed<E>& value, E missing) {
  if (store.saving)
    store.item.SetAttribute(key, EnumText(value.Get()));
  else
    value = store.item.HasAttribute(key) ? ParseEnum<E>(store.item.GetAttribute(key)) : missing;
}

// Always written. Without the attribute the value stays as it is.

void StoreKept(const ZStoreRecord& store, const ZString& key, ZRelaxed<bool>& value);
void StoreKept(const ZStoreRecord& store, const ZString& key, ZRelaxed<int>& value, int minimum, int maximum);
void StoreKept(const ZStoreRecord& store, const ZString& key, ZRelaxed<ZColor>& value);
