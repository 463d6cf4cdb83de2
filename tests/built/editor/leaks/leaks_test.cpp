// An editor that comes and goes leaves nothing behind, in the process or in the X server.

#include "tests/built/built_plugin.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/process_use.h"
#include "tests/support/x11/desktop.h"

namespace {

class Leaks : public testing::TestWithParam<PluginFormat> {
 protected:
  /// Paints the editor, and leaves a dialog open every other time.
  void Use(ZLoadedPlugin& plugin, const ZHostWindow& window, int turn) {
    const std::vector<SeenControl> controls = InspectControls(plugin, window.GetHandle());
    const auto knob = std::ranges::find_if(controls, [](const SeenControl& c) { return c.path.ends_with("/GainOut"); });
    ASSERT_NE(knob, controls.end());
    // Two places in turn, or the clicks would count as a double one.
    const NativePoint point = knob->At(turn % 4 ? 0.3 : 0.6);
    x.MoveTo(point);
    if (turn % 2) return;
    const EditorDriver::HeldKey shift(x, "Shift_L");
    x.Click(point);
    ASSERT_TRUE(Eventually([&] { return InspectControls(plugin, window.GetHandle()).size() > controls.size(); }));
  }

  /// The first turns fill the caches of the plug-in and of the system's libraries.
  void ExpectNoGrowth(int turns, const std::function<void(int)>& turn) {
    for (int i = 0; i < 8; i++) turn(i);
    const size_t threads = CountThreads(), descriptors = CountDescriptors(), resources = CountServerResources(x);
    const size_t files = CountMappings(" /"), heap = CountHeapBytes();
    for (int i = 0; i < turns && !HasFailure(); i++) turn(i);
    EXPECT_TRUE(Eventually([&] { return CountThreads() <= threads; })) << CountThreads() << " after " << threads;
    EXPECT_TRUE(Eventually([&] { return CountServerResources(x) <= resources; }))
        << CountServerResources(x) << " after " << resources;
    EXPECT_LE(CountDescriptors(), descriptors);
    EXPECT_LE(CountMappings(" /"), files) << "libraries, fonts or shared memory";
    // The plug-in's threads may still be freeing what the last turn used.
    const auto growth = [&] { return static_cast<int64_t>(CountHeapBytes() - heap); };
    const int64_t atOnce = growth();
    EXPECT_TRUE(Eventually([&] { return growth() < 150'000; }));
    std::printf("The heap grew by %ld bytes in %d turns (%ld at first sight)\n", growth(), turns, atOnce);
  }

  VirtualDisplay x;
};
BRENVIK_BOTH_FORMATS(Leaks);

TEST_P(Leaks, OpeningAndClosingLeavesNothing) {
  EditorDriver editor(x, GetParam());
  editor.Close();
  ExpectNoGrowth(200, [&](int turn) {
    editor.Open();
    Use(*editor.plugin, *editor.session->window, turn);
    editor.Close();
  });
}

TEST_P(Leaks, UnloadingWithAnOpenEditorLeavesNothing) {
  ExpectNoGrowth(100, [&](int turn) {
    ZHostWindow window("Host");
    auto plugin = ZLoadedPlugin::Open(GetParam() == PluginFormat::VST2 ? BuiltLibrary() : BuiltBundle());
    plugin->Prepare(48000, 512);
    window.Resize(plugin->GetEditorSize().value());
    ASSERT_TRUE(plugin->OpenEditor(window.GetHandle()));
    window.Show();
    Use(*plugin, window, turn);
    plugin.reset();
    EXPECT_EQ(CountMappings("Brenvik.so"), 0u);
  });
}

}  // namespace
