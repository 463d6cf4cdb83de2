/*
 * Turns an effect's records into the adapters through which a host automates them, and lets the
 * plug-in add records of its own. The fixed parameters go in first, then the special records, then
 * the effect's extra ones, which are marked as temporary. Records without an adapter still use up
 * an index, so that the number given to an adapter is the record's place in the effect's list. An
 * unknown kind throws in the middle of the walk, and nothing here takes back the adapters added
 * until then.
 */
#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/effect.h"
#include "plugin/effect/parameter_adapters.h"

namespace {

[[noreturn]] void ThrowInvalidType() {
  throw ZException(Translate("Invalid plugin parameter type."));
}

bool IsKnown(ZParameterKind kind) {
  // The range test relies on None being the first and Text the last kind, so a new one has to go
  // between them. Action lies inside the range and is refused by name.
  return kind >= ZParameterKind::None && kind <= ZParameterKind::Text && kind != ZParameterKind::Action;
}

void AddSpecialRecord(ZAudioPlugin& plugin, ZPlugin& effect, const ZSpecialRecord& record) {
  const ZString identifierText = JoinWithDash(record.secondText, record.firstText);
  if (record.adapter) {
    record.adapter->identifierText = identifierText;
    record.adapter->sortKey = record.sortKey;
    plugin.AddAutomationAdapter(*record.adapter);
    return;
  }
  // The parameters of a model have no record index, so their changes are reported as -1. The
  // callback keeps a reference to the effect, which must outlive it.
  const ZModelPlace place{"", JoinWithDash(identifierText, record.name), record.sortKey,
                          [&effect] { effect.SetParameter(-1); }};
  std::visit(
      [&]<class Model>(const Model& model) {
        if constexpr (!std::is_same_v<Model, std::monostate>) AddModelParameters(plugin, place, model);
      },
      record.model);
}

/// `groupName` is carried from record to record.
void AddRecord(ZAudioPlugin& plugin, ZPlugin& effect, ZParameterRecord& record, int index, ZString& groupName) {
  // Comes before the test for exposure, so that a hidden record can end a group too. Otherwise the
  // records behind it would carry the old group's name in their IDs.
  if (record.endsGroup) groupName.Clear();
  if (!record.exposed) return;
  if (!IsKnown(record.kind)) ThrowInvalidType();
  if (record.kind == ZParameterKind::Group) groupName = record.name;
  if (!record.HasValue()) return;
  plugin.AddAutomationAdapter(std::make_unique<ParameterBase>(effect, record, index, groupName)).sortKey =
      record.sortKey;
}

}  // namespace

void CreateParameterAutomationAdapters(ZAudioPlugin& plugin, ZPlugin& effect) {
  effect.SetLock(plugin.channelCountLock);
  ZString groupName;
  int index = 0;
  for (ZParameterRecord& record : effect.GetParameters()) AddRecord(plugin, effect, record, index++, groupName);
  for (const ZSpecialRecord& record : effect.GetInformation().specialRecords) AddSpecialRecord(plugin, effect, record);
  CreateTemporaryAutomationAdapters(plugin, effect);
}

void CreateTemporaryAutomationAdapters(ZAudioPlugin& plugin, ZPlugin& effect) {
  const ZEffectInformation& information = effect.GetInformation();
  if (!information.hasExtraParameters) return;
  const std::vector<AutomationAdapter*>& adapters = plugin.GetAutomationAdapters();
  // Also those that were added before a record was refused.
  const struct Marker {
    // The list has grown since `first` was taken: with 40 adapters before and 43 now, 40 to 42 are
    // marked.
    ~Marker() {
      for (size_t i = first; i < adapters.size(); i++) adapters[i]->temporary = true;
    }
    const std::vector<AutomationAdapter*>& adapters;
    size_t first;
  } marker{adapters, adapters.size()};
  ZString groupName;
  // Numbering goes on behind the fixed parameters: after 12 of them, the first extra record has
  // index 12.
  auto index = static_cast<int>(information.parameters.size());
  for (ZParameterRecord* record : information.extraParameters) AddRecord(plugin, effect, *record, index++, groupName);
  for (const ZSpecialRecord* record : information.extraSpecialRecords) AddSpecialRecord(plugin, effect, *record);
}

ParameterBaseCustom& CreateCustomParameter(ZAudioPlugin& plugin, ZParameterRecord& record, ZString groupText,
                                           int sortKey) {
  if (!record.HasValue()) ThrowInvalidType();
  auto adapter = std::make_unique<ParameterBaseCustom>(record);
  adapter->groupText = std::move(groupText);
  adapter->sortKey = sortKey;
  // Taken before the move, which hands over the ownership but leaves the object where it is.
  auto& result = *adapter;
  plugin.AddAutomationAdapter(std::move(adapter));
  return result;
}
