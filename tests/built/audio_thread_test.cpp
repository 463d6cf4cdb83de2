// The audio thread of the whole plug-in: it waits for one lock of the plug-in at most, and neither allocates nor opens.

#include "tests/built/built_plugin.h"
#include "tests/support/audio_thread_guard.h"

TEST(AudioThread, DoesNothingForbidden) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  constexpr int Longest = 512;
  ZLoadedVST2 plugin(BuiltLibrary());
  plugin.Prepare(48000, Longest);
  Channels in(plugin.GetInputChannels(), 2 * Longest), out(plugin.GetOutputChannels(), 2 * Longest);
  in.FillWithNoise();
  const int count = static_cast<int>(plugin.GetParameters().size());

  // Blocks of any length, also beyond what was announced, with a change of any parameter before each.
  std::string forbidden;
  {
    AudioThreadGuard guard(forbidden, 1);
    for (int block = 0; block < 2 * count; block++) {
      plugin.effect->setParameter(plugin.effect, block * 7 % count, static_cast<float>(block % 5) / 4);
      plugin.effect->replace(plugin.effect, in.pointers.data(), out.pointers.data(), 1 + block * 37 % (2 * Longest));
    }
  }
  EXPECT_EQ(forbidden, "");
}
