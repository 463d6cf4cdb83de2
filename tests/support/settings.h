#pragma once

#include "core/xml/xml_item.h"
#include "plugin/base/audio_plugin.h"

/// All that a project keeps of a plug-in.
inline ZXMLItem Save(ZAudioPlugin& plugin) {
  ZXMLItem item("settings");
  ZStoreRecord record{true, item};
  plugin.Store(record);
  return item;
}
inline void Load(ZAudioPlugin& plugin, ZXMLItem item) {
  ZStoreRecord record{false, item};
  plugin.Store(record);
}
