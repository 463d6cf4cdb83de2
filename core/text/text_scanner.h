#pragma once

#include <concepts>
#include <vector>

#include "core/base/geometry.h"
#include "core/base/string.h"

/// Takes the values out of a text that was written by a pattern of ZFormatter.
///
///     int hour = 0, minute = 0;
///     ZTextScanner("{0:02}:{1:02}", "9:04").Read(hour).Read(minute);
///
/// A text that stops matching is no error: what was found before can be read, and further variables keep their values.
class ZTextScanner {
 public:
  /// Throws when the pattern ends inside a placeholder.
  ZTextScanner(const ZString& pattern, const ZString& text);

  /// The number of values found.
  int Count() const { return count; }

  /// Reads the next value, in the order of the placeholders' numbers. A value without digits ends all reading.
  template <std::integral T>
  ZTextScanner& Read(T& value) {
    int64_t number;
    if (NextInteger(number)) value = static_cast<T>(number);
    return *this;
  }
  /// A value that is no number reads as 0.
  ZTextScanner& Read(double& value);
  ZTextScanner& Read(float& value);

 private:
  struct Value {
    ZString text;
    bool hexadecimal = false;
  };

  bool NextInteger(int64_t& number);

  std::vector<Value> values;  // indexed by placeholder number
  int count = 0;
  int next = 0;
};

/// "640,480" or "640;480"; 0 for what is missing.
ZPoint ParsePointText(const ZString& text);
ZVector2DT<double> ParseVectorText(const ZString& text);
