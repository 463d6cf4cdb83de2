#pragma once

#include "tools/host/loaded_plugin.h"
#include "tools/host/vst3_host.h"

/// An object of the plug-in's that we hold a reference to.
template <class T>
class ZReference {
 public:
  ZReference() = default;
  explicit ZReference(T* object) : object(object) {}  // takes over the caller's reference
  ZReference(ZReference&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
  ZReference& operator=(ZReference&& other) noexcept {
    std::swap(object, other.object);
    return *this;
  }
  ~ZReference() { Reset(); }

  /// Null when the object does not offer the interface.
  template <class Other>
  static ZReference Query(Other* from) {
    void* found = nullptr;
    bool ok = from->queryInterface(T::ID.data(), &found) == vst3::Ok;
    return ZReference(ok ? static_cast<T*>(found) : nullptr);
  }
  void Reset() {
    if (T* old = std::exchange(object, nullptr)) old->release();
  }

  T* operator->() const { return object; }
  T* Get() const { return object; }
  explicit operator bool() const { return object; }

 private:
  T* object = nullptr;
};

/// A library between its module entry and exit.
class ZVST3Module {
 public:
  /// A bundle, or the library in it.
  explicit ZVST3Module(const std::string& path);
  ~ZVST3Module();

  /// The first class of the category "Audio Module Class", not initialized yet.
  ZReference<vst3::IComponent> CreateComponent();
  void* Find(const char* symbol) const { return library.Find(symbol); }

 private:
  Library library;

 public:
  ZReference<vst3::IPluginFactory> factory;
};

/// The VST 3 side of a library.
class ZLoadedVST3 : public ZLoadedPlugin {
 public:
  explicit ZLoadedVST3(const std::string& path);
  ~ZLoadedVST3() override;

  std::string GetName() override { return name; }
  std::string GetMaker() override { return maker; }
  int GetInputChannels() override { return CountChannels(vst3::Input); }
  int GetOutputChannels() override { return CountChannels(vst3::Output); }
  void Prepare(double sampleRate, int largestBlock) override;
  void Process(const float* const* inputs, float* const* outputs, int frames) override;
  void SendMIDI(int frame, uint8_t status, uint8_t data1, uint8_t data2) override;
  int GetLatency() override { return static_cast<int>(processor->getLatencySamples()); }
  int GetTail() override { return static_cast<int>(processor->getTailSamples()); }
  double GetValue(int index) override;
  void SetValue(int index, double value) override;
  void Automate(int index, double value) override { changes.Add(parameters.at(index).identifier, value); }
  std::string GetText(int index) override;
  void SetText(int index, const std::string& text) override;
  std::vector<uint8_t> SaveState() override;
  bool LoadState(std::span<const uint8_t> state) override;
  std::optional<ZPoint> GetEditorSize() override;
  bool OpenEditor(uintptr_t parent) override;
  void CloseEditor() override;
  void Idle() override { frame.runLoop.Poll(); }
  ZPoint ResizeEditor(ZPoint wish) override;
  void* FindExport(const char* symbol) override { return module.Find(symbol); }

  ZHostApplication application;
  ZHostComponentHandler handler;
  ZHostFrame frame;
  ZVST3Module module;
  ZReference<vst3::IComponent> component;
  ZReference<vst3::IAudioProcessor> processor;
  ZReference<vst3::IEditController> controller;
  ZReference<vst3::IPlugView> view;  // from the first question about the editor until it is closed
  /// What the plug-in sent with the last block.
  ZHostEventList eventOutput;

 private:
  int CountChannels(vst3::Direction direction);
  /// False when the plug-in has none.
  bool CreateView();

  std::string name, maker;
  double rate = 44100;
  ZHostEventList eventInput;
  ZHostParameterChanges changes;  // for the next block; MIDI controllers travel as parameters
};
