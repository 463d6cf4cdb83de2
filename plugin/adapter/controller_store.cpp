/*
 * Saves and loads the tables of controllers and note controllers as XML items. Either way the data
 * passes through a private TableCopy, so that the live tables are locked just for the short
 * exchange. Loading parses the file in the constructor and then exchanges; saving exchanges first
 * and then builds the items in Write. StoreControllers keeps that order for both tables.
 */
#include "plugin/adapter/controllers.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/parameters/store_fields.h"

namespace {

constexpr int Channels = 16;

/// The parameter by its name, under which it is found again when the numbers have changed.
void StoreTarget(const ZStoreRecord& record, const ZAudioPlugin& plugin, ZControllerBase& controller) {
  if (record.saving) return record.item.SetAttribute("ParameterName", controller.ParameterName);
  // The name is read before the number, as the number is looked up from it.
  controller.ParameterName = record.item.GetAttribute("ParameterName");
  controller.ParameterID = plugin.ResolveParameterName(controller.ParameterName);
}

// Compares the attributes in their order and ignores the items' own names, since the sample in
// Write has none while each entry is numbered.
bool IsSame(const ZXMLItem& a, const ZXMLItem& b) {
  return std::ranges::equal(a.GetAttributes(), b.GetAttributes(),
                            [](auto& x, auto& y) { return x.name == y.name && x.value == y.value; });
}

/// A table on its way from or to a file. Texts are read and written here, while sound goes on.
template <class T>
class TableCopy {
 public:
  TableCopy(std::array<T, ZMIDIControllers::Count>& table, const ZStoreRecord& record, const ZAudioPlugin& plugin,
            const char* container, const char* name)
      : table(table), plugin(plugin), saving(record.saving), items(record.item.GetOrAddSubItem(container)), name(name) {
    // Saving fills every copy, so Exchange and Write may use them unchecked. Loading leaves a copy
    // empty where the file has no item, which Exchange takes as the sign to switch that entry off.
    for (int i = 0; i < ZMIDIControllers::Count; i++)
      if (saving)
        copies[i].emplace();
      else if (ZXMLItem* item = items.FindSubItem(NameItem(i)))
        copies[i].emplace().Store({false, *item}, plugin);
  }

  /// Under the lock.
  void Exchange() {
    for (int i = 0; i < ZMIDIControllers::Count; i++)
      if (saving)
        copies[i]->TakeSettings(table[i]);
      else if (copies[i])
        table[i].TakeSettings(*copies[i]);
      else
        table[i].Enabled.value = 0;
  }

  /// Items for those that differ from new ones: hosts see the settings of those that are off, too. Without an item one
  /// is off and keeps its settings.
  void Write(bool all) {
    ZXMLItem asNew;
    T().Store({true, asNew}, plugin);
    for (int i = 0; i < ZMIDIControllers::Count; i++) {
      // The old item goes first: otherwise saving into the same container again would leave
      // duplicates, or keep an entry that has meanwhile returned to its defaults.
      items.RemoveSubItems(NameItem(i));
      ZXMLItem item(NameItem(i));
      copies[i]->Store({true, item}, plugin);
      if (all || !IsSame(item, asNew)) items.AddSubItem(item);
    }
  }

 private:
  ZString NameItem(int index) const { return ZString(name) + ZString::FromInteger(index); }

  std::array<T, ZMIDIControllers::Count>& table;
  const ZAudioPlugin& plugin;
  const bool saving;
  ZXMLItem& items;
  const char* const name;
  std::array<std::optional<T>, ZMIDIControllers::Count> copies;
};

}  // namespace

// Copies the values and not whole records: CreateControllerParameters puts a prefix before the
// names of the table's records, which a copy made for storing lacks.
void ZControllerBase::TakeSettings(const ZControllerBase& source) {
  Enabled.value = source.Enabled.value;
  ParameterID = source.ParameterID;
  ParameterName = source.ParameterName;
  Value.value = source.Value.value;
  MaxValue.value = source.MaxValue.value;
  Channel = source.Channel;
}

void ZController::TakeSettings(const ZController& source) {
  ZControllerBase::TakeSettings(source);
  Range.value = source.Range.value;
  RangeMode = source.RangeMode;
  Invert.value = source.Invert.value;
  Controller = source.Controller;
}

void ZNoteController::TakeSettings(const ZNoteController& source) {
  ZControllerBase::TakeSettings(source);
  Mode = source.Mode;
  Note = source.Note;
}

void ZController::Store(const ZStoreRecord& record, const ZAudioPlugin& plugin) {
  StoreTarget(record, plugin, *this);
  StoreField(record, "Value", Value, 0);
  StoreField(record, "MaxValue", MaxValue, 0);
  StoreField(record, "Range", Range, 1);
  StoreField(record, "Channel", Channel, 0, 0, Channels);
  // The upper bound is VelocityOn and not 127, so that the sources beyond the CC numbers can be
  // stored too.
  StoreField(record, "Controller", Controller, 1, 0, VelocityOn);
  // The mode is written as its number, which makes the order of ZRangeMode part of the file
  // format. A missing attribute is read as UpOnly, although a new controller starts with Interval.
  if (record.saving)
    record.item.SetAttribute("FullRange", static_cast<int>(RangeMode.Get()));
  else
    RangeMode = static_cast<ZRangeMode>(record.item.GetInteger("FullRange", static_cast<int>(ZRangeMode::UpOnly), 0,
                                                               static_cast<int>(ZRangeMode::Interval)));
  StoreField(record, "Invert", Invert, 0);
  StoreField(record, "Enabled", Enabled, 0);
}

void ZNoteController::Store(const ZStoreRecord& record, const ZAudioPlugin& plugin) {
  StoreTarget(record, plugin, *this);
  // Read before the old attribute is looked at, which replaces the mode if it is there.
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

void ZMIDIControllers::StoreControllers(const ZStoreRecord& record, bool all, const Exchange& exchange) {
  TableCopy controllers(Controllers, record, plugin, "Controllers", "Controller");
  TableCopy noteControllers(NoteControllers, record, plugin, "NoteControllers", "NoteController");
  // The step refers to the local copies, and saving reads them right afterwards, so exchange has
  // to run it before it returns.
  exchange([&] {
    const ZSynchronizerGuard hold(plugin.channelCountLock);
    controllers.Exchange();
    noteControllers.Exchange();
  });
  if (!record.saving) return;
  controllers.Write(all);
  noteControllers.Write(all);
}
