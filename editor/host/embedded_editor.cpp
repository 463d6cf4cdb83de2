#include "editor/host/embedded_editor.h"

#include "editor/host/plugin_editor.h"
#include "gui/base/gui_thread.h"
#include "gui/base/loop_stack.h"
#include "plugin/base/guarded.h"

ZThreadedEditor::ZThreadedEditor(Factory createEditorWindow) : createEditorWindow(std::move(createEditorWindow)) {}

ZThreadedEditor::~ZThreadedEditor() {
  Guarded([this] { Close(); });
  Guarded([this] { WaitForClosedWindow(); });
}

std::optional<ZPoint> ZThreadedEditor::GetSize() {
  std::optional<ZPoint> size;
  WithNewWindow([&](ZPluginEditor& editor) { size = editor.GetSize(); });
  return size;
}

std::optional<ZPoint> ZThreadedEditor::GetMinimalSize() {
  std::optional<ZPoint> size;
  WithWindow([&](ZPluginEditor& editor) { size = editor.MinSize; });
  return size;
}

bool ZThreadedEditor::Resize(ZPoint size) {
  bool resized = false;
  WithWindow([&](ZPluginEditor& editor) {
    editor.TakeHostSize(size);
    resized = true;
  });
  return resized;
}

bool ZThreadedEditor::Open(uintptr_t parent) {
  bool opened = false;
  WithNewWindow([&](ZPluginEditor& editor) {
    editor.Attach(parent);
    opened = true;
  });
  return opened;
}

void ZThreadedEditor::Close() {
  WithWindow([this](ZPluginEditor&) { CloseWindow(); });
}

bool ZThreadedEditor::ProcessVSTKeyDown(const ZHostKey& key) {
  bool used = false;
  WithWindow([&](ZPluginEditor& editor) { used = editor.ProcessVSTKeyDown(key); });
  return used;
}

void ZThreadedEditor::WithWindow(const Job& job) {
  if (!wasUsed) return;
  RunOnGuiThread([&] {
    if (window) job(*window);
  });
}

void ZThreadedEditor::WithNewWindow(const Job& job) {
  wasUsed = true;
  // A closed window is still attached to the models until it is deleted, and another thread may close one at any time.
  for (bool done = false; !done;) {
    WaitForClosedWindow();
    RunOnGuiThread([&] {
      if (closedWindow) return;
      done = true;
      if (!window) CreateWindow();
      if (window) job(*window);
    });
  }
}

void ZThreadedEditor::WaitForClosedWindow() {
  if (const ZPluginEditor* const closed = closedWindow) RunOnGuiThreadAfterLoopsOf(closed, [] {});
}

void ZThreadedEditor::CreateWindow() {
  std::unique_ptr<ZPluginEditor> created = createEditorWindow();
  if (!created) return;
  try {
    created->Create(created->GetScale() == lastScale ? lastSize : ZPoint());
  } catch (...) {
    created->Destroy();
    throw;
  }
  window = std::move(created);
}

void ZThreadedEditor::CloseWindow() {
  ZPluginEditor* const closed = window.release();
  if (closed->GetHostWindow()) {
    lastSize = closed->GetSize();
    lastScale = closed->GetScale();
  }
  closedWindow = closed;
  ZLoopStack::RunAfterLoopsOf(closed, [this, closed] {
    std::this_thread::yield();  // the host has just got its answer, but on a busy machine it needs this processor
    Guarded([&] { closed->Destroy(); });
    delete closed;
    closedWindow = nullptr;
  });
  closed->Detach();
}
