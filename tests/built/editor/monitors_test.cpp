// Menus and dialogs of an editor that stands on a small second monitor beside a very wide first one.

#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/x11/desktop.h"

namespace {

constexpr NativeBox First{0, 0, 5120, 1200}, Second{5120, 100, 1200, 900};

struct SecondMonitor : testing::Test {
  explicit SecondMonitor(NativeBox second = Second) {
    SetMonitors(x, {First, second});
    editor.emplace(x, PluginFormat::VST3);
    MoveWindow(x, x.FindWindow(editor->plugin->GetName()), {Second.x + 400, Second.y + 60});
    EXPECT_TRUE(editor->WaitUntil([&] { return editor->Find("GainOut").box.x > Second.x; }));
  }

  /// Waits for a control of a new window. Everything that is shown then lies on the second monitor.
  void ExpectWhole(const std::string& path, const std::string& name) {
    editor->Find(path);
    for (const SeenControl& control : editor->Inspect()) {
      if (control.path.find('/') != std::string::npos) continue;  // not a window
      const NativeBox box = control.box;
      EXPECT_TRUE(box.x >= Second.x && box.x + box.width <= Second.x + Second.width && box.y >= Second.y &&
                  box.y + box.height <= Second.y + Second.height)
          << name << ": " << control.path << " at " << box.x << ", " << box.y << ", " << box.width << " x "
          << box.height;
    }
    editor->SaveScreenshot("monitors-" + name);
  }

  OwnHome home;  // without remembered window positions
  VirtualDisplay x{VirtualDisplay::WindowManager::Openbox, Second.x + Second.width, First.height};
  std::optional<EditorDriver> editor;
};

TEST_F(SecondMonitor, MenusAndDialogsOpenWholeOnIt) {
  const size_t controlCount = editor->Inspect().size();
  editor->Click("/CaptionPanel/settings");  // at the right edge
  ASSERT_TRUE(editor->WaitUntil([&] { return editor->Inspect().size() > controlCount; }));
  ExpectWhole("GainOut", "menu");
  editor->Key("Escape");

  editor->Click("presetbutton");
  editor->Click("tree/export");
  ExpectWhole("filename", "files");
  editor->Click("ExportPresets/ok");  // without a name
  ExpectWhole("Image", "box");
  editor->Key("Return");
  EXPECT_TRUE(editor->IsGone("Image"));
  editor->Click("DirectoryTree/create");
  ExpectWhole("Editor", "entry");
}

TEST_F(SecondMonitor, DefaultSizeFromALargerOneFitsIt) {
  const ZPoint large{2000, 1100};
  MoveWindow(x, editor->session->window->GetHandle(), {First.x + 50, First.y + 50});
  editor->session->window->Resize(large);
  ASSERT_EQ(editor->plugin->ResizeEditor(large), large);
  editor->Click("/CaptionPanel/settings");
  editor->Choose("Set default editor size");
  editor->Click("okbutton");

  x.MoveTo({Second.x + 50, Second.y + 50});
  const EditorDriver another(x, PluginFormat::VST3, {Second.x, Second.y});
  const ZPoint size = another.session->window->GetSize();
  EXPECT_TRUE(size.x < Second.width && size.y < Second.height - 50) << size.x << " x " << size.y;
}

struct LowMonitor : SecondMonitor {
  static constexpr int Height = 600;
  LowMonitor() : SecondMonitor({Second.x, Second.y, Second.width, Height}) {}
};

TEST_F(LowMonitor, TallDialogsScrollOnIt) {
  editor->Click("Graph/Settings");
  const NativeBox ok = editor->Find("AnalyzerSettings/okbutton").box;
  EXPECT_LE(ok.y + ok.height, Second.y + Height);
}

}  // namespace
