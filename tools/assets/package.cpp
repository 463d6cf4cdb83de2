/*
 * Builds a resource container in memory: an XML index and one block of data that grows with each
 * resource. The Add overloads build on each other, from canvas to bitmap to bytes, and the last
 * writes the data and its index entry together. GetBytes joins a header of 12 bytes, the
 * compressed index and the data.
 */
#include "tools/assets/package.h"

#include "core/io/zlib_stream.h"
#include "tools/assets/canvas.h"

namespace {

// Lowest byte first: 300 in two bytes gives 2C 01. Higher bytes that do not fit are dropped.
void Append(std::vector<uint8_t>& bytes, int64_t number, int size) {
  for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(number >> 8 * i));
}

}  // namespace

ZXMLItem& Package::Add(const ZString& id, std::span<const uint8_t> bytes, bool compress, const ZString& kind) {
  // Counted from the start of the data block, so offsets hold however long the index becomes.
  const int64_t offset = data.GetSize();
  if (compress) {
    ZZLibStream deflater;
    deflater.OpenForWriting(data);
    deflater.Write(bytes.data(), std::ssize(bytes));
    // Has to come before the size is taken below, because deflate holds output back until its end.
    deflater.Finish();
  } else {
    data.Write(bytes.data(), std::ssize(bytes));
  }
  ZXMLItem& entry = index.GetOrAddSubItem("resources").AddSubItem(kind);
  entry.SetAttribute("id", id);
  entry.SetAttribute("offset", offset);
  // The stored size, which for a compressed resource is the deflated one.
  entry.SetAttribute("size", data.GetSize() - offset);
  if (compress) entry.SetAttribute("compressed", true);
  return entry;
}

ZXMLItem& Package::Add(const ZString& id, const ZBitmap& image, bool compress, const ZString& kind) {
  constexpr uint8_t TrueColor = 2, FromTopWithAlpha = 0x28;
  // With the two sizes and the last two bytes this makes TGA's header of 18 bytes.
  std::vector<uint8_t> file = {0, 0, TrueColor, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  Append(file, image.GetWidth(), 2);
  Append(file, image.GetHeight(), 2);
  file.insert(file.end(), {32, FromTopWithAlpha});
  for (const ZColor pixel : image.GetPixels())
    file.insert(file.end(), {pixel.blue, pixel.green, pixel.red, pixel.alpha});
  return Add(id, file, compress, kind);
}

ZXMLItem& Package::Add(const ZString& id, const Canvas& canvas) {
  ZXMLItem& entry = Add(id, canvas.Bitmap, true);
  entry.SetAttribute("density", canvas.Density);
  return entry;
}

std::vector<uint8_t> Package::GetBytes() const {
  ZMemoryStream text;
  index.SaveCompressed(text);
  std::vector<uint8_t> bytes;
  for (const int64_t number : {int64_t{0}, text.GetSize(), std::ssize(data.GetBytes())}) Append(bytes, number, 4);
  for (const auto part : {text.GetBytes(), data.GetBytes()}) bytes.insert(bytes.end(), part.begin(), part.end());
  return bytes;
}
