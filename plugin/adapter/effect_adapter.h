#pragma once

#include <array>
#include <memory>

#include "core/module/module.h"
#include "core/threads/view_slot.h"
#include "core/threads/worker.h"
#include "plugin/adapter/active_presets.h"
#include "plugin/adapter/adapter_view.h"
#include "plugin/adapter/controllers.h"
#include "plugin/adapter/multiparameter.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/effect_host.h"
#include "plugin/midi/note_schedule.h"
#include "plugin/modulators/modulator.h"
#include "plugin/modulators/shared_modulation.h"
#include "plugin/presets/host_preset_list.h"
#include "plugin/presets/preset_manager.h"

class ZPlugin;

/// Turns an effect into a whole plug-in: it creates and owns the effect, and adds modulators, multiparameters, MIDI
/// controllers, presets and the state. The shell that all of the maker's products share derives from it.
///
///     auto plugin = std::make_unique<Shell>();
///     if (!plugin->Initialize("Brenvik", "Tarnwell", interface)) return nullptr;
///
/// Subclasses call Finish first in their destructors: no job and no event reaches them from then on.
class ZAudioEffectPluginToAudioPluginAdapter : public ZEventTarget, public ZAudioPlugin {
  ZModuleUser module;  // the first member: all others may need it to their end

 public:
  using ZLFO = ::ZLFO;
  using ZMultiParameter = ::ZMultiParameter;
  using ZController = ::ZController;
  using ZNoteController = ::ZNoteController;

  ZAudioEffectPluginToAudioPluginAdapter();
  ~ZAudioEffectPluginToAudioPluginAdapter() override;

  /// Once, before anything else. False: the effect could not be created, and the plug-in is of no use.
  bool Initialize(const ZString& productName, const ZString& maker, ZEffectInterface effectInterface);
  ZPlugin* GetEffect() const { return effect; }

  ZLFO::Group Modulators;
  std::array<ZMultiParameter, ZMultiParameter::Count> MultiParameters;
  ZMIDIControllers MIDIControllers;
  /// The control rate: the longest sub-block, in internal frames, while parameters are modulated or ramped. Shorter
  /// ones give less zipper noise and cost more CPU.
  ZRelaxed<int> MaxLFOBlockSize{32};

  // State and presets

  // Saving causes no dropout. Loading mutes the output while the new settings are applied. It throws, and changes
  // nothing, when the effect can't read its part; other unreadable parts are reset. Any thread but the audio thread.

  /// The whole state. Subclasses add to it in StoreState.
  void Store(ZStoreRecord& record) final;
  // What presets hold: the effect, its channel mode, modulators, controllers, multiparameters.

  void SaveTo(ZXMLItem& item);
  /// With `onlyAfter`, a value of CountLoads(), it replaces no settings that were loaded since, such as a project of
  /// the host's. False: nothing was loaded.
  bool LoadFrom(ZXMLItem& item, std::optional<int> onlyAfter = {});
  /// New instances start with the present state. Throws when it can't be written.
  void SetDefaultSettingsToCurrent();

  /// Preset managers of the whole plug-in, of all four modulators together, and of each modulator's shape.
  ZPresetManagerBase Presets, ModulatorsPresets;
  std::array<ZPresetManagerBase, ZLFO::Count> SignalPresets;
  ZHostPresetList HostPresets;
  ZActivePresets ActivePresets;
  /// Loads an active preset. Does nothing for an unknown index; throws when the preset is damaged.
  void LoadActivePreset(int index);

  /// Steps to the next preset (1) or the previous one (-1), soon, on the worker. Any thread, never waits.
  void SwitchPreset(int step);
  /// The step itself; `onlyAfter` as in LoadFrom. On the worker.
  virtual bool LoadAdjacentPreset(int step, int onlyAfter) {
    return Presets.LoadNextPreset(step, ZPresetManagerBase::AllFit,
                                  [=, this](ZXMLItem& settings) { return LoadFrom(settings, onlyAfter); });
  }

  /// After a load that the host has not made: the worker tells it of all parameters that have changed. `byMIDI`: that
  /// there is something to save, too, which the editor tells only of what its user does. Any thread, never waits.
  void TellHostOfChanges(bool byMIDI = false) {
    if (isInTrial) return;
    if (byMIDI) hasNewState = true;
    worker.Request(hostUpdateRequest);
  }

  /// For long jobs, and for work that the audio thread defers.
  ZWorker& GetWorker() { return worker; }

  /// Reorders the multiparameters. Host automation stays with the positions. Not on the audio thread.
  void MoveMultiParameter(int from, int to);

  /// Adds the factor to the effect's output gain; one that is not above 0 changes nothing.
  bool ApplyGainCompensation(double factor) override;
  /// Null when the effect has none.
  ZParameterRecord* FindOutputGain() const;

  // Parameters that modulators move. Not on the audio thread.

  /// As ZLFO::SaveTo, with the user's values of the settings that modulators move. For presets and the clipboard.
  void SaveModulator(ZLFO& modulator, ZXMLItem& item, bool withTargets = true);
  /// Replaces the modulator's settings and targets, not those of its parameters. Throws when they are damaged, and has
  /// changed nothing. `item` is what ZLFO::SaveTo has saved.
  void LoadModulator(ZLFO& modulator, ZXMLItem& item);
  /// The same for a multiparameter; `item` is what ZMultiParameter::SaveTo has saved.
  void LoadMultiParameter(ZMultiParameter& multiParameter, ZXMLItem& item);
  /// The master switch. While it is off, the targets have their unmodulated values, and edits of them last.
  void SwitchModulators(bool on);

  // Randomization. Not on the audio thread.

  /// Randomizes every setting by up to `amount`; 1 replaces all of them, and the modulators too.
  void GenerateRandomSettings(double amount);
  /// Mixes the user's presets and randomizes the modulators. Returns ZPresetMix::weight; 0 when there are too few
  /// presets, and nothing has changed.
  int GenerateRandomSettingsSmart();
  /// Randomizes only the named multiparameters.
  void GenerateRandomSettingsForMultiParameters(double amount);
  /// Gives up to three modulators random targets and settings, and disables the others.
  void RandomizeModulators();
  /// The same for those that are on.
  void RandomizeEnabledModulators();
  /// Fills a multiparameter's bank with random values of its parameters, and moves it there. All else is as before.
  void RandomizeBank(int multiParameter, int bank);

  // Towards an editor

  /// How often all settings were replaced, whoever did it: the user, the host or a preset trigger.
  int CountLoads() const { return loadCount; }
  /// How often that was a whole state, as a host loads it with a project.
  int CountLoadedStates() const { return loadedStates; }
  /// The editor's bypass switch; the change is reported to the host.
  void SwitchBypass(bool on);
  /// Reinitializes processing: cuts off all tails, and reports the latency again.
  void Panic();
  void ProcessUpdate() override;
  /// What owns the effect; the parameter panel is built from it.
  ZAudioEffectPluginHost& GetEffectHost() const { return *effectHost; }

  /// As the effect was last prepared. The rate includes up-sampling.
  int GetProcessedChannels() const { return channels; }
  double GetProcessingRate() const { return processingRate; }

  ZViewSlot<ZAdapterView> view;
  ZViewSlot<ZMeterSink> meters{&channelCountLock};

  /// Also passes the edit to modulators and multiparameters in learn mode, but for their own switch or value.
  void SendAutomation(int identifier, double value) override;

 protected:
  /// Ends the worker and takes this object out of all events.
  void Finish();

  /// The folders and resources of the library.
  const ZModule& GetModule() const { return *module; }

  /// One load or save at a time. Taken before all other locks, never on the audio thread nor while a host is called.
  ZLock stateLock;
  /// Ends what is under way with the present settings: learning, captures, jobs. With stateLock held, before a load
  /// saves or replaces anything.
  void EndWork();
  /// Saves or loads the part that presets hold, or a host's whole state, with stateLock held. Loading and preparing the
  /// sound anew happen in one hold of processingLock; LoadingFinished follows. Loading that throws has changed nothing.
  void TransferSettings(const ZStoreRecord& record, bool isState = false);
  ZRelaxed<int> loadCount{0};     // how often it has loaded; changed under stateLock
  ZRelaxed<int> loadedStates{0};  // among those
  /// The rest of the state.
  virtual void StoreState(const ZStoreRecord& record);
  /// Tells host and editor. Without a lock.
  void LoadingFinished();

  void PrepareEffect(double rate, int channels, int maximumBlock) override;
  bool WillEffectGoOn(double rate, int channels) const override;
  void OnProcessingPrepared() override;
  void CompleteRequests() override;
  void PreProcess(int frames) override;
  void PostProcess(const float* const* inputs, const float* const* outputs, int frames) override;
  void PrepareForProcessingOnce(int frames) override;
  void Process(const float* const* inputs, float* const* outputs, int frames) override;
  void PassTime(int frames) override;
  void AnalyseBypassedSound(const float* const* inputs, int frames) override;
  bool IsSoundAnalysed() const override;
  void FinishProcessing(const float* const* inputs, float* const* outputs, int frames) override;
  void OnParametersInterpolated() override;
  void ResetEffect(bool goesOn) override;
  int GetProcessingLatency() const override;
  int GetTailLength() const override;
  bool IsModulated(int identifier) const override;
  bool IsTrigger(int identifier) const override;
  bool LeadsOthers(int identifier) const override;

 private:
  void CreateParameters();
  void OnEffectCall(ZEffectHostOpcode opcode);
  /// Recreates the adapters of the effect's extra parameters, and resolves all modulation and controller targets again.
  void RebuildParameters();
  void UpdateMaxBufferSize();
  using ModulatorShapes = std::array<std::unique_ptr<ZSignalGenerator>, ZLFO::Count>;

  /// The channel mode goes with the bands, which know "Side" and the right channel by the same number. "Surround"
  /// belongs to the track: only a whole state brings or ends it.
  void StoreChannels(const ZStoreRecord& record, bool isState);
  ModulatorShapes DrawShapes(const ZXMLItem& settings) const;
  void StoreStandardSettings(const ZStoreRecord& record, ModulatorShapes shapes);
  void StoreModulators(const ZStoreRecord& record);
  void GenerateRandomModulatorSettings();
  void RandomizeModulators(const std::function<bool(const ZLFO&)>& isWanted);
  void FillBankAtRandom(ZMultiParameter& target, int bank);
  void SetupPresets();
  /// What the user has stored for new instances.
  void LoadDefaultSettings();
  void ReadActivePresets();
  void RememberNewSettings();
  void RunModulation(const ZEffectHostData& data, const float* const* inputs, int frames);
  void FeedMeters(const float* const* inputs, const float* const* outputs, int frames, bool isBypassed);
  static bool IsUp(const ZParameterRecord& trigger) { return trigger.value >= 2.0 / 3; }
  void StepForRaisedTriggers();

  std::unique_ptr<ZAudioEffectPluginHost> effectHost;
  ZPlugin* effect = nullptr;  // owned by effectHost

  ZSharedModulation sharedModulation;      // audio thread
  ZNoteSchedule notes;                     // of the modulators; audio thread
  ZRelaxed<int> channels{0};               // that the effect processes; written under processingLock
  ZRelaxed<double> processingRate{44100};  // the same
  bool isModulating = false;               // in this block; under channelCountLock
  bool beginsWithinSound = false;          // a bypass has ended: the effect begins anew; under processingLock
  int preparedBlock = 1;                   // the longest that the effect was prepared for; under processingLock
  ZRelaxed<int> effectBlockLimit{1};       // the longest that it wants now
  ZRelaxed<bool> isInTrial{false};         // the settings are only being tried: neither host nor editor is told of them

  ZParameterRecord presetTriggerPrevious, presetTriggerNext;  // hosts step through the presets by raising them
  ZRelaxed<bool> wasPreviousUp{false}, wasNextUp{false};      // at the last block
  std::atomic<int> pendingPresetStep{0};
  std::atomic<bool> hasNewState{false};                                 // of which hostUpdateRequest is to tell
  int presetStepRequest = 0, renderRequest = 0, hostUpdateRequest = 0;  // numbers of the worker's jobs

  ZRelaxed<int> stateVersion{0x00070A00};   // of the last state that was loaded
  ZString newModulator, newMultiParameter;  // how new ones are saved; fixed once the plug-in is made

  ZWorker worker;  // the last member: its jobs end first
};
