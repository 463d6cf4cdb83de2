#pragma once

#include <span>
#include <vector>

#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"

/// An archive of named binary resources, such as a style's images. An XML index gives the offset and size of each.
///
/// Layout, in little-endian numbers of 32 bits: 0, size of the index, size of the data, then the index (plain or
/// compressed) and the data. Of the index, the items below "resources" whose names begin with "resource" count.
class ZResourceContainer {
 public:
  /// The whole container; a failure leaves the old content. Throws when a resource doesn't lie within the data.
  void Load(ZStream& stream);
  /// Reads it in place: the memory must outlive this object.
  void LoadFromMemory(std::span<const uint8_t> image);
  /// As it was loaded.
  void Save(ZStream& stream) const;

  bool IsEmpty() const { return resources.empty(); }
  const ZXMLItem& GetIndex() const { return index; }
  /// Changes are saved with the container, but do not move or add resources.
  ZXMLItem& GetIndex() { return index; }
  /// The item of the index that describes a resource; null without one. Names ignore case.
  const ZXMLItem* FindEntry(const ZString& name) const;
  /// The bytes of a resource, inflated if need be, from their start. Each call gives a reader of its own; none may
  /// outlive the container. Names ignore case. Throws "Cannot find requested resource ({0}).". Any thread.
  ZMemoryStream OpenResource(const ZString& name) const;

 private:
  struct Resource {
    ZString name;
    std::span<const uint8_t> bytes;
    bool compressed;
  };

  ZXMLItem index;
  std::vector<Resource> resources;
  std::span<const uint8_t> data;
  ZByteBuffer owned;  // what `data` refers to, unless it was read in place
};
