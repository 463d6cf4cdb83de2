#pragma once

#include "dsp/adsr.h"
#include "dsp/signal_generator.h"
#include "plugin/adapter/parameter_container.h"
#include "plugin/host_sync.h"
#include "plugin/midi_processor.h"

class ZParameterEditorSlot;
class ZPhaseSyncGroups;
struct ZEffectHostData;

/// One of the plug-in's four modulators: a value between -1 and 1 that moves parameters while sound is processed. It
/// comes from a shape that runs round, from the level or the pitch of what comes in, from an envelope, or from chance.
///
/// Threads: records and switches are read and written on any thread. The models behind them, the shape generator, the
/// envelope and the follower, belong to whoever holds plugin.channelCountLock; the audio thread holds it for a block.
class ZLFO final : public ZParameterToEditContainer, public ZMIDIResetProcessor {
 public:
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

  ZAudioPluginHostSync HostSync;
  ZParameterRecord SyncSwitch, SyncLength, SyncType, SyncPhase;

  // Editors of the models, for parameters that change them; null without one. On the GUI thread.

  ZParameterEditorSlot* signalEditor = nullptr;
  ZParameterEditorSlot* envelopeEditor = nullptr;

  /// Back to a new one's state, with one disabled parameter. Not on the audio thread.
  void CreateValues();

  /// Saves or loads the settings; `withTargets` adds the parameters that are moved and whether the modulator runs.
  /// Loading is complete or throws and changes nothing.
  void StoreSettings(const ZStoreRecord& record, bool withTargets);

  // Switching by the user. The parameters' values are kept when it goes on, and come back when it goes off.

  void SwitchOn();
  void SwitchOff();
  /// Gives the parameters back the values that they had before.
  void RestoreParameters();

  /// Adds the parameters that hosts see, once. `onChange` is posted when editors should show them anew.
  void CreateModulatorParameters(const std::function<void()>& onChange);

  /// Under the plug-in's processing lock. May allocate.
  void InitProcessing(double sampleRate, int maximumBlock);

  // Audio thread, with the lock held.

  /// Once a host block: gives the parameters back when the modulator has gone off since the last one and is to do so.
  void PrepareForProcessingOnce();
  bool IsRunning() const { return Enabled.IsOn() && !IsLearning(); }
  /// Computes one value for the block and moves the parameters. `inputs` in slots, side-chain from 8 on.
  void ProcessBlock(const ZEffectHostData& time, const float* const* inputs, int frames, int channels,
                    ZPhaseSyncGroups& groups);
  void ProcessNote(const ZNoteRecord& note) override;

 private:
  void InitRecords();
  std::vector<ZParameterRecord*> GetRecords();
  void CreateSignalParameters(const ZString& group);
  void CreateEnvelopeParameters(const ZString& group);
  void TriggerReset() override;

  /// Generator, follower, envelope and pitch detector, with what they remember.
  struct Sources;
  std::unique_ptr<Sources> sources;

  double reservedParameter = 0.5;                        // under the lock
  double phase = 0;                                      // of the shape, 0 to 1; under the lock
  bool wasEnabled = false;                               // at the last block; audio thread
  ParameterBaseCustom* automatedValueAdapter = nullptr;  // owned by the plug-in
};
