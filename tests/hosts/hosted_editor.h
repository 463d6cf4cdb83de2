// Works the editor inside a real host, where a test cannot ask it for its controls. A twin in the small host, on a
// display of its own, gets the same input: it knows where the controls are, what they must look like, and how the
// plug-in must sound.
#pragma once

#include "tests/support/driver/editor_driver.h"

class HostedEditor {
 public:
  /// A real host starts slowly on a busy machine.
  static constexpr int PatienceSeconds = 90;

  /// Afterwards, DISPLAY names `x`, for the host.
  HostedEditor(PluginFormat format, VirtualDisplay::WindowManager manager);

  /// Waits until the host shows the editor with the twin's band.
  [[nodiscard]] testing::AssertionResult Opens();
  /// Waits until the marker, the frequency and the gain of band 4 are shown as the twin shows them.
  [[nodiscard]] testing::AssertionResult ShowsBandLikeTwin();
  /// Waits until a control has the same pixels as the twin's. One column may differ: a value that has been through a
  /// saved song may round to the next pixel.
  [[nodiscard]] testing::AssertionResult LooksLikeTwin(const std::string& path);
  /// Waits until a menu or dialog is on the screen, in front, and painted like the one that the twin has open.
  [[nodiscard]] testing::AssertionResult ShowsWindowLikeTwin(XWindow opened);

  void Click(const std::string& path);
  /// Drags the marker of band 4, which must be the only band that is on.
  void DragBand(NativePoint distance);
  /// Shift and a click on a value control. Answers the window of the text entry, once that has the keyboard.
  XWindow OpenTextEntry(const std::string& path);
  /// Lower-case letters, digits, blanks and "-.", then Enter.
  void TypeAndEnter(const std::string& text);
  /// Answers the menu or dialog that the click opens, once that has the keyboard.
  XWindow OpenWindow(const std::string& path);
  /// With Escape.
  [[nodiscard]] bool CloseWindow(XWindow opened);
  /// Also waits until the editor takes clicks again.
  [[nodiscard]] bool AwaitClosing(XWindow opened);

  /// The host's whole screen, as NAME.png into the folder that BRENVIK_SCREENSHOTS names.
  void SaveScreenshot(const std::string& name);

  VirtualDisplay twinDisplay;
  EditorDriver twin;
  VirtualDisplay x;
  XWindow window = 0;  // the editor's, in the host

 private:
  /// From the twin's screen to the host's.
  NativePoint ToHost(NativePoint point);
  NativeBox FindInHost(const std::string& path);
  testing::AssertionResult AwaitLikeness(const std::string& what, const std::function<bool()>& isAlike);
};
