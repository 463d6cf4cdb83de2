// Hands the host's calls over to the GUI thread, where the editor's window lives.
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
  ZPluginEditor* GetWindow() const { return window.get(); }

 private:
  using Job = std::function<void(ZPluginEditor&)>;
  /// Runs the job on the GUI thread, if there is a window.
  void WithWindow(const Job& job);
  /// The same, after building the window if there is none.
  void WithNewWindow(const Job& job);
  void WaitForClosedWindow();
  void CreateWindow();
  void CloseWindow();

  const Factory createEditorWindow;
  std::unique_ptr<ZPluginEditor> window;  // GUI thread
  ZPoint lastSize, lastScale;             // of the last opening; GUI thread
  /// Owned. It is deleted once its dialogs have returned.
  std::atomic<ZPluginEditor*> closedWindow{nullptr};
  std::atomic<bool> wasUsed{false};  // most instances never wait for the GUI thread
};
