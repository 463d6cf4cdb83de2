// Hands the host's calls over to the GUI thread, where the editor's window lives. That thread may be stuck in a system
// call, so only the destructor waits for it without limit.
#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "plugin/host/embedded_editor.h"

class ZPluginEditor;

class ZThreadedEditor final : public ZEmbeddedEditor {
 public:
  /// Starts the GUI if need be, and constructs the window; null when there is no display. On the GUI thread.
  using Factory = std::function<std::unique_ptr<ZPluginEditor>()>;

  explicit ZThreadedEditor(Factory createEditorWindow);
  /// Closes the editor and waits until its window is deleted.
  ~ZThreadedEditor() override;

  std::optional<ZPoint> GetSize() override;
  std::optional<ZPoint> GetMinimalSize() override;
  bool Resize(ZPoint size) override;
  bool Open(uintptr_t parent) override;
  void Close() override;
  bool ProcessVSTKeyDown(const ZHostKey& key) override;

  /// Null while there is none. GUI thread.
  ZPluginEditor* GetWindow() const;

 private:
  class Window;
  using Job = std::function<void(ZPluginEditor&)>;

  /// Runs the job on the GUI thread, if there is a window. False when that thread did not answer in time: the job may
  /// still run, and owns all it uses.
  bool WithWindow(Job job);
  /// The same, after building the window if there is none.
  bool WithNewWindow(Job job);

  const std::shared_ptr<Window> window;    // shared with the jobs
  std::atomic<ZPoint> hostSize{ZPoint()};  // what the host knows; 0 by 0 before it has asked
  std::atomic<bool> wasUsed{false};        // most instances never wait for the GUI thread
};
