// The presets that a plug-in can list for its host: the top-level ones of one document, without those in folders.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/xml/xml_item.h"

class ZResourceContainer;

/// Filled while the plug-in is built. Neither way of loading throws: a missing or damaged source leaves the list as it
/// is.
class ZHostPresetList {
 public:
  /// From the library's resource "zpresets".
  void LoadBuiltInPresets(const ZResourceContainer& resources);
  /// The presets of the file replace the list.
  void LoadPresetList(const ZString& path);

  /// In the order of the document.
  const std::vector<const ZXMLItem*>& GetPresets() const { return presets; }

 private:
  void Load(const std::function<void(ZXMLItem&)>& read);

  std::unique_ptr<ZXMLItem> document;
  std::vector<const ZXMLItem*> presets;
};
