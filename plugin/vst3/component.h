#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "core/module/module.h"
#include "core/threads/lock.h"
#include "core/threads/worker.h"
#include "plugin/base/guarded.h"
#include "plugin/base/host_adapter.h"
#include "plugin/host/block_runner.h"
#include "plugin/host/host_calls.h"
#include "plugin/vst3/abi.h"
#include "plugin/vst3/controller_edits.h"

class ZAudioPlugin;
class ZEmbeddedEditor;

namespace vst3 {

/// A counted reference to an object of the host. Any thread.
template <class T>
class ZHostReference {
 public:
  ZHostReference() = default;
  ZHostReference(const ZHostReference&) = delete;
  ZHostReference& operator=(const ZHostReference&) = delete;
  ~ZHostReference() { Set(nullptr); }

  explicit operator bool() const {
    ZSynchronizerGuard hold(lock);
    return object;
  }
  void Set(T* next) {
    if (next) next->addRef();
    T* old;
    {
      ZSynchronizerGuard hold(lock);
      old = std::exchange(object, next);
    }
    if (old) old->release();
  }

  /// Calls `use` with the object, if there is one. It lives until `use` is done, and no lock is held meanwhile.
  template <class Function>
  void With(Function&& use) {
    T* held;
    {
      ZSynchronizerGuard hold(lock);
      held = object;
      if (held) held->addRef();
    }
    if (!held) return;
    use(*held);
    held->release();
  }

 private:
  mutable ZLock lock;
  T* object = nullptr;
};

/// Presents a plug-in to a VST 3 host: component, processor and controller in one object, which the host's last
/// reference destroys.
class ZAudioPluginVST3Adapter final : public IComponent,
                                      public IAudioProcessor,
                                      public IEditController,
                                      public IConnectionPoint,
                                      public IMidiMapping,
                                      public ZAudioPluginAdapter {
 public:
  class ZEditor;

  /// `createEditor` is null for a product without an editor.
  explicit ZAudioPluginVST3Adapter(std::unique_ptr<ZAudioPlugin> plugin,
                                   std::unique_ptr<ZEmbeddedEditor> (*createEditor)(ZAudioPlugin&) = nullptr);

  Result queryInterface(const uint8_t* identifier, void** object) override;
  uint32_t addRef() override { return ++references; }
  uint32_t release() override;

  // Component and controller: hosts call the four below through either.
  Result initialize(FUnknown* context) override;
  Result terminate() override;
  Result setState(IBStream* stream) override;
  Result getState(IBStream* stream) override;

  // IComponent
  Result getControllerClassId(uint8_t* identifier) override { return False; }
  Result setIoMode(int32_t mode) override { return NotImplemented; }
  int32_t getBusCount(int32_t media, int32_t direction) override;
  Result getBusInfo(int32_t media, int32_t direction, int32_t index, BusInfo* info) override;
  Result getRoutingInfo(RoutingInfo* input, RoutingInfo* output) override { return NotImplemented; }
  Result activateBus(int32_t media, int32_t direction, int32_t index, uint8_t state) override;
  Result setActive(uint8_t state) override;

  // IAudioProcessor
  Result setBusArrangements(Arrangement* inputs, int32_t inputCount, Arrangement* outputs,
                            int32_t outputCount) override;
  Result getBusArrangement(int32_t direction, int32_t index, Arrangement* arrangement) override;
  Result canProcessSampleSize(int32_t size) override { return size == Sample32 ? Ok : False; }
  uint32_t getLatencySamples() override;
  Result setupProcessing(ProcessSetup* setup) override;
  Result setProcessing(uint8_t state) override { return Ok; }
  Result process(ProcessData* data) override;
  uint32_t getTailSamples() override;

  // IEditController. On the host's GUI thread, these calls also deliver what waits for the host.
  Result setComponentState(IBStream* stream) override { return NotImplemented; }
  int32_t getParameterCount() override;
  Result getParameterInfo(int32_t index, ParameterInfo* info) override;
  Result getParamStringByValue(uint32_t parameter, double value, char16_t* text) override;
  Result getParamValueByString(uint32_t parameter, char16_t* text, double* value) override;
  double normalizedParamToPlain(uint32_t parameter, double value) override { return value; }
  double plainParamToNormalized(uint32_t parameter, double value) override { return value; }
  double getParamNormalized(uint32_t parameter) override;
  /// Sound and settings change with the next block, or with a save before it.
  Result setParamNormalized(uint32_t parameter, double value) override;
  Result setComponentHandler(IComponentHandler* handler) override;
  IPlugView* createView(const char* name) override;

  // IConnectionPoint: there is nothing to connect, and a reference to the other side, often this object, would stay.
  Result connect(IConnectionPoint* other) override { return other ? Ok : InvalidArgument; }
  Result disconnect(IConnectionPoint* other) override { return other ? Ok : InvalidArgument; }
  Result notify(IMessage* message) override { return message ? False : InvalidArgument; }

  // IMidiMapping
  Result getMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller, uint32_t* parameter) override;

  // ZAudioPluginAdapter
  void SendAutomation(int identifier, double value) override;
  void SendModulation(int identifier, double value) override;
  void SendBypassAutomation(bool bypass) override;
  void SendStateChange() override;
  void SetDragging(bool dragging) override { calls.SetDragging(dragging); }
  void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) override;
  void ReportLatency(int samples) override;
  bool ChangeEditorSize(int width, int height) override;
  void BeforeEditorUpdate() override;

 private:
  ~ZAudioPluginVST3Adapter();

  /// Answers a call of the host that may come on its GUI thread, then delivers what waits for it.
  template <class Answer, class Body>
  Answer Serve(Answer failure, Body&& body);
  void FlushOnHostThread();

  void Edit(uint32_t parameter, double value);
  void Send(const ZHostCall& call);
  void Deliver(const ZHostCall& call);
  bool IsKnownParameter(uint32_t parameter) const;
  /// Its place among the edits: the plug-in's own parameters, then the bypass. -1 for controllers.
  int FindEditSlot(uint32_t parameter) const;
  /// What the host has set since the last block reaches the plug-in.
  void ApplyEdits();
  template <class Function>
  void ApplyEdit(int slot, Function&& apply);
  /// Null for a bus that does not exist.
  const Arrangement* FindArrangement(int32_t direction, int32_t index) const;

  // Audio thread.
  void TakeParameters(IParameterChanges& changes);
  void TakeEvents(IEventList& events);
  static ZSongPosition ReadSongPosition(const ProcessContext* context);
  void RunBlock(ProcessData& data);
  void SendMIDIOutput(IEventList* list);

  ZModuleUser module;
  std::atomic<uint32_t> references{1};

  // What the plug-in's own threads may still need until it has gone.
  ZHostReference<IComponentHandler> handler;
  ZControllerEdits edits;
  ZThreadMark editing;     // an edit is being sent to the host
  ZThreadMark activating;  // the host asks for the latency after this anyway
  ZHostCalls calls;
  /// Null for all hosts but Ardour, which loads its presets under the lock that it takes when it hears of the latency.
  std::unique_ptr<ZWorker> latencyCalls;
  std::atomic<uint32_t> hostThread{0};  // the host's GUI thread, the only one on which the host takes calls

  std::unique_ptr<ZAudioPlugin> plugin;
  std::unique_ptr<ZEmbeddedEditor> editor;  // null for a product without one
  ZEditor* shownView = nullptr;             // on the host's GUI thread
  bool initialized = false;
  int listedCount;  // of the plug-in's own parameters: the host knows the first ones
  int listedControllers = ZHostInput::ControllerCount;
  bool isSetUpOffline = false;
  std::vector<float> startingValues;  // by parameter: what a host's "reset" goes back to
  std::vector<Arrangement> inputs;    // one a bus, the main one first
  std::vector<Arrangement> outputs;

  ZBlockRunner blocks{*plugin};
  std::atomic<bool> hasRunBlock{false};  // since the editor last looked: a block reads no clock
  uint32_t lastBlock = 0;                // as the editor saw it, in milliseconds
  std::vector<Event> midiOutput;
};

}  // namespace vst3
