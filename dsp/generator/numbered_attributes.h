#pragma once

#include <cstdint>
#include <span>

#include "core/xml/xml_item.h"

// Lists stored in one item, one attribute per entry: Item0="1" Item1="-0.5". Loading fills the whole list; missing
// entries read as 0. In foreign documents an entry may be a subitem with the attribute "value".

void SerializeFloatList(const ZStoreRecord& store, std::span<float> values, const ZString& name, int firstNumber = 0);
/// Zeros are not written.
void SerializeValueList(const ZStoreRecord& store, std::span<int8_t> values, const ZString& name, int firstNumber = 0);
