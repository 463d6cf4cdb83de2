#pragma once

#include <string>
#include <string_view>

#include "core/base/string.h"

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

 private:
  enum class Kind { ASCII, UTF8, UTF16, Table };

  explicit ZEncoding(Kind kind, const ZCodePage* page = nullptr) : kind(kind), page(page) {}

  Kind kind;
  const ZCodePage* page;
};
