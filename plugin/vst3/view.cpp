#include "plugin/vst3/view.h"

#include "platform/thread.h"
#include "plugin/host/embedded_editor.h"
#include "plugin/vst3/factory.h"

namespace vst3 {

using View = ZAudioPluginVST3Adapter::ZEditor;

View::ZEditor(ZAudioPluginVST3Adapter& adapter) : adapter(adapter) {
  adapter.addRef();
}

View::~ZEditor() {
  removed();
  setFrame(nullptr);
  adapter.release();
}

template <class Body>
Result View::Serve(Body&& body) {
  const Hold hold(*this);
  adapter.hostThread = CurrentThreadId();
  return Guarded(False, [&] {
    const Result result = body(*adapter.editor);
    adapter.calls.Flush();
    if (forgottenWish) callsWaiting.Set();
    return result;
  });
}

Result View::queryInterface(const uint8_t* identifier, void** object) {
  if (!object) return InvalidArgument;
  *object = nullptr;
  if (IsSameIdentifier(identifier, FUnknown::ID) || IsSameIdentifier(identifier, IPlugView::ID))
    *object = static_cast<IPlugView*>(this);
  else if (IsSameIdentifier(identifier, IEventHandler::ID))
    *object = static_cast<IEventHandler*>(this);
  else
    return NoInterface;
  addRef();
  return Ok;
}

uint32_t View::release() {
  const uint32_t left = --references;
  if (left > 0) return left;
  references = 1;  // a run loop may still take and drop references while the view leaves it
  delete this;
  return 0;
}

Result View::isPlatformTypeSupported(const char* type) {
  return type && std::string_view(type) == X11WindowType ? Ok : False;
}

Result View::attached(void* parent, const char* type) {
  if (!parent || isPlatformTypeSupported(type) != Ok) return False;
  if (adapter.shownView) adapter.shownView->removed();
  return Serve([&](ZEmbeddedEditor& editor) {
    if (!editor.Open(reinterpret_cast<uintptr_t>(parent))) return False;
    hostSize = editor.GetSize().value_or(hostSize);
    adapter.shownView = this;
    JoinRunLoop();
    return Ok;
  });
}

// A view that was only asked for its size has had the window built as well, and deletes it here.
Result View::removed() {
  const Hold hold(*this);
  adapter.hostThread = CurrentThreadId();
  if (adapter.shownView && !IsShown()) return Ok;
  return Guarded(False, [&] {
    adapter.shownView = nullptr;
    adapter.editor->Close();
    adapter.calls.StopQueueing();
    LeaveRunLoop();
    return Ok;
  });
}

Result View::onKeyDown(char16_t character, int16_t key, int16_t) {
  return Serve([&](ZEmbeddedEditor& editor) { return editor.ProcessVSTKeyDown({character, key, true}) ? Ok : False; });
}

Result View::onKeyUp(char16_t character, int16_t key, int16_t) {
  return Serve([&](ZEmbeddedEditor& editor) { return editor.ProcessVSTKeyDown({character, key, false}) ? Ok : False; });
}

Result View::getSize(ViewRect* size) {
  if (!size) return InvalidArgument;
  return Serve([&](ZEmbeddedEditor& editor) {
    // Inside resizeView, hosts compare the wish with this answer and do nothing when both are equal.
    const std::optional<ZPoint> current = resizing ? hostSize : editor.GetSize();
    if (!current) return False;
    *size = {0, 0, current->x, current->y};
    return Ok;
  });
}

Result View::onSize(ViewRect* size) {
  if (!size) return InvalidArgument;
  return Serve([&](ZEmbeddedEditor& editor) {
    hostSize = {size->right - size->left, size->bottom - size->top};
    forgottenWish = resizing ? std::nullopt : TakeForgottenWish();
    return forgottenWish || editor.Resize(hostSize) ? Ok : False;
  });
}

// Ardour reports the old size once more after it has agreed to a new one, and if its window takes the focus meanwhile,
// it then forgets the new one. Asked from inside that report, it forgets again.
std::optional<ZPoint> View::TakeForgottenWish() {
  constexpr std::chrono::seconds Patience(1);  // later it is the user who wants the old size
  const std::optional<SizeRequest> last = std::exchange(lastRequest, {});
  if (!runLoop || !last || last->before != hostSize || std::chrono::steady_clock::now() - last->time > Patience)
    return {};
  return last->wish;
}

Result View::checkSizeConstraint(ViewRect* size) {
  if (!size) return InvalidArgument;
  return Serve([&](ZEmbeddedEditor& editor) {
    const std::optional<ZPoint> minimal = editor.GetMinimalSize();
    if (!minimal) return False;
    size->right = std::max(size->right, size->left + minimal->x);
    size->bottom = std::max(size->bottom, size->top + minimal->y);
    return Ok;
  });
}

void View::RequestSize(ZPoint size) {
  if (size == hostSize) return;
  lastRequest = {hostSize, size, std::chrono::steady_clock::now()};
  forgottenWish.reset();
  AskFrame(size);
}

void View::AskFrame(ZPoint size) {
  if (!frame) return;
  const Hold hold(*this);
  ViewRect wish{0, 0, size.x, size.y};
  const ZPoint before = hostSize;
  resizing = true;
  const bool agreed = frame->resizeView(this, &wish) == Ok;
  resizing = false;
  if (!IsShown()) return;  // the host has closed it meanwhile
  if (!agreed)
    adapter.editor->Resize(hostSize);
  else if (hostSize == before)
    hostSize = size;  // the host calls onSize later, or never
}

Result View::setFrame(IPlugFrame* next) {
  adapter.hostThread = CurrentThreadId();
  if (next) next->addRef();
  if (IPlugFrame* const old = std::exchange(frame, next)) old->release();
  return Guarded(False, [this] {
    if (IsShown()) JoinRunLoop();
    return Ok;
  });
}

void View::onFDIsSet(int32_t) {
  const Hold hold(*this);
  Guarded([this] {
    adapter.calls.Flush();
    if (const std::optional<ZPoint> wish = std::exchange(forgottenWish, {})) AskFrame(*wish);
  });
}

void View::JoinRunLoop() {
  LeaveRunLoop();
  void* found = nullptr;
  if (frame && frame->queryInterface(IRunLoop::ID.data(), &found) == Ok && found) {
    auto* const loop = static_cast<IRunLoop*>(found);
    const int descriptor = callsWaiting.GetDescriptor();
    if (descriptor >= 0 && loop->registerEventHandler(this, descriptor) == Ok)
      runLoop = loop;
    else
      loop->release();
  }
  adapter.calls.StartQueueing(runLoop ? &callsWaiting : nullptr);
}

void View::LeaveRunLoop() {
  IRunLoop* const loop = std::exchange(runLoop, nullptr);
  if (!loop) return;
  loop->unregisterEventHandler(this);
  loop->release();
}

}  // namespace vst3
