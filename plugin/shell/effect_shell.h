#pragma once

#include "plugin/adapter/effect_adapter.h"

/// The plug-in object that hosts get. It adds what all of the maker's products share: eight comparison slots, "A" to
/// "H", the oversampling settings, and their part of the state.
class ZTarnwellAudioEffectPlugin : public ZAudioEffectPluginToAudioPluginAdapter {
 public:
  ZTarnwellAudioEffectPlugin();
  ~ZTarnwellAudioEffectPlugin() override;

  /// Once, before anything else. False: the effect could not be created, and the plug-in is of no use.
  bool Initialize(const ZString& productName, const ZString& maker, ZEffectInterface effectInterface);

  // Slots. One is active: its settings are the plug-in's own.

  static constexpr int ComparisonSlotCount = 8;

  int GetActiveSlot() const { return activeSlot; }
  /// Leaves the active slot for another one, soon, on the worker. The last wish counts. Any thread, never waits.
  void SelectSlot(int slot);
  /// Goes back to the slot before the last switch. Without one it compares "A" and "B".
  void SwitchToPreviousPreset();
  /// Once this returns, a switch that was asked for has been made. Not on the audio thread.
  void CompleteSlotSwitch() { GetWorker().Complete(slotRequest); }
  /// The switch that was asked for: the settings of now go into the slot that is left. Nothing when it is active
  /// already.
  void OnChangePreset();

  // The settings, as users move them between instances. Throws when there is nothing to paste or to copy.

  void CopySettingsToClipboard();
  void PasteSettingsFromClipboard();

  // What the user's configuration keeps. Setters throw, and nothing has changed, when it can't be written.

  bool GetAutomationCompatibilityMode() const { return automationCompatibilityMode; }
  /// For instances made from now on.
  void SetAutomationCompatibilityMode(bool on);
  /// Whether presets are exchanged with other users over the network.
  void SetOnlinePresetExchange(bool on);

 protected:
  void StoreState(const ZStoreRecord& record) override;
  void CompleteRequests() override;
  void ProcessProgramChange(int frame, double time, int channel, int program) override;

 private:
  friend class ZSettingsMorph;

  std::array<ZXMLItem, ComparisonSlotCount> slots;  // under stateLock; that of the active slot is out of date
  ZRelaxed<int> activeSlot{0};                      // changed under stateLock
  ZRelaxed<int> previousSlot{-1};

  std::atomic<int> requestedSlot{0};
  std::atomic<bool> isRequestedByMIDI{false};
  int slotRequest = 0;  // number of the worker's job
  ZRelaxed<bool> automationCompatibilityMode{true};
};
