// Every source of MIDI finds its way to controllers and presets, through either host interface.

#include <fstream>

#include "tests/built/built_plugin.h"

namespace {

// Sends one MIDI message to the built plug-in and reads the parameter it should move, once as a
// VST 2 and once as a VST 3 plug-in. Open starts a new instance with the given controller
// settings, and After plays one block with the message and returns the gain of band 4. The
// settings have to be loaded before the message comes, and the block has to run before the value
// is read.
class MIDISources : public testing::TestWithParam<const char*> {
 protected:
  void Open(const std::string& items) {
    plugin = ZLoadedPlugin::Open(BuiltPlugin(GetParam()));
    plugin->offline = true;  // blocks wait for presets
    plugin->Prepare(48000, 64);
    const std::string state = R"(<settings ControllersEnabled="1" NoteControllersEnabled="1">)" + items + "</settings>";
    ASSERT_TRUE(plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
  }

  /// The gain of band 4 after a block with the message.
  double After(uint8_t status, uint8_t data1, uint8_t data2) {
    // VST 3 has parameters for these two.
    const bool isVST3 = dynamic_cast<ZLoadedVST3*>(plugin.get());
    // The whole status byte is compared, so only messages on the first channel take the parameter
    // route; 0x94 still goes through SendMIDI.
    if (isVST3 && status == 0xD0)
      plugin->SetValue(plugin->FindParameter("Controller 129"), data1 / 127.0);
    else if (isVST3 && status == 0xE0)
      plugin->SetValue(plugin->FindParameter("Controller 130"), (data2 * 128 + data1) / 16383.0);
    else
      plugin->SendMIDI(0, status, data1, data2);
    Channels in(4, 64), out(2, 64);
    plugin->Process(in.pointers.data(), out.pointers.data(), 64);
    return plugin->GetValue(plugin->FindParameter("Band 4 gain"));
  }

  const std::string moved = R"( Enabled="1" ParameterName="Equalizer band 4 - Gain 4" MaxValue="1" )";
  std::unique_ptr<ZLoadedPlugin> plugin;
};

// GoogleTest accepts only letters, digits and underscores in test names, so the file names with
// their dots are replaced.
INSTANTIATE_TEST_SUITE_P(Hosts, MIDISources, testing::Values("Brenvik.so", "Brenvik.vst3"),
                         [](const auto& info) { return std::string(info.param).ends_with("vst3") ? "VST3" : "VST2"; });

TEST_P(MIDISources, MoveParameters) {
  const struct {
    const char* source;
    uint8_t status, data1, data2;
    double value;
  } cases[] = {
      {R"(Controller="128")", 0xD0, 32, 0, 0.25},
      {R"(Controller="129")", 0xE0, 0, 96, 0.75},
      {R"(Controller="129" Invert="1")", 0xE0, 0, 96, 0.25},
      {R"(Controller="131" Channel="5")", 0x94, 60, 96, 0.75},
      {R"(Controller="131" Channel="5")", 0x95, 60, 96, 0.5},
  };
  for (const auto& c : cases) {
    Open("<Controllers><Controller0" + moved + c.source + R"( FullRange="4"/></Controllers>)");
    EXPECT_NEAR(After(c.status, c.data1, c.data2), c.value, 0.01) << c.source;
  }

  Open("<NoteControllers><NoteController0" + moved + "/></NoteControllers>");
  // Frequencies are normalized over three decades from 20 Hz. Note 69 is 440 Hz, and log10(22) / 3
  // is about 0.447.
  EXPECT_NEAR(After(0x90, 69, 100), std::log10(440.0 / 20) / 3, 1e-6);
  // The highest pitch bend raises the note by one semitone, to 466.16 Hz.
  EXPECT_NEAR(After(0xE0, 127, 127), std::log10(466.1638 / 20) / 3, 1e-6);
}

TEST_P(MIDISources, StepThroughPresets) {
  const std::filesystem::path file = GetUserFile("Brenvikpresets.xml");
  std::ofstream(file) << R"(<presets><preset name="a"/><preset name="b" parameterGainOut="6"/></presets>)";
  Open(R"(<PreviousNextPresetController Enabled="1" Controller="20"/>)");
  const auto outputAfter = [&](uint8_t value) {
    After(0xB0, 20, value);
    return plugin->GetValue(plugin->FindParameter("Output gain"));
  };
  const double level = outputAfter(64);
  EXPECT_GT(outputAfter(100), level);
  EXPECT_GT(outputAfter(127), level);  // once for each crossing
  EXPECT_EQ(outputAfter(0), level);
  std::filesystem::remove(file);
}

}  // namespace
