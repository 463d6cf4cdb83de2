#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "core/module/module.h"
#include "plugin/base/guarded.h"
#include "plugin/base/host_adapter.h"
#include "plugin/host/block_runner.h"
#include "plugin/host/host_calls.h"
#include "plugin/vst2/abi.h"
#include "plugin/vst2/block_edits.h"

class ZAudioPlugin;
class ZByteBuffer;
class ZEmbeddedEditor;
class ZString;
struct ZProduct;

namespace vst2 {

/// Presents a plug-in to a VST 2.4 host: fills the record that the host sees, and translates its calls.
/// The host closes the effect, which destroys this object and the plug-in.
class ZAudioPluginVSTAdapter final : public ZAudioPluginAdapter {
 public:
  /// What the library's entry answers: null when the host is none, or the plug-in could not start.
  static Effect* Create(Dispatch host, const ZProduct& product);

  ~ZAudioPluginVSTAdapter();

  void SendAutomation(int identifier, double value) override;
  void SendModulation(int identifier, double value) override;
  /// The interface knows no bypass of the plug-in's own.
  void SendBypassAutomation(bool bypass) override {}
  void SendStateChange() override { calls.Send({ZHostCall::Kind::StateChanged}); }
  void SetDragging(bool dragging) override { calls.SetDragging(dragging); }
  void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) override;
  void ReportLatency(int samples) override;
  bool ChangeEditorSize(int width, int height) override;

 private:
  ZAudioPluginVSTAdapter(Dispatch host, std::unique_ptr<ZAudioPlugin> plugin, const ZProduct& product);

  static ZAudioPluginVSTAdapter& Of(Effect* effect) { return *static_cast<ZAudioPluginVSTAdapter*>(effect->object); }
  static intptr_t OnDispatch(Effect* effect, int32_t opcode, int32_t index, intptr_t value, void* data, float option);
  intptr_t CallHost(ToHost opcode, int index = 0, intptr_t value = 0, void* data = nullptr, float option = 0);
  void Deliver(const ZHostCall& call);
  void SendEdit(const ZHostCall& call);

  intptr_t Answer(ToEffect opcode, int index, intptr_t value, void* data, float option);
  intptr_t AnswerForEditor(ToEffect opcode, int index, intptr_t value, void* data);
  bool GetEditorRectangle(Rectangle*& result);
  void RequestEditorSize(ZPoint size);
  float GetParameter(int identifier) const;
  void SetParameter(int identifier, float value);
  void ChooseChannels();
  void Resume();
  void SetSampleRate(double rate);
  intptr_t CanDo(std::string_view what) const;
  bool DescribePin(bool input, int index, PinProperties& pin) const;
  bool SetSpeakerArrangement(const SpeakerArrangement* input, const SpeakerArrangement* output);
  ZString GetParameterText(int parameter);
  const std::string& GetShortName(int parameter);
  intptr_t GetChunk(void** data);
  intptr_t SetChunk(const void* data, intptr_t size);

  // Audio thread.
  void Process(float** inputs, float** outputs, int frames, bool replacing);
  ZSongPosition AskSongPosition();
  void TakeEvents(const EventList& list);
  void SendMIDIOutput();

  ZModuleUser module;
  Effect effect;
  Dispatch host;
  ZHostCalls calls;                            // outlives the threads of the plug-in
  std::unique_ptr<ZBlockEdits> editsInBlocks;  // null for hosts that take gestures at any time
  std::unique_ptr<ZAudioPlugin> plugin;
  std::unique_ptr<ZEmbeddedEditor> editor;  // null for a product without one
  Rectangle editorRectangle{};
  ZPoint hostSize;                     // of the editor, as the host last read it or agreed to it
  int channelsPerGroup = 2;            // that the host sees; at most the plug-in's own
  std::unique_ptr<ZByteBuffer> chunk;  // what GetChunk gave last: the host may still read it
  ZThreadMark automating;
  std::atomic<int> valuesStart{0};  // where GetParameter has the first value; see MakerOfMusE
  std::once_flag named;
  std::vector<std::string> shortNames;  // of the parameters, once a host has asked

  ZBlockRunner blocks{*plugin};
  std::vector<MidiEvent> midiOutput;
  std::vector<intptr_t> eventList;  // room for the list that carries them
};

}  // namespace vst2
