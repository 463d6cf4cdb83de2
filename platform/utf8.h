#pragma once

#include <cstdint>

// The UTF-8 codec of the whole system. It never fails: invalid sequences give U+0001 or are skipped.

/// Takes bytes one by one. A text has at most one character for each of its bytes.
class ZUTF8Decoder {
 public:
  /// Calls `emit` with each character that the byte completes.
  template <class Emit>
  void Feed(uint8_t byte, Emit&& emit) {
    if (pending == 0) {
      if (byte < 0x80)
        emit(static_cast<char16_t>(byte));
      else if (byte >= 0xC0 && byte < 0xF8) {
        pending = byte < 0xE0 ? 1 : byte < 0xF0 ? 2 : 3;
        value = byte & (0x3F >> pending);
      }
      return;
    }
    if ((byte & 0xC0) != 0x80) {
      pending = 0;
      emit(u'\x1');
      return;
    }
    value = value << 6 | (byte & 0x3F);
    if (--pending > 0 || value == ByteOrderMark) return;
    if (value > 0xFFFF) {
      emit(static_cast<char16_t>(0xD800 + ((value - 0x10000) >> 10)));
      emit(static_cast<char16_t>(0xDC00 + (value & 0x3FF)));
    } else {
      emit(static_cast<char16_t>(value));
    }
  }

 private:
  static constexpr uint32_t ByteOrderMark = 0xFEFF;

  int pending = 0;  // bytes that the character still needs
  uint32_t value = 0;
};

/// File names may hold any bytes. Those that are no UTF-8 are private characters in our texts: U+10FE00 + byte.
constexpr bool StandsForRawByte(uint32_t code) {
  return code > 0x10FE00 && code < 0x10FF00;
}

/// Calls `emit` with the bytes of a text, at most three for each unit. Half surrogate pairs are left out, and so is the
/// character that breaks a pair. With `RawBytes`, characters that stand for raw bytes give these bytes; without, they
/// are encoded as any other, and can be read back.
template <bool RawBytes = true, class Unit, class Emit>
void EncodeUTF8(const Unit* units, int count, Emit&& emit) {
  for (int i = 0; i < count; i++) {
    uint32_t code = static_cast<char16_t>(units[i]);
    if (code < 0x80) {
      emit(code);
      continue;
    }
    if (code >= 0xDC00 && code < 0xE000) continue;
    if (code >= 0xD800 && code < 0xDC00) {
      if (++i == count) return;
      const uint32_t low = static_cast<char16_t>(units[i]);
      if (low < 0xDC00 || low >= 0xE000) continue;
      code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
    }
    if (code < 0x800) {
      emit(0xC0 | code >> 6);
    } else if (code < 0x10000) {
      emit(0xE0 | code >> 12);
      emit(0x80 | (code >> 6 & 0x3F));
    } else if (RawBytes && StandsForRawByte(code)) {
      emit(code & 0xFF);
      continue;
    } else {
      emit(0xF0 | code >> 18);
      emit(0x80 | (code >> 12 & 0x3F));
      emit(0x80 | (code >> 6 & 0x3F));
    }
    emit(0x80 | (code & 0x3F));
  }
}
