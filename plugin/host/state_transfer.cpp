/*
 * Converts the plug-in's settings to compressed XML and back; both directions make the same two
 * calls, Store and StoreHostValues, on a record whose flag tells saving from loading.
 */
#include "plugin/host/state_transfer.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"
#include "plugin/base/audio_plugin.h"

ZByteBuffer SaveHostState(ZAudioPlugin& plugin) {
  ZXMLItem settings("settings");
  ZStoreRecord record{true, settings};
  plugin.Store(record);
  plugin.StoreHostValues(record);
  ZMemoryStream stream;
  settings.SaveCompressed(stream, ZXMLItem::Form::Bare);
  return stream.GetBuffer();
}

void LoadHostState(ZAudioPlugin& plugin, std::span<const uint8_t> state) {
  ZMemoryStream stream;
  stream.SetData(state.data(), static_cast<int64_t>(state.size()));
  ZXMLItem settings;
  settings.LoadCompressed(stream);
  // To the plug-in, settings that are missing mean defaults: another document would reset it.
  if (CompareNoCase(settings.name, "settings") != 0) throw ZException("The state holds no settings.");
  // The plug-in is touched only from here on, after reading and the check have succeeded.
  ZStoreRecord record{false, settings};
  plugin.Store(record);
  plugin.StoreHostValues(record);
}
