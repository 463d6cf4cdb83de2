// What hosts keep with their projects: what it holds, and that it brings everything back.

#include "tests/built/built_plugin.h"
#include "tests/built/state_item.h"

namespace {

// Compares saved states with fixed texts, then sends random settings through a second instance.
// The first test unpacks the state with ReadState and flattens parts of the tree into strings, so
// one comparison covers names, values and order. The second test needs no knowledge of the format:
// it loads the state of one instance into another and expects equal bytes, parameters and samples.
// Both get their instances from Open, already prepared for blocks of this length.
constexpr int Block = 512;

std::unique_ptr<ZLoadedPlugin> Open(const std::string& path = BuiltLibrary()) {
  auto plugin = ZLoadedPlugin::Open(path);
  plugin->Prepare(48000, Block);
  return plugin;
}

// One level only, in the order in which the item holds them. Values aren't quoted, as in
// "ChannelMode=Left + Right AGC=0", so the result is good for comparing but can't be split again.
// An item without attributes gives an empty string.
std::string Attributes(const ZXMLItem& item) {
  std::string text;
  for (auto& attribute : item.GetAttributes())
    text += (text.empty() ? "" : " ") + attribute.name.ToUTF8() + "=" + attribute.value.ToUTF8();
  return text;
}
std::string SubItems(const ZXMLItem& item) {
  std::string text;
  for (auto& below : item.GetSubItems()) text += (text.empty() ? "" : " ") + below->name.ToUTF8();
  return text;
}

TEST(BuiltState, OfANewInstanceIsAsProjectsKnowIt) {
  const ZXMLItem settings = ReadState(Open()->SaveState());
  EXPECT_EQ(settings.name, "settings");
  // A slot holds these in one run, while the top level has others in between, such as
  // hqupsampling, and therefore spells out its whole list below.
  const std::string ofPresets =
      "HighPassType=HP 12 LowPassType=LP 12 parameterDepth=1 parameterGain=0 parameterGainOut=0 "
      "parameterHigh-pass=1.30102999566 parameterLow-pass=4.30102999566 parametersmooth=0.05 parameterSoftSaturation=0";
  // Attributes stand in alphabetical order regardless of case, so hqupsampling comes between
  // HighPassType and LowPassType. An added setting or another default has to be entered here at
  // its place.
  EXPECT_EQ(Attributes(settings),
            "AGC=0 AutoEqPanelCollapsed=1 BandsPanelCollapsed=0 ChannelMode=Left + Right CurrentPresetIndex=0 "
            "HighPassType=HP 12 hqupsampling=1 LowPassType=LP 12 MaxLFOBlockSize=32 parameterDepth=1 parameterGain=0 "
            "parameterGainOut=0 parameterHigh-pass=1.30102999566 parameterLow-pass=4.30102999566 parametersmooth=0.05 "
            "parameterSoftSaturation=0 PresetIndex=0 upsampling=1 Version=461312");
  const std::string ofSlots =
      "Graph Areas Analyzer AutoEqualizer LFOs Controllers NoteControllers MultiParameters ActivePreset";
  EXPECT_EQ(SubItems(settings),
            "Preset1 Preset2 Preset3 Preset4 Preset5 Preset6 Preset7 PreviousNextPresetController " + ofSlots);
  // The two strings are joined, so the result is empty only if the item has neither attributes nor
  // items below it.
  for (const char* name :
       {"PreviousNextPresetController", "LFOs", "Controllers", "NoteControllers", "MultiParameters", "ActivePreset"})
    EXPECT_EQ(Attributes(*settings.FindSubItem(name)) + SubItems(*settings.FindSubItem(name)), "") << name;

  // One slot is looked at for the seven. It has the same items below it as the top level, but no
  // slots of its own.
  const ZXMLItem& slot = *settings.FindSubItem("Preset3");
  EXPECT_EQ(Attributes(slot), "AutoEqPanelCollapsed=1 BandsPanelCollapsed=0 CurrentPresetIndex=0 " + ofPresets);
  EXPECT_EQ(SubItems(slot), ofSlots);
  // The current settings have Smoothness between Pre and UseSideChain, a slot has not; hence only
  // the common beginning is shared.
  const std::string analyzer = "Alpha=0.5 AnalyzerChannelMode=Mix Enabled=0 EnableWhenHidden=1 Pre=0 ";
  EXPECT_EQ(Attributes(*settings.FindSubItem("Analyzer")), analyzer + "Smoothness=0.05 UseSideChain=0 WindowType=Hann");
  EXPECT_EQ(Attributes(*slot.FindSubItem("Analyzer")), analyzer + "UseSideChain=0 WindowType=Hann");

  const ZXMLItem& graph = *settings.FindSubItem("Graph");
  // Stops the test here if the count is wrong, since bands 0 and 3 are read by index next.
  ASSERT_EQ(graph.GetSubItems().Count(), 7);
  EXPECT_EQ(Attributes(graph.GetSubItems()[0]),
            "Dynamics.Mode=Filtered compensated Dynamics.Shape=Squared enabled=0 q=0.707107 type=LowShelfHO "
            "x=1.67602999566 y=0");
  EXPECT_FALSE(graph.GetSubItems()[3].HasAttribute("enabled"));
}

/// Parameters that are no settings, or set nothing: outputs, triggers, ranges of what a list doesn't hold, steps behind
/// the last one.
bool IsStored(const std::string& name) {
  constexpr int Steps = 8;
  // The number is what follows the last space: a name ending in " 8" is stored, one ending in " 9"
  // is not. std::stoi skips the space but throws if no digits follow, so names with this prefix
  // must end in a number.
  if (name.find("Step sequencer - ") != std::string::npos && std::stoi(name.substr(name.rfind(' '))) > Steps)
    return false;
  // Found anywhere in the name, so "Parameter 2" also leaves out a name with "Parameter 20".
  for (const char* word :
       {"Automated value", "Reserved", "Preset trigger", "Parameter 2", "Parameter 3", "Parameter 4"})
    if (name.find(word) != std::string::npos) return false;
  return true;
}

// Every parameter somewhere else: bands, modulators, controllers and multiparameters are all in the state.
TEST(BuiltState, BringsBackSettingsAndSound) {
  for (int seed = 1; seed <= 8; seed++) {
    auto plugin = Open(BuiltBundle()), other = Open(BuiltBundle());
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> value(0, 1);
    const auto& parameters = plugin->GetParameters();
    for (size_t i = 0; i < parameters.size(); i++) plugin->SetValue(i, value(random));
    const std::vector<uint8_t> state = plugin->SaveState();
    ASSERT_TRUE(other->LoadState(state));
    // Equal bytes also cover what the parameters don't show, and what IsStored leaves out of the
    // comparison below.
    EXPECT_EQ(other->SaveState(), state) << seed;
    for (size_t i = 0; i < parameters.size(); i++) {
      if (!IsStored(parameters[i].name)) continue;
      EXPECT_NEAR(other->GetValue(i), plugin->GetValue(i), 1e-6) << parameters[i].name;
      EXPECT_EQ(other->GetText(i), plugin->GetText(i)) << parameters[i].name;
    }

    // The first one also begins anew, but with all that it has been through.
    ASSERT_TRUE(plugin->LoadState(state));
    Channels in(4, Block), out(2, Block), expected(2, Block);
    double power = 0;
    // 50 blocks of 512 frames are 25600, about half a second at 48 kHz. Both instances get the
    // same input and run on from block to block, so a difference in what they remember can show up
    // later than in the first block.
    for (int block = 0; block < 50; block++) {
      in.FillWithNoise(block);
      plugin->Process(in.pointers.data(), expected.pointers.data(), Block);
      other->Process(in.pointers.data(), out.pointers.data(), Block);
      // Exact on purpose, without a tolerance. A NaN fails as well, since it doesn't equal itself.
      ASSERT_EQ(out.samples, expected.samples) << seed << " " << block;
      power += out.Power(0);
    }
    // Two silent instances would also agree, so there has to be some sound.
    EXPECT_GT(power, 0);
  }
}

}  // namespace
