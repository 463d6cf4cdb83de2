#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "core/base/geometry.h"

class ZBitmap;

/// A top-level X window for a plug-in's editor, on a connection of its own. One thread at a time.
class ZHostWindow {
 public:
  /// Hidden at first. `withAlpha` asks for a depth of 32 bits, as some hosts have. Throws without a display.
  explicit ZHostWindow(const std::string& title, ZPoint position = {}, bool withAlpha = false);
  ~ZHostWindow();

  uintptr_t GetHandle() const;
  ZPoint GetSize() const { return size; }
  /// Does not call onResized.
  void Resize(ZPoint next);
  void Show();

  /// Delivers the events that wait.
  void ProcessEvents();
  /// The user has resized the window.
  std::function<void(ZPoint size)> onResized = [](ZPoint) {};
  /// A key press that the editor did not use, as an X key symbol.
  std::function<void(unsigned long symbol)> onKey = [](unsigned long) {};
  bool IsCloseRequested() const { return closeRequested; }

  /// What the screen shows of the window and the editor in it.
  ZBitmap Capture() const;
  ZBitmap CaptureScreen() const;

 private:
  struct Native;
  const std::unique_ptr<Native> native;
  ZPoint size{1, 1};
  bool closeRequested = false;
};

/// Throws when the file cannot be written.
void WritePng(const std::string& path, const ZBitmap& bitmap);
