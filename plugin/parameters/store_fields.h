#pragma once

#include "core/values/store_fields.h"
#include "plugin/parameters/parameter_record.h"

/// The value of a parameter, in its own range. A value that equals `missing` is not written, and an attribute that is
/// not there loads as it.
void StoreField(const ZStoreRecord& store, const ZString& key, ZParameterRecord& parameter, double missing);
