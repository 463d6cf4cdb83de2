// An X server of the test's own, and a user who works it with real mouse and key events.
//
//     VirtualDisplay x(VirtualDisplay::WindowManager::Openbox);    // DISPLAY names it until it is destroyed
//     const XWindow host = x.CreateHostWindow({50, 50, 800, 700});
//     ...
//     x.Click({120, 90});
//     EXPECT_TRUE(Eventually([&] { return x.GetFocus() == editor; }));
//
// This header keeps Xlib's macros out of the tests. Everything that connects to the display must close before it ends.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/window.h"
#include "tests/support/variable.h"

struct _XDisplay;
using XWindow = unsigned long;

/// Asks until the condition holds. False when the time is over.
[[nodiscard]] bool Eventually(const std::function<bool()>& condition, int seconds = 60);

/// Another program, ended and awaited by the destructor. It also ends when the test's process dies.
class ChildProcess {
 public:
  explicit ChildProcess(const std::vector<std::string>& command);
  ~ChildProcess();
  ChildProcess(const ChildProcess&) = delete;
  ChildProcess& operator=(const ChildProcess&) = delete;

  /// Its standard output up to the first `end` character, or all of it.
  std::string Read(std::optional<char> end = {});
  /// Nothing while it runs; then its exit status, or 128 plus the signal that ended it.
  std::optional<int> TryGetStatus();

 private:
  int id = 0, output = -1;
  std::optional<int> status;
};

class VirtualDisplay {
 public:
  enum class WindowManager { Absent, Openbox };

  /// Throws std::runtime_error when the programs are not installed.
  explicit VirtualDisplay(WindowManager manager = WindowManager::Absent, int width = 1600, int height = 1000);
  ~VirtualDisplay();

  /// The test's own connection, for what is not offered below.
  _XDisplay* GetConnection() const { return display; }

  // The host's side. Every call returns when the server has carried it out.

  /// A top-level window that listens to keys. Returns when it is on the screen.
  XWindow CreateHostWindow(NativeBox box, const std::string& title = "Host", int depth = 24);
  void SetMapped(XWindow window, bool mapped);
  void Destroy(XWindow window);
  /// The keys that the host's windows got since the last call: "+space" for a press, "-space" for a release.
  std::vector<std::string> TakeHostKeys();
  /// What a window manager sends for its close command.
  void RequestClose(XWindow window);

  /// Returns when the window manager, if there is one, has dealt with all that has happened so far.
  void AwaitWindowManager();

  // The user. Points are on the screen; buttons count from 1 (left), and 4 and 5 are the wheel.

  void MoveTo(NativePoint point);
  void MoveBy(NativePoint distance);
  void SetButton(int button, bool down);
  void Click(NativePoint point, int button = 1);
  /// By the name of the key's symbol: "a", "space", "Return", "Control_L".
  void SetKey(const std::string& name, bool down);
  void Key(const std::string& name);

  // Looking.

  NativePoint GetPointer();
  XWindow GetFocus();
  std::vector<XWindow> GetChildren(XWindow window);
  /// A viewable window with this title, at any depth; 0 without one.
  XWindow FindWindow(const std::string& title);
  bool CanBeSeen(XWindow window);
  /// On the screen. Empty for a window that does not exist.
  NativeBox GetBox(XWindow window);
  /// A part of the screen as 0xRRGGBB, row after row.
  std::vector<uint32_t> GetPixels(NativeBox box);
  uint32_t GetPixel(NativePoint point) { return GetPixels({point.x, point.y, 1, 1})[0]; }

 private:
  void Sync();
  XWindow FindBelow(XWindow window, const std::string& title);

  std::optional<ChildProcess> server, windowManager;
  std::optional<ScopedVariable> variable;
  _XDisplay* display = nullptr;
};
