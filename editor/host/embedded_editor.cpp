#include "editor/host/embedded_editor.h"

#include "editor/host/plugin_editor.h"
#include "gui/base/gui_thread.h"
#include "gui/base/loop_stack.h"
#include "gui/base/window_system.h"
#include "platform/window.h"
#include "plugin/base/guarded.h"

namespace {

// How long a host waits for the GUI thread.
constexpr int Patience = 2000;
constexpr int PatienceWhileBuilding = 10000;

}  // namespace

/// The editor's window, from one opening to the next. On the GUI thread, unless a function says otherwise.
class ZThreadedEditor::Window : public std::enable_shared_from_this<Window> {
 public:
  explicit Window(Factory createEditorWindow) : createEditorWindow(std::move(createEditorWindow)) {}

  ZPluginEditor* Get() const { return editor.get(); }
  /// Null unless a window was closed and is still attached to the models.
  const ZPluginEditor* GetClosed() const { return closedEditor; }
  /// Any thread.
  bool IsBuilt() const { return isBuilt; }

  /// Null when there is no display.
  ZPluginEditor* GetOrCreate();
  void Attach(uintptr_t parent);
  void Close();
  /// For a host that closes the editor while the GUI thread is stuck: the frozen picture leaves the host's window. Any
  /// thread.
  void HidePicture() const {
    if (const uintptr_t shown = nativeWindow) HideStuckWindow(shown);
  }

 private:
  const Factory createEditorWindow;
  std::unique_ptr<ZPluginEditor> editor;
  ZPluginEditor* closedEditor = nullptr;  // owned; deleted once its dialogs have returned
  ZPoint lastSize, lastScale;             // of the last opening
  std::atomic<bool> isBuilt{false};
  std::atomic<uintptr_t> nativeWindow{0};  // while it is embedded
};

ZPluginEditor* ZThreadedEditor::Window::GetOrCreate() {
  if (editor) return editor.get();
  std::unique_ptr<ZPluginEditor> created = createEditorWindow();
  if (!created) return nullptr;
  try {
    const ZRect screen = created->GetWorkArea();  // a monitor may have gone, and hosts make mistakes
    const ZPoint size{std::min(lastSize.x, screen.Width()), std::min(lastSize.y, screen.Height())};
    created->Create(created->GetScale() == lastScale ? size : ZPoint());
  } catch (...) {
    created->Destroy();
    throw;
  }
  editor = std::move(created);
  isBuilt = true;
  return editor.get();
}

void ZThreadedEditor::Window::Attach(uintptr_t parent) {
  editor->Attach(parent);
  nativeWindow = WindowSystem().GetNativeHandle(*editor);
}

void ZThreadedEditor::Window::Close() {
  if (!editor) return;
  isBuilt = false;
  nativeWindow = 0;
  ZPluginEditor* const closed = closedEditor = editor.release();
  if (closed->GetHostWindow()) {
    lastSize = closed->GetSize();
    lastScale = closed->GetScale();
  }
  const auto destroy = [self = shared_from_this(), closed] {
    std::this_thread::yield();  // the host has just got its answer, but on a busy machine it needs this processor
    Guarded([&] { closed->Destroy(); });
    delete closed;
    self->closedEditor = nullptr;
  };
  ZLoopStack::RunAfterLoopsOf(closed, destroy, false);  // until the host opens or removes the editor, that has time
  closed->Detach();
}

ZThreadedEditor::ZThreadedEditor(Factory createEditorWindow)
    : window(std::make_shared<Window>(std::move(createEditorWindow))) {}

ZThreadedEditor::~ZThreadedEditor() {
  if (!wasUsed) return;
  Guarded([this] { RunOnGuiThread([this] { window->Close(); }); });
  Guarded([this] { RunOnGuiThreadAfterLoopsOf([this] { return window->GetClosed(); }, [] {}); });
}

ZPluginEditor* ZThreadedEditor::GetWindow() const {
  return window->Get();
}

std::optional<ZPoint> ZThreadedEditor::GetSize() {
  const auto size = std::make_shared<std::optional<ZPoint>>();
  if (WithNewWindow([size](ZPluginEditor& editor) { *size = editor.GetSize(); })) {
    if (*size) hostSize = **size;
    return *size;
  }
  const ZPoint known = hostSize;
  return known == ZPoint() ? std::nullopt : std::optional(known);
}

std::optional<ZPoint> ZThreadedEditor::GetMinimalSize() {
  const auto size = std::make_shared<std::optional<ZPoint>>();
  return WithWindow([size](ZPluginEditor& editor) { *size = editor.MinSize; }) ? *size : std::nullopt;
}

bool ZThreadedEditor::Resize(ZPoint size) {
  hostSize = size;
  const auto resized = std::make_shared<bool>(false);
  return WithWindow([resized, size](ZPluginEditor& editor) {
           editor.TakeHostSize(size);
           *resized = true;
         }) &&
         *resized;
}

bool ZThreadedEditor::Open(uintptr_t parent) {
  const auto opened = std::make_shared<bool>(false);
  if (WithNewWindow([opened, window = window, parent](ZPluginEditor&) {
        window->Attach(parent);
        *opened = true;
      }))
    return *opened;
  Close();  // a window that opens later would surprise the host
  return false;
}

void ZThreadedEditor::Close() {
  if (!wasUsed) return;
  const auto close = [window = window] { window->Close(); };
  if (RunOnGuiThreadWithin(Patience, close)) return;
  GlobalEventProcessor.Post(close);
  window->HidePicture();
}

bool ZThreadedEditor::ProcessVSTKeyDown(const ZHostKey& key) {
  const auto used = std::make_shared<bool>(false);
  return WithWindow([used, key](ZPluginEditor& editor) { *used = editor.ProcessVSTKeyDown(key); }) && *used;
}

bool ZThreadedEditor::WithWindow(Job job) {
  if (!wasUsed) return true;
  return RunOnGuiThreadWithin(Patience, [window = window, job = std::move(job)] {
    if (ZPluginEditor* const editor = window->Get()) job(*editor);
  });
}

bool ZThreadedEditor::WithNewWindow(Job job) {
  wasUsed = true;
  const auto findClosed = [window = window] { return window->GetClosed(); };
  const auto done = std::make_shared<bool>(false);
  const auto run = [window = window, job = std::move(job), done] {
    if (window->GetClosed()) return;  // another thread has closed one meanwhile
    *done = true;
    if (ZPluginEditor* const editor = window->GetOrCreate()) job(*editor);
  };
  do {
    const int patience = window->IsBuilt() ? Patience : PatienceWhileBuilding;
    if (!RunOnGuiThreadAfterLoopsOf(findClosed, run, patience)) return false;
  } while (!*done);
  return true;
}
