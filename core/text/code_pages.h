#pragma once

#include <cstdint>
#include <span>

/// An encoding of one byte a character. Bytes below 0x80 are ASCII.
struct ZCodePage {
  const char* names[6];        // the first is its own, others follow; null where there are fewer
  const char16_t* characters;  // for the bytes 0x80 to 0xFF; U+FFFD for those without one
  uint8_t unknown;             // the byte that stands for U+FFFD; 0 when all bytes have a character
};

std::span<const ZCodePage> GetCodePages();
