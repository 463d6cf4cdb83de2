// What holds through either host interface.

#include <fstream>
#include <thread>

#include "core/base/exception.h"
#include "tests/built/built_plugin.h"
#include "tests/built/own_home.h"
#include "tests/built/state_item.h"
#include "tests/dsp/signals.h"

namespace {

constexpr int Block = 512;

// Runs each test once per host interface: GetParam is the file name of the plug-in, and
// ZLoadedPlugin hides which interface is behind it. A test that needs fresh filters or settings
// calls Open again.
class BothInterfaces : public testing::TestWithParam<const char*> {
 protected:
  std::unique_ptr<ZLoadedPlugin> Open() {
    auto plugin = ZLoadedPlugin::Open(BuiltPlugin(GetParam()));
    plugin->Prepare(48000, Block);
    return plugin;
  }
  static void Boost(ZLoadedPlugin& plugin) {
    plugin.SetText(plugin.FindParameter("Band 4 frequency"), "1 kHz");
    plugin.SetText(plugin.FindParameter("Band 4 gain"), "12 dB");
  }
};

INSTANTIATE_TEST_SUITE_P(Hosts, BothInterfaces, testing::Values("Brenvik.so", "Brenvik.vst3"),
                         [](const auto& info) { return std::string(info.param).ends_with("vst3") ? "VST3" : "VST2"; });

TEST_P(BothInterfaces, ShowTheProduct) {
  auto plugin = Open();
  EXPECT_EQ(plugin->GetName(), "Brenvik");
  EXPECT_EQ(plugin->GetMaker(), "Tarnwell");
  EXPECT_EQ(plugin->GetInputChannels(), 4);  // with the side-chain
  EXPECT_EQ(plugin->GetOutputChannels(), 2);
  EXPECT_EQ(plugin->GetLatency(), 0);
}

TEST_P(BothInterfaces, EqualizeWhatTheUserAskedFor) {
  auto plugin = Open();
  Boost(*plugin);
  Channels in(4, 4800), out(2, 4800);
  for (int frequency : {1000, 100}) {
    for (auto& channel : in.samples)
      for (size_t i = 0; i < channel.size(); i++) channel[i] = 0.1f * std::sin(2 * M_PI * frequency * i / 48000);
    // The second pass overwrites the output of the first, so only settled sound is measured. 4800
    // frames hold 100 or 10 whole cycles, so the passes join without a jump.
    for (int pass = 0; pass < 2; pass++)
      for (int at = 0; at < 4800; at += 480) plugin->Process(in.From(at).data(), out.From(at).data(), 480);
    // Compares powers, hence 10 and not 20: a gain of 12 dB multiplies the power by about 15.8. At
    // 100 Hz, far below the band, nothing may change.
    double change = 10 * std::log10(out.Power(0) / in.Power(0));
    EXPECT_NEAR(change, frequency == 1000 ? 12 : 0, 0.5) << frequency << " Hz";
  }
}

// However the host cuts the song into blocks, and whatever it announced, the sound is the same.
TEST_P(BothInterfaces, SoundTheSameInBlocksOfAnyLength) {
  constexpr int Frames = 20000;
  Channels in(4, Frames);
  in.FillWithNoise();
  auto play = [&](const std::vector<int>& lengths) {
    auto plugin = Open();
    Boost(*plugin);
    Channels silence(4, Block), settle(2, Block);
    // One silent block lets the new settings take effect before the compared sound begins. Without
    // it, the length of the first block could decide how they fade in.
    plugin->Process(silence.pointers.data(), settle.pointers.data(), Block);
    auto out = std::make_unique<Channels>(2, Frames);
    for (int at = 0, i = 0; at < Frames; i++) {
      // The lengths repeat until all frames are played, and the last block is cut to what is left.
      // A length of 0 makes no progress, so a list needs another length beside it.
      int count = std::min(lengths[i % lengths.size()], Frames - at);
      plugin->Process(in.From(at).data(), out->From(at).data(), count);
      at += count;
    }
    return out;
  };
  auto whole = play({Block});
  // Two silent outputs would agree as well, so the reference has to hold sound.
  EXPECT_GT(whole->Power(0), 0.01);
  // Empty and tiny blocks, one sample more than announced, and far more than announced.
  for (const auto& lengths : std::vector<std::vector<int>>{{1, 0, 63, 64, 511}, {Block + 1}, {7000}}) {
    auto cut = play(lengths);
    EXPECT_LT(LargestDifference(cut->samples, whole->samples), 1e-5) << "blocks of " << lengths[0];
  }
}

TEST_P(BothInterfaces, ProcessInPlaceAndWithUnconnectedBuffers) {
  auto plugin = Open();
  Boost(*plugin);
  Channels in(4, Block), out(2, Block), same(4, Block);
  in.FillWithNoise();
  // The same default seed gives the same noise as in the line above, so both runs start from equal
  // input.
  same.FillWithNoise();
  plugin->Process(in.pointers.data(), out.pointers.data(), Block);
  // A new plug-in, because the filters of the first still hold the end of its block.
  plugin = Open();
  Boost(*plugin);
  plugin->Process(same.pointers.data(), same.pointers.data(), Block);
  for (int c = 0; c < 2; c++) EXPECT_EQ(out.samples[c], same.samples[c]);

  std::vector<float*> missing = in.pointers;
  // Channels 2 and 3 are the side-chain, which a host may leave unconnected. The main output still
  // has to sound.
  missing[2] = missing[3] = nullptr;
  plugin->Process(missing.data(), out.pointers.data(), Block);
  EXPECT_GT(out.Power(1), 0.01);
}

TEST_P(BothInterfaces, NeverOutputNaNOrInfinity) {
  auto plugin = Open();
  Boost(*plugin);
  Channels in(4, Block), out(2, Block);
  in.FillWithNoise();
  in.samples[0][7] = NAN;
  in.samples[1][9] = INFINITY;
  // This one enters through the side-chain, the others through the main channels.
  in.samples[3][0] = -NAN;
  plugin->Process(in.pointers.data(), out.pointers.data(), Block);
  EXPECT_TRUE(out.IsFinite());
  in.FillWithNoise();
  // A filter that had stored a NaN would go on returning it. So clean input has to bring back
  // finite and audible output within these 20 blocks.
  for (int i = 0; i < 20; i++) plugin->Process(in.pointers.data(), out.pointers.data(), Block);
  EXPECT_TRUE(out.IsFinite());
  EXPECT_GT(out.Power(0), 0.01);
}

TEST_P(BothInterfaces, KeepEverySettingInAState) {
  auto plugin = Open();
  int gain = plugin->FindParameter("Band 4 gain"), frequency = plugin->FindParameter("Band 4 frequency");
  plugin->SetValue(gain, 0.25);
  plugin->SetValue(frequency, 0.75);
  std::vector<uint8_t> state = plugin->SaveState();
  ASSERT_GT(state.size(), 2u);
  EXPECT_EQ(state[0], 0x78);
  EXPECT_EQ(state[1], 0xDA);
  // Both settings are moved away first, so that the values found after loading can only come from
  // the state.
  plugin->SetValue(gain, 1);
  plugin->SetValue(frequency, 0);
  ASSERT_TRUE(plugin->LoadState(state));
  EXPECT_NEAR(plugin->GetValue(gain), 0.25, 1e-6);
  EXPECT_NEAR(plugin->GetValue(frequency), 0.75, 1e-6);

  // Projects move between the interfaces.
  auto other = ZLoadedPlugin::Open(std::string(GetParam()) == "Brenvik.so" ? BuiltBundle() : BuiltLibrary());
  other->Prepare(44100, 64);
  ASSERT_TRUE(other->LoadState(state));
  EXPECT_NEAR(other->GetValue(other->FindParameter("Band 4 gain")), 0.25, 1e-6);
  // Byte for byte the same, although this one runs at another rate and block length: neither may
  // find its way into a state.
  EXPECT_EQ(other->SaveState(), state);
}

TEST_P(BothInterfaces, ChangeTheirStateWithoutAClick) {
  auto plugin = Open();
  std::vector<uint8_t> states[2];
  for (auto& state : states) {
    // The first state puts the cut at 100 Hz and the second at 5 kHz, so each load below moves the
    // band far.
    plugin->SetText(plugin->FindParameter("Band 4 frequency"), &state == states ? "100 Hz" : "5 kHz");
    plugin->SetText(plugin->FindParameter("Band 4 gain"), "-20 dB");
    state = plugin->SaveState();
  }
  // Peaks pass a constant as it is.
  Channels in(4, Block), out(2, Block);
  for (int c : {0, 1}) std::fill(in.samples[c].begin(), in.samples[c].end(), 0.25f);
  for (int i = 0; i < 20; i++) plugin->Process(in.pointers.data(), out.pointers.data(), Block);
  float last = 0.25f, steepest = 0;
  for (int i = 0; i < 40; i++) {
    // Loads at blocks 0, 10, 20 and 30, taking the states in turns. The plug-in still holds the
    // second one, so the first load is already a change.
    if (i % 10 == 0) {
      ASSERT_TRUE(plugin->LoadState(states[i / 10 % 2]));
    }
    plugin->Process(in.pointers.data(), out.pointers.data(), Block);
    // exchange returns the previous sample and stores this one. As last outlives the block, the
    // steps from one block to the next are measured too.
    for (float sample : out.samples[0]) steepest = std::max(steepest, std::abs(sample - std::exchange(last, sample)));
  }
  EXPECT_NEAR(last, 0.25, 0.001);
  EXPECT_LT(steepest, 0.01);
}

TEST_P(BothInterfaces, KeepAStateWhenTheHostThenSetsEveryParameter) {
  const OwnHome home;
  // The stream is a temporary and closes at the end of this statement, so the file is complete
  // before a plug-in opens. OwnHome has to come first, as it decides where the file goes.
  std::ofstream(GetUserFile("Brenvikpresets.xml"))
      << R"(<presets><preset name="a"/><preset name="b" parameterGain="6"/></presets>)";
  const std::string settings =
      R"(<settings><MultiParameters><MultiParameter0 Value="0.8"><Parameter ParameterName="Equalizer band 4 - Gain 4")"
      R"( Value="0" MaxValue="1" FullRange="4"/></MultiParameter0></MultiParameters></settings>)";
  auto plugin = Open(), reopened = Open();
  reopened->offline = true;  // blocks wait for presets
  reopened->Prepare(48000, Block);
  const int trigger = plugin->FindParameter("Preset trigger - next");
  ASSERT_TRUE(plugin->LoadState({reinterpret_cast<const uint8_t*>(settings.data()), settings.size()}));
  plugin->SetValue(plugin->FindParameter("Band 4 gain"), 0.3);  // by hand, after the multiparameter
  const std::vector<uint8_t> state = plugin->SaveState();
  // Set after saving, so the state does not include this press, but the loop below copies the
  // pressed value to the reopened plug-in.
  plugin->SetValue(trigger, 1);

  ASSERT_TRUE(reopened->LoadState(state));
  const auto count = static_cast<int>(plugin->GetParameters().size());
  // This sets the multiparameter and the trigger as well. Neither may act on it: the
  // multiparameter would replace the gain of 0.3, and the trigger would step to the next preset.
  for (int i = 0; i < count; i++) reopened->SetValue(i, plugin->GetValue(i));
  Channels in(4, Block), out(2, Block);
  reopened->Process(in.pointers.data(), out.pointers.data(), Block);
  EXPECT_EQ(reopened->SaveState(), state);

  // From now on it steps.
  for (const double value : {0, 1}) {
    reopened->SetValue(trigger, value);
    reopened->Process(in.pointers.data(), out.pointers.data(), Block);
  }
  EXPECT_NE(reopened->SaveState(), state);
}

TEST_P(BothInterfaces, RefuseInvalidStatesAndKeepTheirSettings) {
  auto plugin = Open();
  int gain = plugin->FindParameter("Band 4 gain");
  plugin->SetValue(gain, 0.25);
  std::vector<uint8_t> good = plugin->SaveState();
  std::vector<uint8_t> damaged = good;
  // XOR with a value other than 0 is sure to change the byte, while the length stays right.
  damaged[damaged.size() / 2] ^= 0x55;
  struct {
    const char* what;
    std::vector<uint8_t> bytes;
  } cases[] = {
      {"nothing", {}},
      {"blanks", {' ', '\n', ' '}},
      {"ten bytes", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}},
      {"half a state", {good.begin(), good.begin() + good.size() / 2}},
      {"a damaged state", damaged},
      {"another document", WriteState(ZXMLItem("preset"))},
  };
  for (const auto& c : cases) {
    EXPECT_FALSE(plugin->LoadState(c.bytes)) << c.what;
    EXPECT_NEAR(plugin->GetValue(gain), 0.25, 1e-6) << c.what;
  }
  // The intact state still loads, so the refusals came from the bytes and not from a plug-in that
  // refuses everything.
  EXPECT_TRUE(plugin->LoadState(good));
}

TEST_P(BothInterfaces, FollowTheSideChain) {
  auto plugin = Open();
  plugin->SetText(plugin->FindParameter("Band 4 frequency"), "1 kHz");
  plugin->SetText(plugin->FindParameter("Band 4 dynamics"), "12 dB");
  plugin->SetText(plugin->FindParameter("Band 4 threshold"), "-40 dB");
  ZXMLItem settings = ReadState(plugin->SaveState());
  // Index 3 is band 4. The side-chain is switched on in the saved document, which is loaded only
  // after the first play.
  settings.GetRequiredSubItem("Graph").GetSubItems()[3].SetAttribute("Dynamics.SideChain", true);

  Channels in(4, 48000), out(2, 48000);
  auto play = [&](float sideChain) {
    // The main signal lies at -60 dB, below the threshold of -40 dB, and a side-chain of 0.5 lies
    // at -6 dB, above it. So the band can only be moved by the side-chain.
    for (int c = 0; c < 4; c++)
      for (int i = 0; i < 48000; i++) in.samples[c][i] = (c < 2 ? 0.001f : sideChain) * std::sin(2 * M_PI * i / 48);
    for (int at = 0; at < 48000; at += 480) plugin->Process(in.From(at).data(), out.From(at).data(), 480);
    // Only the second half second counts, when the band has settled and the previous play has died
    // away.
    return 10 * std::log10(out.Power(0, 24000) / in.Power(0, 24000));
  };
  EXPECT_NEAR(play(0.5f), 0, 0.5) << "the band listens to its own signal";
  ASSERT_TRUE(plugin->LoadState(WriteState(settings)));
  EXPECT_GT(play(0.5f), 3);
  EXPECT_NEAR(play(0), 0, 0.5);
}

TEST_P(BothInterfaces, EachChannelFollowsItsOwnSideChain) {
  const std::string state = R"(<settings><Graph><point x="3" q="1" Dynamics.Depth="12" Dynamics.SideChain="1"
                                                       Dynamics.LinkChannels="0" Dynamics.Shape="Squared"/></Graph></settings>)";
  for (const int loud : {0, 1}) {
    auto plugin = Open();
    ASSERT_TRUE(plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
    Channels in(4, 9600), out(2, 9600);
    for (int i = 0; i < 9600; i++) {
      const auto tone = static_cast<float>(std::sin(2 * M_PI * i / 48));
      in.samples[0][i] = in.samples[1][i] = 0.001f * tone;
      // One side-chain channel sounds and the other stays at 0. With unlinked channels, only the
      // main channel on the same side may be lifted.
      in.samples[2 + loud][i] = 0.5f * tone;
    }
    for (int at = 0; at < 9600; at += 96) plugin->Process(in.From(at).data(), out.From(at).data(), 96);
    const auto gain = [&](int channel) { return 10 * std::log10(out.Power(channel, 4800) / in.Power(channel, 4800)); };
    EXPECT_GT(gain(loud), 3);
    EXPECT_NEAR(gain(1 - loud), 0, 0.1);
  }
}

// Hosts save and automate from their own threads while the song plays.
TEST_P(BothInterfaces, SaveWhilePlaying) {
  auto plugin = Open();
  int gain = plugin->FindParameter("Band 4 gain");
  plugin->SetValue(gain, 0.5);
  std::atomic<bool> stop{false};
  Channels in(4, Block), out(2, Block);
  in.FillWithNoise();
  // Written by the audio thread without a lock, so they may be read only after join.
  int silent = 0, blocks = 0;
  bool finite = true;
  std::thread audio([&] {
    for (; !stop; blocks++) {
      plugin->Process(in.pointers.data(), out.pointers.data(), Block);
      finite = finite && out.IsFinite();
      silent += out.Power(0) == 0;
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
  });
  // EXPECT and not ASSERT: leaving the test here would destroy a thread that was not joined, which
  // ends the whole program.
  for (int i = 0; i < 50; i++) {
    EXPECT_FALSE(plugin->SaveState().empty());
    plugin->GetText(gain);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  stop = true;
  audio.join();
  EXPECT_GT(blocks, 0);
  EXPECT_TRUE(finite);
  EXPECT_EQ(silent, 0) << "saving mutes the sound";
}

TEST_P(BothInterfaces, TakeNotesWithoutHarm) {
  auto plugin = Open();
  Channels in(4, Block), out(2, Block);
  in.FillWithNoise();
  // Data of 200 and 255 exceed the 127 that a MIDI data byte can hold.
  for (uint8_t status : {0x90, 0x80, 0xB0, 0xE0, 0xF0})
    for (int data : {0, 64, 127, 200, 255}) plugin->SendMIDI(3, status, static_cast<uint8_t>(data), 100);
  plugin->Process(in.pointers.data(), out.pointers.data(), Block);
  EXPECT_TRUE(out.IsFinite());
  EXPECT_GT(out.Power(0), 0.01);
}

}  // namespace
