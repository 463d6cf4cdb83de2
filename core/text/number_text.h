#pragma once

#include <optional>

#include "core/base/string.h"

// Numbers are read and written without the host's locale.

/// Reads an optional sign and digits of `radix`; what follows is ignored. Without digits 0.
/// `consumed` receives the number of characters read.
int64_t StringToInteger(const ZString& text, int radix = 10, int* consumed = nullptr);

/// Reads the leading number; 0 without one. Always finite: what is too large becomes the largest number.
double StringToDouble(const ZString& text);
/// As StringToDouble, but nothing when the text does not begin with a number.
std::optional<double> ReadDouble(const ZString& text);

/// 0 to 15. Throws for a character that is no hexadecimal digit.
int HexDigitValue(char16_t character);
