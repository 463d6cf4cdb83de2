/*
 * Takes addresses apart, resolves links against the page they came from, and percent-encodes text.
 * ResolveURL hands a full address to SplitURL; for other links it copies the page's fields and
 * replaces the path, which here includes the query. Either way WithoutDotSegments has the last
 * word. The encoders differ in what they keep and in whether they escape characters or UTF-8
 * bytes.
 */
#include "core/io/url.h"

#include "core/text/number_text.h"

namespace {

bool IsLetterOrDigit(char16_t c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

void AppendEscape(std::string& result, char byte) {
  constexpr char digits[] = "0123456789ABCDEF";
  result += '%';
  // Without the cast, a byte above 127 could be negative and index before the digits.
  result += digits[static_cast<uint8_t>(byte) >> 4];
  result += digits[static_cast<uint8_t>(byte) & 15];
}

template <class Keeps>
ZString Escape(const ZString& text, Keeps keeps) {
  std::string result;
  for (int i = 0; i < text.Length(); i++) {
    const char16_t c = text[i];
    // `keeps` may accept ASCII only, because the character is narrowed to one char.
    if (keeps(c)) {
      result += static_cast<char>(c);
    } else if (c <= 0xFF) {
      // U+00E9 becomes "%E9", while U+20AC takes the branch below and becomes "%E2%82%AC".
      AppendEscape(result, static_cast<char>(c));
    } else {
      // Both halves of a surrogate pair are converted together, since one half has no UTF-8 form;
      // `i` then skips the second.
      const bool pair = c >= 0xD800 && c < 0xDC00 && i + 1 < text.Length();
      for (char byte : text.Mid(i, pair ? 2 : 1).ToUTF8()) AppendEscape(result, byte);
      i += pair;
    }
  }
  return ZString::FromUTF8(result);
}

// Length of the scheme before "://"; -1 when there is none, as in "/go?to=http://elsewhere".
int FindSchemeEnd(const ZString& text) {
  const int end = text.FindNoCase("://");
  // In a real scheme the first slash is the one right after the colon. An earlier slash or
  // question mark means that "://" belongs to a path or query.
  return end >= 0 && (text.FindChar('/') < end || text.Mid(0, end).FindChar('?') >= 0) ? -1 : end;
}

/// The whole text when the character is not in it.
ZString Before(const ZString& text, char16_t character) {
  const int end = text.FindChar(character);
  return end < 0 ? text : text.Mid(0, end);
}

/// Resolves "." and ".." in the path, never above the root. The query stays as it is.
ZURL WithoutDotSegments(ZURL url) {
  const ZString path = Before(url.path, '?');
  ZString result;
  for (int start = 0; start < path.Length();) {
    // Each round skips the slash at `start`, so the path must begin with one. "/a/b/../c" grows to
    // "/a/b", falls back to "/a" and ends as "/a/c".
    const ZString segment = Before(path.Mid(start + 1), '/');
    start += segment.Length() + 1;
    const bool isDots = segment == "." || segment == "..";
    // At the root no slash is found, and the maximum turns -1 into an empty result.
    if (segment == "..") result = result.Mid(0, std::max(result.FindLastChar('/'), 0));
    if (!isDots) result += "/" + segment;
    // Dots at the end name a directory, so "/a/b/.." becomes "/a/".
    if (isDots && start == path.Length()) result += "/";
  }
  url.path = result + url.path.Mid(path.Length());
  return url;
}

}  // namespace

ZURL SplitURL(const ZString& address) {
  const int scheme = FindSchemeEnd(address);
  const ZString rest = scheme < 0 ? address : address.Mid(scheme + 3);
  const int slash = rest.FindChar('/');
  ZURL url{slash < 0 ? rest : rest.Mid(0, slash), slash < 0 ? ZString("/") : rest.Mid(slash)};
  if (const int colon = url.host.FindChar(':'); colon >= 0) {
    const int64_t port = StringToInteger(url.host.Mid(colon + 1));
    // A port outside 1 to 65535 leaves the default in place.
    if (port > 0 && port <= 0xFFFF) url.port = static_cast<uint16_t>(port);
    url.host = url.host.Mid(0, colon);
  }
  if (scheme >= 0) url.scheme = address.Mid(0, scheme);
  return url;
}

ZURL ResolveURL(const ZURL& from, const ZString& address) {
  // A place within the page is the reader's own affair.
  const ZString location = Before(address, '#');
  if (FindSchemeEnd(location) >= 0) return WithoutDotSegments(SplitURL(location));
  if (location.Mid(0, 2) == "//") return WithoutDotSegments(SplitURL(location.Mid(2)));
  ZURL url = from;
  if (location[0] == u'/') {
    url.path = location;
  } else {
    const ZString page = Before(from.path, '?');
    // From "/a/b?x=1", the link "?y=2" leads to "/a/b?y=2" and "c" to "/a/c".
    url.path = (location[0] == u'?' ? page : page.Mid(0, page.FindLastChar('/') + 1)) + location;
  }
  return WithoutDotSegments(url);
}

bool HasScheme(const ZString& text) {
  const int colon = text.FindChar(':');
  // Covers a missing colon, a leading one and a drive letter.
  if (colon < 2) return false;
  for (int i = 0; i < colon; i++)
    if (!IsLetterOrDigit(text[i]) && (i == 0 || (text[i] != '+' && text[i] != '-' && text[i] != '.'))) return false;
  return true;
}

ZString EncodeURL(const ZString& text) {
  return Escape(text, IsLetterOrDigit);
}

ZString EncodeURLPath(const ZString& text) {
  // "%" stays, so escapes already in the path are not escaped again.
  return Escape(text, [](char16_t c) { return c > 32 && c < 128; });
}

ZString EncodeFormValue(const ZString& text) {
  ZString result = text;
  // "%" has to go first; later it would turn the new "%26" into "%2526".
  result.ReplaceChar('%', "%25");
  result.ReplaceChar('&', "%26");
  result.ReplaceChar('+', "%2B");
  return result;
}

ZString EncodeMailText(const ZString& text) {
  std::string result;
  // Works on UTF-8 bytes throughout, so U+00E9 becomes "%C3%A9" here.
  for (char byte : text.ToUTF8()) {
    if (IsLetterOrDigit(static_cast<uint8_t>(byte)) || std::string_view("-._~@").find(byte) != std::string_view::npos)
      result += byte;
    else
      AppendEscape(result, byte);
  }
  return ZString::FromUTF8(result);
}
