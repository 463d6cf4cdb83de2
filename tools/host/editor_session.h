#pragma once

#include "tools/host/host_window.h"
#include "tools/host/loop_player.h"

/// A prepared plug-in at work in a host: sound runs through it in a loop, and its editor can be opened in a window. The
/// thread that uses the session is the host's GUI thread. As hosts do, it hands each edit back with a later block.
class ZEditorSession {
 public:
  struct Edit {
    int index;  // among the plug-in's parameters
    double value;
  };

  ZEditorSession(ZLoadedPlugin& plugin, ZSound sound, int blockSize);
  ~ZEditorSession();

  /// Throws when there is no display, or the plug-in shows no editor.
  void OpenEditor(ZPoint position = {}, bool withAlpha = false);
  void CloseEditor();
  /// Serves the window and the plug-in's calls once. Call it many times a second.
  void Idle();

  /// The edits that the plug-in has reported since the last call.
  std::vector<Edit> TakeEdits();

  ZLoadedPlugin& plugin;
  std::unique_ptr<ZHostWindow> window;  // null while the editor is closed
  std::unique_ptr<ZLoopPlayer> player;

 private:
  std::mutex lock;  // edits may come on any thread
  std::vector<Edit> edits;
};
