/*
 * Gives the same input to the editor in the host and to its twin, then waits until both look
 * alike. Controls are located in the twin and their positions shifted by where the host has put
 * its editor. Opens has to succeed first, because it finds the window that all this relies on.
 * Before a control is compared, the twin takes over the size of the host's editor, as their
 * layouts would differ otherwise. Opening a window or closing it with Escape also happens on both
 * sides, so that they stay in step.
 */
#include "tests/hosts/hosted_editor.h"

#include <map>
#include <numeric>
#include <set>

#include "tests/support/driver/busy_editor.h"
#include "tests/support/x11/desktop.h"

namespace {

constexpr NativePoint Corner{0, 0};  // of the twin's editor, on its screen

/// The server numbers the windows of one connection from a common base.
bool AreOfOneConnection(XWindow a, XWindow b) {
  // Two numbers belong together if they agree above these bits: 0x600001 and 0x600007 both give
  // 24, while 0x800001 gives 32.
  constexpr int NumberBits = 18;
  return a >> NumberBits == b >> NumberBits;
}

/// The editor and its menus and dialogs, as far as they can be seen.
std::set<XWindow> FindWindowsOfEditor(VirtualDisplay& x, XWindow editor, XWindow below) {
  // Goes down through foreign windows, such as the host's and a manager's frames, until it meets
  // one of the editor's connection. That one is taken without a look inside, so the editor's own
  // child windows are not listed.
  std::set<XWindow> windows;
  for (const XWindow child : x.GetChildren(below)) {
    // A hidden window also hides what is inside, so the whole branch is left out.
    if (!x.CanBeSeen(child)) continue;
    if (AreOfOneConnection(child, editor))
      windows.insert(child);
    else
      windows.merge(FindWindowsOfEditor(x, editor, child));
  }
  return windows;
}

}  // namespace

HostedEditor::HostedEditor(PluginFormat format, VirtualDisplay::WindowManager manager)
    : twin(twinDisplay, format, {Corner.x, Corner.y}), x(manager) {
  // Both pointers are parked at the edge of their screens, since a control under one would be
  // painted differently.
  twinDisplay.MoveTo({1599, 999});
  x.MoveTo({1599, 0});
}

// With the host's editor at 310, 90, the twin's point 40, 30 becomes 350, 120. The box is read on
// every call because the host's window can move between two of them.
NativePoint HostedEditor::ToHost(NativePoint point) {
  const NativeBox box = x.GetBox(window);
  return {box.x + point.x - Corner.x, box.y + point.y - Corner.y};
}

// Each try starts from the top and goes from a window with the plug-in's name to the next one
// inside it. The innermost counts as the editor, but only once it lies in another window that has
// a title.
testing::AssertionResult HostedEditor::Opens() {
  // A host may show the editor in a nameless window first, and move that into its own later.
  const auto isEmbedded = [&] {
    window = 0;  // the host's own window may be named after the plug-in too
    while (const XWindow inner = FindTitleWith(x, twin.plugin->GetName(), window)) window = inner;
    const XWindow top = FindTopLevel(x, window);
    return window && top != window && !GetTitle(x, top).empty();
  };
  if (Eventually(isEmbedded, PatienceSeconds)) return ShowsBandLikeTwin();
  SaveScreenshot("no-editor");
  return testing::AssertionFailure() << "the host shows no editor";
}

NativeBox HostedEditor::FindInHost(const std::string& path) {
  const NativeBox editor = x.GetBox(window);
  // Has to happen before the control is looked up, as its box depends on the size of the twin's
  // editor.
  if (const ZPoint size{editor.width, editor.height}; size != twin.session->window->GetSize())
    twin.session->window->Resize(twin.plugin->ResizeEditor(size));  // the host or its window manager has another
  const NativeBox box = twin.Find(path).box;
  const NativePoint corner = ToHost({box.x, box.y});
  return {corner.x, corner.y, box.width, box.height};
}

testing::AssertionResult HostedEditor::AwaitLikeness(const std::string& what, const std::function<bool()>& isAlike) {
  if (Eventually(isAlike, 30)) return testing::AssertionSuccess();
  SaveScreenshot("differs-host");
  twin.SaveScreenshot("differs-twin");
  return testing::AssertionFailure() << what << " does not look as in the small host";
}

testing::AssertionResult HostedEditor::LooksLikeTwin(const std::string& path) {
  return AwaitLikeness(path, [&] {
    // This may resize the twin, so it precedes the twin's own lookup below. Both boxes then have
    // the same size, and each pixel has its counterpart.
    const NativeBox box = FindInHost(path);
    const std::vector<uint32_t> shown = x.GetPixels(box), wanted = twinDisplay.GetPixels(twin.Find(path).box);
    std::set<size_t> differingColumns;
    for (size_t i = 0; i < shown.size(); i++)
      if (shown[i] != wanted.at(i)) differingColumns.insert(i % box.width);
    // In a box 60 wide, the pixels 10, 70 and 130 are all in column 10 and pass as one difference.
    // Pixels 10 and 11 are two columns and fail.
    return differingColumns.size() <= 1;
  });
}

testing::AssertionResult HostedEditor::ShowsBandLikeTwin() {
  for (const char* path : {"freq4", "gain4"})
    if (const auto result = LooksLikeTwin(path); !result) return result;
  return AwaitLikeness("the band's marker", [&] {
    // The host's side goes first, because FindInHost may resize the twin and so move the marker
    // that is searched for next.
    const std::optional<NativePoint> shown = FindBandMarker(x, FindInHost("Graph"));
    const NativePoint wanted = ToHost(FindBandMarker(twin));
    return shown && std::abs(shown->x - wanted.x) <= 1 && std::abs(shown->y - wanted.y) <= 1;
  });
}

testing::AssertionResult HostedEditor::ShowsWindowLikeTwin(XWindow opened) {
  return AwaitLikeness("the window", [&] {
    const std::vector<uint32_t> shown = x.GetPixels(x.GetBox(opened));
    // The X server lists children from the bottom to the top, so the last visible one is in front.
    XWindow front = 0;
    for (const XWindow child : twinDisplay.GetChildren(GetRoot(twinDisplay)))
      if (twinDisplay.CanBeSeen(child)) front = child;
    const std::vector<uint32_t> wanted = twinDisplay.GetPixels(twinDisplay.GetBox(front));
    // Also protects the count below, which reads as many pixels of the twin's as the host's window
    // has.
    if (shown.size() != wanted.size()) return false;
    // The pointer lights up whatever it happens to be over.
    const int equal = std::inner_product(shown.begin(), shown.end(), wanted.begin(), 0, std::plus(), std::equal_to());
    return equal > 0.85 * static_cast<double>(shown.size());
  });
}

void HostedEditor::Click(const std::string& path) {
  twin.Click(path);
  x.Click(ToHost(twin.Find(path).At()));
}

void HostedEditor::DragBand(NativePoint distance) {
  // From 200, 150 a distance of 50, -40 leads over 225, 130 to 250, 110. The start is taken from
  // the twin, and every point is translated for the host.
  const NativePoint from = FindBandMarker(twin), halfway{from.x + distance.x / 2, from.y + distance.y / 2},
                    to{from.x + distance.x, from.y + distance.y};
  const auto moveBoth = [&](NativePoint point) {
    twin.MoveTo(point);
    x.MoveTo(ToHost(point));
  };
  moveBoth(from);
  twin.Press(from);
  x.SetButton(EditorDriver::Left, true);
  moveBoth(halfway);
  moveBoth(to);
  // As long as a user's drag: a host that records looks at touched parameters only now and then.
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  twin.Release();
  x.SetButton(EditorDriver::Left, false);
  moveBoth({Corner.x + 1, Corner.y + 1});  // a marker under the pointer looks different
}

XWindow HostedEditor::OpenWindow(const std::string& path) {
  // Taken before the click, so that whatever is new afterwards must have been opened by it.
  const std::set<XWindow> before = FindWindowsOfEditor(x, window, GetRoot(x));
  Click(path);
  XWindow opened = 0;
  const auto hasOpened = [&] {
    for (const XWindow candidate : FindWindowsOfEditor(x, window, GetRoot(x)))
      if (!before.contains(candidate)) opened = candidate;
    return opened && AreOfOneConnection(x.GetFocus(), window);  // a menu leaves the focus to the editor
  };
  if (Eventually(hasOpened, PatienceSeconds)) return opened;
  SaveScreenshot("no-window");
  throw std::runtime_error("No window of the editor has opened and got the keyboard");
}

XWindow HostedEditor::OpenTextEntry(const std::string& path) {
  // Each display has a keyboard of its own, so Shift is held on both. It is let go on return, when
  // the window already has the keyboard.
  const EditorDriver::HeldKey shift(x, "Shift_L"), twinShift(twinDisplay, "Shift_L");
  return OpenWindow(path);
}

void HostedEditor::TypeAndEnter(const std::string& text) {
  static const std::map<char, std::string> names{{' ', "space"}, {'-', "minus"}, {'.', "period"}, {'\n', "Return"}};
  // "-1.25 db" becomes minus, 1, period, 2, 5, space, d, b and Return.
  for (const char c : text + '\n') {
    const std::string name = names.contains(c) ? names.at(c) : std::string(1, c);
    twin.Key(name);
    x.Key(name);
  }
}

bool HostedEditor::CloseWindow(XWindow opened) {
  // The twin's window must close too, or it could still be in front when the next one is compared.
  twin.Key("Escape");
  x.Key("Escape");
  return AwaitClosing(opened);
}

// For 100 ms from then on, the editor ignores clicks.
bool HostedEditor::AwaitClosing(XWindow opened) {
  const bool closed = Eventually([&] { return !x.CanBeSeen(opened); });
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  return closed;
}

void HostedEditor::SaveScreenshot(const std::string& name) {
  // Without the variable nothing is saved. The capture shows the host's screen because DISPLAY
  // names that one, not the twin's.
  if (const char* folder = getenv("BRENVIK_SCREENSHOTS"))
    WritePng(std::string(folder) + "/" + name + ".png", ZHostWindow("Camera").CaptureScreen());
}
