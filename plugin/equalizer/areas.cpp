/*
 * Keeps the equalizer's areas consistent between threads and moves them to and from XML. Readers
 * take a copy under the lock, and an editor hands its changed copy back through ReplaceIf,
 * together with the one it started from. Store serves both directions, for states as well as for
 * presets. Loaded areas are parsed into a local list before the lock is taken, and are then
 * swapped in.
 */
#include "plugin/equalizer/areas.h"

#include <algorithm>
#include <cmath>

#include "core/xml/xml_item.h"
#include "plugin/equalizer/band_point.h"
#include "plugin/parameters/store_fields.h"
#include "plugin/presets/preset_manager.h"

namespace {

constexpr int LastRow = 1000;  // far more than any graph shows; keeps sums of rows and heights in range

void SaveItem(const ZAreas::Item& area, ZXMLItem& item) {
  item.AddSubItem("Min").SetAttribute("value", area.minimum);
  item.AddSubItem("Max").SetAttribute("value", area.maximum);
  item.SetAttribute("Color", ToHexadecimal(area.color));
  item.SetAttribute("Enabled", area.enabled);
  item.SetAttribute("Row", area.row);
  item.SetAttribute("Height", area.height);
  item.SetAttribute("Name", area.name);
}

double ReadFrequency(const ZXMLItem& item, const char* name) {
  const ZXMLItem* value = item.FindSubItem(name);
  // Without the subitem the frequency is 2, which is 100 Hz on the log10 scale.
  return value ? value->GetDouble("value", 2, BandPoint::LowestFrequency, BandPoint::HighestFrequency) : 2;
}

ZAreas::Item LoadItem(const ZXMLItem& item) {
  ZAreas::Item area;
  area.minimum = ReadFrequency(item, "Min");
  area.maximum = ReadFrequency(item, "Max");
  area.color = ParseHexadecimal(item.GetAttribute("Color"));
  // Keeps the lowest two bits, so that any number ends up from 0 to 3: 5 becomes 1, and 4 becomes
  // 0, which is hidden.
  area.enabled = static_cast<int>(item.GetInteger("Enabled", 1, INT32_MIN, INT32_MAX) & 3);
  area.row = static_cast<int>(item.GetInteger("Row", 0, -LastRow, LastRow));
  area.height = static_cast<int>(item.GetInteger("Height", 1, 0, LastRow));
  area.name = item.GetAttribute("Name", area.name);
  return area;
}

}  // namespace

void StoreItems(const ZStoreRecord& record, std::vector<ZAreaSettings::Item>& areas, const ZString& elementName,
                bool clearFirst) {
  // Saving only appends, whatever `clearFirst` says; a caller that wants to replace old subitems
  // has to remove them first.
  if (record.saving) {
    for (const ZAreaSettings::Item& area : areas) SaveItem(area, record.item.AddSubItem(elementName));
    return;
  }
  if (clearFirst) areas.clear();
  for (const ZXMLItem& item : ZXMLItemsNamed(record.item, elementName)) areas.push_back(LoadItem(item));
}

ZAreaSettings ZAreas::Copy() const {
  ZSynchronizerGuard hold(lock);
  // Only the settings are copied, not the lock, because the result is the base class.
  return *this;
}

bool ZAreas::ReplaceIf(const ZAreaSettings& expected, ZAreaSettings next) {
  ZSynchronizerGuard hold(lock);
  ZAreaSettings& settings = *this;
  // The comparison and the swap happen under one hold of the lock, so no load can come between
  // them. The old settings move into `next`, which is destroyed after the lock has been released.
  if (settings != expected) return false;
  std::swap(settings, next);
  return true;
}

void ZAreas::Reset() {
  // Declared before the guard and therefore destroyed after it: the old areas are freed without
  // the lock.
  ZAreaSettings fresh;
  ZSynchronizerGuard hold(lock);
  // The explicit type limits the swap to the settings and leaves out the lock, which is held at
  // this moment.
  std::swap<ZAreaSettings>(*this, fresh);
}

void ZAreas::SetupPresets(ZPresetManagerBase& presets, const ZString& folder) {
  presets.Setup(folder, "ZEqualizerAreasEditor", [this](const ZStoreRecord& record) { Store(record); });
}

void ZAreas::Store(const ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  std::vector<Item> loaded;
  if (!record.saving) StoreItems(record, loaded, "Item", true);
  ZSynchronizerGuard hold(lock);
  if (record.saving) {
    // Without this, saving twice into the same item would leave every area in it twice.
    item.RemoveSubItems("Item");
    StoreItems(record, items, "Item", true);
  } else {
    items.swap(loaded);
  }
  StoreField(record, "RowHeight", rowHeight, 20, 1, LastRow);
  StoreField(record, "FromTop", fromTop, false);
  StoreField(record, "InvertRows", invertRows, false);
  StoreField(record, "MaximizeRows", maximizeRows, false);
  StoreField(record, "Alpha", alpha, 0.5, 0, 1);
}
