/*
 * Speaks HTTP/1.0 over the socket stream it derives from, one request per connection. OpenGet or
 * OpenPost stores the fields and connects, SendRequest writes the request and reads the reply's
 * header, and Read then delivers the body. Header and body both draw on the buffer that Fill
 * refills, so body bytes that arrive together with the header are not lost. A redirect runs the
 * same cycle again on a new connection.
 */
#include "core/net/http_stream.h"

#include <charconv>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"

namespace {

[[noreturn]] void Fail(const char* message) {
  throw ZException(Translate(message), ZErrorCode::HTTP);
}

template <class Encode>
ZString Join(const ZHTTPStream::Fields& fields, Encode encode) {
  ZString result;
  for (const auto& field : fields) {
    // Comparing addresses finds the first field, which gets no separator: "cmd=check&id=2".
    if (&field != &fields.front()) result += "&";
    result += field.name + "=" + encode(field.value);
  }
  return result;
}

ZString Trimmed(ZString text) {
  text.Trim();
  return text;
}

}  // namespace

void ZHTTPStream::OpenGet(const ZURL& page, const Fields& fields) {
  isPost = false;
  query = Join(fields, EncodeURL);
  Start(page);
}

void ZHTTPStream::OpenPost(const ZURL& page, const Fields& fields) {
  isPost = true;
  // Kept as UTF-8 bytes because Content-Length counts bytes, not characters.
  body = Join(fields, EncodeFormValue).ToUTF8();
  Start(page);
}

void ZHTTPStream::Start(const ZURL& page) {
  // Reset before anything can throw, so that a failed start doesn't show the status of an earlier
  // request.
  status = -1;
  SetTarget(page);
  Open(target.host, target.port);
}

/// What was meant to be encrypted must not go out in the clear.
void ZHTTPStream::SetTarget(ZURL page) {
  if (!EqualNoCase(page.scheme, "http"))
    throw ZException(
        Format(Translate("Only servers with http:// can be reached, not {0}://{1}."), page.scheme, page.host),
        ZErrorCode::HTTP);
  target = std::move(page);
}

bool ZHTTPStream::SendRequest(int redirects) {
  for (;; redirects--) {
    WriteRequest();
    ReadReplyHeader();
    // With one redirect allowed, a first 302 is followed and a second one is returned as false.
    // While redirects remain, a 3xx reply without a Location header throws in GetHeader. A POST is
    // sent again as a POST with the same body.
    if (redirects <= 0 || status / 100 != 3) return status / 100 == 2;
    SetTarget(ResolveURL(target, GetHeader("Location")));
    query.Clear();  // the new address has its own
    Connect(target.host, target.port);
  }
}

void ZHTTPStream::WriteRequest() {
  ZString header = isPost ? "POST " : "GET ";
  header += EncodeURLPath(target.path);
  if (!isPost && !query.IsEmpty()) header += "?" + query;
  // Version 1.0 keeps the server from sending the body in chunks, which Read could not take apart.
  // The end of the connection can then mark the end of the body.
  header += " HTTP/1.0\r\n";
  if (isPost) {
    header += "Content-Type: application/x-www-form-urlencoded\r\n";
    header += Format("Content-Length: {0}\r\n", static_cast<uint64_t>(body.size()));
  }
  header += Format("Host: {0}:{1}\r\nConnection: Close\r\n\r\n", target.host, static_cast<int>(target.port));
  WriteString(header);
  if (isPost) Write(body.data(), static_cast<int64_t>(body.size()));
}

void ZHTTPStream::ReadReplyHeader() {
  // Whatever is left of a redirect's reply belongs to the old connection and must not be read as
  // part of the new header.
  received.clear();
  next = 0;
  headers.clear();
  announcedSize.reset();
  headerSize = bodyRead = 0;

  ZString line;
  if (!ReadHeaderLine(line)) Fail("Invalid HTTP reply header.");
  const int blank = line.FindChar(' ');
  if (blank < 0) Fail("Invalid HTTP reply header line.");
  // In "HTTP/1.1 200 OK" the blank is at 8, so the status is the three characters from 9 on, and
  // the reason is what follows from 12, trimmed to "OK".
  status = static_cast<int>(StringToInteger(line.Mid(blank + 1, 3)));
  reason = Trimmed(line.Mid(blank + 4));

  for (;;) {
    if (!ReadHeaderLine(line)) Fail("ZHTTPStream reading HTTP reply header.");
    if (line.IsEmpty()) return;
    const int colon = line.FindChar(':');
    if (colon < 0) Fail("ZHTTPStream invalid HTTP reply header line.");
    const Field& header = headers.emplace_back(Field{Trimmed(line.Mid(0, colon)), Trimmed(line.Mid(colon + 1))});
    if (!EqualNoCase(header.name, "Content-length")) continue;
    const std::string value = header.value.ToUTF8();
    int64_t size = -1;
    // Without leading digits, or when the number overflows, from_chars leaves `size` at -1.
    std::from_chars(value.data(), value.data() + value.size(), size);
    if (size >= 0) announcedSize = size;  // one that is negative or does not fit is none
  }
}

bool ZHTTPStream::ReadHeaderLine(ZString& line) {
  std::string bytes;
  for (;;) {
    // A last line without a line break still counts when the connection ends. Only an end with no
    // bytes at all gives false, so a header that lacks its closing empty line fails in
    // ReadReplyHeader.
    if (!Fill()) {
      line = ZString::FromUTF8(bytes);
      return !bytes.empty();
    }
    const char byte = received[next++];
    // Counts over all lines of one reply, line breaks included, so many short lines are limited as
    // well as a single endless one.
    if (++headerSize > MaximumHeader) Fail("Invalid HTTP reply header.");
    if (byte == '\n') break;
    if (byte != '\r') bytes += byte;
  }
  line = ZString::FromUTF8(bytes);
  return true;
}

bool ZHTTPStream::Fill() {
  if (next < received.size()) return true;
  char block[4096];  // not `received` itself, whose unfilled bytes would count as data after a failure
  received.assign(block, static_cast<size_t>(ReadSome(block, sizeof block)));
  next = 0;
  return !received.empty();
}

ZString ZHTTPStream::GetHeader(const ZString& name) const {
  for (const Field& header : headers)
    if (EqualNoCase(header.name, name)) return header.value;
  Fail("Requested HTTP header not found.");
}

int64_t ZHTTPStream::Read(void* data, int64_t count) {
  // Stops at the announced end rather than waiting for the server to close. Of 5000 announced
  // bytes, reads of 4096 give 4096, then 904, then 0.
  if (announcedSize) count = std::min(count, *announcedSize - bodyRead);
  int64_t done = 0;
  while (done < count) {
    if (!Fill()) {
      // Without an announced size the end of the connection is the normal end of the body.
      if (announcedSize) Fail("The server did not send its whole reply.");
      break;
    }
    const size_t piece = std::min(received.size() - next, static_cast<size_t>(count - done));
    std::memcpy(static_cast<char*>(data) + done, received.data() + next, piece);
    next += piece;
    done += static_cast<int64_t>(piece);
    bodyRead += static_cast<int64_t>(piece);
    // The limit holds for the whole body, not for one call, and also stops a reply that announced
    // no size.
    if (bodyRead > MaximumBody) Fail("The reply of the server is too large.");
  }
  return done;
}
