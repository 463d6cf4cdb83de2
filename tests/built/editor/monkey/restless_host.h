#pragma once

#include <thread>

#include "tests/support/driver/editor_driver.h"
#include "tools/host/chance.h"
#include "tools/host/vst3_host.h"

/// One instance of the built plug-in in a host that never leaves it alone. Beside the audio thread, one thread serves,
/// resizes, closes and reopens the editor, one saves and loads states, and one automates and sends MIDI.
class RestlessHost {
 public:
  /// Disturbances come by the count of the user's `steps`, so that a slow build gets as far between two as a fast one.
  RestlessHost(PluginFormat format, ZPoint position, unsigned seed, const std::atomic<int>& steps);
  ~RestlessHost();

  /// Opens the editor and starts the three threads.
  void Start();
  /// Ends them, closes the editor, and returns to the sample rate and the settings of a new instance.
  void Stop();

  /// Nothing while the editor is closed.
  std::vector<SeenControl> Inspect() { return InspectControls(*plugin, window); }
  XWindow GetWindow() const { return window; }
  const ZLoopPlayer& GetPlayer() const { return *session->player; }
  /// A library keeps the picture of the window that it closed last. The size of the editor's, after Stop.
  size_t GetKeptBytes() const { return keptBytes; }

  std::atomic<int> openings{0}, loads{0};

 private:
  /// Hands edits back like the session does, but keeps no record, which would grow.
  struct Handler final : ZHostObject<vst3::IComponentHandler> {
    vst3::Result beginEdit(uint32_t) override { return vst3::Ok; }
    vst3::Result performEdit(uint32_t parameter, double value) override;
    vst3::Result endEdit(uint32_t) override { return vst3::Ok; }
    vst3::Result restartComponent(int32_t) override { return vst3::Ok; }
    std::function<void(uint32_t parameter, double value)> onEdit;
  };

  void ServeEditor(Chance chance);
  void LoadStates(Chance chance);
  void Automate(Chance chance);
  void OpenEditor();
  void SetAnyParameter(Chance& chance);
  /// True once in `mean` steps, on average. `due` is the caller's memory, 0 at first.
  bool IsDue(int& due, int mean, Chance& chance) const;

  const PluginFormat format;
  const ZPoint position;
  const std::atomic<int>& steps;
  Chance seeds;
  Handler handler;
  const std::unique_ptr<ZLoadedPlugin> plugin;
  std::unique_ptr<ZEditorSession> session;
  std::vector<uint8_t> freshState;
  size_t keptBytes = 0;
  std::atomic<XWindow> window{0};
  std::atomic<bool> running{false};
  std::vector<std::thread> threads;
};
