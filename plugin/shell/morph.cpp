#include "plugin/shell/morph.h"

#include <cmath>

#include "plugin/effect/effect.h"
#include "plugin/shell/effect_shell.h"

ZSettingsMorph::ZSettingsMorph(ZTarnwellAudioEffectPlugin& plugin) : plugin(plugin) {
  ReadSlots();
  if (const int active = plugin.activeSlot; active < 4) {
    startX = active & 1;
    startY = active >> 1;
  }
}

void ZSettingsMorph::ReadSlots() {
  {
    ZSynchronizerGuard hold(plugin.stateLock);
    plugin.EndWork();
    ZSynchronizerGuard holdProcessing(plugin.processingLock);
    const int active = plugin.activeSlot;
    backup = ZXMLItem("Preset");
    plugin.TransferSettings({true, backup});
    plugin.slots[active].CopyFrom(backup);
    values.resize(plugin.GetParameterCount());
    for (int slot = 0; slot < 4; slot++) {
      plugin.TransferSettings({false, plugin.slots[slot]});
      for (size_t i = 0; i < values.size(); i++) values[i][slot] = plugin.GetParameter(static_cast<int>(i));
    }
    plugin.TransferSettings({false, backup});
    loadCount = plugin.loadCount;
  }
  plugin.LoadingFinished();
}

void ZSettingsMorph::Apply(double x, double y) {
  constexpr double Audible = 0.00001;
  if (loadCount != plugin.loadCount) ReadSlots();
  x = std::clamp(x, 0.0, 1.0);
  y = std::clamp(y, 0.0, 1.0);
  std::vector<int> changed;
  {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    for (size_t i = 0; i < values.size(); i++) {
      const auto& [a, b, c, d] = values[i];
      const double blend = (1 - x) * ((1 - y) * a + y * c) + x * ((1 - y) * b + y * d);
      const int identifier = static_cast<int>(i);
      if (std::abs(blend - plugin.GetParameter(identifier)) <= Audible) continue;
      plugin.SetParameter(identifier, blend);
      changed.push_back(identifier);
    }
    plugin.ResetInterpolation();
    plugin.GetEffect()->RequestUpdate();
  }
  // The host may ask for a lot when it hears of a change: no lock is held now.
  for (int identifier : changed) plugin.SendAutomation(identifier, plugin.GetParameter(identifier));
}

void ZSettingsMorph::Cancel() {
  {
    ZSynchronizerGuard hold(plugin.stateLock);
    if (loadCount != plugin.loadCount) return;
    plugin.EndWork();
    plugin.TransferSettings({false, backup});
  }
  plugin.LoadingFinished();
  plugin.SendChangedParametersToHost();
}

void ZSettingsMorph::MoveToSlotE() {
  ZSynchronizerGuard hold(plugin.stateLock);
  plugin.requestedSlot = 4;
  plugin.activeSlot = 4;
}
