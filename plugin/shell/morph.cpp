#include "plugin/shell/morph.h"

#include <cmath>
#include <exception>

#include "plugin/effect/effect.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/shell/effect_shell.h"

namespace {

constexpr double Audible = 0.00001;  // of a parameter's range

}  // namespace

ZSettingsMorph::ZSettingsMorph(ZTarnwellAudioEffectPlugin& plugin) : plugin(plugin) {
  ReadSlots();
  if (const int active = plugin.activeSlot; active < Corners) {
    startX = active & 1;
    startY = active >> 1;
  }
}

void ZSettingsMorph::ReadSlots() {
  const bool isFirst = values.empty();
  std::exception_ptr failure;
  {
    ZSynchronizerGuard hold(plugin.stateLock);
    plugin.EndWork();
    const ZAudioPlugin::BlockGap gap(plugin);
    const int active = plugin.activeSlot;
    backup = ZXMLItem("Preset");
    plugin.TransferSettings({true, backup});
    plugin.slots[active].CopyFrom(backup);
    values.resize(plugin.GetParameterCount());
    try {
      for (int slot = 0; slot < Corners; slot++) {
        ZXMLItem settings = plugin.slots[slot];
        settings.RemoveAttribute("ChannelMode");  // in another one the filters would begin anew
        plugin.TransferSettings({false, settings});
        const std::vector<double> unmodulated = plugin.GetUnmodulatedValues();
        for (size_t i = 0; i < values.size(); i++) values[i][slot] = unmodulated[i];
      }
    } catch (...) {  // a damaged slot must not cost the present settings
      failure = std::current_exception();
    }
    plugin.TransferSettings({false, backup});
    loadCount = plugin.loadCount;
  }
  // The settings are the same again. Only learning may have ended, and later on the news would end the user's drag.
  if (isFirst) plugin.LoadingFinished();
  if (failure) std::rethrow_exception(failure);
}

void ZSettingsMorph::Apply(double x, double y) {
  if (loadCount != plugin.loadCount) ReadSlots();
  x = std::clamp(x, 0.0, 1.0);
  y = std::clamp(y, 0.0, 1.0);
  std::vector<double> blends;
  for (const auto& [a, b, c, d] : values) blends.push_back((1 - x) * ((1 - y) * a + y * c) + x * ((1 - y) * b + y * d));
  {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    SetDrivers(blends);
    const std::vector<double> present = plugin.GetUnmodulatedValues();
    for (size_t i = 0; i < blends.size(); i++)
      if (std::abs(blends[i] - present[i]) > Audible) plugin.SetParameter(static_cast<int>(i), blends[i]);
    plugin.ResetInterpolation();
    plugin.GetEffect()->RequestUpdate();
  }
  // The host may ask for a lot when it hears of a change: no lock is held now.
  plugin.SendChangedParametersToHost();
}

/// What moves other parameters comes before them: modulators that go off give them old values back. Multiparameters
/// move none: all have blends of their own.
void ZSettingsMorph::SetDrivers(const std::vector<double>& blends) {
  for (const ZLFO& modulator : plugin.Modulators) {
    const int enabled = FindParameterAdapter(plugin, modulator.Enabled)->firstIdentifier;
    if (modulator.Enabled.IsOn() != (blends[enabled] >= 0.5)) plugin.SetParameter(enabled, blends[enabled]);
  }
  for (ZMultiParameter& multiParameter : plugin.MultiParameters) {
    const int identifier = multiParameter.GetIdentifier();
    if (std::abs(blends[identifier] - multiParameter.Value.value) <= Audible) continue;
    multiParameter.PlaceValue(blends[identifier]);
    plugin.SetUnmodulatedValue(identifier, blends[identifier]);
  }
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
  if (loadCount != plugin.loadCount) return;
  constexpr int SlotE = Corners;
  plugin.requestedSlot = SlotE;
  plugin.activeSlot = SlotE;
}
