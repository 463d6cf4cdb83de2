#pragma once

#include <cstdint>
#include <optional>

#include "core/base/geometry.h"
#include "plugin/host/host_keys.h"

/// A plug-in's editor as the host formats see it: a window that lives inside one of the host's. editor/host implements
/// it, and ZProduct::createEditor makes one for each instance. It is destroyed before its plug-in.
///
/// Called on any thread of the host, without a lock of the plug-in; each call waits for the GUI thread. The window is
/// built by the first GetSize or Open, and deleted by Close.
class ZEmbeddedEditor {
 public:
  virtual ~ZEmbeddedEditor() = default;

  /// In pixels. Nothing when the window cannot be built, as without a display.
  virtual std::optional<ZPoint> GetSize() = 0;
  /// Nothing while there is no window.
  virtual std::optional<ZPoint> GetMinimalSize() = 0;
  /// Takes a size that the host has chosen, without reporting it back. False while there is no window.
  virtual bool Resize(ZPoint size) = 0;

  /// Shows the window inside `parent`, an X window. False when the window cannot be built.
  virtual bool Open(uintptr_t parent) = 0;
  /// Ends the editor's dialogs and takes the window out of its parent, which the host may then destroy.
  virtual void Close() = 0;

  /// True when the editor used the key; otherwise the host may.
  virtual bool ProcessVSTKeyDown(const ZHostKey& key) = 0;
};
