/*
 * Converts between ZString and the bytes of a named encoding. GetCodec picks the kind and, for a
 * code page, its table; Decode, Encode and GetName then branch on that kind. The page pointer is
 * null for the other kinds, so only code reached with Kind::Table may use it.
 */
#include "core/text/encoding.h"

#include <algorithm>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/text/code_pages.h"
#include "core/text/formatter.h"

ZEncoding ZEncoding::GetCodec(const ZString& name) {
  if (name.IsEmpty()) return ZEncoding(Kind::ASCII);
  if (EqualNoCase(name, "utf8") || EqualNoCase(name, "utf-8")) return ZEncoding(Kind::UTF8);
  if (EqualNoCase(name, "utf16") || EqualNoCase(name, "utf-16")) return ZEncoding(Kind::UTF16);
  // The encoding keeps a pointer to the page found here, so the tables must outlive it.
  for (const ZCodePage& page : GetCodePages())
    for (const char* known : page.names)
      if (known && EqualNoCase(known, name)) return ZEncoding(Kind::Table, &page);
  throw ZException(Format("No codec found for encoding {0}.", name));
}

ZString ZEncoding::Decode(std::string_view bytes) const {
  if (kind == Kind::UTF16) {
    std::u16string text;
    // Low byte first, so 41 00 is "A". An odd byte at the end is dropped.
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
      const auto unit = static_cast<char16_t>(static_cast<uint8_t>(bytes[i]) | static_cast<uint8_t>(bytes[i + 1]) << 8);
      if (unit == 0) break;
      text += unit;
    }
    return ZString::FromWide(text);
  }
  // Only after UTF-16 is dealt with, since there a 0 byte is half of an ordinary character.
  bytes = bytes.substr(0, bytes.find('\0'));
  if (kind == Kind::ASCII) return ZString::FromNarrow(bytes);
  if (kind == Kind::UTF8) return ZString::FromUTF8(bytes);
  std::u16string text;
  for (const uint8_t byte : bytes) text += byte < 0x80 ? byte : page->characters[byte - 0x80];
  return ZString::FromWide(text);
}

std::string ZEncoding::Encode(const ZString& text) const {
  if (kind == Kind::ASCII) return text.ToASCII();
  if (kind == Kind::UTF8) return text.ToUTF8();
  std::string bytes;
  // This goes by UTF-16 units, so a surrogate pair reaches a code page as two units, each looked
  // up by itself.
  for (const char16_t c : text.ToWide()) {
    if (kind == Kind::UTF16) {
      bytes += static_cast<char>(c);
      bytes += static_cast<char>(c >> 8);
    } else if (c < 0x80) {
      // ASCII is the same in all pages, and the tables begin only at 0x80.
      bytes += static_cast<char>(c);
    } else if (c == 0xFFFD) {
      // Must come before the search: U+FFFD also fills the gaps of the table, and the search would
      // return the first gap.
      if (page->unknown) bytes += static_cast<char>(page->unknown);
    } else {
      const char16_t* end = page->characters + 128;
      const char16_t* found = std::find(page->characters, end, c);
      // The position in the table gives the byte: index 5 is 0x85. A character not found is left
      // out.
      if (found != end) bytes += static_cast<char>(0x80 + (found - page->characters));
    }
  }
  return bytes;
}

std::string_view ZEncoding::GetHeader() const {
  return kind == Kind::UTF16 ? "\xFF\xFE" : "";
}

ZString ZEncoding::GetName() const {
  switch (kind) {
    case Kind::ASCII:
      return "ascii";
    case Kind::UTF8:
      return "utf8";
    case Kind::UTF16:
      return "utf16";
    default:
      return page->names[0];
  }
}
