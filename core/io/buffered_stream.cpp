#include "core/io/buffered_stream.h"

#include <algorithm>
#include <utility>

#include "core/base/exception.h"
#include "core/io/stream.h"

ZStreamWriter::~ZStreamWriter() {
  try {
    Close();
  } catch (...) {
    // A destructor can't report it.
  }
}

void ZStreamWriter::Write(std::string_view bytes) {
  if (!target) throw ZException("The stream writer has been closed.", ZErrorCode::NotOpen);
  while (!bytes.empty()) {
    if (fill == Capacity) Flush();
    if (!buffer) buffer = std::make_unique<std::array<char, Capacity>>();
    const size_t count = bytes.copy(buffer->data() + fill, Capacity - fill);
    fill += count;
    bytes.remove_prefix(count);
  }
}

void ZStreamWriter::Flush() {
  const size_t count = std::exchange(fill, 0);
  if (count > 0) target->Write(buffer->data(), static_cast<int64_t>(count));
}

void ZStreamWriter::Close() {
  if (target) Flush();
  target = nullptr;
}

void ZStreamWriter::ReleaseBuffer() {
  const auto released = std::move(buffer);
  const size_t count = std::exchange(fill, 0);
  if (count > 0) target->Write(released->data(), static_cast<int64_t>(count));
}

bool ZStreamReader::Read(char* bytes, size_t count) {
  while (fill - position < count) {
    // What is left moves to the front, so that a unit may lie across two reads.
    std::copy(buffer.begin() + position, buffer.begin() + fill, buffer.begin());
    fill -= std::exchange(position, 0);
    const int64_t received = source.Read(buffer.data() + fill, static_cast<int64_t>(buffer.size() - fill));
    if (received < 1) {
      fill = 0;
      return false;
    }
    fill += static_cast<size_t>(received);
  }
  std::copy_n(buffer.begin() + position, count, bytes);
  position += count;
  return true;
}
