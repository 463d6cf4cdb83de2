#include "plugin/equalizer/areas.h"

#include <algorithm>
#include <cmath>

#include "core/xml/xml_item.h"
#include "plugin/equalizer/band_point.h"
#include "plugin/parameters/store_fields.h"
#include "plugin/presets/preset_manager.h"

namespace {

constexpr int lastRow = 1000;  // far more than any graph shows; keeps sums of rows and heights in range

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
  return value ? value->GetDouble("value", 2, BandPoint::LowestFrequency, BandPoint::HighestFrequency) : 2;
}

ZAreas::Item LoadItem(const ZXMLItem& item) {
  ZAreas::Item area;
  area.minimum = ReadFrequency(item, "Min");
  area.maximum = ReadFrequency(item, "Max");
  area.color = ParseHexadecimal(item.GetAttribute("Color"));
  area.enabled = static_cast<int>(item.GetInteger("Enabled", 1, INT32_MIN, INT32_MAX) & 3);
  area.row = static_cast<int>(item.GetInteger("Row", 0, -lastRow, lastRow));
  area.height = static_cast<int>(item.GetInteger("Height", 1, 0, lastRow));
  area.name = item.GetAttribute("Name", area.name);
  return area;
}

}  // namespace

ZAreaSettings ZAreas::Copy() const {
  ZSynchronizerGuard hold(lock);
  return *this;
}

bool ZAreas::ReplaceIf(const ZAreaSettings& expected, ZAreaSettings next) {
  ZSynchronizerGuard hold(lock);
  ZAreaSettings& settings = *this;
  if (settings != expected) return false;
  std::swap(settings, next);
  return true;
}

void ZAreas::SetupPresets(ZPresetManagerBase& presets, const ZString& folder) {
  presets.Setup(folder, "ZEqualizerAreasEditor", [this](const ZStoreRecord& record) { Store(record); });
}

void ZAreas::Store(const ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  if (record.saving) {
    ZSynchronizerGuard hold(lock);
    item.RemoveSubItems("Item");
    for (const Item& area : items) SaveItem(area, item.AddSubItem("Item"));
    SaveUnless(item, "RowHeight", rowHeight, 20);
    SaveUnless(item, "FromTop", fromTop, false);
    SaveUnless(item, "InvertRows", invertRows, false);
    SaveUnless(item, "MaximizeRows", maximizeRows, false);
    SaveUnless(item, "Alpha", alpha, 0.5);
    return;
  }

  std::vector<Item> loaded;
  for (const ZXMLItem& area : ZXMLItemsNamed(item, "Item")) loaded.push_back(LoadItem(area));
  ZSynchronizerGuard hold(lock);
  items.swap(loaded);
  rowHeight = static_cast<int>(item.GetInteger("RowHeight", 20, 1, lastRow));
  fromTop = item.GetBool("FromTop", false);
  invertRows = item.GetBool("InvertRows", false);
  maximizeRows = item.GetBool("MaximizeRows", false);
  alpha = item.GetDouble("Alpha", 0.5, 0, 1);
}
