// Presets of a single parameter group.
#pragma once

#include "plugin/effect/effect.h"
#include "plugin/presets/preset_manager.h"

/// A member of the effect. The parameter panel gives the group its preset buttons. Groups of the same build that have
/// the same type name share their presets.
class ZPresetManagerPluginGroupBase : public ZPresetManagerBase {
 public:
  /// `first` is the index of the group's record, which exists already.
  void Setup(const ZString& folder, const ZString& typeName, ZPlugin& effect, int first) {
    ZPresetManagerBase::Setup(folder, typeName, [&effect, first](const ZStoreRecord& record) {
      if (record.saving)
        effect.WriteParameterGroup(first, record.item);
      else
        effect.ReadParameterGroup(first, record.item);
    });
    effect.GetParameters()[first].appearance.presets = this;
  }
};
