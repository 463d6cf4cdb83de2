/*
 * Loads coverage masks from a stream and turns them into bitmaps of one colour. ReadAlphaMask
 * takes the stream strictly in file order, so a read more or less shifts all that follows; the
 * terminator shows that the squares were read in step.
 */
#include "gfx/alpha_mask.h"

#include <array>

#include "core/io/stream.h"
#include "gfx/damaged_file.h"
#include "gfx/image_files.h"
#include "gfx/span_ops.h"

namespace {

uint32_t ReadNumber(ZStream& stream) {
  std::array<uint8_t, 4> bytes;
  stream.ReadExact(bytes.data(), bytes.size());
  // The lowest byte comes first. The last one is widened before its shift, since 128 << 24 does
  // not fit an int.
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t{bytes[3]} << 24;
}

}  // namespace

// Width, height, 12 bytes that only repeat them, then squares of 16 pixels, row by row: 0 and the coverage of the whole
// square, or 1 and that of each pixel. "MASK" ends it.
ZAlphaMask ReadAlphaMask(ZStream& stream) {
  constexpr int Square = 16;
  const uint32_t width = ReadNumber(stream), height = ReadNumber(stream);
  for (int i = 0; i < 3; ++i) ReadNumber(stream);
  // The product needs 64 bits: 65536 x 65536 is 0 in 32. When one side is 0 it says nothing of the
  // other, so the longer side is tested too.
  if (uint64_t{width} * height > MaxImagePixels || std::max(width, height) > MaxImagePixels)
    ThrowInvalidFile("Invalid sector state.");

  ZAlphaMask mask(static_cast<int>(width), static_cast<int>(height));
  for (int top = 0; top < mask.GetHeight(); top += Square) {
    for (int left = 0; left < mask.GetWidth(); left += Square) {
      std::array<uint8_t, Square * Square> square;
      const uint32_t state = ReadNumber(stream);
      if (state == 0)
        square.fill(static_cast<uint8_t>(ReadNumber(stream)));
      else if (state == 1)
        stream.ReadExact(square.data(), square.size());
      else
        ThrowInvalidFile("Invalid sector state.");
      // Squares at the right and bottom edges are stored whole but copied in part: at a width of
      // 20, the second one gives 4 columns.
      const int columns = std::min(Square, mask.GetWidth() - left), rows = std::min(Square, mask.GetHeight() - top);
      for (int y = 0; y < rows; ++y) std::copy_n(&square[y * Square], columns, mask.GetRow(top + y) + left);
    }
  }
  if (ReadNumber(stream) != 0x4B53414D) ThrowInvalidFile("No alpha mask terminator found.");
  return mask;
}

ZBitmap AlphaMaskToBitmap(const ZAlphaMask& mask, ZColor color) {
  ZBitmap bitmap(mask.GetWidth(), mask.GetHeight());
  for (int y = 0; y < bitmap.GetHeight(); ++y)
    std::transform(mask.GetRow(y), mask.GetRow(y) + mask.GetWidth(), bitmap.GetRow(y), [color](uint8_t coverage) {
      return ZColor(color.red, color.green, color.blue, static_cast<uint8_t>(GetWeight(color.alpha, coverage)));
    });
  return bitmap;
}
