// How failed checks print our own types. It is part of the tests' precompiled header, so every test has it.
#pragma once

#include <gtest/gtest.h>

#include <ostream>
#include <type_traits>

#include "core/base/geometry.h"
#include "core/base/relaxed.h"
#include "core/base/string.h"
#include "core/values/color.h"
#include "dsp/envelopes/envelope.h"

template <class T>
void PrintTo(const ZVector2DT<T>& point, std::ostream* out) {
  *out << point.x << ',' << point.y;
}
inline void PrintTo(const ZRect& rect, std::ostream* out) {
  *out << rect.left << ',' << rect.top << " to " << rect.right << ',' << rect.bottom;
}
inline void PrintTo(const ZString& text, std::ostream* out) {
  *out << testing::PrintToString(text.ToUTF8());
}
inline void PrintTo(const ZColor& color, std::ostream* out) {
  *out << ToHexadecimal(color).ToUTF8();
}
/// Enums print their number.
template <class T>
requires std::is_enum_v<T>
void PrintTo(const T& value, std::ostream* out) {
  *out << +static_cast<std::underlying_type_t<T>>(value);
}
template <class T>
void PrintTo(const ZRelaxed<T>& value, std::ostream* out) {
  *out << testing::PrintToString(value.Get());
}
inline void PrintTo(const ZEnvelope::ControlPoint& point, std::ostream* out) {
  *out << point.X << ',' << point.Y << " type " << testing::PrintToString(point.Type);
}
inline void PrintTo(const ZEnvelope& envelope, std::ostream* out) {
  *out << testing::PrintToString(envelope.Points);
}
// For the enums of these namespaces.
namespace ZAudioFilters {
using ::PrintTo;
}
namespace ZDynamicEqProcessorFilters {
using ::PrintTo;
}
