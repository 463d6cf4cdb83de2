#pragma once

#include <string>
#include <string_view>

#include "core/base/string.h"

class ZStream;
class ZStreamReader;
class ZStreamWriter;
struct ZCodePage;

/// A character encoding of documents: ASCII, UTF-8, UTF-16 or one of 28 single-byte code pages.
class ZEncoding {
 public:
  /// By the name that a document declares, ignoring case; an empty one is ASCII.
  /// Throws "No codec found for encoding {0}.".
  static ZEncoding GetCodec(const ZString& name);

  /// The text up to the first 0. Broken characters never fail.
  ZString Decode(std::string_view bytes) const;
  /// Characters that the encoding lacks are left out; ASCII keeps accented letters as their base letters.
  std::string Encode(const ZString& text) const;
  /// The byte-order mark of a whole document: FF FE for UTF-16. Encode does not write it.
  std::string_view GetHeader() const;
  /// "ascii", "utf8", "utf16", or the first name of the code page.
  ZString GetName() const;

  // Documents in streams: core/io/encoding_streams.cpp.

  void WriteHeader(ZStream& stream) const;
  /// Skips the byte-order mark that the encoding has. Throws "Invalid UTF8 header." for other bytes.
  void ReadHeader(ZStream& stream) const;
  /// As Encode, but ASCII keeps the low eight bits of each character.
  void Write(ZStreamWriter& writer, const ZString& text) const;
  void WriteLine(ZStreamWriter& writer, const ZString& text) const;
  /// Reads up to a line feed, a 0 or the end of the data, and drops carriage returns. False when nothing was left.
  bool ReadLine(ZStreamReader& reader, ZString& text) const;

 private:
  enum class Kind { ASCII, UTF8, UTF16, Table };

  explicit ZEncoding(Kind kind, const ZCodePage* page = nullptr) : kind(kind), page(page) {}

  Kind kind;
  const ZCodePage* page;
};
