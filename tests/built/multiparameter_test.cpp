// Multiparameters through either host interface: what they move and when, their texts, and what is saved of them.

#include "tests/built/built_plugin.h"

namespace {

constexpr int Rate = 48000;

/// An entry that takes a parameter over its whole range, unless `more` gives it another start.
std::string Entry(const std::string& name, const std::string& more = R"(Value="0")", const std::string& banks = "") {
  // `more` takes the place of the Value attribute, so an empty string leaves the entry without
  // one; `banks` becomes the text inside the element.
  return R"(<Parameter FullRange="4" ParameterName=")" + name + "\" " + more + ">" + banks + "</Parameter>";
}
std::string Gain(int band) {
  return "Equalizer band " + std::to_string(band) + " - Gain " + std::to_string(band);
}
// The index counts from 0 but the names used in entries count from 1: Multi(1, ...) is the one
// that an entry calls "MultiParameter 2".
std::string Multi(int index, const std::string& attributes, const std::string& entries) {
  const std::string name = "MultiParameter" + std::to_string(index);
  return "<" + name + " " + attributes + ">" + entries + "</" + name + ">";
}

class MultiParameters : public testing::TestWithParam<const char*> {
 protected:
  void Open() {
    plugin = ZLoadedPlugin::Open(BuiltPlugin(GetParam()));
    plugin->Prepare(Rate, 1024);
  }
  void Open(const std::string& items, const std::string& attributes = "") {
    Open();
    const std::string state = R"(<settings MaxLFOBlockSize="32" )" + attributes + "><MultiParameters>" + items +
                              "</MultiParameters></settings>";
    ASSERT_TRUE(plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
  }
  // Only the time that passes matters, the output is dropped. 2400 frames go as blocks of 1024,
  // 1024 and 352, so none exceeds the size given to Prepare.
  void Play(int frames) {
    Channels in(4, 1024), out(2, 1024);
    for (; frames > 0; frames -= 1024) plugin->Process(in.pointers.data(), out.pointers.data(), std::min(frames, 1024));
  }
  double GetGain(int band) { return plugin->GetValue(plugin->FindParameter("Band " + std::to_string(band) + " gain")); }

  // Numbers of parameters.
  static constexpr int First = 100, Second = 101, FirstStart = 108, FirstSwitchTime = 111, SecondEntryStart = 372;

  std::unique_ptr<ZLoadedPlugin> plugin;
};

INSTANTIATE_TEST_SUITE_P(Hosts, MultiParameters, testing::Values("Brenvik.so", "Brenvik.vst3"),
                         [](const auto& info) { return std::string(info.param).ends_with("vst3") ? "VST3" : "VST2"; });

TEST_P(MultiParameters, SwitchesAndTriggersTakeTheirTimeAtEveryUpSampling) {
  for (const char* factor : {R"(upsampling="1")", R"(upsampling="3")"}) {
    SCOPED_TRACE(factor);
    Open(Multi(0, R"(Mode="Switch" Value="0")", Entry(Gain(1))) +
             Multi(1, R"(Mode="Trigger" Value="0" SwitchTime="0.1")", Entry(Gain(2))),
         factor);
    plugin->SetText(FirstSwitchTime, "200");
    // The value is the square root of the share of 60 s: 200 ms give sqrt(0.2 / 60), about 0.058.
    EXPECT_NEAR(plugin->GetValue(FirstSwitchTime), std::sqrt(0.2 / 60), 1e-6);
    plugin->SetValue(First, 0.7);
    plugin->SetValue(Second, 1);
    Play(Rate / 20);
    // 50 ms have passed, a quarter of the switch's 200 ms and half of the trigger's 100 ms. The
    // parameters themselves are already at their ends: the switch has turned 0.7 into 1, the
    // trigger has dropped back to 0, while the gains still move.
    EXPECT_NEAR(GetGain(1), 0.25, 1e-4);
    EXPECT_NEAR(GetGain(2), 0.5, 1e-4);
    EXPECT_EQ(plugin->GetValue(First), 1);
    EXPECT_EQ(plugin->GetValue(Second), 0);
    Play(Rate / 10);
    // At 150 ms the switch is at 150 / 200. The trigger's gain was due at the top after 100 ms and
    // has since come half the way down.
    EXPECT_NEAR(GetGain(1), 0.75, 1e-4);
    EXPECT_NEAR(GetGain(2), 0.5, 0.01);  // on its way back
    Play(Rate / 10);
    EXPECT_NEAR(GetGain(1), 1, 1e-6);
    EXPECT_NEAR(GetGain(2), 0, 1e-6);
  }
}

TEST_P(MultiParameters, BanksAreChosenByValueOrByNumber) {
  const std::string banks = "0000803E0000803F0000003F";  // 0.25, 1, 0.5
  Open(Multi(0, R"(Mode="Banks" BankCount="3")",
             Entry(Gain(1), "", banks) + Entry(Gain(2), R"(Interpolate="0")", banks)));
  // Three banks lie at 0, 0.5 and 1, so 0.25 is bank 1 + 0.25 * 2 = 1.5. The first entry blends
  // its neighbours, (0.25 + 1) / 2 = 0.625; the second doesn't interpolate and takes bank 2, which
  // holds 1.
  plugin->SetValue(First, 0.25);
  EXPECT_EQ(plugin->GetText(First), "1.50");
  EXPECT_NEAR(GetGain(1), 0.625, 1e-6);
  EXPECT_NEAR(GetGain(2), 1, 1e-6);
  // Typed text is a bank number, not a value: 3 means the last bank, 0.5.
  plugin->SetText(First, "3");
  EXPECT_NEAR(GetGain(1), 0.5, 1e-6);
}

TEST_P(MultiParameters, UnitsReachThroughAChain) {
  const std::string byFirst = R"(ValueMode="By first parameter")";
  Open(Multi(0, byFirst, Entry("MultiParameter 2")) + Multi(1, byFirst, Entry(Gain(1))));
  const int gain = plugin->FindParameter("Band 1 gain");
  plugin->SetValue(First, 0.75);
  // Each link covers the whole range of the next, so one value holds along the chain and all three
  // must show the same text.
  EXPECT_EQ(plugin->GetText(Second), plugin->GetText(gain));
  EXPECT_EQ(plugin->GetText(First), plugin->GetText(gain));
  plugin->SetText(First, "6 dB");
  EXPECT_NEAR(GetGain(1), 0.625, 1e-6);

  // The ends of the range speak the same units.
  plugin->SetText(FirstStart, "6 dB");
  EXPECT_NEAR(plugin->GetValue(FirstStart), 0.625, 1e-6);
  EXPECT_EQ(plugin->GetText(FirstStart), plugin->GetText(gain));
}

TEST_P(MultiParameters, UnitsReachThroughARangeThatMovesARange) {
  // The first one moves the value of the second, whose own target is a gain. The start of the
  // first range must therefore be read in dB, two steps away.
  Open(Multi(0, "", Entry("MultiParameter 2 - Value")) + Multi(1, "", Entry(Gain(1))));
  plugin->SetText(FirstStart, "6 dB");
  EXPECT_NEAR(plugin->GetValue(FirstStart), 0.625, 1e-6);
  EXPECT_EQ(plugin->GetText(FirstStart), "+6.00 dB");

  Open(Multi(0, "", Entry("MultiParameter 1 - Value")));  // itself
  plugin->SetText(FirstStart, "20%");
  EXPECT_EQ(plugin->GetText(FirstStart), "20.0%");
}

TEST_P(MultiParameters, UnitsEndInPercentsWhereTheChainIsACircle) {
  const std::string byFirst = R"(ValueMode="By first parameter")";
  Open(Multi(0, byFirst, Entry("MultiParameter 2")) + Multi(1, byFirst, Entry("MultiParameter 1")));
  // Each of the two leads to the other and no real unit is ever found, so the search for one has
  // to end, and in percents.
  plugin->SetText(First, "20%");
  EXPECT_EQ(plugin->GetText(First), "20.0%");
  EXPECT_EQ(plugin->GetText(Second), "20.0%");
}

TEST_P(MultiParameters, ARangeThatTheHostHasJustMovedIsSaved) {
  Open(Multi(0, "", Entry(Gain(1)) + Entry(Gain(2))));
  // Saved without a block in between, so the state must hold the move at once. In the fresh
  // plug-in the first parameter at 0 puts the gain at the start of its range: 0.25, or 0 if the
  // move had been lost.
  plugin->SetValue(SecondEntryStart, 0.25);
  const std::vector<uint8_t> state = plugin->SaveState();
  Open();
  ASSERT_TRUE(plugin->LoadState(state));
  plugin->SetValue(First, 0);
  EXPECT_NEAR(GetGain(2), 0.25, 1e-6);
}

}  // namespace
