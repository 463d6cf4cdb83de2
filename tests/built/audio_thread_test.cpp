// What an audio thread may not do, watched inside the built library.

#include "tests/built/built_plugin.h"
#include "tests/support/audio_thread_guard.h"

namespace {

constexpr int Block = 512;
// Of one plug-in: that of its processing, and the one under which its settings change.
constexpr int Locks = 2;

// Buffers, noise and events are set up before the guard exists, since that allocates memory. The
// guard has a block of its own, so that forbidden is compared after the guard is gone.
TEST(BuiltAudioThread, PlaysAndAutomatesThroughVST2) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  ZLoadedVST2 plugin(BuiltLibrary());
  plugin.Prepare(48000, Block);
  Channels in(4, Block), out(2, Block);
  in.FillWithNoise();
  vst2::MidiEvent note{.data = {0x90, 60, 100}};
  vst2::EventList events{1, 0, {&note}};
  std::string forbidden;
  {
    AudioThreadGuard guard(forbidden, Locks);
    for (int i = 0; i < 500; i++) {
      plugin.effect->setParameter(plugin.effect, i % plugin.effect->parameters, i % 7 / 6.0f);
      plugin.Call(vst2::ToEffect::ProcessEvents, 0, 0, &events);
      // Lengths run from 0 to 499, so a block without samples is among them.
      plugin.effect->replace(plugin.effect, in.pointers.data(), out.pointers.data(), i % Block);
    }
  }
  EXPECT_EQ(forbidden, "");
  EXPECT_TRUE(out.IsFinite());
}

TEST(BuiltAudioThread, TakesLongerBlocksThanAnnounced) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  ZLoadedVST2 plugin(BuiltLibrary());
  plugin.Prepare(48000, Block);
  Channels in(4, 3 * Block), out(2, 3 * Block);
  in.FillWithNoise();
  std::string forbidden;
  {
    AudioThreadGuard guard(forbidden, Locks);
    // Every parameter is changed twice, each time before a block of another length.
    for (int i = 0; i < 2 * plugin.effect->parameters; i++) {
      // Steps of 7 reach each parameter only while the number of parameters is no multiple of 7.
      plugin.effect->setParameter(plugin.effect, i * 7 % plugin.effect->parameters, i % 5 / 4.0f);
      // From 1 to 1536 samples, up to three times what Prepare announced: i = 41 gives 1518, and i
      // = 42 wraps round to 19.
      plugin.effect->replace(plugin.effect, in.pointers.data(), out.pointers.data(), 1 + i * 37 % (3 * Block));
    }
  }
  EXPECT_EQ(forbidden, "");
  EXPECT_TRUE(out.IsFinite());
}

TEST(BuiltAudioThread, PlaysAndAutomatesThroughVST3) {
  if (!AudioThreadGuard::IsAvailable()) GTEST_SKIP();
  ZLoadedVST3 plugin(BuiltBundle());
  plugin.Prepare(48000, Block);
  Channels in(4, Block), out(2, Block);
  in.FillWithNoise();
  // Two stereo buses share the four channels: the first two are the main input, the last two the
  // side-chain.
  vst3::AudioBus inputs[] = {{2, 0, &in.pointers[0]}, {2, 0, &in.pointers[2]}}, output{2, 0, &out.pointers[0]};
  vst3::Event note{};
  note.type = vst3::NoteOn;
  note.noteOn = {0, 60, 0, 1, 0, -1};
  ZHostEventList events;
  events.events.push_back(note);
  vst3::ProcessContext context{};
  // The changes for all 500 blocks are collected here, so that no list has to grow under the
  // guard. Block i changes the five parameters from index 5 * i on, wrapping round at the end of
  // the parameter list.
  std::vector<ZHostParameterChanges> blocks(500);
  for (size_t i = 0; i < blocks.size(); i++)
    for (size_t k = 0; k < 5; k++)
      blocks[i].Add(plugin.GetParameters()[(5 * i + k) % plugin.GetParameters().size()].identifier, i % 7 / 6.0);
  std::string forbidden;
  {
    AudioThreadGuard guard(forbidden, Locks);
    for (auto& changes : blocks) {
      vst3::ProcessData data{0,       vst3::Sample32, Block,   2,       1,       inputs,
                             &output, &changes,       nullptr, &events, nullptr, &context};
      plugin.processor->process(&data);
    }
  }
  EXPECT_EQ(forbidden, "");
  EXPECT_TRUE(out.IsFinite());
}

}  // namespace
