#pragma once

#include <vector>

#include "core/base/relaxed.h"
#include "core/xml/xml_item.h"

/// An active preset, as its file holds it.
struct ActivePresetRecord {
  ZString Name;
  ZString Data;  // the settings as packed text
};

/// Whole settings that a product ships in a file of its own. The editor offers them in place of its controls, together
/// with the multiparameters that have names.
class ZActivePresets {
 public:
  /// Adds what the file holds; one that is missing or damaged adds nothing. Before the plug-in is used.
  void LoadFile(const ZString& path);
  const std::vector<ActivePresetRecord>& GetRecords() const { return records; }

  ZRelaxed<bool> Edit{true};  // the editor shows its controls
  ZRelaxed<int> CurrentActivePreset{0};

  void Store(const ZStoreRecord& record);

 private:
  std::vector<ActivePresetRecord> records;
};
