/*
 * Reads and writes an archive as a 12-byte header, an XML index and one block of data. Loading
 * cuts the image into these parts and turns the index into a list of names with spans into the
 * data, so no resource is copied or inflated before it is opened. A stream is first read into a
 * buffer, which the container then keeps because the spans point into it. Opening searches that
 * list, while FindEntry and saving work on the XML index.
 */
#include "core/module/resource_container.h"

#include <array>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/zlib_stream.h"
#include "core/text/formatter.h"

namespace {

constexpr int64_t HeaderSize = 12;

[[noreturn]] void ThrowNoResource(const ZString& name) {
  throw ZException(Format(Translate("Cannot find requested resource ({0})."), name));
}

bool DescribesResource(const ZXMLItem& item) {
  return EqualNoCase(item.name.Mid(0, 8), "resource");
}

/// The next part of the image, which must be all there.
std::span<const uint8_t> TakePart(std::span<const uint8_t>& image, uint32_t size) {
  // The check comes before the cut, as first() and subspan() have undefined behaviour beyond the
  // end. The caller's span shrinks with each call, so the order of calls is the order of the
  // parts.
  if (size > image.size())
    throw ZException(Translate("Could not read required data from stream."), ZErrorCode::StreamData);
  const auto part = image.first(size);
  image = image.subspan(size);
  return part;
}

}  // namespace

void ZResourceContainer::Load(ZStream& stream) {
  constexpr uint64_t Largest = 1 << 28;  // bytes; other files must neither fill the memory nor be read for many seconds
  uint32_t header[3];
  stream.ReadExact(header, HeaderSize);
  // Widened before the addition: 4294967295 + 1 would wrap to 0 in 32 bits and pass the limit
  // below.
  const uint64_t size = uint64_t{header[1]} + header[2];
  if (size > Largest)
    throw ZException(Translate("Invalid file contents. ") + Translate("The file is too large."),
                     ZErrorCode::StreamData);
  std::vector<uint8_t> image(HeaderSize + size);
  std::memcpy(image.data(), header, HeaderSize);
  stream.ReadExact(image.data() + HeaderSize, static_cast<int64_t>(size));
  ZByteBuffer buffer(std::move(image));
  LoadFromMemory(buffer.View());
  // Comes after LoadFromMemory, which empties `owned`. The new spans refer to this buffer, so it
  // has to stay with the container.
  owned = std::move(buffer);
}

void ZResourceContainer::LoadFromMemory(std::span<const uint8_t> image) {
  uint32_t header[3];
  std::memcpy(header, TakePart(image, HeaderSize).data(), HeaderSize);
  const auto indexBytes = TakePart(image, header[1]);
  const auto newData = TakePart(image, header[2]);

  ZMemoryStream indexStream;
  indexStream.SetData(indexBytes.data(), static_cast<int64_t>(indexBytes.size()));
  ZXMLItem newIndex;
  newIndex.LoadCompressed(indexStream);
  std::vector<Resource> newResources;
  // An index without "resources" gets an empty item here, and the container then loads with no
  // resources.
  for (const auto& item : newIndex.GetOrAddSubItem("resources").GetSubItems()) {
    if (!DescribesResource(*item)) continue;
    const ZString name = item->GetRequiredAttribute("id");
    item->GetRequiredAttribute("size");
    item->GetRequiredAttribute("offset");
    const auto size = item->GetInteger("size", 0, -1, INT64_MAX);
    const auto offset = item->GetInteger("offset", 0, -1, INT64_MAX);
    const auto available = static_cast<int64_t>(newData.size());
    // Written as a subtraction because offset + size could overflow. With 100 bytes of data,
    // offset 90 and size 20 fail, as 20 > 10; offset 100 with size 0 passes.
    if (offset < 0 || offset > available || size < 0 || size > available - offset) ThrowNoResource(name);
    newResources.push_back({name, newData.subspan(static_cast<size_t>(offset), static_cast<size_t>(size)),
                            item->GetBool("compressed", false)});
  }
  // Bad input has thrown by now, so the members change only for an image that was read completely.
  index = newIndex;
  resources = std::move(newResources);
  data = newData;
  // The old buffer goes last, when no span refers to it any more.
  owned = {};
}

void ZResourceContainer::Save(ZStream& stream) const {
  ZMemoryStream indexStream;
  // Compressed into memory first, because the header in front of the index needs its final size.
  index.SaveCompressed(indexStream);
  const uint32_t header[3] = {0, static_cast<uint32_t>(indexStream.GetSize()), static_cast<uint32_t>(data.size())};
  stream.Write(header, HeaderSize);
  stream.Write(indexStream.GetBytes().data(), indexStream.GetSize());
  stream.Write(data.data(), static_cast<int64_t>(data.size()));
}

const ZXMLItem* ZResourceContainer::FindEntry(const ZString& name) const {
  const ZXMLItem* list = index.FindSubItem("resources");
  if (!list) return nullptr;
  // Looks in the XML, so it sees changes made through GetIndex(), which OpenResource does not. Of
  // several equal names the first counts in both.
  for (const auto& item : list->GetSubItems())
    if (EqualNoCase(item->GetAttribute("id"), name) && DescribesResource(*item)) return &*item;
  return nullptr;
}

ZMemoryStream ZResourceContainer::OpenResource(const ZString& name) const {
  for (const Resource& resource : resources) {
    if (!EqualNoCase(resource.name, name)) continue;
    ZMemoryStream stream;
    stream.SetData(resource.bytes.data(), static_cast<int64_t>(resource.bytes.size()));
    if (!resource.compressed) return stream;
    ZZLibStream inflater;
    inflater.OpenForReading(stream);
    ZMemoryStream inflated;
    inflater.CopyTo(inflated);
    // Writing has left the position at the end; the caller expects to read from the start.
    inflated.Seek(0);
    return inflated;
  }
  ThrowNoResource(name);
}
