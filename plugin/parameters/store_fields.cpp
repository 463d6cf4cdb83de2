/*
 * Stores a parameter as a plain double, bool or int, and when loading passes the result on to Set.
 */
#include "plugin/parameters/store_fields.h"

void StoreField(const ZStoreRecord& store, const ZString& key, ZParameterRecord& parameter, double missing) {
  const auto storeAs = [&](auto value, auto... rest) {
    StoreField(store, key, value, rest...);
    if (!store.saving) parameter.Set(value);
  };
  switch (parameter.kind) {
    case ZParameterKind::Number:
      return storeAs(parameter.Get(), missing, parameter.minimum, parameter.maximum);
    case ZParameterKind::Boolean:
    case ZParameterKind::Group:
      return storeAs(parameter.IsOn(), missing != 0);
    default:
      // Any int may pass here; Set then holds it to the parameter's own range.
      return storeAs(static_cast<int>(parameter.Get()), static_cast<int>(missing), INT32_MIN, INT32_MAX);
  }
}
