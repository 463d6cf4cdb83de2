#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// What the reader and the writer of XML agree on.

enum class ZMarkupClass : uint8_t { Word, Blank, Special };

/// The class of a byte of UTF-8 text. Names and values without quotes are made of word characters.
constexpr std::array<ZMarkupClass, 256> MarkupClasses = [] {
  std::array<ZMarkupClass, 256> classes{};
  for (int i = 0; i <= 32; i++) classes[i] = ZMarkupClass::Blank;
  for (unsigned char special : {'<', '>', '"', '/', '!', '='}) classes[special] = ZMarkupClass::Special;
  return classes;
}();
constexpr ZMarkupClass ClassOf(char byte) {
  return MarkupClasses[static_cast<uint8_t>(byte)];
}

/// The only supported entity references. All others are plain text.
struct ZMarkupReference {
  char character;
  std::string_view text;
};
constexpr ZMarkupReference MarkupReferences[] = {{'&', "&amp;"},   {'<', "&lt;"},   {'>', "&gt;"},
                                                 {'\'', "&apos;"}, {'"', "&quot;"}, {'\n', "&#10;"}};
constexpr int LongestReference = 6;

// The reader refuses larger documents: a small compressed one must neither take gigabytes nor exhaust the stack. So the
// writer refuses them too, before they take the place of one that can be read.
constexpr int MaxMarkupDepth = 256;
constexpr int MaxMarkupNodes = 2'000'000;   // elements and attributes
constexpr int64_t MaxMarkupSize = 1 << 30;  // bytes of a file
