// The editor in more hosts and under window managers. Only tests/hosts/desktops runs these.

#include "tests/hosts/ardour_session.h"
#include "tests/support/x11/desktop.h"

namespace {

enum class Host { ArdourVST2, ArdourVST3, Qtractor };
// GetName uses the values of both enumerations as indices, so its arrays must keep this order.
enum class Manager { Absent, Openbox, I3, KWin, Xfwm };
using Desktop = std::tuple<Host, Manager>;

constexpr NativeBox Screen{0, 0, 1600, 1000};

std::string GetName(const Desktop& desktop) {
  constexpr const char* Hosts[] = {"ArdourVST2", "ArdourVST3", "Qtractor"};
  constexpr const char* Managers[] = {"Bare", "Openbox", "I3", "KWin", "Xfwm"};
  return std::string(Hosts[int(std::get<Host>(desktop))]) + Managers[int(std::get<Manager>(desktop))];
}

// Without the variable the list is empty and the suite has no tests. With it there are 3 hosts
// times 5 managers, 15 desktops.
std::vector<Desktop> ListDesktops() {
  std::vector<Desktop> desktops;
  if (getenv("BRENVIK_DESKTOPS"))
    for (const Host host : {Host::ArdourVST2, Host::ArdourVST3, Host::Qtractor})
      for (const Manager manager : {Manager::Absent, Manager::Openbox, Manager::I3, Manager::KWin, Manager::Xfwm})
        desktops.emplace_back(host, manager);
  return desktops;
}

// The members set up the screen, then the constructor starts the window manager and at last the
// host. The host's windows are thus managed from the start. Tests find the host already running,
// and begin by waiting for the editor.
class Desktops : public testing::TestWithParam<Desktop> {
 protected:
  Desktops() {
    // Openbox is missing here because the editor's display gets it as an argument. With Absent,
    // nothing is started at all.
    if (manager == Manager::I3) StartManager({"i3", "-c", HOST_SCRIPTS "/i3.config"});
    if (manager == Manager::KWin) StartManager({"env", "KWIN_COMPOSE=N", "dbus-run-session", "kwin_x11"});
    if (manager == Manager::Xfwm) StartManager({"dbus-run-session", "xfwm4", "--compositor=off"});
    if (host == Host::Qtractor) {
      StartQtractor();
    } else {
      ardour.emplace(format);
      ardour->Start();
    }
  }

  // Returns only when a manager has announced itself or the wait has run out, since a host started
  // earlier could show its windows unmanaged.
  void StartManager(const std::vector<std::string>& command) {
    program.emplace(command);
    EXPECT_TRUE(Eventually([&] { return HasWindowManager(x); })) << command.back();
  }

  /// Without a MIDI device Qtractor shows an error, and then works. A double click on the plug-in opens the editor.
  void StartQtractor() {
    qtractor.emplace(std::vector<std::string>{HOST_SCRIPTS "/qtractor", BuiltLibrary(), home.GetPath("").ToUTF8()});
    // One try takes one step, depending on what is on the screen: it confirms the error, or
    // double-clicks in the main window, or does neither while Qtractor is still starting. Then it
    // gives the editor 3 seconds. With an error shown, the first try closes that and the second
    // can open the editor.
    const auto opensEditor = [&] {
      if (const XWindow error = FindTitleWith(x, "Error")) {
        SetFocus(x, error);
        x.Key("Return");
      } else if (const XWindow main = FindTitleWith(x, "song.qtr")) {
        // Read anew in each try, as the window may have moved. The offset counts from the window's
        // corner and holds only while Qtractor lays out its window this way.
        const NativeBox box = x.GetBox(main);
        for (int click = 0; click < 2; click++) x.Click({box.x + 185, box.y + 180});
      }
      return Eventually([&] { return FindTitleWith(x, "Brenvik") != 0; }, 3);
    };
    EXPECT_TRUE(Eventually(opensEditor, 40));
  }

  /// A window manager may put it elsewhere, or refuse.
  void MoveHostWindow(NativePoint position) {
    const XWindow window = FindTopLevel(x, editor.window);
    const NativeBox before = x.GetBox(window);
    MoveWindow(x, window, position);
    // Staying in place is reported but is no failure; the tests go on from wherever the window is.
    // A move to where it already stands would also end up here, after 3 seconds.
    if (!Eventually([&] { return x.GetBox(window) != before; }, 3)) std::puts("The host's window stays where it is.");
  }

  void ExpectOnScreen(XWindow window, const std::string& picture) {
    // Declared outside the lambda, so that the failure message can tell the last position seen.
    NativeBox box;
    const auto isOnScreen = [&] {  // window managers may move it after it has appeared
      box = x.GetBox(window);
      // The last pixel is at position plus size minus 1: a window at 1500 that is 100 wide ends at
      // 1599, the last column of the screen.
      return Screen.Contains({box.x, box.y}) && Screen.Contains({box.x + box.width - 1, box.y + box.height - 1});
    };
    ASSERT_TRUE(Eventually(isOnScreen, 5)) << picture << " lies at " << box.x << ", " << box.y;
    EXPECT_TRUE(editor.ShowsWindowLikeTwin(window)) << picture;
    editor.SaveScreenshot(GetName(GetParam()) + "-" + picture);
  }

  // Members are initialized in this order: format needs host, and editor needs both format and
  // manager. The session comes after the editor, whose display it needs.
  const Host host = std::get<Host>(GetParam());
  const Manager manager = std::get<Manager>(GetParam());
  const PluginFormat format = host == Host::ArdourVST3 ? PluginFormat::VST3 : PluginFormat::VST2;
  HostedEditor editor{format, manager == Manager::Openbox ? VirtualDisplay::WindowManager::Openbox
                                                          : VirtualDisplay::WindowManager::Absent};
  VirtualDisplay& x = editor.x;
  const TemporaryFolder home;
  std::optional<ChildProcess> program, qtractor;
  std::optional<ArdourSession> ardour;
};
INSTANTIATE_TEST_SUITE_P(, Desktops, testing::ValuesIn(ListDesktops()),
                         [](const auto& test) { return GetName(test.param); });
// GoogleTest reports a parameterized suite without tests as a failure, which an ordinary run would
// meet with its empty list.
GTEST_ALLOW_UNINSTANTIATED_PARAMETERIZED_TEST(Desktops);

TEST_P(Desktops, EditorWorksWhereverTheHostsWindowIs) {
  ASSERT_TRUE(editor.Opens());
  MoveHostWindow({310, 90});
  editor.DragBand({50, -40});
  ASSERT_TRUE(editor.ShowsBandLikeTwin());
  // Empty with Qtractor, whose song is not expected to automate the gain.
  if (ardour) {
    x.Key("space");
    editor.twin.Automate("Output gain", "-6 dB");
    EXPECT_TRUE(editor.LooksLikeTwin("GainOut")) << "Space has not started the transport";
  }
  const XWindow entry = editor.OpenTextEntry("MainPluginParameters/Gain");
  ExpectOnScreen(entry, "entry");
  editor.TypeAndEnter("-1.25 db");
  EXPECT_TRUE(editor.AwaitClosing(entry));
  EXPECT_TRUE(editor.LooksLikeTwin("MainPluginParameters/Gain"));

  // The editor's title stays in sight, at the right and near the bottom.
  MoveHostWindow({Screen.width - x.GetBox(editor.window).width, Screen.height - 200});
  // If the host's window has moved, less than 200 pixels are left below its top, so a menu that
  // simply opened downwards could leave the screen.
  const XWindow menu = editor.OpenWindow("CaptionPanel/ChannelMode");
  ExpectOnScreen(menu, "menu");
  EXPECT_TRUE(editor.CloseWindow(menu));
  const XWindow dialog = editor.OpenWindow("Graph/Settings");
  ExpectOnScreen(dialog, "dialog");
  EXPECT_TRUE(editor.CloseWindow(dialog));
  if (manager != Manager::I3) return;

  // i3 lets the hosts' plug-in windows float, until the user makes a tile of one.
  const XWindow top = FindTopLevel(x, editor.window);
  ChildProcess({"i3-msg", "[id=" + std::to_string(top) + "] floating disable"}).Read();
  // The height tells that i3 has made the tile: on a screen of 1000 pixels it fills nearly all.
  ASSERT_TRUE(Eventually([&] { return x.GetBox(top).height > 900; }));
  // The tile forces a new size on the editor. The comparison resizes the twin to match before it
  // looks at any control.
  ASSERT_TRUE(editor.ShowsBandLikeTwin());
  editor.DragBand({-120, 90});
  EXPECT_TRUE(editor.ShowsBandLikeTwin());
  editor.SaveScreenshot(GetName(GetParam()) + "-tiled");
}

}  // namespace
