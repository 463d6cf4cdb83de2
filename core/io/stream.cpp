/*
 * Supplies the default behaviour of byte streams. Services that need a real source or target throw
 * until a derived class overrides them, and the rest is built on those. A stream that overrides
 * Read alone can thus already deliver lines, texts and its whole remaining content, and skip
 * forward from where it is. These helpers take a short or empty Read for the end of the data, so
 * an override must not deliver less before that.
 */
#include "core/io/stream.h"

#include <algorithm>
#include <array>

#include "core/base/exception.h"
#include "core/text/formatter.h"

namespace {

// Being noreturn, it lets the defaults below go without a return value.
[[noreturn]] void RefuseService(const char* service) {
  throw ZException(Format(Translate("Service \"{0}\" is not implemented."), service), ZErrorCode::NotImplemented);
}

}  // namespace

ZStream& ZStream::GetSubstream() {
  RefuseService("return substream");
}
void ZStream::Write(const void*, int64_t) {
  RefuseService("write to stream");
}
int64_t ZStream::Read(void*, int64_t) {
  RefuseService("read from stream");
}
int64_t ZStream::GetPosition() {
  RefuseService("get stream position");
}
int64_t ZStream::GetSize() {
  RefuseService("stream size detection");
}
bool ZStream::IsEnd() {
  RefuseService("end of stream test");
}
void ZStream::Flush() {
  RefuseService("flush stream");
}
void ZStream::Truncate() {
  RefuseService("truncate stream");
}

ZStream::LineStatus ZStream::ReadLine(char* buffer, int capacity) {
  auto status = LineStatus::AtEnd;
  for (; capacity > 1; capacity--) {
    char byte;
    do {
      if (Read(&byte, 1) < 1) {
        *buffer = 0;
        return status;
      }
    } while (byte == '\r');
    if (byte == 0 || byte == '\n') {
      *buffer = 0;
      return LineStatus::Line;
    }
    *buffer++ = byte;
    // One stored byte is enough to make a line, so a last line without a line feed is not lost.
    status = LineStatus::Line;
  }
  *buffer = 0;
  // With capacity 4, "abc" and a line feed fill the buffer before the line feed is read. The next
  // call then returns an empty Line, which completes this one.
  return LineStatus::BufferFull;
}

void ZStream::Seek(int64_t offset, ZSeekOrigin origin) {
  int64_t distance = offset;
  switch (origin) {
    case ZSeekOrigin::Begin:
      distance -= GetPosition();
      break;
    case ZSeekOrigin::Current:
      break;
    case ZSeekOrigin::End:
      // Size 200, position 100 and offset -20 give a distance of 80.
      distance += GetSize() - GetPosition();
      break;
    default:
      throw ZException("Invalid seek origin.", ZErrorCode::InvalidArgument);
  }
  // Bytes already read cannot be fetched again, so only a stream with its own Seek can go back.
  if (distance < 0) RefuseService("backward seek in a stream");
  std::array<uint8_t, 1024> skipped;
  while (distance > 0) {
    int64_t count = std::min<int64_t>(distance, skipped.size());
    // A target behind the end stops there without an error.
    if (Read(skipped.data(), count) < count) return;
    distance -= count;
  }
}

void ZStream::WritePadding(int64_t count) {
  static constexpr std::array<uint8_t, 1024> zeros{};
  // 2500 is written as 1024, 1024 and 452 bytes; the count then drops below 0, which ends the
  // loop.
  for (; count > 0; count -= zeros.size()) Write(zeros.data(), std::min<int64_t>(count, zeros.size()));
}

void ZStream::WriteString(const ZString& text) {
  std::string bytes = text.ToUTF8();
  Write(bytes.data(), static_cast<int64_t>(bytes.size()));
}

void ZStream::WriteLine(const ZString& text) {
  WriteString(text);
  Write("\n", 1);
}

void ZStream::ReadExact(void* data, int64_t count) {
  if (Read(data, count) < count)
    throw ZException(Translate("Could not read required data from stream."), ZErrorCode::StreamData);
}

bool ZStream::ReadTextLine(ZString& result) {
  std::string line;
  char piece[256];
  LineStatus status;
  do {
    status = ReadLine(piece, sizeof piece);
    line += piece;
  } while (status == LineStatus::BufferFull);
  // Decoded only once all pieces are joined, since a piece may end in the middle of a UTF-8
  // character.
  result = ZString::FromUTF8(line);
  // Text that exactly filled the last piece is followed by AtEnd, yet it is still a line.
  return status != LineStatus::AtEnd || !line.empty();
}

ZString ZStream::ReadLineRequired() {
  ZString line;
  if (!ReadTextLine(line)) throw ZException(Translate("Could not load a line from stream."), ZErrorCode::StreamData);
  return line;
}

std::string ZStream::ReadRest() {
  std::string bytes;
  // Blocks double from 4 KiB up to 1 MiB, so short rests stay cheap and long ones need few reads.
  for (size_t block = 4096;; block = std::min<size_t>(block * 2, 1 << 20)) {
    size_t size = bytes.size();
    bytes.resize(size + block);
    int64_t count = Read(bytes.data() + size, static_cast<int64_t>(block));
    // Cuts off the part of the block that Read did not fill.
    bytes.resize(size + static_cast<size_t>(std::max<int64_t>(count, 0)));
    if (count < 1) return bytes;
  }
}

ZString ZStream::ReadAllText() {
  std::string bytes = ReadRest();
  // Must come before the erasing, which would drop the 0 bytes and join their lines.
  std::replace(bytes.begin(), bytes.end(), '\0', '\n');
  // With a signed char the bytes of non-ASCII characters would be negative and be erased too.
  std::erase_if(bytes, [](unsigned char c) { return c < 32 && c != '\n' && c != '\t'; });
  return ZString::FromUTF8(bytes);
}

void ZStream::CopyTo(ZStream& target) {
  std::array<uint8_t, 4096> block;
  int64_t count;
  while ((count = Read(block.data(), block.size())) > 0) target.Write(block.data(), count);
}

void SwapByteOrder(std::span<uint8_t> bytes, int width) {
  if (width < 2 || width > 4) return;
  for (; std::ssize(bytes) >= width; bytes = bytes.subspan(width)) std::ranges::reverse(bytes.first(width));
}
