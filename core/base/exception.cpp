/*
 * Turns the last system error into text, with a fallback sentence.
 */
#include "core/base/exception.h"

#include "platform/error_text.h"

ZString GetLastErrorText() {
  const std::string text = LastErrorText();
  return text.empty() ? ZString("No error description available.") : ZString::FromUTF8(text);
}
