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
  const ZModelPlace place{"", JoinWithDash(identifierText, record.name), record.sortKey,
                          [&effect] { effect.SetParameter(-1); }};
  std::visit(
      [&]<class Model>(const Model& model) {
        if constexpr (!std::is_same_v<Model, std::monostate>) AddModelParameters(plugin, place, model);
      },
      record.model);
}

}  // namespace

void CreateParameterAutomationAdapters(ZAudioPlugin& plugin, ZPlugin& effect) {
  effect.SetLock(plugin.channelCountLock);

  ZString groupName;
  const std::span<ZParameterRecord> records = effect.GetParameters();
  for (size_t i = 0; i < records.size(); i++) {
    const ZParameterRecord& record = records[i];
    if (record.endsGroup) groupName.Clear();
    if (!record.exposed) continue;
    if (!IsKnown(record.kind)) ThrowInvalidType();
    if (record.kind == ZParameterKind::Group) groupName = record.name;
    if (!record.HasValue()) continue;
    auto adapter = std::make_unique<ParameterBase>(effect, static_cast<int>(i), groupName);
    adapter->sortKey = record.sortKey;
    plugin.AddAutomationAdapter(std::move(adapter));
  }

  for (const ZSpecialRecord& record : effect.GetInformation().specialRecords) AddSpecialRecord(plugin, effect, record);
}

ParameterBaseCustom& CreateCustomParameter(ZAudioPlugin& plugin, ZParameterRecord& record, ZString groupText,
                                           int sortKey) {
  if (!record.HasValue()) ThrowInvalidType();
  auto adapter = std::make_unique<ParameterBaseCustom>(record);
  adapter->groupText = std::move(groupText);
  adapter->sortKey = sortKey;
  auto& result = *adapter;
  plugin.AddAutomationAdapter(std::move(adapter));
  return result;
}
