#pragma once

#include <array>
#include <functional>
#include <vector>

#include "plugin/base/audio_plugin.h"
#include "plugin/base/host_adapter.h"
#include "plugin/effect/parameter_adapters.h"

/// A plug-in whose effect is a function. It records what its effect was called with.
class TestPlugin : public ZAudioPlugin {
 public:
  explicit TestPlugin(int inputBuses = 1, bool surround = false) { CreatePinNames(inputBuses, surround); }

  void Store(ZStoreRecord&) override {}

  /// Output = input unless set.
  std::function<void(const float* const* inputs, float* const* outputs, int frames)> effect;
  int effectLatency = 0;  // internal samples
  int tail = -1;
  double limit = -1;

  double preparedRate = 0;
  int channels = 0;
  int maximumBlock = 0;
  std::array<int, 64> blocks{};  // frames of each call
  std::array<double, 64> positions{};
  int calls = 0;
  int updates = 0;

 protected:
  void PrepareEffect(double rate, int count, int frames) override {
    preparedRate = rate;
    channels = count;
    maximumBlock = frames;
  }
  int GetProcessingLatency() const override { return effectLatency; }
  int GetTailLength() const override { return tail; }
  double GetOutputLimit() const override { return limit; }
  void OnParametersInterpolated() override { updates++; }

  void Process(const float* const* inputs, float* const* outputs, int frames) override {
    if (calls < static_cast<int>(blocks.size())) {
      blocks[calls] = frames;
      positions[calls] = time.position;
    }
    calls++;
    if (effect) return effect(inputs, outputs, frames);
    for (int channel = 0; channel < channels; channel++) std::copy_n(inputs[channel], frames, outputs[channel]);
  }
};

/// Keeps what a plug-in tells its host.
struct TestHost : ZAudioPluginAdapter {
  using Changes = std::vector<std::pair<int, double>>;
  void SendAutomation(int identifier, double value) override { changes.emplace_back(identifier, value); }
  void SendBypassAutomation(bool on) override { bypass = on; }
  void GenerateMIDIEvent(int, const ZMIDIMessage&) override {}
  void ReportLatency(int) override { latencyReports++; }
  bool ChangeEditorSize(int, int) override { return false; }

  Changes changes;
  bool bypass = false;
  int latencyReports = 0;
};

/// A host's block: channels of samples and the pointers to them, in slots.
class TestBlock {
 public:
  explicit TestBlock(int frames) : frames(frames) {}

  /// The samples of a slot. They stay in place.
  std::vector<float>& operator[](int slot) {
    auto& channel = samples[slot];
    channel.resize(frames);
    pointers[slot] = channel.data();
    return channel;
  }
  operator float* const*() const { return pointers.data(); }
  operator const float* const*() const { return pointers.data(); }

  const int frames;

 private:
  std::array<std::vector<float>, ZAudioPlugin::SlotCount> samples;
  std::array<float*, ZAudioPlugin::SlotCount> pointers{};
};
