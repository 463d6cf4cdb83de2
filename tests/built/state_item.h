#pragma once

#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"

/// The settings that a state holds. Throws for one that can't be read.
inline ZXMLItem ReadState(const std::vector<uint8_t>& state) {
  ZMemoryStream stream;
  stream.SetData(state.data(), static_cast<int64_t>(state.size()));
  ZXMLItem item;
  item.LoadCompressed(stream);
  return item;
}

/// A state with these settings.
inline std::vector<uint8_t> WriteState(const ZXMLItem& settings) {
  ZMemoryStream stream;
  settings.SaveCompressed(stream, ZXMLItem::Form::Bare);
  const auto bytes = stream.GetBytes();
  return {bytes.begin(), bytes.end()};
}
