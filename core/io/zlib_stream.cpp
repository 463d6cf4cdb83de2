/*
 * Passes data through zlib on its way to or from another stream. Opening creates a Codec with the
 * zlib state and the direction; without one, services such as Read and Write fall back to the base
 * class, which throws. Writing takes the order open, Write, Finish, Close, whereas reading needs
 * no Finish. The position counts uncompressed bytes in both directions, and going beyond
 * LargestSize throws.
 */
#include "core/io/zlib_stream.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "core/base/exception.h"

namespace {

constexpr size_t BlockSize = 4096;

[[noreturn]] void ThrowInvalidContent(ZErrorCode code) {
  throw ZException(Translate("Source compressed stream has invalid content."), code);
}

}  // namespace

// The block holds compressed bytes: output for `other`, or input not yet inflated. zlib keeps a
// pointer to its z_stream, so a Codec must stay where it was initialized and cannot be copied.
struct ZZLibStream::Codec {
  ZStream& other;
  bool writing;
  bool ended = false;  // all compressed data is written, or read
  int64_t position = 0;
  // Zeros select zlib's default allocators and let the destructor run even when initializing
  // failed.
  z_stream state{};
  std::array<Bytef, BlockSize> block;

  Codec(ZStream& other, bool writing) : other(other), writing(writing) {}
  ~Codec() { writing ? deflateEnd(&state) : inflateEnd(&state); }
  Codec(const Codec&) = delete;
  Codec& operator=(const Codec&) = delete;

  void Deflate(int flush) {
    do {
      state.next_out = block.data();
      state.avail_out = BlockSize;
      deflate(&state, flush);
      if (state.avail_out < BlockSize) other.Write(block.data(), BlockSize - state.avail_out);
    } while (state.avail_out == 0);
  }
};

// Defined here because deleting the Codec needs its complete type.
ZZLibStream::ZZLibStream() = default;
ZZLibStream::~ZZLibStream() = default;

void ZZLibStream::OpenForWriting(ZStream& target, int quality) {
  Close();
  auto opened = std::make_unique<Codec>(target, true);
  // Quality 100 gives level 9 and 50 gives level 4; 10 and below give level 0, which stores
  // without compressing.
  if (deflateInit(&opened->state, std::clamp((quality - 1) / 10, 0, 9)) != Z_OK)
    throw ZException(Translate("Could not initialize deflating."), ZErrorCode::CannotOpen);
  codec = std::move(opened);
}

void ZZLibStream::OpenForReading(ZStream& source) {
  Close();
  auto opened = std::make_unique<Codec>(source, false);
  if (inflateInit(&opened->state) != Z_OK)
    throw ZException(Translate("Could not initialize inflating."), ZErrorCode::CannotOpen);
  codec = std::move(opened);
}

void ZZLibStream::Finish() {
  if (!codec || !codec->writing || codec->ended) return;
  codec->state.next_in = nullptr;
  codec->state.avail_in = 0;
  codec->Deflate(Z_FINISH);
  // Set only after the last block is written, so a failed write leaves the stream unfinished.
  codec->ended = true;
}

void ZZLibStream::Close() {
  // Throws before the Codec is released, so Finish can still be called. The destructor makes no
  // such check.
  if (codec && codec->writing && !codec->ended)
    throw ZException("ZLIB stream has not been terminated.", ZErrorCode::StreamData);
  codec.reset();
}

ZStream& ZZLibStream::GetSubstream() {
  return codec ? codec->other : ZStream::GetSubstream();
}

void ZZLibStream::Write(const void* data, int64_t count) {
  // The base class throws here, so what follows can rely on an open Codec.
  if (!codec || !codec->writing || codec->ended) ZStream::Write(data, count);
  // Compares with the room left, because a sum could overflow.
  if (count > LargestSize - codec->position)
    throw ZException(Translate("The data is too large to be compressed."), ZErrorCode::StreamData);
  auto bytes = static_cast<const Bytef*>(data);
  while (count > 0) {
    auto part = static_cast<uInt>(std::min<int64_t>(count, 1 << 30));
    // zlib declares its input without const but only reads it.
    codec->state.next_in = const_cast<Bytef*>(bytes);
    codec->state.avail_in = part;
    codec->Deflate(Z_NO_FLUSH);
    codec->position += part;
    bytes += part;
    count -= part;
  }
}

int64_t ZZLibStream::Read(void* data, int64_t count) {
  if (!codec || codec->writing) return ZStream::Read(data, count);
  if (count < 1 || codec->ended) return 0;
  z_stream& state = codec->state;
  auto wanted = static_cast<uInt>(std::min<int64_t>(count, 1 << 30));
  state.next_out = static_cast<Bytef*>(data);
  state.avail_out = wanted;
  while (state.avail_out > 0 && !codec->ended) {
    // Unused input stays in the block between calls, so the source is read only when it has run
    // out.
    if (state.avail_in == 0) {
      // Asks for a whole block, so the source may end up behind the end of the compressed data.
      int64_t received = codec->other.Read(codec->block.data(), BlockSize);
      // The source ended before zlib's end mark, so the data is cut off.
      if (received < 1) ThrowInvalidContent(ZErrorCode::General);
      state.next_in = codec->block.data();
      state.avail_in = static_cast<uInt>(received);
    }
    int result = inflate(&state, Z_SYNC_FLUSH);
    if (result == Z_STREAM_END)
      codec->ended = true;
    else if (result != Z_OK)
      ThrowInvalidContent(ZErrorCode::StreamData);
  }
  int64_t delivered = wanted - state.avail_out;
  codec->position += delivered;
  if (codec->position > LargestSize)
    throw ZException(Translate("Invalid file contents. ") + Translate("The compressed data is too large."),
                     ZErrorCode::StreamData);
  if (delivered == wanted && wanted < count)
    delivered += Read(static_cast<Bytef*>(data) + delivered, count - delivered);
  return delivered;
}

int64_t ZZLibStream::GetPosition() {
  return codec ? codec->position : ZStream::GetPosition();
}
bool ZZLibStream::IsEnd() {
  // When reading, this turns true only once inflate has met the end mark. After the last byte is
  // delivered it may still be false, and the next Read returns 0.
  return codec ? (codec->writing || codec->ended) : ZStream::IsEnd();
}
void ZZLibStream::Flush() {
  // Bytes that zlib still holds back are not forced out; they come with later writes or Finish.
  codec ? codec->other.Flush() : ZStream::Flush();
}
bool ZZLibStream::IsOpen() {
  return codec != nullptr;
}
