/*
 * Stores the complete state in an XML tree, strips from it what automation and modulation move,
 * and returns the remainder as bytes. The effect removes its own automated settings in between,
 * and the plug-in itself is not altered by the stripping, which works on the saved tree.
 */
#include "plugin/adapter/unautomated_state.h"

#include "core/io/memory_stream.h"
#include "core/xml/xml_item.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"

namespace {

// A null item is accepted, so the result of FindSubItem can be passed straight in.
void Remove(ZXMLItem* item, std::initializer_list<const char*> attributes) {
  for (const char* const name : attributes)
    if (item) item->RemoveAttribute(name);
}

void RemoveRecords(ZXMLItem& state, std::span<const ZParameterRecord> records) {
  for (const ZParameterRecord& record : records) {
    // Texts stay in the state; other kinds lose both the value and its Enum twin.
    if (record.kind == ZParameterKind::Text) continue;
    const ZString name = "parameter" + record.identifier;
    state.RemoveAttribute(name);
    state.RemoveAttribute(name + "Enum");
  }
}

/// Of modulators or multiparameters. Hosts see the range of the first target only.
void RemoveDrivers(const ZXMLItem& drivers) {
  for (int i = 0; i < drivers.GetSubItems().Count(); i++) {
    ZXMLItem& driver = drivers.GetSubItems()[i];
    Remove(&driver, {"Enabled", "Frequency", "Value", "SwitchTime", "SwitchPosition", "SwitchDirection"});
    Remove(driver.FindSubItem("Parameter"), {"Value", "MaxValue", "Range"});
    // Unlike the ranges above, the backup is dropped from every target, not just the first.
    for (ZXMLItem& target : ZXMLItemsNamed(driver, "Parameter")) target.RemoveAttribute("ValueBackup");
  }
}

}  // namespace

ZByteBuffer SaveUnautomatedState(ZAudioEffectPluginToAudioPluginAdapter& plugin) {
  ZXMLItem state("settings");
  ZStoreRecord record{true, state};
  plugin.Store(record);

  RemoveRecords(state, plugin.GetEffect()->GetParameters());
  plugin.GetEffect()->RemoveAutomatedSettings(state);
  for (const char* const name : {"LFOs", "MultiParameters"})
    if (const ZXMLItem* const drivers = state.FindSubItem(name)) RemoveDrivers(*drivers);

  ZMemoryStream stream;
  state.Save(stream, ZXMLItem::Form::Bare);
  return stream.GetBuffer();
}
