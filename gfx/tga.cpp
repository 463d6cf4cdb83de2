#include <array>

#include "core/module/resource_container.h"
#include "gfx/damaged_file.h"
#include "gfx/image_files.h"

namespace {

int ReadWord(const uint8_t* bytes) {
  return bytes[0] | bytes[1] << 8;
}

/// A pixel of 8 (grey), 16, 24 or 32 bits.
ZColor DecodePixel(const uint8_t* bytes, int bits) {
  const auto fiveBits = [word = ReadWord(bytes)](int shift) {
    return static_cast<uint8_t>((word >> shift & 0x1F) << 3);
  };
  switch (bits) {
    case 8:
      return {bytes[0], bytes[0], bytes[0]};
    case 16:
      return {fiveBits(10), fiveBits(5), fiveBits(0), static_cast<uint8_t>(bytes[1] & 0x80)};
    case 24:
      return {bytes[2], bytes[1], bytes[0]};
    default:
      return {bytes[2], bytes[1], bytes[0], bytes[3]};
  }
}

/// The pixels of one file, one after the other.
class PixelReader {
 public:
  PixelReader(ZStream& stream, int bits) : stream(stream), bits(bits) {}

  /// All pixels are colours from this table from here on.
  void UseColorMap(const std::array<ZColor, 256>& colors) { colorMap = &colors; }

  void Read(ZColor* to, int64_t count) {
    const int size = bits / 8;
    for (int64_t piece; count > 0; count -= piece) {
      piece = std::min<int64_t>(count, 4096 / size);
      stream.ReadExact(buffer.data(), piece * size);
      for (int64_t i = 0; i < piece; ++i)
        *to++ = colorMap ? (*colorMap)[buffer[i]] : DecodePixel(&buffer[i * size], bits);
    }
  }

  /// Packets: a run of one pixel, or a number of different ones. What goes beyond the last pixel is cut.
  void ReadPackets(ZColor* to, int64_t count) {
    while (count > 0) {
      uint8_t header;
      stream.ReadExact(&header, 1);
      const int64_t length = std::min<int64_t>((header & 0x7F) + 1, count);
      if (header & 0x80) {
        Read(to, 1);
        std::fill_n(to, length, *to);
      } else {
        Read(to, length);
      }
      to += length;
      count -= length;
    }
  }

 private:
  ZStream& stream;
  const int bits;
  const std::array<ZColor, 256>* colorMap = nullptr;
  std::array<uint8_t, 4096 + 1> buffer{};  // one more for pixels of one byte, which are looked at as words
};

}  // namespace

ZBitmap ReadTGA(ZStream& stream) {
  std::array<uint8_t, 18> header;
  if (stream.Read(header.data(), header.size()) < static_cast<int64_t>(header.size()))
    ThrowInvalidFile("No TGA header present.");
  const bool hasColorMap = header[1] != 0, hasPackets = header[2] & 8, fromTop = header[17] & 0x20;
  const int colorCount = ReadWord(&header[5]), colorBits = header[7];
  const int width = ReadWord(&header[12]), height = ReadWord(&header[14]), bits = header[16];
  stream.Seek(header[0], ZSeekOrigin::Current);  // a text of the program that made the picture

  if (hasColorMap && (colorCount > 256 || (colorBits != 24 && colorBits != 32)))
    ThrowInvalidFile("Invalid TGA header.");
  if (width == 0 || height == 0 || width > INT16_MAX || height > INT16_MAX) return {};
  const bool knownDepth = bits == 8 || (!hasColorMap && (bits == 16 || bits == 24 || bits == 32));
  if (!knownDepth || int64_t{width} * height > MaxImagePixels) ThrowInvalidFile("Invalid TGA header.");

  PixelReader reader(stream, bits);
  std::array<ZColor, 256> colors{};
  if (hasColorMap) {
    PixelReader(stream, colorBits).Read(colors.data(), colorCount);
    reader.UseColorMap(colors);
  }
  ZBitmap bitmap(width, height);
  const int64_t count = int64_t{width} * height;
  if (hasPackets)
    reader.ReadPackets(bitmap.GetRow(0), count);
  else
    reader.Read(bitmap.GetRow(0), count);
  if (!fromTop) bitmap.FlipVertical();
  return bitmap;
}

ZBitmap ReadResourceImage(const ZResourceContainer& resources, const ZString& name) {
  ZMemoryStream stream = resources.OpenResource(name);
  return ReadTGA(stream);
}
