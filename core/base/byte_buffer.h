/*
 * Lets copies of a buffer share one vector until one of them is written to; a null pointer stands
 * for no bytes.
 */
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "core/base/sole_holder.h"

/// A reference-counted, copy-on-write byte buffer.
class ZByteBuffer {
 public:
  ZByteBuffer() = default;
  explicit ZByteBuffer(std::vector<uint8_t> bytes) : bytes(std::make_shared<std::vector<uint8_t>>(std::move(bytes))) {}

  int64_t Size() const { return bytes ? static_cast<int64_t>(bytes->size()) : 0; }
  const uint8_t* Data() const { return bytes ? bytes->data() : nullptr; }
  // Only borrows the bytes: writing to the buffer or destroying it can leave the view dangling.
  std::span<const uint8_t> View() const { return {Data(), static_cast<size_t>(Size())}; }

  /// The bytes for writing. Copies them first if they are shared.
  std::vector<uint8_t>& Writable() {
    if (!bytes)
      bytes = std::make_shared<std::vector<uint8_t>>();
    else if (!IsSoleHolder(bytes))
      bytes = std::make_shared<std::vector<uint8_t>>(*bytes);
    // By now this buffer is the only holder, so no other one sees the changes.
    return *bytes;
  }

 private:
  std::shared_ptr<std::vector<uint8_t>> bytes;
};
