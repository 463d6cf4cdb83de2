// What users do in an editor, at random and at once, while sound plays: slots, random settings, blends of settings,
// presets, bypass, panic.

#include <random>
#include <thread>

#include "plugin/shell/effect_shell.h"
#include "plugin/shell/morph.h"
#include "product/product.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

// Two threads edit at once while the test's own thread plays the part of the audio thread. The
// fixed seeds make each thread's choices repeatable, but how the threads interleave differs from
// run to run.
TEST(Editing, NeverBreaksTheSound) {
  constexpr int Frames = 256, Edits = 100;
  const auto owned = CreatePluginObject();
  auto& plugin = static_cast<ZTarnwellAudioEffectPlugin&>(*owned);
  TestView view;
  ZViewLink link = plugin.view.Attach(view);
  plugin.SetHostSampleRate(44100);
  plugin.SetMaxBlockSize(Frames);
  plugin.InitProcessing();
  // The presets must exist before the threads start, since LoadRandomPreset is expected to succeed
  // whenever it is drawn.
  for (const char* name : {"One", "Two", "Three"}) {
    plugin.GenerateRandomSettings(1);
    plugin.Presets.AddPreset(name);
  }

  // Starts at the number of editing threads. Each takes one off as its last act, so the audio loop
  // runs until both are done.
  std::atomic<int> editing{2};
  std::thread chance([&] {
    std::mt19937 random(1);
    for (int i = 0; i < Edits; i++) {
      switch (random() % 8) {
        case 0:
          plugin.GenerateRandomSettings(1);
          break;
        case 1:
          plugin.GenerateRandomSettings(0.1);
          break;
        case 2:
          EXPECT_GT(plugin.GenerateRandomSettingsSmart(), 0);
          break;
        case 3:
          plugin.GenerateRandomSettingsForMultiParameters(0.5);
          break;
        case 4:
          plugin.RandomizeModulators();
          break;
        case 5:
          plugin.RandomizeEnabledModulators();
          break;
        case 6:
          plugin.RandomizeBank(static_cast<int>(random() % 4), static_cast<int>(random() % 4));
          break;
        default:
          plugin.RestoreModulatedParameters();
      }
    }
    editing--;
  });
  std::thread user([&] {
    std::mt19937 random(2);
    for (int i = 0; i < Edits; i++) {
      switch (random() % 8) {
        case 0:
          plugin.SelectSlot(static_cast<int>(random() % 8));
          break;
        case 1:
          plugin.SwitchToPreviousPreset();
          break;
        case 2: {
          ZSettingsMorph morph(plugin);
          // The first argument climbs from 0 to 1 while the second falls from 1 to 0.2; at step 2
          // they are 0.5 and 0.6.
          for (int step = 0; step < 5; step++) morph.Apply(step * 0.25, 1 - step * 0.2);
          if (random() % 2)
            morph.Cancel();
          else
            morph.MoveToSlotE();
          break;
        }
        case 3:
          plugin.SwitchPreset(random() % 2 ? 1 : -1);
          break;
        case 4:
          plugin.Panic();
          break;
        case 5:
          plugin.SwitchBypass(random() % 4 == 0);
          break;
        case 6:
          plugin.MoveMultiParameter(static_cast<int>(random() % 4), static_cast<int>(random() % 4));
          break;
        default:
          EXPECT_TRUE(plugin.Presets.LoadRandomPreset());
      }
    }
    editing--;
  });

  std::mt19937 random(3);
  std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
  std::vector<float> in(Frames), out(2 * Frames);
  // Slots without a buffer stay null. Inputs 0, 1, 8 and 9 share one noise buffer, while the two
  // outputs get separate halves of out.
  const float* inputs[ZAudioPlugin::SlotCount] = {};
  float* outputs[ZAudioPlugin::SlotCount] = {};
  for (int slot : {0, 1, 8, 9}) inputs[slot] = in.data();
  for (int slot : {0, 1}) outputs[slot] = out.data() + slot * Frames;
  int loud = 0;
  while (editing > 0) {
    for (float& sample : in) sample = noise(random);
    // Trying instead of waiting keeps the audio loop going while an edit holds the lock; such a
    // block gets no MIDI events.
    if (plugin.processingLock.TryLock()) {  // as host interfaces deliver them
      const ZSynchronizerGuard hold(plugin.channelCountLock);
      plugin.ProcessMIDIEvent(0, {0xC0, static_cast<uint8_t>(random() % 128), 0});
      plugin.ProcessMIDIEvent(0, {0xB0, static_cast<uint8_t>(random() % 128), static_cast<uint8_t>(random() % 128)});
      plugin.processingLock.Unlock();
    }
    // A sample that the plugin doesn't write stays NaN and so fails the check for finite values
    // below.
    std::fill(out.begin(), out.end(), NAN);
    plugin.ProcessHostBlock(inputs, outputs, Frames);
    ASSERT_TRUE(std::all_of(out.begin(), out.end(), [](float sample) { return std::isfinite(sample); }));
    // The edits may leave some blocks silent, so one block that starts with a nonzero sample is
    // enough in the end.
    loud += out[0] != 0;
  }
  chance.join();
  user.join();
  link.Detach();
  EXPECT_GT(loud, 0);
  EXPECT_GT(view.calls, 0);
}

}  // namespace
