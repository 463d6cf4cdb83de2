#pragma once

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

#include "core/base/list.h"
#include "core/base/relaxed.h"
#include "core/base/string.h"
#include "core/threads/lock.h"
#include "core/values/enum_catalogue.h"
#include "plugin/base/automation_adapter.h"
#include "plugin/base/host_adapter.h"
#include "plugin/base/output_seam.h"
#include "plugin/base/parameter_names.h"
#include "plugin/base/timed_parameters.h"
#include "plugin/midi/midi_processor.h"

class ZEmbeddedEditor;
struct ZStoreRecord;

/// Which channels the effect processes.
enum class ZChannelMode { LeftRight, Left, Right, Mono, Stereo, MonoStereo, LeftRightNegative, Surround };
const ZEnumNames& NamesOf(ZChannelMode);

/// The plug-in as host interfaces see it: parameters by number, blocks of audio, MIDI, state. The effect adapter
/// derives from it and runs the effect.
///
/// Channels are addressed by slot: bus * 8 + channel, 16 buses at most. Bus 0 is the main signal, the others are
/// side-chains.
///
/// Locks, in this order: processingLock, editorLock, channelCountLock. The audio thread tries the first, and waits only
/// for the last, under which everyone else merely copies or swaps. While a host renders offline it waits for both.
class ZAudioPlugin : public ZMIDIProcessor {
 public:
  static constexpr int BusStride = 8;
  static constexpr int SlotCount = 128;

  ZAudioPlugin();
  ~ZAudioPlugin() override;
  ZAudioPlugin(const ZAudioPlugin&) = delete;
  ZAudioPlugin& operator=(const ZAudioPlugin&) = delete;

  // For the host's adapter: set host, format, rate and block size, then InitProcessing, then blocks.

  void SetHost(ZAudioPluginAdapter* adapter) {
    host = adapter;
    RememberHostValues();
  }
  ZAudioPluginAdapter* GetHost() const { return host; }
  /// The host's channel count for each bus. Runs InitProcessing when it differs from the prepared count.
  void SetProcessingFormat(int inputs, int outputs);
  void SetHostSampleRate(double rate);
  double GetHostSampleRate() const { return hostSampleRate; }
  /// The longest block to expect. Longer ones are split.
  void SetMaxBlockSize(int frames);
  /// Allocates everything that processing needs, swaps it in when complete, and reports a changed latency to the host.
  /// Blocks in between are silent. False: it failed, and the output stays silent. Never on the audio thread.
  virtual bool InitProcessing();
  /// Before InitProcessing, when the host begins to play: the next block does not go on from the last one.
  void BeginSound();

  /// In offline rendering, blocks wait for locks and for the worker, so that the result is complete and deterministic.
  /// Any thread.
  void SetOffline(bool next);
  bool IsOffline() const { return offline; }

  // A host's adapter holds processingLock while it hands over the changes that a block begins with, and for the block.

  /// Takes the lock. False: the plug-in is being prepared, and the block is silent; offline it waits instead.
  bool LockForBlock() { return processingLock.Lock(offline ? NoTimeout : 0) == 0; }
  /// Call after delivering parameter changes. Offline, it waits for the work that they and earlier blocks left to the
  /// worker. It releases processingLock meanwhile, so the caller must hold that exactly once, and no other lock.
  void CatchUp();

  /// Processes one block. `inputs` and `outputs` have a pointer for each slot, null where the host gives none; buffers
  /// may alias, and `inputs` may be null. `replacing` overwrites the outputs, otherwise the result is added to them.
  /// The output is silent during InitProcessing. Denormals are flushed to zero. Never throws, and never outputs NaN or
  /// infinity.
  void ProcessHostBlock(const float* const* inputs, float* const* outputs, int frames, bool replacing = true);
  /// The same for a caller that has called LockForBlock itself; `isLocked` is what that returned.
  void ProcessBlock(const float* const* inputs, float* const* outputs, int frames, bool replacing, bool isLocked);

  /// Changes that a host makes within the next block, at one of its frames, those of one parameter in their order. The
  /// parameters that are ramped, and those that lead others, go there in straight lines; one at the first frame is
  /// ramped over the block, as by SetParameterFromHost. The caller holds processingLock and channelCountLock, and then
  /// runs the block.
  void SetParameterAt(int frame, int identifier, double value);
  /// The same for a controller or a note, which moves the parameter as the user would: it jumps there.
  void ControlParameterAt(int frame, int identifier, double value);
  /// What the parameter will be after all changes that wait. Under channelCountLock.
  double GetComingValue(int identifier) const { return timedParameters.GetLast(identifier, GetParameter(identifier)); }
  void SetBypassAt(int frame, bool next);
  /// Takes all changes at once that wait for their time: before settings are saved, or others loaded. Any thread.
  void TakeTimedParameters();

  void SetBypass(bool next) { bypass = next; }
  bool IsBypassed() const { return bypass; }
  /// The latency in host samples, including the oversampling filters, as of the last InitProcessing.
  int GetLatencySamples() const { return latency; }
  /// The tail length in host samples; -1 for an infinite tail.
  int GetTailSamples() const;

  int GetInputBuses() const { return inputBusCount; }
  int GetOutputBuses() const { return 1; }
  int GetChannelsPerBus() const { return channelsPerBus; }
  /// One name for each channel, bus by bus.
  const ZStringList& GetInputPinNames() const { return inputPinNames; }
  const ZStringList& GetOutputPinNames() const { return outputPinNames; }

  ZString name;
  ZString makerName = "Tarnwell";
  bool acceptsMIDIInput = false;
  bool producesMIDIOutput = false;

  // Parameters by identifier, 0 to GetIdentifierCount() - 1; unknown identifiers read as defaults and ignore writes.
  // Values are normalized: NaN and infinity are refused, others are clamped to 0..1. Any thread.

  /// The number of parameters that hosts see. It never changes.
  int GetParameterCount() const { return static_cast<int>(parameters.size()); }
  /// With the parameters of temporary adapters, which follow all others.
  int GetIdentifierCount() const { return GetParameterCount() + static_cast<int>(temporaryParameters.size()); }
  void SetParameter(int identifier, double value, bool quiet = false);
  /// Only when it differs by more than 1e-7.
  void SetParameterIfChanged(int identifier, double value, bool quiet = false);
  /// For modulators and multiparameters, under channelCountLock. Within a block the value takes effect at once and
  /// cancels the parameter's ramp.
  void DriveParameter(int identifier, double value);
  double GetParameter(int identifier) const;
  /// What hosts read. They keep it, and hand it back when they undo an edit or open a project: it must be what was set,
  /// not what a modulator makes of it at the moment.
  double GetParameterForHost(int identifier) const {
    return FindUnmodulatedValue(identifier).value_or(GetParameter(identifier));
  }
  /// That of all parameters that hosts see.
  std::vector<double> GetUnmodulatedValues() const;
  ZString GetParameterName(int identifier) const;
  /// Group, identifier text and name, joined by dashes: unique, and the same in every session.
  ZString GetParameterID(int identifier) const;
  /// The parameter that an identifier text names, also one of an older version. -1 without a match.
  int FindParameterByIdentifier(const ZString& text) const { return names->FindParameterByIdentifier(text); }
  /// The same, or else the most similar one. The text becomes the parameter's own.
  int ResolveParameterName(ZString& text) const { return names->ResolveParameterName(text); }
  ZString GetParameterValueName(int identifier) const;
  ZString GetParameterValueNameFrom01(int identifier, double value) const;
  double ParseParameterValueName(int identifier, const ZString& text) const;
  ZString GetParameterUnitsName(int identifier) const;
  ZParameterType GetParameterType(int identifier) const;
  double GetParameterDefaultValue(int identifier) const;
  bool IsParameterRandomizable(int identifier) const;
  /// A random parameter whose name contains none of the excluded words, or -1.
  int PickRandomParameterID(const ZStringList& excludedWords) const;

  // The user's values of the parameters that modulators move: see audio_plugin_modulation.cpp.

  /// The master switch of the modulators.
  ZRelaxed<bool> ModulatorsEnabled{true};
  /// The value to which a parameter returns; nothing while no modulator moves it.
  std::optional<double> FindUnmodulatedValue(int identifier) const;
  /// The user, the host, a controller or a file has given the parameter this value: if a modulator moves it, it will
  /// return there.
  void SetUnmodulatedValue(int identifier, double value);
  /// What files hold of a modulator's target: the user's value, or -1.
  double GetValueBackup(int identifier) const;
  /// After any change of what modulators move: what they no longer move returns to the user's value. Under
  /// channelCountLock; the audio thread may.
  void FollowModulation();
  /// Before that: if none moves the parameter any more, it stays where it is. The same.
  void LeaveParameter(int identifier);
  /// Gives all parameters the user's values, until the next block moves them again.
  void RestoreModulatedParameters();
  /// Takes the present values for the user's, after all may have been replaced.
  void KeepPresentValues();
  /// Runs `access`, which saves or replaces settings for the user, while all parameters have the values that the user
  /// has set. Modulators take the values that it leaves for the unmodulated ones. With channelCountLock held.
  void RunUnmodulated(const std::function<void()>& access);

  /// A change by the user, for the host to record. The effect adapter also tells its modulators.
  virtual void SendAutomation(int identifier, double value);
  /// To the host alone: no modulator or multiparameter learns from it.
  void SendParameterToHost(int identifier);
  /// What a modulator has written, unless the host knows the value already.
  void SendModulationToHost(int identifier);
  /// SendAutomation, unless the host knows the value already.
  void SendAutomationIfChanged(int identifier, double value);

  // What the host takes each parameter's value for: the last one that it set, was told or read. Modulation is not told.

  double GetHostValue(int identifier) const { return hostValues[identifier]; }
  static constexpr double SmallestNews = 1e-6;  // some hosts keep values as texts with six digits
  bool IsNewToHost(int identifier, double value) const {
    return std::abs(value - GetHostValue(identifier)) > SmallestNews;
  }
  /// The host sets a value. Any thread. Within a block it takes effect at once, as by DriveParameter.
  void SetParameterFromHost(int identifier, double value);
  /// The host reads all values: it has just begun, or loaded a state.
  void RememberHostValues();
  /// For a state: what the host takes those parameters for that others have moved. Some hosts keep all values beside
  /// the state, and set them after it. Until the next block, these change nothing.
  void StoreHostValues(const ZStoreRecord& record);
  /// After much may have changed at once: tells the host of all parameters, or of those that are wanted, that have
  /// another value than it knows. No modulator or multiparameter learns from it. Without a lock, not on the audio
  /// thread.
  void SendChangedParametersToHost(const std::function<bool(int identifier)>& isWanted = {});
  void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) override;

  /// Saves or loads the whole state. Throws when it could not; loading that throws leaves the old state.
  virtual void Store(ZStoreRecord& record) = 0;

  // Adapters. Added and numbered while the plug-in is built, before a host knows it; they stay as long as the plug-in.

  AutomationAdapter& AddAutomationAdapter(std::unique_ptr<AutomationAdapter> adapter);
  /// An adapter that someone else owns and that outlives its use here.
  void AddAutomationAdapter(AutomationAdapter& adapter);
  /// Takes an adapter out of the list and numbers the parameters. The caller may keep it, or drop the result to delete
  /// it; null for an adapter that someone else owns. Throws "Index out of range.".
  std::unique_ptr<AutomationAdapter> RemoveAutomationAdapter(int index);
  /// Sorts the adapters by their keys, keeping the order of equal ones, and numbers the parameters.
  void UpdateAutomationAdapters();
  /// Temporary adapters are the exception: they may be replaced while the plug-in runs, on the event thread, and no
  /// identifier that hosts know changes. Other threads use their identifiers only under one of the plug-in's locks.
  void DestroyTemporaryAutomationAdapters();
  void UpdateTemporaryAutomationAdapters();
  /// Null when there is none. `index` receives the parameter within the adapter.
  AutomationAdapter* FindAutomationAdapter(int identifier, int* index = nullptr) const;
  const std::vector<AutomationAdapter*>& GetAutomationAdapters() const { return adapters; }
  /// Marks the adapter for the next UpdateEditors. Any thread, lock-free.
  void NeedUpdateEditor(AutomationAdapter& adapter);
  /// Calls UpdateEditor of all adapters that need it. On the GUI thread.
  void UpdateEditors();

  // The editor's life, on the GUI thread. The editor itself belongs to the host's adapter: see ZEmbeddedEditor.

  void SetEditorOpen(bool open) { editorOpen = open; }
  /// Any thread.
  bool IsEditorOpen() const { return editorOpen; }
  /// After views were attached to models: the adapters listen to them, so that the host hears what the user changes.
  void ConnectEvents();
  /// The tick of the open editor, every 50 ms: brings the editor up to date.
  virtual void ProcessUpdate() { UpdateEditors(); }

  // Requested settings: they take effect with the next InitProcessing. SetUpsamplingFactor runs it.

  /// The oversampling factor, 1 to 4.
  void SetUpsamplingFactor(int factor);
  void WishUpsamplingFactor(int factor) { upsamplingFactor = std::clamp(factor, 1, 4); }
  int GetUpsamplingFactor() const { return upsamplingFactor; }
  ZRelaxed<bool> highQualityUpsampling{true};
  /// Automatic gain compensation: makes the output as loud as the input.
  ZRelaxed<bool> gainCompensation{false};
  /// The same for a measurement, whatever the user's setting is.
  ZRelaxed<bool> measuresGain{false};
  ZRelaxed<ZChannelMode> channelMode{ZChannelMode::LeftRight};
  ZRelaxed<bool> surroundChannels[BusStride];  // which ones the surround mode processes; all from the start

  /// The current gain factor of the compensation; 1 while it is off.
  double GetCompensationGain() const { return compensationGain; }
  /// Multiplies the effect's own output gain by the factor. False when it has none.
  virtual bool ApplyGainCompensation(double factor) { return false; }

  // In internal frames; values below 1 count as 256.

  static int SubBlockLength(int wish) { return wish < 1 ? 256 : wish; }
  ZRelaxed<int> maximumSubBlock{0x7FFFFFFF};
  ZRelaxed<int> interpolationBlock{256};
  /// After a state was loaded: the next block takes its values at once instead of ramping to them.
  void ResetInterpolation() { resetInterpolation = true; }

  /// Holds processingLock while settings are replaced. Blocks that come meanwhile are silent, so it begins right behind
  /// one, when the next is furthest away. It may be nested. Without `awaitsBlock` it begins at once: a host may hold
  /// its blocks back while it hands over a state.
  class BlockGap {
   public:
    explicit BlockGap(ZAudioPlugin& plugin, bool awaitsBlock = true);
    ~BlockGap() { plugin.processingLock.Unlock(); }
    BlockGap(const BlockGap&) = delete;
    BlockGap& operator=(const BlockGap&) = delete;

   private:
    ZAudioPlugin& plugin;
  };

  ZLock processingLock;
  ZLock editorLock;
  ZLock channelCountLock;

 protected:
  // Hooks for the effect adapter. Blocks run on the audio thread, under processingLock and channelCountLock.

  /// Does what blocks leave to the worker. Before a block, with no lock held; only offline.
  virtual void CompleteRequests() {}
  /// Before and after each host block, at the host's rate. Not while bypassed. The first also within the block, where
  /// the host changes a switch.
  virtual void PreProcess(int frames) {}
  virtual void PostProcess(const float* const* inputs, const float* const* outputs, int frames) {}
  /// Once a host block, after up-sampling, before the first sub-block.
  virtual void PrepareForProcessingOnce(int frames) {}
  /// One sub-block. `time` has moved on to its first frame. Every slot of the prepared channels has samples; those of
  /// the outputs are 0.
  virtual void Process(const float* const* inputs, float* const* outputs, int frames) = 0;
  /// In place of Process while there is nothing to process: time goes on.
  virtual void PassTime(int frames) {}
  /// In place of Process during a bypass, while IsSoundAnalysed: analyzers and meters go on with the sound that passes.
  /// `frames` are those of the whole block.
  virtual void AnalyseBypassedSound(const float* const* inputs, int frames) {}
  virtual bool IsSoundAnalysed() const { return false; }
  /// After the last sub-block; also when one of them has failed. `outputs` are complete only then.
  virtual void FinishProcessing(const float* const* inputs, float* const* outputs, int frames) {}
  /// After each step of a ramp: the effect takes the new values.
  virtual void OnParametersInterpolated() {}
  /// The effect forgets the sound so far: a new one begins, or, after a bypass, the same one `goesOn`.
  virtual void ResetEffect(bool goesOn) {}
  /// Between blocks: what the effect processes next is a new sound. Takes channelCountLock.
  void ForgetSound();

  /// Part of InitProcessing: the effect gets ready for `channels` a bus and sub-blocks of up to `maximumBlock` frames.
  /// Its latency is asked for afterwards. Under processingLock; no block runs meanwhile.
  virtual void PrepareEffect(double rate, int channels, int maximumBlock) {}
  /// Before that: whether the effect's sound will go on without a step. Otherwise a fade hides it.
  virtual bool WillEffectGoOn(double rate, int channels) const { return false; }
  /// The end of InitProcessing, when it succeeded. Under processingLock and channelCountLock.
  virtual void OnProcessingPrepared() {}

  /// The effect's latency in internal (oversampled) samples. Queried by InitProcessing.
  virtual int GetProcessingLatency() const { return 0; }
  /// The effect's tail in internal samples; -1 for an infinite one.
  virtual int GetTailLength() const { return -1; }
  /// Oversampled outputs are clipped to plus and minus this; a negative value means no limit.
  virtual double GetOutputLimit() const { return -1; }
  /// Whether a modulator moves the parameter, or would if it did not learn just now. Under channelCountLock.
  virtual bool IsModulated(int identifier) const { return false; }
  /// Whether the parameter falls back by itself, so that only a rise of the host's value counts.
  virtual bool IsTrigger(int identifier) const { return false; }
  /// Whether the parameter moves others, which then go in the lines that a host draws for it.
  virtual bool LeadsOthers(int identifier) const { return false; }
  /// Whether a modulator may be bound to the parameter at random.
  virtual bool AcceptRandomParameter(int identifier) const { return true; }

  /// By how many internal frames the up-sampling's first filter brings the sound later to the effect. Notes, automation
  /// and the song's position wait as long.
  int inputDelay = 0;

  // The two halves of InitProcessing, for callers that hold processingLock across the first.

  bool PrepareProcessing();
  /// Reports the latency if it has changed. Call without a lock.
  void TellHostOfLatency();

  /// Once, before the host asks for anything. `surround`: eight channels a bus instead of two.
  void CreatePinNames(int inputBuses, bool surround);

 private:
  static constexpr int LongestBlock = 8192;  // host frames that buffers are made for; longer ones are cut

  struct Processing;  // buffers, delay lines, up-samplers: built aside, swapped in

  /// Parameter smoothing against zipper noise: a linear ramp across a long block. Values are normalized.
  struct Ramp {
    AutomationAdapter* adapter;
    int index;
    double previous;  // where the last block, or this one so far, has ended
    double target = 0;
    double step = 0;  // each frame
    bool active = false;
  };
  /// Tells without a call whether a ramp's parameter has changed since the ramp came to rest.
  struct RampWatch {
    static constexpr uint64_t Unknown = ~uint64_t{0};  // a NaN, which no parameter holds
    static constexpr ZRelaxed<double> Nowhere{};       // of a parameter whose adapter tells no storage
    const ZRelaxed<double>* storage;                   // see AutomationAdapter::GetStorage
    uint64_t restingBits = Unknown;                    // of the stored number that Ramp::previous was read from
  };
  struct Parameter {
    AutomationAdapter* adapter;
    int index;
    int ramp;  // -1 without one
    /// The user's value while a modulator moves it; -1 when it came with an older state, which does not hold that.
    mutable ZRelaxed<double> userValue{NotModulated};
    static constexpr double NotModulated = -2;
  };

  const Parameter* FindParameter(int identifier) const;
  /// Appends the parameters of the adapters of one kind.
  void NumberParameters(bool temporary);

  int GetHostChannels() const;
  std::unique_ptr<Processing> Prepare();
  void ProcessPiece(const float* const* inputs, float* const* outputs, int offset, int frames, bool replacing);
  /// Silence from `offset` on, for as long as the plug-in is busy.
  void ProcessSilence(float* const* outputs, int offset, int frames);
  void ProcessSound(int frames);
  void EndBypass();
  /// From `inputs` to what the effect hears: up-sampled, in the channel mode.
  void PrepareEffectInputs(int frames);
  void ProcessInternal(int frames);
  void ProcessSubBlocks(int frames);
  void SkipSubBlocks(int frames);
  /// Where the sound of a host's frame comes to the effect, in internal frames. Makes room for a change there.
  int PlanChange(int frame);
  auto SetterOfParameters() {
    return [this](int identifier, double value, bool byMIDI) {
      if (!byMIDI) return SetParameterFromHost(identifier, value);
      SetParameter(identifier, value);
      if (const Parameter* parameter = FindParameter(identifier)) EndRamp(*parameter, GetParameter(identifier));
    };
  }

  // True when the block is ramped: the first sub-block then runs with the values of the last block.
  bool InterpolationPrepare(int frames);
  /// Starts the ramp towards its parameter's value, or takes the value at once. True when it runs.
  bool PrepareRamp(size_t number, int frames, bool takeAtOnce);
  void InterpolationProcess(int frames);
  void InterpolationFinish();
  /// Within a block, the parameter has another value at once, and the next ramp starts there.
  void EndRamp(const Parameter& parameter, double value);

  ZAudioPluginAdapter* host = nullptr;
  ZStringList inputPinNames, outputPinNames;
  int inputBusCount = 0;
  int channelsPerBus = 2;
  bool hasInput = true;  // false for a generator, whose input pins carry nothing of use

  std::vector<std::unique_ptr<AutomationAdapter>> ownedAdapters;
  std::vector<AutomationAdapter*> adapters;
  std::vector<Parameter> parameters, temporaryParameters;  // by identifier
  std::vector<ZRelaxed<double>> hostValues;                // the same
  std::vector<double> keptHostValues;                      // see StoreHostValues; -1: none. Under channelCountLock
  std::shared_ptr<const ZParameterNames> names = std::make_shared<ZParameterNames>();
  std::vector<Ramp> ramps;                         // under channelCountLock
  std::vector<RampWatch> rampWatches;              // one for each ramp; apart, since every block reads them all
  std::atomic<std::thread::id> lastBlockThread{};  // that of the last block, none since the last BlockGap
  bool isInBlock = false;                          // under channelCountLock: whoever reads true is the audio thread
  std::atomic<bool> editorsNeedUpdate{false};
  std::atomic<bool> resetInterpolation{true};

  ZRelaxed<int> hostInputs{-1}, hostOutputs{-1};  // -1 until the host has told
  ZRelaxed<int> maximumBlock{1024};
  ZRelaxed<int> upsamplingFactor{1};
  ZRelaxed<bool> bypass{false};
  ZRelaxed<bool> editorOpen{false};
  ZRelaxed<bool> offline{false};
  ZRelaxed<int> latency{0};
  ZRelaxed<double> compensationGain{1};
  std::atomic<int> reportedLatency{0};
  ZOutputSeam seam;
  ZTimedParameters timedParameters;  // under channelCountLock
  int bypassFrame = -1;              // of the next block, where `nextBypass` takes effect; -1: nowhere
  bool nextBypass = false;
  bool wasSilenced = false;                // the last piece found the plug-in busy; of the audio thread
  std::unique_ptr<Processing> processing;  // under processingLock and channelCountLock; null: silence
};

/// What host interfaces need to know of a product before they create it.
struct ZProduct {
  const char* name;
  const char* maker;
  const char* category;     // VST 3: where hosts list it, "Fx|EQ"
  const char* versionText;  // what users read
  int version;              // what hosts compare
  uint32_t uniqueID;        // four characters; host projects name the plug-in by it
  /// Null when the plug-in could not start.
  std::unique_ptr<ZAudioPlugin> (*create)();
  /// Null for a product without an editor.
  std::unique_ptr<ZEmbeddedEditor> (*createEditor)(ZAudioPlugin& plugin) = nullptr;
};
