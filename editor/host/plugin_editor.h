// The top-level window of a plug-in's editor, and its life.
//
//     Create     InitializeWindow, CreateEditor (the contents), PrepareEditorWindow
//     Attach     embedded in the host's window and shown; ProcessUpdate every 50 ms
//     Detach     its dialogs end, and it leaves the host's window
//     Destroy    OnEditorDestroyed, the parts (newest first), the controls
//
// A window is opened once; the next opening builds a new one. GUI thread.
#pragma once

#include "gui/base/control.h"
#include "gui/base/gui_timer.h"
#include "plugin/base/configuration.h"
#include "plugin/host/host_keys.h"

class ZAudioPlugin;
enum class ZValueControlKind;

class ZPluginEditor : public ZControl {
 public:
  /// What the title and tools of the host's window take of the screen's height, in pixels.
  static constexpr int HostFrameHeight = 80;

  /// `minimalClientSize` is given at 100 %.
  ZPluginEditor(ZAudioPlugin& plugin, ZPoint minimalClientSize, ZEditorMode defaultMode = ZEditorMode::Sliders);

  // For the contents.

  /// Makes T(arguments...) and keeps it until the contents are destroyed or rebuilt. A part dies while all controls
  /// still live, so it is the place for whatever is not a control: views of models, handlers, owned windows and menus.
  template <class T, class... Arguments>
  T& AddPart(Arguments&&... arguments) {
    const auto part = std::make_shared<T>(std::forward<Arguments>(arguments)...);
    parts.push_back(part);
    return *part;
  }

  ZConfiguration GetConfiguration() const { return ZConfiguration(*module); }
  const ZModule& GetModule() const { return *module; }
  /// The kind of value controls that the contents were built with.
  ZEditorMode GetEditorMode() const { return mode; }
  /// The value controls of that mode.
  ZValueControlKind GetValueControlKind() const;
  /// Builds the contents anew, after a change of mode, style or default size. That happens once the running handler and
  /// the editor's dialogs have returned. The editor then has its default size.
  void RecreateEditor();
  /// The style's scale, in thousandths.
  ZPoint GetScale() const { return {ScaleX(1000), ScaleY(1000)}; }
  /// False when the style's scale has changed since the contents were built: some of their sizes are fixed then.
  bool FitsScale() const { return GetScale() == builtScale; }
  /// Takes this size, or MinSize where that is larger, and asks the host for it even if nothing has changed.
  void RequestSize(ZPoint size);
  /// Throws when the configuration cannot be written.
  void SetDefaultSizeToCurrent();

  // For the embedding.

  /// `size` is the size of the last opening, or 0 by 0. Destroy follows, also when this throws.
  void Create(ZPoint size);
  void Attach(uintptr_t parent);
  void Detach();
  /// Before the window is deleted, and not while one of its loops runs.
  void Destroy();
  /// The host's window; 0 unless the editor is open.
  uintptr_t GetHostWindow() const { return hostWindow; }
  /// At least MinSize. The host is not asked to follow.
  void TakeHostSize(ZPoint size);
  /// True when a control used the key.
  bool ProcessVSTKeyDown(const ZHostKey& key);

 protected:
  /// Builds the contents. Overrides call the base.
  virtual void CreateEditor() {}
  /// The parts and the controls are deleted next. Overrides call the base.
  virtual void OnEditorDestroyed() {}

 private:
  /// Tells the host whether the user is dragging in the editor or in one of its windows.
  void FollowDrag();
  void BuildContents();
  void PrepareEditorWindow(ZPoint size);
  ZPoint GetDefaultSize() const;
  void Rebuild();
  void AskHostToResize();
  /// Hides the windows of an editor whose host has hidden it, and shows them with it again.
  void FollowHostWindow();
  ZPoint LimitMinimalSize(ZPoint needed) override;
  void OnSizeChanged(ZPoint oldSize, ZPoint newSize) override;

  ZModuleUser module;
  ZAudioPlugin& plugin;
  const ZPoint minimalClientSize;
  const ZEditorMode defaultMode;
  ZEditorMode mode;
  ZPoint builtScale;
  std::vector<std::shared_ptr<void>> parts;
  uintptr_t hostWindow = 0;
  bool reportsSize = true;
  int ticksOutOfSight = 0;
  ZGuiTimer tick;
};
