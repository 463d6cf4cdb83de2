#pragma once

#include <array>
#include <atomic>
#include <future>
#include <vector>

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"
#include "tests/plugin/test_plugin.h"
#include "tests/support/own_folders.h"
#include "tests/support/settings.h"

/// Copies its input. Records "First" to "Fourth", 0 to 10, and an output gain.
class TestEffect : public ZPlugin {
 public:
  TestEffect() {
    constexpr const char* Names[] = {"First", "Second", "Third", "Fourth"};
    for (int i = 0; i < 4; i++) records[i] = MakeNumberParameter(Names[i], Names[i], "", 0, 10, 5, "{0.2} units");
    records[4] = MakeNumberParameter("Output gain", "Out", "", -24, 24, 0, "{+0.2} dB");
    records[4].isOutputGain = true;
    information.parameters = records;
    information.inputBuses = 2;
    information.maximumBlock = 512;
  }
  void SetProcessing(double rate, int count, int) override {
    preparations++;
    channelChanges += count != channels;
    channels = count;
    preparedRate = rate;
  }
  void Store(ZStoreRecord& record) override {
    if (!record.saving && record.item.HasAttribute("Damaged")) throw ZException("Damaged settings.");
  }
  void InitProcessingGUI() override { guiPreparations++; }
  void SetParameter(int) override { changes++; }
  void EndWork() override { endings++; }
  void Process(const ZEffectHostData& data, const float* const* inputs, float* const* outputs, int frames) override {
    if (calls < heard.size()) heard[calls] = {frames, records[0].Current()};
    calls++;
    for (int channel = 0; channel < channels; channel++) std::copy_n(inputs[channel], frames, outputs[channel]);
  }

  struct Call {
    int frames;
    double first;  // the record's value
  };
  std::array<Call, 1024> heard{};
  size_t calls = 0;
  int channels = 0, preparations = 0, channelChanges = 0;
  int guiPreparations = 0;       // on the event thread
  std::atomic<int> changes = 0;  // of records, from outside
  int endings = 0;               // how often it was to end its work
  double preparedRate = 0;
  ZParameterRecord records[5];
};

/// What hosts see of an effect, with some help for tests.
template <class Plugin>
class TestedPlugin : public Plugin {
 public:
  TestedPlugin() {
    EXPECT_TRUE(this->Initialize("Test", "Tarnwell", ServeEffectInterface<TestEffect>));
    this->SetHostSampleRate(1000);
    this->SetMaxBlockSize(1024);
    EXPECT_TRUE(this->InitProcessing());
  }

  TestEffect& Effect() { return static_cast<TestEffect&>(*this->GetEffect()); }
  /// A block with 1 in every sample of the main input.
  void Run(int frames) {
    TestBlock block(frames);
    for (int slot : {0, 1, 8, 9}) std::fill(block[slot].begin(), block[slot].end(), slot < 8 ? 1.f : 0.f);
    Effect().calls = 0;
    this->ProcessHostBlock(block, block, frames);
  }
  double Get(const char* text) { return this->GetParameter(ID(text)); }
  void Set(const char* text, double value) { this->SetParameter(ID(text), value); }
  int ID(const char* text) { return this->FindParameterByIdentifier(text); }
};

class TestAdapter final : public TestedPlugin<ZAudioEffectPluginToAudioPluginAdapter> {
 public:
  ~TestAdapter() override { Finish(); }

  std::atomic<int> presetSteps{0};  // steps to the next preset count 100, to the previous one 1
  bool LoadAdjacentPreset(int step, int) override {
    presetSteps += step > 0 ? 100 : 1;
    return false;
  }
};

/// An editor that counts what it is told.
struct TestView final : ZAdapterView {
  void ModulatorsChanged() override { calls++; }
  void MultiParameterChanged(int) override { calls++; }
  void ControllersChanged() override { calls++; }
  void SettingsLoaded() override { calls++; }
  std::atomic<int> calls{0};
};

/// Gives a modulator or multiparameter its first target.
inline void Aim(ZParameterToEditContainer& driver, int identifier) {
  driver.ChooseParameter(0, identifier);
  driver.GetFirst().ParameterEnabled = true;
}

/// Waits for all that was posted to a worker, or to the event thread, before.
template <class Queue>
void AwaitPosted(Queue& queue) {
  std::promise<void> done;
  queue.Post([&] { done.set_value(); });
  done.get_future().wait();
}

inline std::string Text(const ZXMLItem& item) {
  return item.ToHexText(false).ToUTF8();
}
