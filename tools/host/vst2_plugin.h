/*
 * Declares the host's side of one VST 2.4 effect, loaded from a path or taken from an entry in
 * this program. Simple questions are answered here, straight from the effect struct or by one
 * call, while the rest is built on Call and AskText. Both constructors end in Start, which creates
 * the effect that the other methods use without a check.
 */
#pragma once

#include "plugin/vst2/abi.h"
#include "tools/host/loaded_plugin.h"

/// The VST 2.4 side of a library.
class ZLoadedVST2 : public ZLoadedPlugin {
 public:
  explicit ZLoadedVST2(const std::string& path);
  /// One that is linked with this program.
  explicit ZLoadedVST2(vst2::Entry entry);
  ~ZLoadedVST2() override;

  std::string GetName() override { return AskText(vst2::ToEffect::GetEffectName); }
  std::string GetMaker() override { return AskText(vst2::ToEffect::GetVendor); }
  // Read from the effect each time, so a change made by the plug-in shows at once.
  int GetInputChannels() override { return effect->inputs; }
  int GetOutputChannels() override { return effect->outputs; }
  void Prepare(double sampleRate, int largestBlock) override;
  void Process(const float* const* inputs, float* const* outputs, int frames) override;
  void SendMIDI(int frame, uint8_t status, uint8_t data1, uint8_t data2) override;
  int GetLatency() override { return effect->delay; }
  int GetTail() override;
  double GetValue(int index) override;
  void SetValue(int index, double value) override;
  std::string GetText(int index) override;
  void SetText(int index, const std::string& text) override;
  std::vector<uint8_t> SaveState() override;
  bool LoadState(std::span<const uint8_t> state) override;
  std::optional<ZPoint> GetEditorSize() override;
  bool OpenEditor(uintptr_t parent) override;
  void CloseEditor() override;
  void Idle() override { Call(vst2::ToEffect::EditorIdle); }
  /// The interface lets only the plug-in choose the size.
  ZPoint ResizeEditor(ZPoint wish) override { return GetEditorSize().value_or(wish); }
  void* FindExport(const char* symbol) override { return library.Find(symbol); }

  /// Any call of the interface.
  intptr_t Call(vst2::ToEffect opcode, int index = 0, intptr_t value = 0, void* data = nullptr, float option = 0);
  std::string AskText(vst2::ToEffect opcode, int index = 0);

  // Belongs to the plug-in, which frees it on Close. Both constructors throw if the entry gives
  // none.
  vst2::Effect* effect = nullptr;

  // What the plug-in told its host.
  std::vector<vst2::MidiEvent> midiOutput;

 private:
  // Static because the interface takes a plain function pointer, which carries no object.
  static intptr_t OnHostCall(vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value, void* data,
                             float option);
  void Start(vst2::Entry entry);
  intptr_t Answer(vst2::ToHost opcode, int index, intptr_t value, void* data, float option);

  // Must outlive the effect, whose code lies in it. The destructor's body closes the effect before
  // members are destroyed. Remains unused for a linked entry.
  Library library;
  // Events for the next block, emptied by Process once they are delivered.
  std::vector<vst2::MidiEvent> midiInput;
  // Lent to the plug-in by address when it asks for the time. Process counts its samples; Answer
  // fills in the rest.
  vst2::TimeInfo time{};
  // Until Prepare is called, a plug-in that asks gets this rate and the block size below.
  double rate = 44100;
  int blockSize = 1024;
};
