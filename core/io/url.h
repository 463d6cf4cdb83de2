#pragma once

#include "core/base/string.h"

// URLs: "http://host:port/path".

struct ZURL {
  ZString host;
  ZString path;  // begins with "/"
  uint16_t port = 80;
  ZString scheme = "http";
};

/// Parses a URL; the scheme, the port and the path are optional.
ZURL SplitURL(const ZString& address);
/// Resolves a redirect's `location` against the page `from`. It may be an absolute URL, an absolute or relative path,
/// or only a query.
ZURL ResolveURL(const ZURL& from, const ZString& address);
/// Whether the text begins with the name of a protocol: "https:", "mailto:". A drive ("C:") is none.
bool HasScheme(const ZString& text);

// Percent-encoding: one escape for a character up to U+00FF, one for each UTF-8 byte of any other.

/// For values: only a-z, A-Z and 0-9 stay.
ZString EncodeURL(const ZString& text);
/// For paths: only blanks, control characters and characters beyond ASCII are escaped.
ZString EncodeURLPath(const ZString& text);
/// For the fields of a form in the body of a request, which is UTF-8: only "%", "&" and "+" are escaped.
ZString EncodeFormValue(const ZString& text);
/// For mail addresses and subjects, always as UTF-8. "@" stays.
ZString EncodeMailText(const ZString& text);
