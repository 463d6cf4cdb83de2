#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <span>
#include <variant>
#include <vector>

#include "core/threads/event.h"
#include "core/threads/lock.h"
#include "core/threads/view_slot.h"
#include "plugin/automation/model_families.h"
#include "plugin/effect/effect_protocol.h"
#include "plugin/effect/effect_views.h"
#include "plugin/parameters/parameter_record.h"

class AutomationAdapter;
class ZMIDIProcessorBase;
class ZPresetManagerBase;
class ZWorker;
class ZXMLItem;
struct ZStoreRecord;

/// A model of the effect that hosts see as parameters besides the plain records: bands, envelopes, generators.
struct ZSpecialRecord {
  /// The plug-in makes the parameters of these. After a change it calls SetParameter(-1).
  std::variant<std::monostate, ZSignalModel, ZADSRModel, ZEnvelopeModel, ZEnvelopeGraphModel> model;
  ZString name;  // of the model
  /// For any other kind of model; made and owned by the effect.
  AutomationAdapter* adapter = nullptr;

  ZString firstText;
  ZString secondText;
  int sortKey = 0;

  // Of a signal generator: randomizing mixes its presets one time in `refreshPeriod`.
  ZPresetManagerBase* presets = nullptr;
  uint32_t refreshPeriod = 1;
};

/// The description that a host reads once, after creating the effect. The effect fills it in its constructor.
struct ZEffectInformation {
  std::span<ZParameterRecord> parameters;  // owned by the effect, the same ones all its life
  std::span<ZSpecialRecord> specialRecords;
  int inputBuses = 1;             // the main input and the side-chains
  int maximumBlock = 0x7FFFFFFF;  // the effect wants no more frames at once
  ZMIDIProcessorBase* midiProcessor = nullptr;
  ZPanelAppearance panel;
  bool reportsGainReduction = false;  // in ZPlugin::channelGains

  /// The effect has parameters that come and go while it runs: see ZEffectHostOpcode. Modulators and controllers may
  /// drive them, hosts do not see them. Their record indexes follow those of `parameters`.
  bool hasExtraParameters = false;
  std::vector<ZParameterRecord*> extraParameters;
  std::vector<ZSpecialRecord*> extraSpecialRecords;
};

/// Base of every effect that the framework hosts. The effect owns its parameter records and processes audio; the
/// plug-in around it owns automation, modulators, presets and the host's interfaces.
class ZPlugin : public ZEventTarget {
 public:
  ZPlugin();
  ~ZPlugin() override;

  const ZEffectInformation& GetInformation() const { return information; }
  std::span<ZParameterRecord> GetParameters() const { return information.parameters; }

  /// All locked operations of the effect go through this lock. The plug-in hands over its channel-count lock before
  /// any other thread knows the effect.
  virtual void SetLock(ZSynchronizer& next) { lock = &next; }
  ZSynchronizer& GetLock() const { return *lock; }
  /// The plug-in's worker, for long jobs. It ends before the effect does. Before sound is processed; hosts that know
  /// the effect by its interface alone hand none over.
  virtual void SetWorker(ZWorker& next) {}

  /// After record `index` was changed from outside. The audio thread may call it.
  virtual void SetParameter(int index) {}
  /// The text of a text record, copied under the lock. Not on the audio thread.
  ZString GetParameterText(int index) const;
  void SetParameterText(int index, ZString text);
  /// Rebuilds what the effect derives from its parameters. Under the lock; on the audio thread too, so it allocates
  /// nothing.
  virtual void Update() {}
  /// Schedules Update for the start of the next block.
  void RequestUpdate() { updatePending.store(true, std::memory_order_release); }
  void ApplyPendingUpdate() {
    if (updatePending.load(std::memory_order_relaxed) && updatePending.exchange(false, std::memory_order_acq_rel))
      Update();
  }

  /// The next gain ramps start from the current values.
  void CommitParameterValues() { ::CommitParameterValues(information.parameters); }
  virtual void RandomizeParameters(double amount);
  /// Random mixes of presets for the signal generators and the parameter groups that have preset managers. They read
  /// files: not on the audio thread, and without the lock.
  virtual void MixGeneratorPresets();
  virtual void MixGroupPresets();

  /// Settings besides the records, saved and loaded by one function.
  virtual void Store(ZStoreRecord& record) {}
  /// Removes from what Store has saved the values of parameters, and what only the editor's look depends on: see
  /// SaveUnautomatedState.
  virtual void RemoveAutomatedSettings(ZXMLItem& item) const {}
  void WriteParameters(ZXMLItem& item);
  void ReadParameters(const ZXMLItem& item);
  /// The group that begins with record `first`, for presets of a single group.
  void WriteParameterGroup(int first, ZXMLItem& item);
  void ReadParameterGroup(int first, const ZXMLItem& item);
  virtual void OnParametersRead() {}
  /// Runs `access`, which saves or replaces a group, on the user's values. A plug-in that modulates the effect sets it.
  std::function<void(const std::function<void()>& access)> runUnmodulated = [](const auto& access) { access(); };
  /// Other settings are about to take the place of these: what the user has started with them, such as a capture of
  /// sound or a long job, ends, and leaves its result in them. Not on the audio thread, without the lock.
  virtual void EndWork() {}

  // Audio. Channels are addressed by slot: bus * 8 + channel; the side-chain begins at input slot 8.

  /// `rate` is the internal one, up-sampling included. Never during a block; may allocate.
  virtual void SetProcessing(double rate, int channels, int maximumBlock) {}
  /// Before that: whether a sound that plays will go on without a step, also with other settings.
  virtual bool WillGoOn(double rate, int channels) const { return false; }
  /// After processing was prepared, while an editor is open. On the GUI thread, without a lock.
  virtual void InitProcessingGUI() {}
  virtual void Process(const ZEffectHostData& data, const float* const* inputs, float* const* outputs, int frames) = 0;
  /// Announces a block of `frames` that arrives as several calls of Process, up to FinishBlock. Their outputs are
  /// contiguous, and need not be complete before FinishBlock.
  virtual void BeginBlock(int frames) {}
  virtual void FinishBlock() {}
  /// During a bypass, in place of Process: the sound that passes, of any length, for the effect's analyzers. Only while
  /// somebody looks at them, as IsSoundAnalysed tells.
  virtual void AnalyseBypassedSound(const float* const* inputs, int frames) {}
  virtual bool IsSoundAnalysed() const { return false; }
  /// Clears filters and followers, between blocks: a new sound begins, or, after a bypass, the same one `goesOn`.
  virtual void Reset(bool goesOn) {}
  virtual int GetLatency() const { return 0; }
  virtual int GetTailLength() const { return 0; }
  /// Periodic work away from the audio thread, while an editor is open.
  virtual void ProcessUpdate() {}

  /// The host renders a file, to which nothing may happen that the user does for his ears alone. Set before each block.
  bool isOffline = false;
  /// For the effect's analyzers, as ZSpectralAnalyzerAdvanced has it. Set before SetProcessing.
  float secondInMix = 1;
  /// The factor that the effect applies to each channel just now, for the gain-reduction meter. Audio thread.
  std::array<double, 8> channelGains{1, 1, 1, 1, 1, 1, 1, 1};

  // Opcodes whose meaning each effect gives them: a host that knows the effect sends them.

  virtual void Open() {}
  virtual void Trigger() {}
  virtual int64_t Query(uint64_t value) { return -1; }
  virtual int64_t Command(uint64_t first, uint64_t second) { return -1; }

  /// Serves a call through the effect interface; -1 for an opcode that it doesn't know. An effect with opcodes of its
  /// own passes all others on to this.
  virtual int64_t Dispatch(int opcode, ZEffectArguments& arguments);

  /// Serves the opcodes CreateEditor and CloseEditor.
  ZViewSlot<ZEffectEditor> editor;
  ZViewSlot<ZParametersView> parametersView;

 protected:
  // For the host, which may show or record what changed. Not on the audio thread, and without a lock.

  void NotifyParameterChanged(int index);
  void NotifyParametersRead();
  /// For the opcodes without an argument; each says where it may be sent.
  void NotifyHost(ZEffectHostOpcode opcode) { CallHost(opcode); }

  ZEffectInformation information;

 private:
  int64_t CallHost(ZEffectHostOpcode opcode, uint64_t value = 0);
  void ProcessForHost(ZEffectHostData data, const float* const* inputs, float* const* outputs, int frames);

  ZLock ownLock;
  ZSynchronizer* lock = &ownLock;
  std::atomic<bool> updatePending{false};
  void* host = nullptr;
  ZEffectHostCallback hostCallback = nullptr;
  // For hosts that process through the interface.
  int hostChannels = 0;
  double hostRate = 0;
};

/// The body of an interface function: creates an effect when it is called without an object.
template <class Effect>
int64_t ServeEffectInterface(void* object, int opcode, ZEffectArguments* arguments) {
  ZPlugin* const effect = object ? static_cast<ZPlugin*>(object) : new Effect;
  if (opcode == static_cast<int>(ZEffectOpcode::GetObject))
    return static_cast<int64_t>(reinterpret_cast<uintptr_t>(effect));
  ZEffectArguments none;
  return effect->Dispatch(opcode, arguments ? *arguments : none);
}
