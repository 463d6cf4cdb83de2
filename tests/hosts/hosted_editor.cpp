#include "tests/hosts/hosted_editor.h"

#include <map>

namespace {

constexpr NativePoint Corner{0, 0};  // of the twin's editor, on its screen

/// The server numbers the windows of one connection from a common base.
bool AreOfOneConnection(XWindow a, XWindow b) {
  constexpr int NumberBits = 18;
  return a >> NumberBits == b >> NumberBits;
}

}  // namespace

HostedEditor::HostedEditor(PluginFormat format, VirtualDisplay::WindowManager manager)
    : twin(twinDisplay, format, {Corner.x, Corner.y}), x(manager) {
  twinDisplay.MoveTo({1599, 999});
  x.MoveTo({1599, 0});
}

NativePoint HostedEditor::ToHost(NativePoint point) {
  const NativeBox box = x.GetBox(window);
  return {box.x + point.x - Corner.x, box.y + point.y - Corner.y};
}

testing::AssertionResult HostedEditor::Opens() {
  if (Eventually([&] { return (window = x.FindWindow(twin.plugin->GetName())) != 0; }, PatienceSeconds))
    return LooksLikeTwin("Graph");
  SaveScreenshot("no-editor");
  return testing::AssertionFailure() << "the host shows no editor";
}

testing::AssertionResult HostedEditor::LooksLikeTwin(const std::string& path) {
  const auto agrees = [&] {
    const NativeBox editor = x.GetBox(window);
    if (const ZPoint size{editor.width, editor.height}; size != twin.session->window->GetSize())
      twin.session->window->Resize(twin.plugin->ResizeEditor(size));
    const NativeBox box = twin.Find(path).box;
    const NativePoint corner = ToHost({box.x, box.y});
    return twinDisplay.GetPixels(box) == x.GetPixels({corner.x, corner.y, box.width, box.height});
  };
  if (Eventually(agrees, PatienceSeconds)) return testing::AssertionSuccess();
  SaveScreenshot("differs-host");
  twin.SaveScreenshot("differs-twin");
  return testing::AssertionFailure() << path << " does not look as in the small host";
}

NativePoint HostedEditor::FindMarker() {
  const NativeBox graph = twin.Find("Graph").box;
  const ZBitmap screen = twin.Screenshot();
  int count = 0;
  NativePoint sum;
  for (int y = graph.y; y < graph.y + graph.height; y++)
    for (int column = graph.x; column < graph.x + graph.width; column++)
      if (const ZColor c = screen.GetRow(y)[column]; c.green > 200 && c.green > c.red + 40 && c.green > c.blue + 40) {
        sum = {sum.x + column, sum.y + y};
        count++;
      }
  if (count == 0) throw std::runtime_error("The graph shows no green marker");
  return {sum.x / count, sum.y / count};
}

void HostedEditor::DragBand(NativePoint distance) {
  const NativePoint from = FindMarker(), halfway{from.x + distance.x / 2, from.y + distance.y / 2},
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
  twin.Release();
  x.SetButton(EditorDriver::Left, false);
  moveBoth({Corner.x + 1, Corner.y + 1});  // a marker under the pointer looks different
}

XWindow HostedEditor::AwaitOwnedWindow() {
  XWindow focus = 0;
  if (Eventually([&] { return (focus = x.GetFocus()) != window && AreOfOneConnection(focus, window); })) return focus;
  SaveScreenshot("no-window");
  throw std::runtime_error("No window of the editor has taken the keyboard");
}

XWindow HostedEditor::OpenTextEntry(const std::string& path) {
  const NativePoint point = twin.Find(path).At();
  {
    const auto shift = twin.Hold("Shift_L");
    twin.Click(point);
  }
  const EditorDriver::HeldKey shift(x, "Shift_L");
  x.Click(ToHost(point));
  return AwaitOwnedWindow();
}

void HostedEditor::TypeAndEnter(const std::string& text) {
  static const std::map<char, std::string> names{{' ', "space"}, {'-', "minus"}, {'.', "period"}, {'\n', "Return"}};
  for (const char c : text + '\n') {
    const std::string name = names.contains(c) ? names.at(c) : std::string(1, c);
    twin.Key(name);
    x.Key(name);
  }
}

XWindow HostedEditor::OpenWindow(const std::string& path) {
  x.Click(ToHost(twin.Find(path).At()));
  return AwaitOwnedWindow();
}

bool HostedEditor::CloseWindow(XWindow opened) {
  x.Key("Escape");
  return Eventually([&] { return !x.CanBeSeen(opened); });
}

void HostedEditor::SaveScreenshot(const std::string& name) {
  if (const char* folder = getenv("BRENVIK_SCREENSHOTS"))
    WritePng(std::string(folder) + "/" + name + ".png", ZHostWindow("Camera").CaptureScreen());
}
