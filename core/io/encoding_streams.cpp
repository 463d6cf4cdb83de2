// Documents in streams. These members lie here, since streams build on texts and not the other way round.

#include "core/base/exception.h"
#include "core/io/buffered_stream.h"
#include "core/io/stream.h"
#include "core/text/encoding.h"

void ZEncoding::WriteHeader(ZStream& stream) const {
  const std::string_view header = GetHeader();
  if (!header.empty()) stream.Write(header.data(), static_cast<int64_t>(header.size()));
}

void ZEncoding::ReadHeader(ZStream& stream) const {
  std::string header(GetHeader());
  if (header.empty()) return;
  stream.ReadExact(header.data(), static_cast<int64_t>(header.size()));
  if (header != GetHeader()) throw ZException(Translate("Invalid UTF8 header."), ZErrorCode::StreamData);
}

void ZEncoding::Write(ZStreamWriter& writer, const ZString& text) const {
  std::string bytes;
  if (kind == Kind::ASCII)
    for (const char16_t c : text.ToWide()) bytes += static_cast<char>(c);
  else
    bytes = Encode(text);
  writer.Write(bytes);
}

void ZEncoding::WriteLine(ZStreamWriter& writer, const ZString& text) const {
  Write(writer, text + "\n");
}

bool ZEncoding::ReadLine(ZStreamReader& reader, ZString& text) const {
  // Line ends are found before decoding: in all these encodings but UTF-16 such a byte is never part of a character.
  const size_t width = kind == Kind::UTF16 ? 2 : 1;
  std::string line;
  for (char unit[2] = {}; reader.Read(unit, width);) {
    const bool isControl = unit[1] == 0;
    if (isControl && unit[0] == '\r') continue;
    if (isControl && (unit[0] == '\n' || unit[0] == 0)) {
      text = Decode(line);
      return true;
    }
    line.append(unit, width);
  }
  text = Decode(line);
  return !text.IsEmpty();
}
