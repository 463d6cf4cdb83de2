// Tells a program that works the editor from outside, with real mouse and key events, where the controls are and what
// they show. The tests of the built library use it. It reads only.
#pragma once

#include <cstdint>

/// A visible control, or a row of a list or a cell of a selector, which is named after its index.
struct ZInspectedControl {
  const char* path;         // UTF-8: the names from the window down, joined by "/"
  const char* text;         // UTF-8: its text, markup or caption
  int x, y, width, height;  // on the screen
  bool enabled;
  bool on;  // switched, checked or selected
  bool focused;
};

/// Called on the GUI thread.
using ZInspectionReceiver = void (*)(void* context, const ZInspectedControl& control);

/// Waits until the editor in the window `parent` has handled all input so far and takes new input. Then reports its
/// controls, parents first, and after them those of the windows that it owns. Any thread but the GUI thread.
/// The library exports it as ZInspectEditor.
void InspectEditor(uintptr_t parent, ZInspectionReceiver receiver, void* context);
