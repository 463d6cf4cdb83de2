#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "core/base/geometry.h"
#include "platform/library.h"

/// A plug-in library, opened as any host opens it.
///
///     auto plugin = ZLoadedPlugin::Open("build/Brenvik.so");
///     plugin->Prepare(48000, 512);
///     plugin->SetText(plugin->FindParameter("Gain 1"), "6 dB");
///     plugin->Process(inputs, outputs, 512);
///
/// One thread at a time, except that the editor may have a thread of its own. Failures throw ZException.
class ZLoadedPlugin {
 public:
  struct Parameter {
    uint32_t identifier;  // as the interface numbers it
    std::string name;
  };

  /// What the host tells the plug-in of its song with every block; the position moves on by itself.
  struct Transport {
    double tempo = 120;
    double quarters = 0;
    int numerator = 4;
    int denominator = 4;
    bool playing = true;
  };

  /// A bundle (.vst3) opens through VST 3, a library through VST 2.4.
  static std::unique_ptr<ZLoadedPlugin> Open(const std::string& path);

  virtual ~ZLoadedPlugin() = default;
  ZLoadedPlugin(const ZLoadedPlugin&) = delete;
  ZLoadedPlugin& operator=(const ZLoadedPlugin&) = delete;

  virtual std::string GetName() = 0;
  virtual std::string GetMaker() = 0;
  /// Channels of all buses: first the main signal's, then those of the side-chains.
  virtual int GetInputChannels() = 0;
  virtual int GetOutputChannels() = 0;

  /// Sets rate and longest block, and switches the plug-in on. Again after a change.
  virtual void Prepare(double sampleRate, int largestBlock) = 0;
  /// A pointer a channel.
  virtual void Process(const float* const* inputs, float* const* outputs, int frames) = 0;
  /// A message for the next block.
  virtual void SendMIDI(int frame, uint8_t status, uint8_t data1, uint8_t data2) = 0;
  virtual int GetLatency() = 0;
  /// In frames, -1 without an end.
  virtual int GetTail() = 0;

  const std::vector<Parameter>& GetParameters() const { return parameters; }
  /// Index of the parameter whose name holds all words of `name`, the shortest of several.
  int FindParameter(const std::string& name) const;
  /// Values are normalized, 0 to 1. They hold at once, also between blocks.
  virtual double GetValue(int index) = 0;
  virtual void SetValue(int index, double value) = 0;
  /// As hosts play automation: the value comes with the next block.
  virtual void Automate(int index, double value) { SetValue(index, value); }
  virtual std::string GetText(int index) = 0;
  /// The value that the plug-in shows as `text`, or nearest to it.
  virtual void SetText(int index, const std::string& text) = 0;

  virtual std::vector<uint8_t> SaveState() = 0;
  /// False when the plug-in refuses it.
  virtual bool LoadState(std::span<const uint8_t> state) = 0;

  // The editor.

  /// Nothing when the plug-in cannot show one.
  virtual std::optional<ZPoint> GetEditorSize() = 0;
  /// `parent` is an X window.
  virtual bool OpenEditor(uintptr_t parent) = 0;
  virtual void CloseEditor() = 0;
  /// Lets the plug-in make its calls to the host. Many times a second while the editor is open.
  virtual void Idle() = 0;
  /// The user has resized the host's window. Answers the size that the editor has then.
  virtual ZPoint ResizeEditor(ZPoint wish) = 0;
  /// The editor asks for a size; false refuses it.
  std::function<bool(ZPoint size)> onResize = [](ZPoint) { return false; };

  /// Hears of the parameters that the plug-in reports as edited, on whichever thread it does that. Null for nobody.
  void SetEditListener(std::function<void(int index, double value)> listener);
  /// Hosts record an edit only between its begin and its end.
  struct Gestures {
    std::vector<uint32_t> open;  // the parameters that are being edited, by identifier
    int count = 0;               // all that have begun
    int mistakes = 0;            // edits outside of a gesture, second begins, ends without a begin
  };
  Gestures GetGestures();
  /// How often the plug-in has said that the host has something other than parameters to save.
  std::atomic<int> stateChanges{0};
  /// An export of the library; null without one.
  virtual void* FindExport(const char* name) = 0;

  Transport transport;
  /// The host renders a file instead of playing: the plug-in is told so with the next Prepare.
  bool offline = false;

 protected:
  ZLoadedPlugin() = default;

  void ReportEdit(uint32_t identifier, double value, bool needsGesture = true);
  void ReportGesture(uint32_t identifier, bool begins);

  std::vector<Parameter> parameters;

 private:
  std::recursive_mutex listenerLock;
  std::function<void(int index, double value)> editListener;
  Gestures gestures;
};

/// Throws when the library can't be loaded.
Library LoadLibrary(const std::string& path);
