#pragma once

#include <string>

/// Markup as a user reads it: tags become blanks, and runs of blanks become one.
inline std::string PlainText(std::string_view markup) {
  std::string text;
  const auto append = [&](char c) {
    if (c != ' ' || (!text.empty() && text.back() != ' ')) text += c;
  };
  while (!markup.empty()) {
    size_t length = 1;
    if (const size_t end = markup.find('>'); markup[0] == '<' && end != markup.npos) {
      append(' ');
      length = end + 1;
    } else if (markup.starts_with("&lt;")) {
      append('<');
      length = 4;
    } else {
      append(markup[0]);
      if (markup.starts_with("&amp;")) length = 5;
    }
    markup.remove_prefix(length);
  }
  if (text.ends_with(' ')) text.pop_back();
  return text;
}
