// Tests of windows and controls without a display. Input enters by the real window procedure; when a call returns, its
// events have been delivered and the windows painted. The test's thread is the GUI thread.
//
//     TEST_F(GuiTest, AsksBeforeDeleting) {
//       PresetWindow window;
//       Show(window);
//       InModal([&](ZControl& box) { Click(Find(box, "buttonyes")); });    // before the click that opens the box
//       Click(Find(window, "toolbar/delete"));
//       EXPECT_TRUE(presets.empty());
//     }
#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <functional>

#include "core/threads/event_thread.h"
#include "gfx/bitmap.h"
#include "gui/base/window.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/variable.h"

class TestDisplay;
class TestWindow;

/// A place for the pointer: the middle of a control, or `{control, {x, y}}` in the control's coordinates.
struct Spot {
  Spot(ZControl& control) : Spot(control, {control.GetSize().x / 2, control.GetSize().y / 2}) {}
  Spot(ZControl& control, ZPoint point) : control(control), point(point) {}
  ZControl& control;
  ZPoint point;
};

/// The GUI with the default style, a home folder of its own, and a user who does as told. Windows must die before it.
/// `keys` are ZKeys: the modifiers, and for mouse actions the button, which is the left one unless another is named.
class TestGui {
 public:
  /// A scale of 2 is 200 %.
  explicit TestGui(double scale = 1);
  ~TestGui();

  /// Also for windows that exist already.
  void SetScale(double scale);
  /// Shows and activates a window. One that was not initialized yet is, with `size` at 100 %.
  void Show(ZControl& window, ZPoint size = {400, 300});
  /// Delivers all that waits, and paints.
  void Settle();
  /// Lets time pass for GuiMilliseconds and the timers, each of which runs at its moment.
  void Advance(int milliseconds);
  /// For the work of other threads: lets ticks pass until the condition holds. False after 20 real seconds.
  [[nodiscard]] bool WaitUntil(const std::function<bool()>& condition);

  // The mouse.

  void MoveTo(Spot spot, uint8_t keys = 0);
  /// From where the pointer is now, which a control may have moved it back to.
  void MoveBy(ZPoint distance, uint8_t keys = 0);
  void Press(Spot spot, uint8_t keys = 0);
  void Release(uint8_t keys = 0);
  void Click(Spot spot, uint8_t keys = 0);
  void RightClick(Spot spot, uint8_t keys = 0) { Click(spot, keys | ZKeys::RightButton); }
  void DoubleClick(Spot spot, uint8_t keys = 0);
  /// The second half of a double click, where the pointer is. The first was the last press, or only closed a menu.
  void PressAgain(bool closedMenu = false);
  /// A press, `steps` moves and a release.
  void Drag(Spot from, ZPoint distance, uint8_t keys = 0, int steps = 2);
  /// Positive is away from the user.
  void Wheel(Spot spot, int notches, uint8_t keys = 0);
  /// On a window of the host.
  void ClickOutside();
  bool DropFiles(Spot spot, const std::vector<ZString>& paths);

  // The keyboard, for the active window. Letters, digits, the keypad, Space, Enter, Tab, Backspace and Escape type
  // their character.

  void Key(uint32_t code, uint8_t keys = 0);
  void KeyDown(uint32_t code, uint8_t keys = 0, bool repeat = false);
  void KeyUp(uint32_t code, uint8_t keys = 0);
  void Type(const ZString& text);

  // Modal windows.

  /// Queues a script for the next time that a modal loop, or a dialog of ShowDialog, waits for the user. It gets the
  /// window, which closes only after the script has returned. A loop that waits without a script, and a script that
  /// never ran, fail the test.
  void InModal(std::function<void(ZControl& window)> script);
  /// The messages of what handlers threw since the last call. Messages that nobody takes fail the test.
  std::vector<ZString> TakeErrors() { return std::exchange(errors, {}); }

  // Looking.

  /// By names, each anywhere below the one before: "toolbar/delete". Throws when there is none of that name and type.
  template <class T = ZControl>
  static T& Find(ZControl& root, std::string_view path) {
    return dynamic_cast<T&>(FindByPath(root, std::string(path)));
  }
  /// The newest shown window with this name or caption; null without one.
  static ZControl* FindWindow(const ZString& name);
  /// Null while none is.
  static ZControl* GetActiveWindow();
  /// What the screen shows of a control or window: only what was invalidated has been painted.
  ZBitmap GetPixels(ZControl& control);
  ZColor GetPixel(Spot spot);
  void SavePng(ZControl& control, const std::string& path);

  TestDisplay& GetDisplay() { return *display; }
  TestWindow& GetNative(ZControl& control);
  /// The user's home folder during the test.
  const TemporaryFolder& GetHome() const { return home; }

 private:
  static ZControl& FindByPath(ZControl& root, const std::string& path);
  void QueueMoveTo(Spot spot, uint8_t keys);
  void QueueKey(uint32_t code, uint8_t keys, std::u16string text);
  void AwaitMouse();
  /// False when no dialog waits for one.
  bool RunDialogScript();
  void OnIdle();

  TemporaryFolder home;
  ScopedVariable homeVariable, dataVariable{"XDG_DATA_HOME", nullptr}, configVariable{"XDG_CONFIG_HOME", nullptr};
  std::deque<std::function<void(ZControl&)>> scripts;
  const ZControl* scriptedDialog = nullptr;  // its script is running
  std::vector<ZString> errors;
  TestDisplay* display = nullptr;  // the window system's
  ZEventThreadHere guiThread;      // ends first, and the GUI with it
};

class GuiTest : public testing::Test, public TestGui {
 protected:
  using TestGui::TestGui;
};
