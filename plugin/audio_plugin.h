#pragma once

#include <memory>

#include "core/list.h"
#include "core/lock.h"
#include "core/relaxed.h"
#include "core/string.h"
#include "plugin/automation_adapter.h"
#include "plugin/host_adapter.h"
#include "plugin/midi_processor.h"

struct ZStoreRecord;

enum class ZChannelMode { Stereo, Left, Right, Mid, Side, MidAndSide, LeftAndInvertedRight, Surround };

/// The plug-in as host interfaces see it: parameters by number, blocks of audio, MIDI, state. The effect adapter
/// derives from it and runs the effect.
///
/// Channels lie in slots: bus * 8 + channel, 16 buses at most. Bus 0 is the main signal, the others are side-chains.
///
/// Locks, in this order: processingLock, editorLock, channelCountLock. The audio thread tries the first, and waits only
/// for the last, under which everyone else merely copies or swaps.
class ZAudioPlugin : public ZMIDIProcessor {
 public:
  static constexpr int BusStride = 8;
  static constexpr int SlotCount = 128;

  ZAudioPlugin();
  ~ZAudioPlugin() override;
  ZAudioPlugin(const ZAudioPlugin&) = delete;
  ZAudioPlugin& operator=(const ZAudioPlugin&) = delete;

  // For the host's adapter: set host, format, rate and block size, then InitProcessing, then blocks.

  void SetHost(ZAudioPluginAdapter* adapter) { host = adapter; }
  ZAudioPluginAdapter* GetHost() const { return host; }
  /// How many channels the host uses of each bus.
  void SetProcessingFormat(int inputs, int outputs);
  void SetHostSampleRate(double rate);
  double GetHostSampleRate() const;
  /// The longest block to expect. Longer ones are processed in pieces.
  void SetMaxBlockSize(int frames);
  /// Prepares everything that blocks need, and swaps it in when it is complete. On failure the output stays silent.
  /// Never on the audio thread.
  virtual void InitProcessing();

  /// One block. `inputs` and `outputs` have a pointer for each slot in use, null where the host gives none; they may be
  /// the same buffers. `replacing` overwrites the outputs, else the result is added to them.
  /// A plug-in that is being prepared gives silence. Never throws; every output sample is finite.
  void ProcessHostBlock(const float* const* inputs, float* const* outputs, int frames, bool replacing = true);

  void SetBypass(bool next);
  bool IsBypassed() const;
  /// In the host's samples, up-sampling included.
  int GetLatencySamples() const;
  /// How long sound goes on after the input has ended, in the host's samples; -1 without an end.
  virtual int GetTailSamples() const;

  int GetInputBuses() const;
  int GetOutputBuses() const { return 1; }
  int GetChannelsPerBus() const;
  /// One name for each channel, bus by bus.
  const ZStringList& GetInputPinNames() const;
  const ZStringList& GetOutputPinNames() const;

  ZString name;
  ZString makerName = "Tarnwell";
  bool acceptsMIDIInput = false;
  bool producesMIDIOutput = false;

  // Parameters by identifier, 0 to GetParameterCount() - 1; others read as defaults and take no values.
  // Values are normalized; those that are not finite are refused, others are held to 0..1. Any thread.

  int GetParameterCount() const;
  void SetParameter(int identifier, double value, bool quiet = false);
  /// Only when it differs by more than 1e-7.
  void SetParameterIfChanged(int identifier, double value, bool quiet = false);
  double GetParameter(int identifier) const;
  ZString GetParameterName(int identifier) const;
  /// Group, identifier text and name, joined by dashes: unique, and the same in every session.
  ZString GetParameterID(int identifier) const;
  ZString GetParameterValueName(int identifier) const;
  ZString GetParameterValueNameFrom01(int identifier, double value) const;
  double ParseParameterValueName(int identifier, const ZString& text) const;
  ZString GetParameterUnitsName(int identifier) const;
  ZParameterType GetParameterType(int identifier) const;
  double GetParameterDefaultValue(int identifier) const;
  bool IsParameterRandomizable(int identifier) const;
  /// -1 when there is none whose name is free of the excluded words.
  int PickRandomParameterID(const ZStringList& excludedWords) const;

  /// A change by the user, for the host to record. The effect adapter also tells its modulators.
  virtual void SendAutomation(int identifier, double value);
  void SendAllParametersToHost();
  void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) override;

  /// Saves or loads the whole state. Throws when it could not; loading that throws leaves the old state.
  virtual void Store(ZStoreRecord& record) = 0;

  // Adapters. Added while the plug-in is built; numbered once all are there.

  AutomationAdapter& AddAutomationAdapter(std::unique_ptr<AutomationAdapter> adapter);
  /// An adapter that someone else owns and that outlives its time here.
  void AddAutomationAdapter(AutomationAdapter& adapter);
  /// Sorts the adapters by their keys, keeping the order of equal ones, and numbers the parameters.
  void UpdateAutomationAdapters();
  void DestroyTemporaryAutomationAdapters();
  /// Null when there is none. `index` receives the parameter within the adapter.
  AutomationAdapter* FindAutomationAdapter(int identifier, int* index = nullptr) const;
  /// The editor should show the adapter's values anew, soon. Any thread, never waits.
  void NeedUpdateEditor(AutomationAdapter& adapter);

  // Wishes: they take effect with the next InitProcessing. SetUpsamplingFactor runs it.

  void SetUpsamplingFactor(int factor);
  int GetUpsamplingFactor() const;
  ZRelaxed<bool> highQualityUpsampling{true};
  ZRelaxed<bool> gainCompensation{false};
  ZRelaxed<ZChannelMode> channelMode{ZChannelMode::Stereo};
  ZRelaxed<bool> surroundChannels[BusStride];    // which ones the surround mode processes; all from the start

  ZRelaxed<int> maximumSubBlock{0x7FFFFFFF};
  ZRelaxed<int> interpolationBlock{256};
  /// After a state was loaded: the next block takes its values at once instead of ramping to them.
  void ResetInterpolation();

  ZLock processingLock;
  ZLock editorLock;
  ZLock channelCountLock;

 protected:
  // What the effect adapter fills in. On the audio thread, under processingLock and channelCountLock.

  /// Before and after each host block.
  virtual void PreProcess(int frames) {}
  virtual void PostProcess(const float* const* inputs, const float* const* outputs, int frames) {}
  /// Once a host block, after up-sampling, before the first sub-block.
  virtual void PrepareForProcessingOnce(int frames) {}
  /// One sub-block. `time` has moved on to its first frame.
  virtual void Process(const float* const* inputs, float* const* outputs, int frames) = 0;
  /// After each step of a ramp: the effect takes the new values.
  virtual void OnParametersInterpolated() {}

  /// Of the processing, in internal samples.
  virtual int GetProcessingLatency() const { return 0; }
  /// Limits up-sampled outputs to plus and minus this; below 0 there is no limit.
  virtual double GetOutputLimit() const { return -1; }
  /// True when the effect takes the factor into its own output gain.
  virtual bool ApplyGainCompensation(double factor) { return false; }
  /// Whether a modulator may be bound to the parameter at random.
  virtual bool AcceptRandomParameter(int identifier) const { return true; }

  /// Once, before the host asks for anything. `surround`: eight channels a bus instead of two.
  void CreatePinNames(int inputBuses, bool surround);
  /// Channels that Process is called with, as prepared last.
  int GetEffectInputChannels() const;
  int GetEffectOutputChannels() const;

 private:
  struct Processing;    // buffers, delay lines, up-samplers: built aside, swapped in
  struct Parameters;    // adapters, numbering, ramps
  std::unique_ptr<Processing> processing;
  std::unique_ptr<Parameters> parameters;
  ZAudioPluginAdapter* host = nullptr;
};

/// What host interfaces need to know of a product before they create it.
struct ZProduct {
  const char* name;
  const char* maker;
  const char* category;       // VST 3: where hosts list it, "Fx|EQ"
  const char* versionText;    // what users read
  int version;                // what hosts compare
  uint32_t uniqueID;          // four characters; host projects name the plug-in by it
  /// Null when the plug-in could not start.
  std::unique_ptr<ZAudioPlugin> (*create)();
};
