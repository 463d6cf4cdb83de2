#include "plugin/audio_plugin.h"
#include "plugin/modulators/modulator.h"
#include "plugin/store_fields.h"

void ZLFO::StoreSettings(const ZStoreRecord& record, bool withTargets) {
  ParameterList next;
  if (withTargets && record.saving) SaveParameters(record.item, 0, true);
  if (withTargets && !record.saving) next = LoadParameters(record.item, 0, true);

  ZSynchronizerGuard hold(plugin.channelCountLock);
  if (!next.empty()) SwapParameters(next);
  if (withTargets) StoreField(record, "Enabled", Enabled, 0);
  StoreField(record, "Frequency", Frequency, 0.1);
  StoreField(record, "HiSpeed", HiSpeed, false);
  StoreField(record, "RestoreWhenDisabled", RestoreWhenDisabled, false);
  StoreField(record, "PhaseSyncGroup", PhaseSyncGroup, 0, 0, 4);
  StoreEnum(record, "Mode", Mode, ZLFOMode::Normal);
  StoreField(record, "SideChain", SideChain, 0);
  StoreField(record, "AutomationR", AutomationR, false);
  StoreField(record, "AutomationW", AutomationW, false);
  if (!record.saving) CancelLearning();
}
