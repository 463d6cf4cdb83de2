#pragma once

#include <vector>

#include "core/base/string.h"
#include "core/threads/lock.h"
#include "core/values/color.h"

class ZPresetManagerBase;
struct ZStoreRecord;

/// Named, coloured frequency ranges that lie over the equalizer's graph: where the instruments live in the spectrum.
struct ZAreaSettings {
  struct Item {
    int enabled = 3;  // 0 is hidden; 1 to 3 are shown and kept as they are
    ZString name = "Undefined";
    double minimum = 2;  // log10 of Hz
    double maximum = 2;
    ZColor color{255, 0, 0, 100};
    int row = 0;
    int height = 1;  // rows
    bool operator==(const Item&) const = default;
  };

  std::vector<Item> items;
  int rowHeight = 20;  // pixels before scaling
  bool fromTop = false;
  bool invertRows = false;
  bool maximizeRows = true;
  double alpha = 0.5;
  bool operator==(const ZAreaSettings&) const = default;
};

/// Saves the areas as subitems of that name, behind those that are there, or appends what it loads from them; with
/// `clearFirst` it replaces the areas instead.
void StoreItems(const ZStoreRecord& record, std::vector<ZAreaSettings::Item>& areas, const ZString& elementName,
                bool clearFirst);

/// The areas of an equalizer, which the editor and a host that loads a state share. All fields: under `lock`, which the
/// functions take themselves.
class ZAreas : public ZAreaSettings {
 public:
  ZAreaSettings Copy() const;
  /// False, and nothing changed, when the areas no longer equal `expected`: an edit never undoes a load.
  bool ReplaceIf(const ZAreaSettings& expected, ZAreaSettings next);
  void Reset();
  /// Saves or loads.
  void Store(const ZStoreRecord& record);
  /// Makes `presets` the manager of these areas, with its file in `folder`. The areas outlive it.
  void SetupPresets(ZPresetManagerBase& presets, const ZString& folder);

  mutable ZLock lock;
};
