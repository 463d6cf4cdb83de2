// What an audio thread may not do, watched while the editor is at its busiest.

#include "tests/built/built_plugin.h"
#include "tests/support/audio_thread_guard.h"
#include "tests/support/driver/busy_editor.h"

namespace {

// Calls the plug-in's audio function directly, with an open editor whose analyzer, band drag and
// modulator are running, and records what the guard forbids. The loop goes on until both watched
// parameters have taken enough different values, or until the guard has reported something.
constexpr int BlockSize = 512;

struct AudioThreadWithEditor : BuiltEditorTest {
  /// Past the small host, which allocates for every block.
  void Process() {
    if (auto* const plugin = dynamic_cast<ZLoadedVST2*>(editor.plugin.get()))
      return plugin->effect->replace(plugin->effect, in.pointers.data(), out.pointers.data(), BlockSize);
    // The same four channels as for VST 2, split into the main input and the side-chain.
    vst3::AudioBus inputs[] = {{2, 0, &in.pointers[0]}, {2, 0, &in.pointers[2]}}, output{2, 0, &out.pointers[0]};
    vst3::ProcessData data{0, vst3::Sample32, BlockSize, 2, 1, inputs, &output};
    static_cast<ZLoadedVST3&>(*editor.plugin).processor->process(&data);
  }

  Channels in{4, BlockSize}, out{2, BlockSize};
};
BRENVIK_BOTH_FORMATS(AudioThreadWithEditor);

TEST_P(AudioThreadWithEditor, AllocatesNothingWhileAnalyzerDragAndModulatorRun) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  constexpr size_t Moves = 40;
  const int frequency = editor.plugin->FindParameter("band 4 frequency");
  const int width = editor.plugin->FindParameter("band 4 - Q");
  // Sets count different values, so a drag or modulator that stands still cannot complete the
  // loop.
  std::set<double> dragged, modulated;
  std::string forbidden;
  in.FillWithNoise();
  DragBandWhile(editor, [&] {
    EXPECT_TRUE(Eventually([&] {
      {
        // The guard ends with the inner braces, because filling the sets below allocates.
        AudioThreadGuard guard(forbidden, 2);  // the plug-in's own two locks
        Process();
      }
      dragged.insert(editor.plugin->GetValue(frequency));
      modulated.insert(editor.plugin->GetValue(width));
      return !forbidden.empty() || (dragged.size() > Moves && modulated.size() > Moves);
    })) << dragged.size()
        << " moves and " << modulated.size() << " modulated values";
  });
  EXPECT_EQ(forbidden, "");
  EXPECT_TRUE(out.IsFinite());
}

}  // namespace
