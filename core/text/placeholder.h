#pragma once

#include "core/base/string.h"

/// A numbered placeholder, such as "{0}", "{0:02}" or "{+0.2}". Shared by ZFormatter and ZTextScanner.
struct ZPlaceholder {
  static constexpr int MaximumCount = 32;

  /// Parses the placeholder whose "{" stands before `index`, and leaves `index` at its "}".
  /// Throws when the pattern ends first.
  static ZPlaceholder Read(const ZString& pattern, int& index);

  int number = 0;  // may lie outside the range
  bool hexadecimal = false;
  bool plus = false;
  char16_t fill = u' ';
  int width = 0;
  int decimals = 4;
};
