// Characters beyond 16 bits, which a ZString holds as a surrogate pair of two UTF-16 units.
#pragma once

#include "core/base/string.h"

constexpr bool IsHighSurrogate(char16_t unit) {
  return (unit & 0xFC00) == 0xD800;
}
constexpr bool IsLowSurrogate(char16_t unit) {
  return (unit & 0xFC00) == 0xDC00;
}

/// Whether `position` lies between the halves of a surrogate pair.
inline bool SplitsPair(const ZString& text, int position) {
  return IsLowSurrogate(text[position]) && IsHighSurrogate(text[position - 1]);
}

/// The character that begins at `index`. The second half of a pair gives 0, which like every control character has no
/// width and is not drawn.
inline char32_t GetCodePointAt(const ZString& text, int index) {
  const char16_t unit = text[index];
  if (IsHighSurrogate(unit) && IsLowSurrogate(text[index + 1]))
    return 0x10000 + ((unit - 0xD800) << 10) + (text[index + 1] - 0xDC00);
  return SplitsPair(text, index) ? 0 : unit;
}
