#pragma once

#include <memory>

#include "core/base/string.h"

/// Fills the numbered placeholders of a format string.
///
///     ZFormatter("Could not rename file \"{0}\" to \"{1}\".").Add(from).Add(to).ToString()
///     ZFormatter("{+0.2} dB").Add(1.5).ToString()    // +1.50 dB
///
/// {n} takes "+" (show the sign), "x" (hexadecimal), "0" or a blank with a width (fill), and "." with decimals
/// (default 4). Arguments are added in the order of their numbers, wherever these stand in the pattern.
class ZFormatter {
 public:
  /// Throws when the pattern ends inside a placeholder.
  explicit ZFormatter(const ZString& pattern);
  ~ZFormatter();
  ZFormatter(const ZFormatter&) = delete;
  ZFormatter& operator=(const ZFormatter&) = delete;

  ZFormatter& Add(const ZString& text);
  ZFormatter& Add(const char* text) { return Add(ZString(text)); }
  ZFormatter& Add(int value) { return Add(static_cast<int64_t>(value)); }
  ZFormatter& Add(unsigned value) { return Add(static_cast<uint64_t>(value)); }
  ZFormatter& Add(int64_t value);
  ZFormatter& Add(uint64_t value);
  ZFormatter& Add(double value);

  ZString ToString() const;

 private:
  struct Pattern;
  std::unique_ptr<Pattern> pattern;
};

/// As ZString::FromDouble, but what is rounded to 0 has no sign: with two decimals, -0.001 reads "0.00" in place of
/// "-0.00".
ZString FormatRounded(double value, int decimals);
/// The short form: Format("{0} of {1}", done, total).
template <class... Arguments>
ZString Format(const ZString& pattern, const Arguments&... arguments) {
  ZFormatter formatter(pattern);
  (formatter.Add(arguments), ...);
  return formatter.ToString();
}
