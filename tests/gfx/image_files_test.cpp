/*
 * Checks the readers of PNG, TGA and alpha mask files and the PNG writer against files built in
 * memory. MakePNG lets libpng write a file, while MakeTGA and the mask test lay out the bytes by
 * hand. The bytes go through StreamOf to a reader, and the test compares either the pixels or, by
 * way of ErrorOf, the message. Damaged variants are made from a valid file or header, so that a
 * refusal can be traced to what was changed.
 */
#include "gfx/image_files.h"

#include <gtest/gtest.h>
#include <png.h>

#include "core/base/exception.h"
#include "core/io/memory_stream.h"
#include "gfx/alpha_mask.h"

namespace {

using Bytes = std::vector<uint8_t>;

ZMemoryStream StreamOf(const Bytes& bytes) {
  return ZMemoryStream(ZByteBuffer(bytes));
}

/// The message, with the code of damaged data.
template <class Read>
std::string ErrorOf(Read&& read, const Bytes& bytes) {
  // What `read` returns is dropped, so a reader function can be passed as it is. An empty string
  // means that nothing was thrown.
  try {
    ZMemoryStream stream = StreamOf(bytes);
    read(stream);
  } catch (const ZException& exception) {
    return exception.message.ToUTF8() + (exception.code == ZErrorCode::StreamData ? " (256)" : "");
  }
  return "";
}

/// A file of any form that the format knows. Each row holds its samples as the file does.
Bytes MakePNG(int width, int height, int depth, int type, bool interlaced, const std::vector<Bytes>& rows) {
  Bytes file;
  // No error handlers are given, so libpng aborts the program on an error; the arguments have to
  // form a valid image.
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  png_set_write_fn(
      png, &file,
      [](png_structp png, png_bytep data, size_t size) {
        // libpng hands back the pointer to `file` that was registered with the callback, and the
        // output is appended piece by piece.
        auto& file = *static_cast<Bytes*>(png_get_io_ptr(png));
        file.insert(file.end(), data, data + size);
      },
      nullptr);
  png_set_IHDR(png, info, width, height, depth, type, interlaced, 0, 0);
  const png_color palette[] = {{10, 20, 30}, {40, 50, 60}, {70, 80, 90}, {1, 2, 3}};
  // Only the first two palette entries get an alpha; the others count as opaque.
  const png_byte alphas[] = {0, 128};
  if (type == PNG_COLOR_TYPE_PALETTE) {
    png_set_PLTE(png, info, palette, 4);
    png_set_tRNS(png, info, alphas, 2, nullptr);
  }
  png_write_info(png, info);
  std::vector<png_bytep> pointers;
  for (const Bytes& row : rows) pointers.push_back(const_cast<png_bytep>(row.data()));
  // libpng reads as many row pointers as the image is high, so `rows` needs `height` entries, each
  // with a full row of packed samples. For an interlaced file it goes over the same rows in
  // several passes.
  png_write_image(png, pointers.data());
  png_write_end(png, nullptr);
  png_destroy_write_struct(&png, &info);
  return file;
}

std::vector<ZColor> PixelsOf(const Bytes& file) {
  ZMemoryStream stream = StreamOf(file);
  return LoadPNG(stream).GetPixels();
}

TEST(PNG, IsReadInAllItsForms) {
  using Pixels = std::vector<ZColor>;
  EXPECT_EQ(PixelsOf(MakePNG(2, 1, 8, PNG_COLOR_TYPE_RGB, false, {{1, 2, 3, 4, 5, 6}})),
            (Pixels{ZColor(1, 2, 3), ZColor(4, 5, 6)}));
  EXPECT_EQ(PixelsOf(MakePNG(1, 2, 8, PNG_COLOR_TYPE_RGBA, true, {{1, 2, 3, 0}, {4, 5, 6, 7}})),
            (Pixels{ZColor(1, 2, 3, 0), ZColor(4, 5, 6, 7)}));
  // Four samples of two bits share one byte and are spread over the full range: 0, 1, 2 and 3
  // times 85.
  EXPECT_EQ(PixelsOf(MakePNG(4, 1, 2, PNG_COLOR_TYPE_GRAY, false, {{0b00'01'10'11}})),
            (Pixels{ZColor(0, 0, 0), ZColor(85, 85, 85), ZColor(170, 170, 170), ZColor(255, 255, 255)}));
  EXPECT_EQ(PixelsOf(MakePNG(1, 1, 8, PNG_COLOR_TYPE_GRAY_ALPHA, false, {{9, 8}})), (Pixels{ZColor(9, 9, 9, 8)}));
  // The indices are 0, 1 and 2; the last two bits only fill up the byte.
  EXPECT_EQ(PixelsOf(MakePNG(3, 1, 2, PNG_COLOR_TYPE_PALETTE, true, {{0b00'01'10'00}})),
            (Pixels{ZColor(10, 20, 30, 0), ZColor(40, 50, 60, 128), ZColor(70, 80, 90)}));
  // Both bytes of each 16-bit sample are equal, so cutting off the low byte and scaling give the
  // same value.
  EXPECT_EQ(PixelsOf(MakePNG(1, 1, 16, PNG_COLOR_TYPE_RGB, false, {{77, 77, 0, 0, 200, 200}})),
            (Pixels{ZColor(77, 0, 200)}));
}

TEST(PNG, ComesBackAsItWasSaved) {
  ZBitmap bitmap(37, 5);
  // Alpha varies as well. The first pixel is blue with alpha 0, so the colour of a transparent
  // pixel has to survive too.
  for (size_t i = 0; i < bitmap.GetPixels().size(); ++i) bitmap.GetPixels()[i] = ZColor(i, i * 3, 255 - i, i * 7);
  ZMemoryStream stream;
  SavePNG(bitmap, stream);
  // Saving leaves the stream at its end, and loading starts from the current position.
  stream.Seek(0);
  const ZBitmap loaded = LoadPNG(stream);
  EXPECT_EQ(loaded.GetSize(), bitmap.GetSize());
  EXPECT_EQ(loaded.GetPixels(), bitmap.GetPixels());
  EXPECT_EQ(ErrorOf([](ZStream& stream) { SavePNG(ZBitmap(), stream); }, {}), "Empty image cannot be saved to PNG.");
}

TEST(PNG, RefusesDamagedAndHugeFiles) {
  const Bytes file = MakePNG(2, 2, 8, PNG_COLOR_TYPE_RGB, false, {{1, 2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}});
  const std::string error = "Error loading a PNG file.";
  // The closing IEND chunk is 12 bytes long, so every length tried here cuts off at least one byte
  // before it.
  for (size_t length = 0; length + 12 < file.size(); ++length)  // the end mark may be missing
    EXPECT_EQ(ErrorOf(LoadPNG, Bytes(file.begin(), file.begin() + length)), error) << length;
  // The signature takes 8 bytes and the IHDR chunk 25: length, type, 13 bytes of data and a
  // checksum. Flipping bits in any of these 33 bytes must be noticed.
  for (size_t i = 0; i < 33; ++i) {
    Bytes damaged = file;
    damaged[i] ^= 0x41;
    EXPECT_EQ(ErrorOf(LoadPNG, damaged), error) << i;
  }
  // 4001 x 4000 is 16,004,000 pixels. One bit per pixel keeps the file small; 4001 bits need 501
  // bytes a row.
  EXPECT_EQ(ErrorOf(LoadPNG, MakePNG(4001, 4000, 1, PNG_COLOR_TYPE_GRAY, false, std::vector<Bytes>(4000, Bytes(501)))),
            error);
}

/// `type`: 2 is plain, 10 in packets. `depth` is that of the pixels, `mapDepth` that of a colour map.
Bytes MakeTGA(int type, int width, int height, int depth, Bytes data, int descriptor = 0x20, int colors = 0,
              int mapDepth = 0) {
  // The 18 bytes of the header, with the low byte of a number first. `data` starts with the colour
  // map, if there is one, and goes on with the pixels. The descriptor 0x20 means that the top row
  // comes first.
  Bytes file = {0,
                uint8_t(mapDepth != 0),
                uint8_t(type),
                0,
                0,
                uint8_t(colors),
                uint8_t(colors >> 8),
                uint8_t(mapDepth),
                0,
                0,
                0,
                0,
                uint8_t(width),
                uint8_t(width >> 8),
                uint8_t(height),
                uint8_t(height >> 8),
                uint8_t(depth),
                uint8_t(descriptor)};
  file.insert(file.end(), data.begin(), data.end());
  return file;
}

std::vector<ZColor> TGAPixels(const Bytes& file) {
  ZMemoryStream stream = StreamOf(file);
  return ReadTGA(stream).GetPixels();
}

TEST(TGA, IsReadInAllItsForms) {
  using Pixels = std::vector<ZColor>;
  // The file stores blue, green, red, so the bytes 1, 2, 3 become the colour (3, 2, 1).
  const ZColor a(3, 2, 1), b(6, 5, 4);
  EXPECT_EQ(TGAPixels(MakeTGA(2, 1, 2, 24, {1, 2, 3, 4, 5, 6})), (Pixels{a, b}));
  // Without 0x20 the rows are stored from the bottom up, which swaps the two pixels.
  EXPECT_EQ(TGAPixels(MakeTGA(2, 1, 2, 24, {1, 2, 3, 4, 5, 6}, 0)), (Pixels{b, a}));
  // Five bits of 31 become 31 * 8 = 248, and the top bit gives an alpha of 128 or 0.
  EXPECT_EQ(TGAPixels(MakeTGA(2, 2, 1, 16, {0xFF, 0xFF, 0xFF, 0x7F})),
            (Pixels{ZColor(248, 248, 248, 128), ZColor(248, 248, 248, 0)}));
  EXPECT_EQ(TGAPixels(MakeTGA(3, 2, 1, 8, {7, 9})), (Pixels{ZColor(7, 7, 7), ZColor(9, 9, 9)}));
  // 0x01 announces two single pixels, 0x87 a run of eight. Only three pixels are left by then, so
  // the run is cut short.
  EXPECT_EQ(TGAPixels(MakeTGA(10, 5, 1, 32, {0x01, 1, 2, 3, 255, 4, 5, 6, 255, 0x87, 1, 2, 3, 255})),
            (Pixels{a, b, a, a, a}));
  // The map has two colours, so index 2 lies outside it and gives a transparent pixel.
  EXPECT_EQ(TGAPixels(MakeTGA(1, 3, 1, 8, {1, 2, 3, 4, 5, 6, 1, 0, 2}, 0x20, 2, 24)),
            (Pixels{b, a, ZColor(0, 0, 0, 0)}));
  EXPECT_EQ(TGAPixels(MakeTGA(9, 3, 1, 8, {1, 2, 3, 9, 0x82, 0}, 0x20, 1, 32)),
            (Pixels{ZColor(3, 2, 1, 9), ZColor(3, 2, 1, 9), ZColor(3, 2, 1, 9)}));
  EXPECT_EQ(TGAPixels(MakeTGA(2, 0, 5, 24, {})), Pixels());
  // A width with its top bit set counts as empty, like a width of 0.
  EXPECT_EQ(TGAPixels(MakeTGA(2, 0x8000, 5, 24, {})), Pixels());
}

TEST(TGA, RefusesDamagedAndHugeFiles) {
  const std::string invalid = "Invalid file contents. Invalid TGA header. (256)";
  // One byte less than a header.
  EXPECT_EQ(ErrorOf(ReadTGA, Bytes(17)), "Invalid file contents. No TGA header present. (256)");
  // 257 entries of 3 bytes and one index need 772 bytes. The 900 given are enough, so it is the
  // header that is refused and not a lack of data.
  EXPECT_EQ(ErrorOf(ReadTGA, MakeTGA(1, 1, 1, 8, Bytes(900), 0x20, 257, 24)), invalid);
  EXPECT_EQ(ErrorOf(ReadTGA, MakeTGA(1, 1, 1, 8, Bytes(900), 0x20, 2, 16)), invalid);
  EXPECT_EQ(ErrorOf(ReadTGA, MakeTGA(2, 1, 1, 15, Bytes(900))), invalid);
  EXPECT_EQ(ErrorOf(ReadTGA, MakeTGA(2, 32767, 32767, 32, {})), invalid);
  const std::string ended = ErrorOf(ReadTGA, MakeTGA(1, 9, 1, 8, {1, 2, 3, 0}, 0x20, 1, 24));
  EXPECT_TRUE(ended.starts_with("Could not read required data from stream.")) << ended;
}

TEST(AlphaMask, IsReadFromItsSquares) {
  // A header of 20 bytes, an even square of 8 and a detailed one of 260: four bytes of state and
  // 16 x 16 of coverage. A width of 20 needs two squares side by side.
  Bytes file(20 + 8 + 260);
  file[0] = 20;
  file[4] = 3;
  file[24] = 99;  // the first square is even
  file[28] = 1;   // the second has its own coverage
  // Row 1, column 3 of the second square, which is column 16 + 3 = 19 of the mask.
  file[32 + 16 + 3] = 200;
  const Bytes end = {'M', 'A', 'S', 'K'};
  file.insert(file.end(), end.begin(), end.end());
  ZMemoryStream stream = StreamOf(file);
  const ZAlphaMask mask = ReadAlphaMask(stream);
  ASSERT_EQ(mask.GetWidth(), 20);
  ASSERT_EQ(mask.GetHeight(), 3);
  EXPECT_EQ(mask.GetRow(2)[15], 99);
  EXPECT_EQ(mask.GetRow(1)[19], 200);
  // 200 * 127 / 255 is 99.6, rounded to 100.
  EXPECT_EQ(AlphaMaskToBitmap(mask, ZColor(1, 2, 3, 127)).GetRow(1)[19], ZColor(1, 2, 3, 100));

  Bytes other = file;
  other.back() = 'S';
  EXPECT_EQ(ErrorOf(ReadAlphaMask, other), "Invalid file contents. No alpha mask terminator found. (256)");
  // The terminator is still wrong here, but the squares are read first, so their error is the one
  // reported.
  other[28] = 2;
  EXPECT_EQ(ErrorOf(ReadAlphaMask, other), "Invalid file contents. Invalid sector state. (256)");
  std::fill_n(other.begin(), 8, 0xFF);
  EXPECT_NE(ErrorOf(ReadAlphaMask, other), "");
}

}  // namespace
