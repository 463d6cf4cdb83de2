/*
 * Reads and writes bytes through a view that lies either on the stream's own buffer or on memory
 * lent by the caller. Reading only moves the position along the view. Writing first brings the
 * bytes into the buffer, changes them there and points the view at them again. The position stays
 * between 0 and the size, which the subtractions in Read and Write rely on.
 */
#include "core/io/memory_stream.h"

#include <algorithm>
#include <cstring>

#include "core/base/exception.h"

void ZMemoryStream::Reset() {
  SetBuffer({});
}

void ZMemoryStream::SetData(const void* data, int64_t size) {
  Reset();
  if (data && size > 0) bytes = {static_cast<const uint8_t*>(data), static_cast<size_t>(size)};
}

void ZMemoryStream::SetBuffer(ZByteBuffer newBuffer) {
  buffer = std::move(newBuffer);
  bytes = buffer.View();
  position = 0;
}

ZByteBuffer ZMemoryStream::GetBuffer() const {
  if (bytes.data() == buffer.Data()) return buffer;
  return ZByteBuffer(std::vector<uint8_t>(bytes.begin(), bytes.end()));
}

std::vector<uint8_t>& ZMemoryStream::Own() {
  if (bytes.data() != buffer.Data()) buffer = GetBuffer();
  return buffer.Writable();
}

void ZMemoryStream::Write(const void* data, int64_t count) {
  if (count < 1) return;
  auto source = static_cast<const uint8_t*>(data);
  try {
    std::vector<uint8_t>& target = Own();
    // Own may have moved the bytes, so the view follows before the insert below can throw.
    bytes = target;
    // With 10 bytes, position 8 and count 5, two bytes are overwritten and three appended.
    int64_t inside = std::min(count, static_cast<int64_t>(target.size()) - position);
    std::copy_n(source, inside, target.begin() + position);
    target.insert(target.end(), source + inside, source + count);
    bytes = target;
  } catch (const std::exception&) {
    throw ZException(Translate("Out of memory."));
  }
  position += count;
}

int64_t ZMemoryStream::Read(void* data, int64_t count) {
  count = std::clamp<int64_t>(count, 0, GetSize() - position);
  if (count > 0) std::memcpy(data, bytes.data() + position, static_cast<size_t>(count));
  position += count;
  return count;
}

ZStream::LineStatus ZMemoryStream::ReadLine(char* buffer, int capacity) {
  auto status = IsEnd() ? LineStatus::AtEnd : LineStatus::BufferFull;
  while (status == LineStatus::BufferFull && capacity > 1) {
    // The end of the data acts as a line feed, so a last line without one still counts.
    const char byte = IsEnd() ? '\n' : static_cast<char>(bytes[static_cast<size_t>(position++)]);
    if (byte == '\n') {
      status = LineStatus::Line;
    } else if (byte != '\r') {
      *buffer++ = byte;
      capacity--;
    }
  }
  *buffer = 0;
  return status;
}

void ZMemoryStream::Seek(int64_t offset, ZSeekOrigin origin) {
  int64_t from = 0;
  switch (origin) {
    case ZSeekOrigin::Begin:
      break;
    case ZSeekOrigin::Current:
      from = position;
      break;
    case ZSeekOrigin::End:
      from = GetSize();
      break;
    default:
      throw ZException("Invalid seek origin.", ZErrorCode::InvalidArgument);
  }
  // Clamping the offset instead of the sum keeps huge offsets from overflowing.
  position = from + std::clamp(offset, -from, GetSize() - from);
}
