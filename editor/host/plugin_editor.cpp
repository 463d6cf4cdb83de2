#include "editor/host/plugin_editor.h"

#include "gui/base/loop_stack.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/widgets/value_controls.h"
#include "plugin/base/audio_plugin.h"

namespace {

/// Neither a host nor a damaged configuration may ask for any size whatever: the window's picture is kept in memory.
ZPoint LimitSize(ZPoint size, ZPoint least) {
  const ZPoint screen = WindowSystem().GetScreenSize();
  return {std::max(std::min(size.x, screen.x), least.x), std::max(std::min(size.y, screen.y), least.y)};
}

/// Clears a flag for a scope.
class ZSuspended {
 public:
  explicit ZSuspended(bool& flag) : flag(flag), before(std::exchange(flag, false)) {}
  ~ZSuspended() { flag = before; }

 private:
  bool& flag;
  const bool before;
};

}  // namespace

ZPluginEditor::ZPluginEditor(ZAudioPlugin& plugin, ZPoint minimalClientSize, ZEditorMode defaultMode)
    : ZControl(nullptr, ZModule::ProductName),
      plugin(plugin),
      minimalClientSize(minimalClientSize),
      defaultMode(defaultMode),
      mode(defaultMode) {
  TopLevel.PluginEditor = true;
  TopLevel.CloseOnDeactivate = false;
  InputWhenInactive = true;  // the host keeps the keyboard, and with it the keys of its transport
}

void ZPluginEditor::Create(ZPoint size) {
  TabletMode = GetConfiguration().GetTabletMode(TabletMode);
  TopLevel.InitializeWindow(nullptr, ZString(), true);
  BuildContents();
  PrepareEditorWindow(size.x > 0 ? size : GetDefaultSize());
}

void ZPluginEditor::BuildContents() {
  mode = GetConfiguration().GetEditorMode(defaultMode);
  builtScale = GetScale();
  CreateEditor();
  plugin.ConnectEvents();
}

ZValueControlKind ZPluginEditor::GetValueControlKind() const {
  if (mode == ZEditorMode::Knobs) return ZValueControlKind::Knob;
  return mode == ZEditorMode::Buttons ? ZValueControlKind::ValueButton : ZValueControlKind::Tracker;
}

ZPoint ZPluginEditor::GetDefaultSize() const {
  constexpr int ScreenMargin = 31;
  const ZPoint stored = GetConfiguration().GetDefaultSize(plugin.name);
  const ZRect area = GetWorkArea();
  return {std::min(stored.x, area.Width() - ScreenMargin), std::min(stored.y, area.Height() - HostFrameHeight)};
}

void ZPluginEditor::PrepareEditorWindow(ZPoint size) {
  TopLevel.MoveToScreenCenter = TopLevel.AutoSaveState = TopLevel.CloseOnEscape = false;
  SetShowHelp(ZCaptionFlags::Help);
  MinClientSize = minimalClientSize;
  TopLevel.PrepareForDisplay();
  TopLevel.KeepWindowSize = true;
  Resize(LimitSize(size, MinSize));
  UpdateLayout();
}

ZPoint ZPluginEditor::LimitMinimalSize(ZPoint needed) {
  // On a low screen the graph gives way, so that the lowest row stays in reach.
  int height = std::max(GetWorkArea().Height() - HostFrameHeight, needed.y * 2 / 3);
  // New colours leave the window as large as it is.
  if (TopLevel.KeepWindowSize && FitsScale()) height = std::min(height, Size.y);
  return {needed.x, std::min(needed.y, height)};
}

void ZPluginEditor::Attach(uintptr_t parent) {
  TopLevel.AttachToNativeParent(parent);
  hostWindow = parent;
  plugin.SetEditorOpen(true);
  tick.EveryTick([this] {
    if (ZAudioPluginAdapter* const host = plugin.GetHost()) host->BeforeEditorUpdate();
    plugin.ProcessUpdate();
    FollowHostWindow();
  });
  ZWindows::Get()->OnMouseCapture.AddHandler(this, [this](ZOnNotifyParams&) { FollowDrag(); });
  TopLevel.ShowWindow();
}

void ZPluginEditor::FollowHostWindow() {
  // With a minimized host, the window manager hides these windows too, a moment later, and brings them back by itself.
  constexpr int PatienceTicks = 8;
  const bool isSeen = WindowSystem().CanBeSeen(*this);
  ticksOutOfSight = isSeen ? 0 : ticksOutOfSight + 1;
  if (!isSeen && ticksOutOfSight != PatienceTicks) return;
  if (!isSeen && IsAbove(WindowSystem().GetMouseCapture(), *this)) WindowSystem().BreakMouseCapture();
  for (ZControl* const window : std::vector<ZControl*>(ZWindows::Get()->Windows)) {
    if (!IsAbove(window, *this) || !window->TopLevel.IsShown() || !window->IsVisible()) continue;
    if (isSeen && !WindowSystem().IsVisible(*window)) WindowSystem().Show(*window);
    if (!isSeen && WindowSystem().CanBeSeen(*window)) WindowSystem().Hide(*window);
  }
}

void ZPluginEditor::FollowDrag() {
  ZAudioPluginAdapter* const host = plugin.GetHost();
  if (!host) return;
  const auto isDragging = [this] { return IsAbove(WindowSystem().GetMouseCapture(), *this); };
  if (isDragging()) return host->SetDragging(true);
  // After the edits that the last events of the drag have posted.
  GlobalEventProcessor.Post(*this, [host, isDragging] {
    if (!isDragging()) host->SetDragging(false);
  });
}

void ZPluginEditor::Detach() {
  if (!std::exchange(hostWindow, 0)) return;
  plugin.SetEditorOpen(false);
  tick.Stop();
  ZLoopStack::EndLoopsOf(this);
  TopLevel.HideWindow();
  // A dialog whose loop runs below that of another editor would stay until that one ends.
  for (ZControl* const window : std::vector<ZControl*>(ZWindows::Get()->Windows))
    if (IsAbove(window, *this)) WindowSystem().Hide(*window);
  ZWindows::Get()->OnMouseCapture.RemoveTarget(this);
  if (ZAudioPluginAdapter* const host = plugin.GetHost()) host->SetDragging(false);
  TopLevel.AttachToNativeParent(0);
}

void ZPluginEditor::Destroy() {
  ZOpenDialogs::FinishAbove(*this);
  TopLevel.SuspendLayout();
  OnEditorDestroyed();
  while (!parts.empty()) {
    const std::shared_ptr<void> last = std::move(parts.back());
    parts.pop_back();
  }
  DeleteChildren();
  DeleteOwnedObjects();
}

void ZPluginEditor::RecreateEditor() {
  ZLoopStack::RunAfterLoopsOf(this, [self = ZControlRef<ZPluginEditor>(this)] {
    if (self && self->hostWindow) ZWindows::RunGuarded([&] { self->Rebuild(); }, self);
  });
}

void ZPluginEditor::Rebuild() {
  {
    const ZSuspended quiet(reportsSize);
    const auto& windows = TopLevel.GetOwnedWindows();
    for (const ZControlRef<>& owned : std::vector<ZControlRef<>>(windows.begin(), windows.end()))
      if (owned) owned->TopLevel.CloseWithOwnedWindows();
    Destroy();
    BuildContents();
    MinSize = Size = {};
    TopLevel.MinimalSizeComputed = TopLevel.KeepWindowSize = false;
    PrepareEditorWindow(GetDefaultSize());
  }
  AskHostToResize();
}

void ZPluginEditor::SetDefaultSizeToCurrent() {
  GetConfiguration().SetDefaultSize(plugin.name, GetSize());
}

void ZPluginEditor::TakeHostSize(ZPoint size) {
  const ZSuspended quiet(reportsSize);
  size = LimitSize(size, MinSize);
  if (size == Size) return;
  Resize(size);
  Invalidate();
}

void ZPluginEditor::RequestSize(ZPoint size) {
  TakeHostSize(size);
  if (hostWindow) AskHostToResize();
}

void ZPluginEditor::OnSizeChanged(ZPoint, ZPoint) {
  if (hostWindow && reportsSize) AskHostToResize();
}

void ZPluginEditor::AskHostToResize() {
  const ZPoint size = GetSize();
  if (ZAudioPluginAdapter* const host = plugin.GetHost()) host->ChangeEditorSize(size.x, size.y);
}

bool ZPluginEditor::ProcessVSTKeyDown(const ZHostKey& key) {
  // A window of ours that has the focus gets the same keys from the display.
  if (!hostWindow ||
      std::ranges::any_of(ZWindows::Get()->Windows, [](const ZControl* window) { return window->TopLevel.IsActive(); }))
    return false;
  const ZPoint pointer = GetCursorPosition();
  ZSystemEvent event{.X = pointer.x, .Y = pointer.y, .Keys = GetModifierKeys()};
  const ZKeyEvents events = TranslateHostKey(key, event.Shift());
  // Nobody expects a key that was pressed in the host to change a value, unless Tab has led to it.
  const ZControl* const focused = TopLevel.GetFocusedControl();
  const bool isTyping = focused && focused->EditsText();
  if (!isTyping && !TopLevel.WorksByKeyboard() && events.keyCode != ZKeyCode::Tab) return false;
  WindowSystem().NoteKeyFromHost();
  ZWindows::Get()->NoteUserInput(*this);
  bool used = false;
  if (events.character) {
    event.Type = ZSystemEvent::Character;
    event.Char = static_cast<char16_t>(events.character);
    used |= DispatchInput(event);
  }
  if (events.keyCode) {
    event.Type = key.down ? ZSystemEvent::KeyDown : ZSystemEvent::KeyUp;
    event.KeyCode = events.keyCode;
    used |= DispatchInput(event);
  }
  return used;
}
