#pragma once

#include <cstdint>
#include <span>

#include "core/xml/xml_item.h"

// Lists in one item, an attribute each: Item0="1" Item1="-0.5". Loading takes as many as the list is long; what is
// missing reads as 0. In documents of other makes an entry may be a subitem with the attribute "value".

void SerializeFloatList(const ZStoreRecord& store, std::span<float> values, const ZString& name, int firstNumber = 0);
/// Zeros are not written.
void SerializeValueList(const ZStoreRecord& store, std::span<int8_t> values, const ZString& name, int firstNumber = 0);
