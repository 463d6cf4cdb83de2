#include "plugin/store_fields.h"

namespace {

constexpr double NoDifference = 1e-50;

template <class T>
void SaveUnless(bool isMissing, const ZStoreRecord& store, const ZString& key, T value) {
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

void StoreField(const ZStoreRecord& store, const ZString& key, ZParameterRecord& parameter, double missing) {
  const double value = parameter.Get();
  const bool isNumber = parameter.kind == ZParameterKind::Number;
  const bool isSwitch = parameter.kind == ZParameterKind::Boolean || parameter.kind == ZParameterKind::Group;
  if (!store.saving) {
    if (isSwitch)
      parameter.Set(store.item.GetBool(key, missing != 0));
    else
      parameter.Set(store.item.GetDouble(key, missing, parameter.minimum, parameter.maximum));
  } else if (std::abs(value - missing) < NoDifference) {
    store.item.RemoveAttribute(key);
  } else if (isNumber) {
    store.item.SetAttribute(key, value);
  } else {
    store.item.SetAttribute(key, static_cast<int64_t>(value));
  }
}

void StoreField(const ZStoreRecord& store, const ZString& key, ZString& text) {
  if (store.saving)
    SaveUnless(text.IsEmpty(), store, key, text);
  else
    text = store.item.GetAttribute(key);
}
