// Enumerations by name, as files store them and users read them. The owner of an enumeration declares `NamesOf` beside
// it and defines it with an EnumTable:
//
//     const ZEnumNames& NamesOf(ZLFOMode) {
//       static constexpr const char* names[] = {"Normal", "Envelope", ...};
//       return EnumTable<names>;
//     }
//     EnumText(ZLFOMode::Pitch)       // "Pitch"
//     ParseEnum<ZLFOMode>("pitch")    // ZLFOMode::Pitch; empty and unknown names give the fallback
//
// The order of the values is fixed: parameters and tables are numbered by it. The fallback is the first value unless
// the enumeration names another.
#pragma once

#include <cstdint>

#include "core/values/enum_names.h"

template <const auto& names, auto fallback = 0>
inline constexpr ZEnumNames EnumTable{names, static_cast<int>(fallback)};

template <class E>
ZString EnumText(E value) {
  return NamesOf(value).GetName(static_cast<int>(value));
}

template <class E>
E ParseEnum(const ZString& name) {
  return static_cast<E>(NamesOf(E()).Parse(name));
}
