#pragma once

#include "core/base/string.h"

// Addresses of web pages: "http://host:port/path".

struct ZURL {
  ZString host;
  ZString path;  // begins with "/"
  uint16_t port = 80;
};

/// Takes an address apart; it may lack the scheme, the port and the path.
ZURL SplitURL(const ZString& address);
/// What `location` means to the reader of the page `from`: a whole address, a path from the root or from
/// there, or another query of that page.
ZURL ResolveURL(const ZURL& from, const ZString& address);
/// Whether the text begins with the name of a protocol: "https:", "mailto:". A drive ("C:") is none.
bool HasScheme(const ZString& text);

// Escapes are "%" and two digits: one for a character up to U+00FF, the bytes of its UTF-8 form for any other.

/// For values: only a-z, A-Z and 0-9 stay.
ZString EncodeURL(const ZString& text);
/// For paths: only blanks, control characters and characters beyond ASCII are escaped.
ZString EncodeURLPath(const ZString& text);
/// For the fields of a form in the body of a request, which is UTF-8: only "%", "&" and "+" are escaped.
ZString EncodeFormValue(const ZString& text);
/// For mail addresses and subjects, always as UTF-8. "@" stays.
ZString EncodeMailText(const ZString& text);
