/*
 * Reads and writes pictures as PNG with libpng's simplified interface. Both ways go through
 * memory: loading drains the stream into a buffer, lets libpng read the header, checks the size
 * and only then decodes into a new bitmap; saving encodes into a buffer big enough for the worst
 * case and passes on the part in use.
 */
#include <png.h>

#include "core/io/stream.h"
#include "gfx/damaged_file.h"
#include "gfx/image_files.h"

namespace {

/// libpng's record of one picture, which frees what hangs on it.
struct Png : png_image {
  Png() : png_image{} { version = PNG_IMAGE_VERSION; }
  ~Png() { png_image_free(this); }
  Png(const Png&) = delete;
  Png& operator=(const Png&) = delete;
};

[[noreturn]] void ThrowDamaged() {
  throw ZException(Translate("Error loading a PNG file."));
}

/// The rest of the stream, but not more than any picture that we read needs.
std::vector<uint8_t> ReadFile(ZStream& stream) {
  constexpr size_t Longest = MaxImagePixels * sizeof(ZColor) * 2, Piece = 1 << 16;
  std::vector<uint8_t> file;
  for (size_t length = 0;;) {
    file.resize(length + Piece);
    const int64_t count = stream.Read(file.data() + length, Piece);
    length += static_cast<size_t>(count);
    if (length > Longest) ThrowDamaged();
    if (count > 0) continue;
    file.resize(length);
    return file;
  }
}

}  // namespace

ZBitmap LoadPNG(ZStream& stream) {
  const std::vector<uint8_t> file = ReadFile(stream);
  Png png;
  if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) ThrowDamaged();
  // Has to come before the bitmap is allocated, as the header alone sets the size. In 32 bits,
  // 65536 x 65536 would wrap to 0 and pass.
  if (uint64_t{png.width} * png.height > MaxImagePixels) ThrowDamaged();
  png.format = PNG_FORMAT_BGRA;
  // Set after the header is read, because that step fills the record anew. Without the flag libpng
  // takes 16-bit values as linear.
  png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // unless they say otherwise
  ZBitmap bitmap(static_cast<int>(png.width), static_cast<int>(png.height));
  if (!png_image_finish_read(&png, nullptr, bitmap.GetRow(0), 0, nullptr)) ThrowDamaged();
  return bitmap;
}

void SavePNG(const ZBitmap& bitmap, ZStream& stream) {
  if (bitmap.IsEmpty()) throw ZException("Empty image cannot be saved to PNG.");
  Png png;
  png.width = static_cast<png_uint_32>(bitmap.GetWidth());
  png.height = static_cast<png_uint_32>(bitmap.GetHeight());
  png.format = PNG_FORMAT_BGRA;
  // An upper bound; the call below lowers length to the bytes written.
  png_alloc_size_t length = PNG_IMAGE_PNG_SIZE_MAX(png);
  std::vector<uint8_t> file(length);
  if (!png_image_write_to_memory(&png, file.data(), &length, 0, bitmap.GetRow(0), 0, nullptr)) ThrowDamaged();
  stream.Write(file.data(), static_cast<int64_t>(length));
}
