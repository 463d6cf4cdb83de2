// What moves parameters, through either host interface: the values that hosts see, and the sound.

#include "tests/built/built_plugin.h"

namespace {

constexpr int Rate = 48000;
constexpr double Peak = 450;  // Hz, of the tone and of the band that is moved

const std::string Gain = R"( ParameterName="Equalizer band 4 - Gain 4" )";

void Load(ZLoadedPlugin& plugin, const std::string& items) {
  const std::string state =
      R"(<settings MaxLFOBlockSize="32" ControllersEnabled="1" NoteControllersEnabled="1">)" + items + "</settings>";
  ASSERT_TRUE(plugin.LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
}

/// Loads modulator settings in the form of files. The modulator moves the gain of band 4.
void LoadModulator(ZLoadedPlugin& plugin, const std::string& attributes, const std::string& items,
                   const std::string& range) {
  Load(plugin,
       R"(<LFOs><LFO0 Enabled="1" )" + attributes + ">" + items + "<Parameter" + Gain + range + "/></LFO0></LFOs>");
  plugin.SetText(plugin.FindParameter("Band 4 frequency"), "450 Hz");
  plugin.SetValue(plugin.FindParameter("Band 4 enable"), 1);
}

struct Played {
  double value;     // of the gain's parameter
  double decibels;  // of the last tenth of a second against the input
  std::vector<float> sound;
};

/// A tone, a softer one in the side-chain, and a note from the beginning on.
Played Play(ZLoadedPlugin& plugin, int frames, int block) {
  Channels in(4, frames), out(2, frames);
  for (int channel = 0; channel < 4; channel++)
    for (int i = 0; i < frames; i++)
      in.samples[channel][i] = (channel < 2 ? 0.5f : 0.1f) * static_cast<float>(std::sin(2 * M_PI * Peak * i / Rate));
  plugin.transport.quarters = 8;
  plugin.SendMIDI(0, 0x90, 60, 100);
  for (int at = 0; at < frames; at += block)
    plugin.Process(in.From(at).data(), out.From(at).data(), std::min(block, frames - at));
  const int last = std::max(frames - Rate / 10, 0);
  return {plugin.GetValue(plugin.FindParameter("Band 4 gain")), 10 * std::log10(out.Power(0, last) / in.Power(0, last)),
          out.samples[0]};
}

class Modulation : public testing::TestWithParam<const char*> {
 protected:
  std::unique_ptr<ZLoadedPlugin> Open() {
    auto plugin = ZLoadedPlugin::Open(BuiltPlugin(GetParam()));
    plugin->Prepare(Rate, 1024);
    return plugin;
  }
};

INSTANTIATE_TEST_SUITE_P(Hosts, Modulation, testing::Values("Brenvik.so", "Brenvik.vst3"),
                         [](const auto& info) { return std::string(info.param).ends_with("vst3") ? "VST3" : "VST2"; });

// The output of each mode, 0 to 1, moves the gain from 0 to 12 dB.
TEST_P(Modulation, EveryModeMovesTheSoundAtItsTime) {
  const std::string up = R"(Value="0.5" MaxValue="0.75" FullRange="4")";
  const struct {
    const char* name;
    const char* attributes;
    const char* items;
    int frames;
    double output;
    bool isSteady = true, isPlaying = true;
  } cases[] = {
      // Five times a second: after a twentieth it is at the top.
      {"shape", R"(Mode="Normal" Frequency="0.5" HiSpeed="1")", "", 2400 + 32, 1, false},
      // A cycle each quarter note, a quarter of a cycle later; the song begins with a whole one.
      {"host", R"(Mode="Normal")", R"(<Sync Enabled="1" Length="2"/>)", 12000 + 32, 0, false},
      // While it stands the tempo counts alone.
      {"standing host", R"(Mode="Normal")", R"(<Sync Enabled="1" Length="2"/>)", 6000 + 32, 1, false, false},
      {"standing host", R"(Mode="Normal")", R"(<Sync Enabled="1" Length="2"/>)", 18000 + 32, 0, false, false},
      {"placed by notes", R"(Mode="Normal")", R"(<MIDIReset Enabled="1" Phase="0.25"/>)", 32, 1, false},
      {"level", R"(Mode="Envelope")", R"(<Envelope Project="0" RMSLength="0" Hold="0.01" FollowerMode="Logarithmic"/>)",
       Rate, 1 + 20 * std::log10(0.5) / 50},
      {"side-chain", R"(Mode="Envelope" SideChain="1")",
       R"(<Envelope Project="0" RMSLength="0" Hold="0.01" FollowerMode="Logarithmic"/>)", Rate, 1 - 20.0 / 50},
      {"notes", R"(Mode="MIDI Envelope")",
       R"(<MIDIEnvelope Attack="0.1" Sustain="1"/><AudioEnvelope Threshold="MIDI" Project="0"/>)", Rate, 1},
      {"loudness", R"(Mode="MIDI Envelope")", R"(<MIDIEnvelope Sustain="1"/><AudioEnvelope Project="0"/>)", Rate, 1},
      {"quiet side-chain", R"(Mode="MIDI Envelope" SideChain="1")",
       R"(<MIDIEnvelope Sustain="1"/><AudioEnvelope Project="0"/>)", Rate, 0},
      {"chance", R"(Mode="Random")", R"(<Random Project="0"/>)", Rate, 0.3274, false},
      {"pitch", R"(Mode="Pitch")", R"(<Pitch Speed="1"/>)", Rate, (std::log10(Peak) - std::log10(20)) / 3},
  };
  for (const auto& c : cases) {
    std::vector<float> sound;
    for (const int block : {1024, 32}) {
      auto plugin = Open();
      plugin->transport.playing = c.isPlaying;
      LoadModulator(*plugin, c.attributes, c.items, up);
      const Played played = Play(*plugin, c.frames, block);
      EXPECT_NEAR(played.value, 0.5 + 0.25 * c.output, 2e-3) << c.name << " " << block;
      if (c.isSteady) {
        EXPECT_NEAR(played.decibels, 48 * (played.value - 0.5), 0.1) << c.name << " " << block;
      }
      // Each moment sounds the same, whichever block of the host it lies in.
      double difference = 0;
      for (size_t i = 0; i < sound.size(); i++)
        difference = std::max<double>(difference, std::abs(sound[i] - played.sound[i]));
      EXPECT_LT(difference, 1e-5) << c.name;
      sound = played.sound;
    }
  }
}

TEST_P(Modulation, EveryRangeModeHasItsInterval) {
  const struct {
    const char* range;
    double bottom, top;
  } cases[] = {
      {R"(Value="0.9" Range="0.4" FullRange="0")", 0.8, 1},
      {R"(Value="0.9" Range="0.4" FullRange="1")", 0.6, 1},
      {R"(Value="0.5" Range="0.4" FullRange="2")", 0.5, 0.9},
      {R"(Value="0.5" Range="0.4" FullRange="3")", 0.5, 0.1},
      {R"(Value="0.5" MaxValue="0.3" FullRange="4")", 0.5, 0.3},
      {R"(Value="0.5" MaxValue="0.3" FullRange="4" Invert="1")", 0.3, 0.5},
  };
  for (const auto& c : cases) {
    auto plugin = Open();
    LoadModulator(*plugin, R"(Mode="Normal" Frequency="0.5" HiSpeed="1")", "", c.range);
    EXPECT_NEAR(Play(*plugin, 2400 + 32, 512).value, c.top, 1e-5) << c.range;
    EXPECT_NEAR(Play(*plugin, 4800, 512).value, c.bottom, 1e-5) << c.range;
  }
}

TEST_P(Modulation, ControllersNotesAndMultiParametersMoveParameters) {
  auto plugin = Open();
  const std::string whole = Gain + R"(MaxValue="1" FullRange="4")";
  Load(*plugin, R"(<Controllers><Controller0 Enabled="1" Controller="74")" + whole + "/></Controllers>" +
                    R"(<NoteControllers><NoteController0 Enabled="1" Mode="On/Off" Note="60" Value="0.2")" + Gain +
                    R"(MaxValue="0.8"/></NoteControllers>)" + R"(<MultiParameters><MultiParameter0 Mode="Normal">)" +
                    "<Parameter" + whole + R"( Value="0" Invert="1"/></MultiParameter0></MultiParameters>)");
  const int gain = plugin->FindParameter("Band 4 gain");
  Channels in(4, 64), out(2, 64);
  const auto after = [&](uint8_t status, uint8_t data1, uint8_t data2) {
    plugin->SendMIDI(0, status, data1, data2);
    plugin->Process(in.pointers.data(), out.pointers.data(), 64);
    return plugin->GetValue(gain);
  };
  EXPECT_NEAR(after(0xB0, 74, 100), 100 / 127.0, 1e-6);
  EXPECT_NEAR(after(0xB0, 73, 10), 100 / 127.0, 1e-6);
  EXPECT_NEAR(after(0x90, 60, 100), 0.8, 1e-6);
  EXPECT_NEAR(after(0x80, 60, 0), 0.2, 1e-6);
  plugin->SetValue(plugin->FindParameter("MultiParameter 1"), 0.3);
  EXPECT_NEAR(after(0xB0, 73, 10), 0.7, 1e-6);
}

}  // namespace
