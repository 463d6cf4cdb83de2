/*
 * Loads or saves one parameter as an XML attribute, leaving out values equal to the default
 * `missing`.
 */
#include "plugin/store_fields.h"

#include <cmath>

void StoreField(const ZStoreRecord& store, const ZString& key, ZParameterRecord& parameter, double missing) {
  const double value = parameter.Get();
  const bool isNumber = parameter.kind == ZParameterKind::Number;
  const bool isSwitch = parameter.kind == ZParameterKind::Boolean || parameter.kind == ZParameterKind::Group;
  if (!store.saving) {
    if (isSwitch)
      parameter.Set(store.item.GetBool(key, missing != 0));
    else
      parameter.Set(store.item.GetDouble(key, missing, parameter.minimum, parameter.maximum));
  } else if (std::abs(value - missing) < 1e-50) {
    // Loading gives `missing` for an absent key, and an older value must not survive.
    store.item.RemoveAttribute(key);
  } else if (isNumber) {
    store.item.SetAttribute(key, value);
  } else {
    // Saved as a whole number: the cast drops any fraction.
    store.item.SetAttribute(key, static_cast<int64_t>(value));
  }
}
