// Works the editor of the built plug-in as a user does: in a host, on a virtual display, with real mouse and key
// events, while sound runs through the plug-in.
//
//     struct Knobs : BuiltEditorTest {};
//     BRENVIK_BOTH_FORMATS(Knobs);
//
//     TEST_P(Knobs, OutputGainIsHeardAndRecorded) {
//       editor.TypeValue("GainOut", "-6");
//       EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
//       EXPECT_TRUE(editor.WasEdited("Output gain"));
//       EXPECT_NEAR(editor.MeasureGain(1000), -6, 0.01);
//     }
//
// A path is names joined by "/", each anywhere below the one before: "Bands/gain4", "EqSettings/buttonok". Rows of
// lists and cells of selectors are named by their index: "presets/2". Newer windows are searched first. Actions wait
// for their control and throw if it does not come; when they return, the editor has handled the input and painted. The
// test's thread is the host's GUI thread, and serves the host during every wait.
//
// A path that begins with "/" is complete from the window on: "/CaptionPanel/settings" is the editor's own button.
#pragma once

#include <gtest/gtest.h>

#include <chrono>

#include "gfx/bitmap.h"
#include "tests/support/x11/virtual_display.h"
#include "tools/host/editor_session.h"

enum class PluginFormat { VST2, VST3 };

/// A control as it is on the screen.
struct SeenControl {
  std::string path;
  std::string text;  // without markup
  NativeBox box;
  bool enabled, on, focused;  // on: switched, checked or selected

  /// The point at these fractions of the width and the height.
  NativePoint At(double x = 0.5, double y = 0.5) const;
};

/// The visible controls of the editor in the host's window `parent`, then those of its windows. Any thread.
std::vector<SeenControl> InspectControls(ZLoadedPlugin& plugin, XWindow parent);

class EditorDriver {
 public:
  static constexpr double SampleRate = 48000;
  enum Button { Left = 1, Middle = 2, Right = 3 };

  /// Where the pointer goes: the middle of the control with a path, or a point on the screen.
  struct Target {
    Target(const char* path) : path(path) {}
    Target(std::string path) : path(std::move(path)) {}
    Target(NativePoint point) : point(point) {}
    std::string path;
    NativePoint point;
  };

  /// Holds a modifier down for a scope: "Shift_L", "Control_L", "Alt_L".
  class [[nodiscard]] HeldKey {
   public:
    HeldKey(VirtualDisplay& x, std::string name) : x(x), name(std::move(name)) { x.SetKey(this->name, true); }
    ~HeldKey() { x.SetKey(name, false); }
    HeldKey(const HeldKey&) = delete;

   private:
    VirtualDisplay& x;
    const std::string name;
  };

  /// Loads a new instance, starts noise through it, and opens its editor at `position`.
  EditorDriver(VirtualDisplay& x, PluginFormat format, ZPoint position = {40, 40});
  ~EditorDriver();

  void Open(bool parentWithAlpha = false);
  void Close() { session->CloseEditor(); }

  // Looking.

  /// All visible controls of the editor and of its windows, now.
  std::vector<SeenControl> Inspect();
  /// Does not wait for the control.
  std::optional<SeenControl> TryFind(const std::string& path);
  SeenControl Find(const std::string& path);
  /// The whole screen, with menus and dialogs.
  ZBitmap Screenshot();
  /// As NAME.png into the folder that BRENVIK_SCREENSHOTS names; nothing without that variable.
  void SaveScreenshot(const std::string& name);

  // Waiting, for at most a minute. For use in EXPECT_TRUE.

  [[nodiscard]] bool WaitUntil(const std::function<bool()>& condition);
  [[nodiscard]] testing::AssertionResult Shows(const std::string& path, const std::string& text);
  [[nodiscard]] testing::AssertionResult IsGone(const std::string& path);
  /// The host has been told of the parameter since ForgetEdits, and last of the value that it has now.
  [[nodiscard]] testing::AssertionResult WasEdited(const std::string& parameter);

  // The mouse and the keys.

  void MoveTo(const Target& target);
  void MoveBy(NativePoint distance);
  void Press(const Target& target, Button button = Left);
  void Release(Button button = Left);
  void Click(const Target& target, Button button = Left);
  void DoubleClick(const Target& target);
  void Drag(const Target& from, NativePoint distance, int steps = 4);
  /// Positive is away from the user.
  void Wheel(const Target& target, int notches);
  /// Clicks the first row of the newest open menu or list whose text begins with `text`.
  void Choose(const std::string& text);
  HeldKey Hold(const std::string& key) { return {x, key}; }
  /// By the name of its symbol: "Return", "Escape", "a".
  void Key(const std::string& name);
  /// Letters, digits, blanks and "-.,+%".
  void Type(const std::string& text);
  /// Shift and a click on a value control, the text, Enter.
  void TypeValue(const Target& target, const std::string& text);

  // The host. A parameter goes by words of its name: "band 4 gain".

  /// Sets the value that the parameter shows as `text`, as automation does.
  void Automate(const std::string& parameter, const std::string& text);
  std::string ParameterText(const std::string& parameter);
  /// All that the host was told since ForgetEdits, in order.
  const std::vector<ZEditorSession::Edit>& GetEdits();
  void ForgetEdits();
  /// Interrupts the loop for a sine, on the side-chain too. Answers its gain once that has settled, in dB.
  double MeasureGain(double hertz, double levelDb = -18);
  /// What runs in the loop from now on: "noise", "sweep", "impulse" or "sine:1000".
  void Play(const std::string& sound);

  VirtualDisplay& x;
  const std::unique_ptr<ZLoadedPlugin> plugin;  // use its audio side inside session->player->BetweenBlocks
  std::unique_ptr<ZEditorSession> session;

 private:
  NativePoint Resolve(const Target& target);
  void AvoidDoubleClick(NativePoint point);
  /// Does not wait for the editor.
  void BeginPress(const Target& target, Button button);

  const ZPoint position;
  std::vector<ZEditorSession::Edit> edits;
  NativePoint lastPress{-100, -100};
  std::chrono::steady_clock::time_point lastPressTime;
};

/// A display and an open editor. Derive a fixture from it, and name that in BRENVIK_BOTH_FORMATS.
class BuiltEditorTest : public testing::TestWithParam<PluginFormat> {
 protected:
  explicit BuiltEditorTest(VirtualDisplay::WindowManager manager = VirtualDisplay::WindowManager::Absent)
      : x(manager) {}

  VirtualDisplay x;
  EditorDriver editor{x, GetParam()};
};

/// Runs the tests of a subclass of BuiltEditorTest in VST 2.4 and in VST 3.
#define BRENVIK_BOTH_FORMATS(Fixture)                                                          \
  INSTANTIATE_TEST_SUITE_P(, Fixture, testing::Values(PluginFormat::VST2, PluginFormat::VST3), \
                           [](const auto& test) { return test.param == PluginFormat::VST2 ? "VST2" : "VST3"; })
