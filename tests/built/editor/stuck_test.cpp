// A system call that never returns holds up neither the host nor other instances.

#include <future>

#include "editor/host/inspection.h"
#include "tests/built/built_plugin.h"
#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/stuck_disk.h"
#include "tests/support/variable.h"
#include "tests/support/x11/desktop.h"

namespace {

// Lets something hang in each test, such as the editor's thread, a file or the input method, and
// checks that the host can carry on. ExpectHostGoesOn closes the editor, watches the player
// advance, destroys the instance and tries another one; it leaves the pointer empty.
// ExpectEditorOpens fills it with a new instance and edits a value, so it is what has to follow
// before editor is used again.
struct Stuck : testing::TestWithParam<PluginFormat> {
  /// All that a host does with the editor, the instance and another one, while something hangs.
  void ExpectHostGoesOn() {
    EXPECT_TRUE(editor->plugin->GetEditorSize());
    const XWindow parent = editor->session->window->GetHandle();
    // Closes the editor but not the host's window, whose children can then be counted.
    editor->plugin->CloseEditor();
    EXPECT_TRUE(Eventually([&] { return x.GetChildren(parent).empty(); }, 2)) << "a frozen picture stays";
    const int64_t played = editor->session->player->GetPlayedFrames();
    // 24000 frames are half a second at 48000 Hz, so a single block that was already under way is
    // not enough.
    EXPECT_TRUE(Eventually([&] { return editor->session->player->GetPlayedFrames() > played + 24000; }));
    // Destroying the instance must return as well, while the call still hangs.
    editor.reset();

    const auto other = ZLoadedPlugin::Open(GetParam() == PluginFormat::VST2 ? BuiltLibrary() : BuiltBundle());
    other->Prepare(48000, 512);
    ZSound sound;
    MakeSound("noise", 0.1, sound);
    EXPECT_NEAR(MeasurePeak(Play(*other, sound, 512)), MeasurePeak(sound), 0.01);
    EXPECT_TRUE(other->LoadState(other->SaveState()));
  }
  void ExpectEditorOpens() {
    editor = std::make_unique<EditorDriver>(x, GetParam());
    editor->TypeValue("GainOut", "3");
    EXPECT_TRUE(editor->Shows("GainOut", "+3.00 dB"));
  }

  // Comes before homeFolder, which reads HOME when it is initialised.
  const OwnHome home;
  const std::filesystem::path homeFolder = getenv("HOME");
  VirtualDisplay x;
  std::unique_ptr<EditorDriver> editor = std::make_unique<EditorDriver>(x, GetParam());
};
BRENVIK_BOTH_FORMATS(Stuck);

TEST_P(Stuck, GuiThread) {
  // The hanging thread reports through entered and waits for opened, which the test sets.
  struct Gate {
    std::promise<void> entered, opened;
    std::future<void> isOpen = opened.get_future();
  } gate;
  const auto hang = [](void* context, const ZInspectedControl&) {
    Gate& gate = *static_cast<Gate*>(context);
    // get() uses up the future, so the callback hangs at the first control and returns at once for
    // later ones. A second set_value would throw.
    if (!gate.isOpen.valid()) return;
    gate.entered.set_value();
    gate.isOpen.get();
  };
  const auto inspect = reinterpret_cast<decltype(&InspectEditor)>(editor->plugin->FindExport("ZInspectEditor"));
  const XWindow parent = editor->session->window->GetHandle();
  // On a thread of its own, since the call does not return before the gate opens.
  const std::future<void> inspection = std::async(std::launch::async, [&] { inspect(parent, hang, &gate); });
  gate.entered.get_future().get();
  ExpectHostGoesOn();
  gate.opened.set_value();
  // The callback uses gate, which has to live until the inspection has ended.
  inspection.wait();
  ExpectEditorOpens();
}

TEST_P(Stuck, FolderInTheHomeFolder) {
  // Made while the disk still answers.
  std::filesystem::create_directories(homeFolder / "hanging/inner");
  {
    const StuckDisk disk;
    editor->Click("AutoEqualizer/Collapse");
    editor->Click("AutoEqualizer/LoadSourceAnalysis");
    editor->Click("DirectoryTree/2");  // "Home"
    EXPECT_TRUE(editor->WaitUntil([&] { return disk.HasVictim(); }));
    ExpectHostGoesOn();
  }
  ExpectEditorOpens();
}

TEST_P(Stuck, FolderOfTheSettings) {
  // Must be set before an editor starts, and the fixture's has started already; hence the new one
  // below.
  const ScopedVariable data("XDG_DATA_HOME", homeFolder / "hanging");
  {
    const StuckDisk disk;
    editor = std::make_unique<EditorDriver>(x, GetParam());
    // Not waited for: starting the editor has already touched the folder.
    EXPECT_TRUE(disk.HasVictim());
    ExpectHostGoesOn();
    ExpectEditorOpens();
    // Ends this instance while the disk hangs, so that the next one starts with a disk that
    // answers.
    editor.reset();
  }
  ExpectEditorOpens();
  EXPECT_TRUE(std::filesystem::exists(homeFolder / "hanging/Tarnwell")) << "it is used when it answers again";
}

TEST_P(Stuck, SoundThatIsAnalysed) {
  {
    const StuckDisk disk;
    editor->Click("AutoEqualizer/Collapse");
    editor->MoveTo(editor->Find("AutoEqualizer/analyse").At(0.1));
    const XWindow fileManager = x.CreateHostWindow({1400, 800, 50, 50});
    // The host window's first child is the plug-in's own window, the target of the drop.
    const XWindow target = x.GetChildren(editor->session->window->GetHandle()).at(0);
    // Lines of text/uri-list end with a carriage return and a line feed.
    EXPECT_TRUE(DragAndDrop(x, fileManager, target, "text/uri-list",
                            "file://" + (homeFolder / "hanging.wav").string() + "\r\n"));
    EXPECT_TRUE(editor->WaitUntil([&] { return disk.HasVictim(); }));
    ExpectHostGoesOn();
  }
  ExpectEditorOpens();
}

TEST_P(Stuck, SampleOfAProject) {
  ZSound tone;
  MakeSound("sine:250", 0.1, tone);
  WriteWav(homeFolder / "hanging.wav", tone);
  const std::string state = R"(<settings><LFOs><LFO0 Enabled="1"/></LFOs></settings>)";
  const auto load = [&](std::span<const uint8_t> settings) {
    editor->session->player->BetweenBlocks([&] { EXPECT_TRUE(editor->plugin->LoadState(settings)); });
  };
  load({reinterpret_cast<const uint8_t*>(state.data()), state.size()});
  const auto showGenerator = [&] {
    editor->Click("lfo0");
    editor->Find("SignalGenerator");
    std::vector<SeenControl> modes = editor->Inspect();
    std::erase_if(modes,
                  [](const SeenControl& control) { return !control.path.ends_with("SignalGenerator/ModeNormal"); });
    // Three controls or more have this path; the third shows the harmonics.
    editor->Click(modes.at(2).At());
    editor->Click("ModeHarmonics/Generator");
  };
  showGenerator();
  editor->Click("SampleAnalyzer/File");
  editor->Click("DirectoryTree/2");
  editor->Choose("hanging.wav");
  editor->Click("AudioFileAnalysis/ok");
  EXPECT_TRUE(editor->IsGone("AudioFileAnalysis"));
  const std::vector<uint8_t> project = editor->plugin->SaveState();
  // A fresh instance, which knows the file from the loaded project alone.
  editor = std::make_unique<EditorDriver>(x, GetParam());
  load(project);
  {
    const StuckDisk disk;
    // Showing the generator makes the plug-in go for the file, so it comes after the disk is
    // stuck.
    showGenerator();
    EXPECT_TRUE(editor->WaitUntil([&] { return disk.HasVictim(); }));
    ExpectHostGoesOn();
  }
  ExpectEditorOpens();
}

TEST_P(Stuck, InputMethod) {
  // Set up before the editor starts, which must open in spite of it.
  AddHangingInputMethod(x, "hanging");
  const ScopedVariable inputMethod("XMODIFIERS", "@im=hanging");
  ExpectEditorOpens();
  ExpectHostGoesOn();
}

}  // namespace
