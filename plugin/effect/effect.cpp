/*
 * Reads, writes and randomizes an effect's parameters, and reports changes to the host through the
 * callback that Connect stored. Replacing values follows one order: the records and settings are
 * read, the effect derives its state from them in Update, and CommitParameterValues comes last.
 */
#include "plugin/effect/effect.h"

#include "core/base/random.h"
#include "core/xml/xml_item.h"
#include "plugin/presets/preset_manager.h"

ZPlugin::ZPlugin() = default;
ZPlugin::~ZPlugin() = default;

ZString ZPlugin::GetParameterText(int index) const {
  ZSynchronizerGuard hold(*lock);
  return information.parameters[index].text;
}

void ZPlugin::SetParameterText(int index, ZString text) {
  ZSynchronizerGuard hold(*lock);
  // The old text leaves in the argument, which outlives the guard, so it is let go after the lock
  // is released.
  std::swap(information.parameters[index].text, text);
}

void ZPlugin::RandomizeParameters(double amount) {
  for (ZParameterRecord& record : information.parameters) record.Randomize(amount);
  // Below full strength the presets stay as they are. The mixing comes before the lock because it
  // reads files.
  if (amount >= 1) MixGeneratorPresets();
  ZSynchronizerGuard hold(*lock);
  Update();
}

void ZPlugin::MixGeneratorPresets() {
  for (const ZSpecialRecord& record : information.specialRecords) {
    // A period of 4 draws the record one time in four on average; 0 counts as 1, which keeps the
    // remainder defined.
    const bool isDrawn = NextRandomWord() % std::max(record.refreshPeriod, 1u) == 0;
    if (isDrawn && record.presets && std::holds_alternative<ZSignalModel>(record.model))
      record.presets->ApplyRandomPresetMix();
  }
}

void ZPlugin::MixGroupPresets() {
  for (const ZParameterRecord& record : information.parameters)
    if (record.appearance.presets) record.appearance.presets->ApplyRandomPresetMix();
}

void ZPlugin::WriteParameters(ZXMLItem& item) {
  ::WriteParameters(information.parameters, item);
  ZStoreRecord record{true, item};
  Store(record);
}

void ZPlugin::ReadParameters(const ZXMLItem& item) {
  // One hold for everything: no block meets the new records with the old settings.
  ZSynchronizerGuard hold(*lock);
  RequestUpdate();  // also when the rest can't be read
  ::ReadParameters(information.parameters, item);
  // One operation serves both directions, and changes the item only when it saves.
  ZStoreRecord record{false, const_cast<ZXMLItem&>(item)};
  Store(record);
  OnParametersRead();
  // Runs the update requested above and clears the flag, so the next block doesn't repeat it. If
  // reading throws, the flag stays set and the next ApplyPendingUpdate does the work.
  ApplyPendingUpdate();
  CommitParameterValues();
}

void ZPlugin::WriteParameterGroup(int first, ZXMLItem& item) {
  runUnmodulated([&] { ::WriteParameterGroup(information.parameters, first, item); });
}

void ZPlugin::ReadParameterGroup(int first, const ZXMLItem& item) {
  runUnmodulated([&] {
    ZSynchronizerGuard hold(*lock);
    ::ReadParameterGroup(information.parameters, first, item);
    OnParametersRead();
    Update();
    CommitParameterValues();
  });
  // Sent after the lock is released, as calls to the host require.
  NotifyParametersRead();
}

void ZPlugin::NotifyParameterChanged(int index) {
  CallHost(ZEffectHostOpcode::ParameterChanged, static_cast<uint64_t>(index));
}

void ZPlugin::NotifyParametersRead() {
  CallHost(ZEffectHostOpcode::ParametersRead);
}

int64_t ZPlugin::CallHost(ZEffectHostOpcode opcode, uint64_t value) {
  // Until Connect has supplied a callback, notifications end here.
  if (!hostCallback) return -1;
  ZEffectArguments arguments{{{1, value}}};
  return hostCallback(host, static_cast<int>(opcode), &arguments);
}
