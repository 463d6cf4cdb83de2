#pragma once

#include <optional>

#include "core/threads/view_slot.h"
#include "core/values/enum_catalogue.h"
#include "dsp/envelopes/adsr.h"
#include "dsp/generator/signal_generator.h"
#include "plugin/midi/midi_processor.h"
#include "plugin/modulators/host_sync.h"
#include "plugin/modulators/parameter_container.h"
#include "plugin/presets/preset_manager.h"

class ZADSREditorSlot;
class ZModulatorFollower;
class ZSignalEditorSlot;
struct ZEffectHostData;
struct ZModulatorSetting;
struct ZModulatorSwitch;
struct ZSharedModulation;

enum class ZLFOMode { Normal, Follower, Envelope, Random, Pitch };
const ZEnumNames& NamesOf(ZLFOMode);

enum class ZLFOFollowerMode { Linear, Squared, Logarithmic, Direct };
const ZEnumNames& NamesOf(ZLFOFollowerMode);

enum class ZLFOEnvelopeMode { MIDI, Audio };
const ZEnumNames& NamesOf(ZLFOEnvelopeMode);

/// One of the plug-in's four modulators: a control signal between -1 and 1 that drives parameters. Its source is an
/// LFO, an envelope follower, an ADSR envelope, a random generator or a pitch detector.
///
/// Threads: records and switches are read and written on any thread. The models behind them, the shape generator, the
/// envelope and the follower, belong to whoever holds plugin.channelCountLock; the audio thread holds it for a block.
class ZLFO final : public ZParameterToEditContainer, public ZMIDIResetProcessor {
 public:
  using Group = std::array<ZLFO, Count>;
  ZLFO(ZAudioPlugin& plugin, int index);
  ~ZLFO() override;

  ZParameterRecord Enabled;
  ZParameterRecord Frequency;     // Hz
  ZParameterRecord SideChain;     // listens to the side-chain instead of the main input
  ZRelaxed<bool> HiSpeed{false};  // ten times as fast
  ZRelaxed<ZLFOMode> Mode{ZLFOMode::Normal};
  ZRelaxed<bool> RestoreWhenDisabled{false};  // also when a host switches it off
  ZRelaxed<int> PhaseSyncGroup{0};            // 1 to 4; 0: runs alone

  ZParameterRecord AutomatedValue;    // the output, 0 to 1, as hosts see it
  ZRelaxed<bool> AutomationR{false};  // the host gives the output
  ZRelaxed<bool> AutomationW{false};  // the host records the output; wins over AutomationR

  ZSignalGenerator Signal;  // the shape; its lock is the plug-in's
  ZADSR MIDIEnvelope;       // under the same lock

  // The settings of the modes. Project reads the result through the shape: from Phase on, over IntervalSize.

  struct FollowerSettings {
    ZParameterRecord LFOModulation, Attack, Release, Hold, RMSLength, Phase, IntervalSize;
    ZParameterRecord LevelMin, LevelMax, Threshold, BandPassMin, BandPassMax, BandPassQ;
    ZRelaxed<bool> Project{false};
    ZRelaxed<bool> Maximize{false};  // each sample counts as 0 or 1 against the threshold
    ZRelaxed<ZLFOFollowerMode> Mode{ZLFOFollowerMode::Logarithmic};
  } Follower;
  struct EnvelopeSettings {
    ZParameterRecord LFOModulation, Phase, IntervalSize, ThresholdOn, ThresholdOff, RMSLength;
    ZRelaxed<bool> Project{false};
    ZRelaxed<ZLFOEnvelopeMode> Trigger{ZLFOEnvelopeMode::Audio};
  } Envelope;
  struct RandomSettings {
    ZParameterRecord LFOModulation, Speed, Smoothness, Phase, IntervalSize;
    ZRelaxed<bool> Project{false};
  } Random;
  struct PitchSettings {
    ZParameterRecord LFOModulation, MinFrequency, MaxFrequency, MinRecognized, MaxRecognized;
    ZParameterRecord Stabilization, Speed, Threshold, Accuracy, AutoTuneSpeed, AutoTuneDepth;
    ZParameterRecord ShiftOctaves, ShiftSemitones, ShiftCents;
    ZRelaxed<bool> AutoTuneEnable{false};
  } Pitch;

  /// The envelope follower of the mode "Follower", with its advanced settings. Use it under the lock, and call
  /// UpdateFollowerSettings after changes.
  ZModulatorFollower& GetFollower();
  void UpdateFollowerSettings();

  ZAudioPluginHostSync HostSync;
  ZParameterRecord SyncSwitch, SyncLength, SyncType, SyncPhase;

  // Editors of the models, for parameters that change them.

  ZViewSlot<ZSignalEditorSlot> signalEditor;
  ZViewSlot<ZADSREditorSlot> envelopeEditor;

  // Not on the audio thread.

  /// Resets to the defaults, with one disabled target. `shape` is a default-constructed generator.
  void CreateValues(const ZSignalGenerator& shape = ZSignalGenerator());
  /// The settings. `withTargets`: also the parameters that are moved, and whether the modulator runs.
  void SaveTo(ZXMLItem& item, bool withTargets = true);
  /// Complete, or throws and changes nothing. `shape` is what DrawShape has made of the same item.
  void LoadFrom(ZXMLItem& item, bool withTargets = true, const ZSignalGenerator* shape = nullptr);
  /// Saving in two steps, for callers that hold the lock. The first answers a copy of the shape, whose text takes long;
  /// the second writes that, without the lock.
  std::unique_ptr<ZSignalGenerator> SaveSettings(ZXMLItem& item, bool withTargets);
  static void SaveShape(ZXMLItem& item, const ZSignalGenerator& shape);
  /// The shape with the index of its preset.
  std::unique_ptr<ZSignalGenerator> CopyShape() const;
  void TakeShape(const ZSignalGenerator& shape);
  /// Renders the wave table of the item's settings. This is the slowest part of a load, so callers that mute the output
  /// do it beforehand.
  std::unique_ptr<ZSignalGenerator> DrawShape(ZXMLItem& item) const;
  /// Loading in two steps, for several modulators at once. The first throws for damaged settings and changes nothing;
  /// the second swaps the targets in, and leaves the old ones in `targets` to be freed outside of the lock.
  ParameterList ReadTargets(ZXMLItem& item) const { return LoadParameters(item, 0, true); }
  void LoadSettings(ZXMLItem& item, ParameterList& targets, const ZSignalGenerator& shape);
  ZPresetManagerBase Presets;  // of the settings alone

  // SwitchOff gives the targets the user's values back; when a host switches it off, that depends on
  // RestoreWhenDisabled.

  void SwitchOn() { Switch(true, true); }
  void SwitchOff() { Switch(false, true); }
  /// Under the lock.
  bool IsSwitchedOn() const { return isSwitchedOn; }
  /// Exchanges the user's values of what it moves with the plug-in: before they are saved, or after they were loaded.
  void StoreBackups(bool saving);
  /// The sources go on from silence, after the modulator has rested. Notes that are held still count. Under the lock.
  void BeginSound();

  /// Adds the parameters that hosts see, once. `onChange` is posted when editors should show them anew.
  void CreateModulatorParameters(const std::function<void()>& onChange);

  /// Under the plug-in's processing lock. May allocate. The shape goes on from where it is.
  void InitProcessing(double rate);

  // Audio thread, with the lock held.

  bool IsRunning() const { return Enabled.IsOn() && !IsLearning(); }
  /// Computes one value for the block and moves the parameters. `inputs` in slots, side-chain from 8 on.
  void ProcessBlock(const ZEffectHostData& time, const float* const* inputs, int frames, int channels,
                    ZSharedModulation& shared);
  /// In place of ProcessBlock while the plug-in is bypassed: notes and the shape go on, unheard.
  void PassTime(double tempo, int frames, ZSharedModulation& shared);
  /// The note's frame lies in the piece that ProcessBlock or PassTime is about to run.
  void ProcessNote(const ZNoteRecord& note) override;

  /// Work that the audio thread defers to the worker: rendering the wave table, reporting the output, or the values
  /// that it has left behind, to the host.
  bool HasWork() const { return Signal.IsRenderPending() || hasNewOutput || hasLeftValues; }
  void DoWork();

 private:
  /// All but the targets. `shape` is null when saving.
  void StoreValues(const ZStoreRecord& record, bool withSwitch, const ZSignalGenerator* shape);
  void InitRecords();
  /// The tables of modulator_settings.cpp, for this modulator.
  std::vector<ZModulatorSetting> GetSettings();
  std::vector<ZModulatorSwitch> GetSwitches();
  /// The settings that the tables place in the subitem `item`.
  void StoreListed(const ZStoreRecord& record, std::string_view item);
  void StoreReset(const ZStoreRecord& record);
  void StoreFollower(const ZStoreRecord& record);
  void StoreSync(const ZStoreRecord& record);
  void TriggerReset(int frame) override;
  void Switch(bool on, bool restores);

  // Under the lock.

  /// Maps a mode's level of 0 to 1 to the output range of -1 to 1.
  template <class Settings>
  double ToOutput(const Settings& settings, double level) const;
  double ComputeOutput(const ZEffectHostData& time, const float* const* inputs, int frames, int channels,
                       ZSharedModulation& shared);
  double MoveShape(const ZEffectHostData& time, int frames, ZSharedModulation& shared);
  double ComputeRandom(const ZEffectHostData& time, int frames);
  std::optional<ZLFOEnvelopeMode> GetEnvelopeSource() const;

  /// Follower, envelope and pitch detector, with their states.
  struct Sources;
  std::unique_ptr<Sources> sources;

  double sampleRate = 44100;
  double phase = 0;     // of the shape, 0 to 1
  int resetFrame = -1;  // where a note starts the shape anew within the next piece; -1: nowhere
  ZLFOMode lastMode = ZLFOMode::Normal;
  double beats = 0;           // of the random values while the host stands still
  bool isSwitchedOn = false;  // follows Enabled; under the lock

  std::atomic<bool> hasNewOutput{false};                 // that the host is to record
  std::atomic<bool> hasLeftValues{false};                // in its targets, which the host is to know
  ParameterBaseCustom* automatedValueAdapter = nullptr;  // owned by the plug-in
};
