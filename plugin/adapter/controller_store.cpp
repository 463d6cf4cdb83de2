#include "plugin/adapter/controllers.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/parameters/store_fields.h"

namespace {

constexpr int Channels = 16;

/// The parameter by its name, under which it is found again when the numbers have changed.
void StoreTarget(const ZStoreRecord& record, ZAudioPlugin& plugin, ZString& name, ZRelaxed<int>& identifier) {
  if (record.saving) {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    return record.item.SetAttribute("ParameterName", name);
  }
  ZString loaded = record.item.GetAttribute("ParameterName");
  const int found = plugin.ResolveParameterName(loaded);
  ZSynchronizerGuard hold(plugin.channelCountLock);
  std::swap(name, loaded);
  identifier = found;
}

bool IsSame(const ZXMLItem& a, const ZXMLItem& b) {
  return std::ranges::equal(a.GetAttributes(), b.GetAttributes(),
                            [](auto& x, auto& y) { return x.name == y.name && x.value == y.value; });
}

/// Items for those that differ from new ones: hosts see the settings of those that are off, too. Without an item one is
/// off and keeps its settings.
template <class T>
void StoreTable(const ZStoreRecord& record, ZAudioPlugin& plugin, std::array<T, ZMIDIControllers::Count>& table,
                const char* container, const char* name, bool all) {
  ZXMLItem& items = record.item.GetOrAddSubItem(container);
  ZXMLItem asNew;
  if (record.saving) T().Store({true, asNew}, plugin);
  for (int i = 0; i < ZMIDIControllers::Count; i++) {
    const ZString itemName = ZString(name) + ZString::FromInteger(i);
    if (record.saving) {
      items.RemoveSubItems(itemName);
      ZXMLItem item(itemName);
      table[i].Store({true, item}, plugin);
      if (all || !IsSame(item, asNew)) items.AddSubItem(item);
    } else if (ZXMLItem* item = items.FindSubItem(itemName)) {
      table[i].Store({false, *item}, plugin);
    } else {
      table[i].Enabled.value = 0;
    }
  }
}

}  // namespace

void ZController::Store(const ZStoreRecord& record, ZAudioPlugin& plugin) {
  StoreTarget(record, plugin, ParameterName, ParameterID);
  StoreField(record, "Value", Value, 0);
  StoreField(record, "MaxValue", MaxValue, 0);
  StoreField(record, "Range", Range, 1);
  StoreField(record, "Channel", Channel, 0, 0, Channels);
  StoreField(record, "Controller", Controller, 1, 0, VelocityOn);
  if (record.saving)
    record.item.SetAttribute("FullRange", static_cast<int>(RangeMode.Get()));
  else
    RangeMode = static_cast<ZRangeMode>(record.item.GetInteger("FullRange", static_cast<int>(ZRangeMode::UpOnly), 0,
                                                               static_cast<int>(ZRangeMode::Interval)));
  StoreField(record, "Invert", Invert, 0);
  StoreField(record, "Enabled", Enabled, 0);  // the last one: nothing moves before all is there
}

void ZNoteController::Store(const ZStoreRecord& record, ZAudioPlugin& plugin) {
  StoreTarget(record, plugin, ParameterName, ParameterID);
  StoreEnum(record, "Mode", Mode, ZNoteControllerMode::Logarithmic);
  // Older versions knew two modes.
  if (!record.saving && record.item.HasAttribute("Logarithmic"))
    Mode = record.item.GetBool("Logarithmic", true) ? ZNoteControllerMode::Logarithmic : ZNoteControllerMode::Linear;
  StoreField(record, "Channel", Channel, 0, 0, Channels);
  StoreField(record, "Note", Note, 48, 0, 127);
  StoreField(record, "Value", Value, 0);
  StoreField(record, "MaxValue", MaxValue, 1);
  StoreField(record, "Enabled", Enabled, 0);
}

void ZMIDIControllers::StoreControllers(const ZStoreRecord& record, bool all) {
  StoreTable(record, plugin, Controllers, "Controllers", "Controller", all);
  StoreTable(record, plugin, NoteControllers, "NoteControllers", "NoteController", all);
}
