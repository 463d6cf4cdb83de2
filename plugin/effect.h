#pragma once

#include <atomic>
#include <span>

#include "core/event.h"
#include "core/lock.h"
#include "plugin/parameter_record.h"

class AutomationAdapter;
class ZXMLItem;
struct ZStoreRecord;

/// What the plug-in gives an effect with every block.
struct ZEffectHostData {
  double tempo = -1;       // beats per minute, -1 when the host told none
  double position = -1;    // of the block's first frame, in quarter notes, -1 when unknown
  double barStart = 0;
  int timeSignatureNumerator = 4;
  int timeSignatureDenominator = 4;
  bool playing = false;
};

/// A model of the effect that hosts see as parameters besides the plain records: bands, envelopes, generators.
struct ZSpecialRecord {
  AutomationAdapter* adapter = nullptr;    // made and owned by the effect
  ZString firstText;
  ZString secondText;
  int sortKey = 0;
};

/// Told by the effect to whoever hosts it. Not on the audio thread.
class ZEffectHost {
 public:
  virtual void OnEffectParameterChanged(int record) = 0;
  /// Everything may have changed: a state or a preset was read.
  virtual void OnEffectParametersRead() = 0;

 protected:
  ~ZEffectHost() = default;
};

/// Base of every effect that the framework hosts. The effect owns its parameter records and processes audio; the
/// plug-in around it owns automation, modulators, presets and the host's interfaces.
class ZPlugin : public ZEventTarget {
 public:
  ZPlugin();
  ~ZPlugin() override;

  /// The effect's own parameters, fixed from construction on.
  virtual std::span<ZParameterRecord> GetParameters() = 0;
  virtual std::span<ZSpecialRecord> GetSpecialRecords() { return {}; }
  /// Main input and side-chains.
  virtual int GetInputBusCount() const { return 1; }

  void SetHost(ZEffectHost* next) { host = next; }
  /// All locked operations of the effect go through this lock. The plug-in hands over its channel-count lock before
  /// any other thread knows the effect.
  virtual void SetLock(ZSynchronizer& next) { lock = &next; }
  ZSynchronizer& GetLock() const { return *lock; }

  /// After record `index` was changed from outside. The audio thread may call it.
  virtual void SetParameter(int index) {}
  /// Rebuilds what the effect derives from its parameters. Under the lock; on the audio thread too, so it allocates
  /// nothing.
  virtual void Update() {}
  /// Has Update run before the next block is processed.
  void RequestUpdate() { updatePending.store(true, std::memory_order_release); }
  void ApplyPendingUpdate() {
    if (updatePending.exchange(false, std::memory_order_acq_rel)) Update();
  }

  virtual void CommitParameterValues();
  virtual void RandomizeParameters(double amount);

  /// Settings besides the records, saved and loaded by one function.
  virtual void Store(ZStoreRecord& record) {}
  void WriteParameters(ZXMLItem& item);
  void ReadParameters(const ZXMLItem& item);
  virtual void OnParametersRead() {}

  // Audio. Channels lie in slots: bus * 8 + channel; the side-chain begins at input slot 8.

  /// `rate` is the internal one, up-sampling included. Never during a block; may allocate.
  virtual void SetProcessing(double rate, int channels, int maximumBlock) {}
  virtual void Process(const ZEffectHostData& data, const float* const* inputs, float* const* outputs, int frames) = 0;
  virtual int GetLatency() const { return 0; }
  virtual int GetTailLength() const { return 0; }
  /// Periodic work away from the audio thread, while an editor is open.
  virtual void ProcessUpdate() {}

 protected:
  ZEffectHost* host = nullptr;

 private:
  ZLock ownLock;
  ZSynchronizer* lock = &ownLock;
  std::atomic<bool> updatePending{false};
};

/// The effect interface that this library exports: a function called with an object, an opcode and four arguments.
/// Without an object it creates one. Unknown opcodes give -1.
struct ZEffectArgument {
  uint32_t kind = 0;    // 0 empty, 1 a plain value
  uint64_t value = 0;
};
struct ZEffectArguments {
  ZEffectArgument slots[4];
};
using ZEffectInterface = int64_t (*)(void* effect, int opcode, ZEffectArguments* arguments);
