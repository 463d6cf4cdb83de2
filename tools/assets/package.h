#pragma once

#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"

class Canvas;
class ZBitmap;

/// Writes a resource container.
class Package {
 public:
  /// `index` is the root of the container's index: for a style, its definition.
  explicit Package(const ZXMLItem& index) : index(index) {}

  /// These return the resource's entry, for further attributes. `kind` is the entry's name.
  ZXMLItem& Add(const ZString& id, std::span<const uint8_t> bytes, bool compress, const ZString& kind = "resource");
  /// As a TGA file of 32 bits.
  ZXMLItem& Add(const ZString& id, const ZBitmap& image, bool compress, const ZString& kind = "resource");
  /// Compressed, and with its density.
  ZXMLItem& Add(const ZString& id, const Canvas& canvas);

  /// With an entry for each resource.
  const ZXMLItem& GetIndex() const { return index; }
  std::vector<uint8_t> GetBytes() const;

 private:
  ZXMLItem index;
  ZMemoryStream data;
};
