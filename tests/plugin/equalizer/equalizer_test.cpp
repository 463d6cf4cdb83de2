/*
 * Follows equalizer bands through each way in and out: saved XML, host parameters, text controls
 * and the filters made from them. Tests of values use a small equalizer that merely counts its
 * filter updates; those that need filter sections or audio use the real six-band one. Band fields
 * can be written directly, but then the test itself has to call UpdateFilters before it looks at
 * the sections. Edits and host parameters lead to the update by themselves, unless a parameter is
 * set with its last argument true.
 */
#include <numeric>

#include "core/io/memory_stream.h"
#include "dsp/filters/biquad_design.h"
#include "plugin/equalizer/band_parameters.h"
#include "plugin/equalizer/band_value.h"
#include "plugin/equalizer/six_band.h"
#include "plugin/equalizer/value_q.h"
#include "tests/plugin/test_plugin.h"
#include "tests/support/xml_text.h"

namespace {

// The least that makes the base class usable. The pass filter frequencies are bound to records of
// its own, which start at the ends of the range, where the high-pass filter counts as off.
class SevenBands : public ZEqualizerBase {
 public:
  SevenBands() : ZEqualizerBase(Kind::SevenDynamicBands) {
    BindHighPassFrequency(highPass);
    BindLowPassFrequency(lowPass);
  }
  // Counting shows whether an edit of several fields leads to one update or to many.
  void UpdateFilters() override { updates++; }
  void GetResponse(int, std::vector<ZAudioFilters::Filter>&) const override {}
  int updates = 0;
  ZParameterRecord highPass{.value = BandPoint::LowestFrequency}, lowPass{.value = BandPoint::HighestFrequency};
};

// Serialize works in both directions: the flag in the record is true for saving and false for
// loading. Text is returned so that two states can be compared as a whole.
std::string Write(ZEqualizerBase& equalizer) {
  ZXMLItem item("settings");
  ZStoreRecord record{true, item};
  equalizer.Serialize(record);
  ZMemoryStream stream;
  item.Save(stream);
  auto bytes = stream.GetBytes();
  return {bytes.begin(), bytes.end()};
}

void Load(ZEqualizerBase& equalizer, const char* text) {
  ZXMLItem item = ParseXml(text);
  ZStoreRecord record{false, item};
  equalizer.Serialize(record);
}

// Bands hold the decimal logarithm of their frequency, so 3 stands for 1000 Hz.
double HertzOf(const BandPoint& band) {
  return std::pow(10, band.Frequency);
}

TEST(Equalizer, StartsWithBandsSpreadOverTheSpectrum) {
  SevenBands seven;
  // The bands divide the range from 20 to 20000 Hz into eight equal steps on the logarithmic
  // scale: band i lies at 20 * 1000^((i + 1) / 8). For i = 3 that is 20 * 31.62 = 632.5 Hz.
  const double hertz[] = {47.4, 112.5, 266.7, 632.5, 1500, 3557, 8434};
  for (int i = 0; i < 7; i++) {
    EXPECT_NEAR(HertzOf(seven.GetBands()[i]) / hertz[i], 1, 1e-3) << i;
    EXPECT_EQ(seven.GetBands()[i].Enabled, i == 3) << i;
  }
  EXPECT_EQ(seven.types.GetText(seven.GetBands()[0].Type), ZString("Low-shelf"));
  EXPECT_EQ(seven.types.GetText(seven.GetBands()[6].Type), ZString("High-shelf"));
}

TEST(Equalizer, OmitsDefaultsWhenSaving) {
  SevenBands equalizer;
  std::string text = Write(equalizer);
  // Place, type and switch are written even for an untouched band; its order and the high-pass
  // frequency are not. The x is the logarithm of 47.4 Hz.
  EXPECT_NE(text.find(R"(<point Dynamics.Mode="Filtered compensated" Dynamics.Shape="Squared" enabled="0" )"
                      R"(q="0.707107" type="LowShelfHO" x="1.67602999566" y="0">)"),
            std::string::npos)
      << text;
  EXPECT_EQ(text.find("Order"), std::string::npos);
  EXPECT_EQ(text.find("HighPassF"), std::string::npos);
}

TEST(Equalizer, SavesAgainWhatItLoaded) {
  SevenBands first, second;
  BandPoint& band = first.GetBands()[2];
  // Each value set here has to differ from its default, or saving might leave it out and the
  // comparison would prove nothing about it.
  band.Enabled = true;
  band.Gain = -3.25;
  band.Order = 3;
  band.Harmonics[4] = false;
  band.DynamicsDepth = 12;
  band.DynamicsSideChain = true;
  band.DynamicGainShape.Points[1].Y = 0.5;
  first.highPass.value = 2;
  first.highPassType = 4;
  first.areas.items.push_back({.name = "Vocals", .minimum = 2.3, .maximum = 3.6});
  std::string text = Write(first);
  Load(second, text.c_str());
  EXPECT_EQ(Write(second), text);
  // Equal texts would also result if a field were never saved at all, so two values are read from
  // the loaded object too. The high-pass value of 2 comes back as 10^2 = 100 Hz.
  EXPECT_EQ(second.GetBands()[2].DynamicGainShape.Points[1].Y, 0.5);
  EXPECT_DOUBLE_EQ(*second.GetHighPass(), 100);
}

TEST(Equalizer, ListsOfAreasCanBeAppended) {
  ZXMLItem item("a");
  std::vector<ZAreas::Item> saved{{.name = "Vocals"}, {.name = "Bass"}}, loaded{{.name = "Drums"}};
  // The last argument decides about what the list holds already: false adds the two loaded items
  // behind "Drums", which makes three, and true replaces the list.
  StoreItems({true, item}, saved, "Range", false);
  StoreItems({false, item}, loaded, "Range", false);
  ASSERT_EQ(loaded.size(), 3u);
  EXPECT_EQ(loaded[0].name, "Drums");
  StoreItems({false, item}, loaded, "Range", true);
  EXPECT_EQ(loaded, saved);
}

TEST(Equalizer, CopiesTheDynamicsOfABandAlone) {
  BandPoint from, to;
  from.Reset(true);
  to.Reset(true);
  from.Gain = 3;
  from.DynamicsDepth = 12;
  from.DynamicsSideChain = true;
  from.DynamicGainShape.Points[1].Y = 0.5;
  to.Gain = -6;
  CopyBandDynamics(to, from);
  // The gain of the source is 3, so a copy of the whole band would show here.
  EXPECT_EQ(to.Gain, -6);
  EXPECT_EQ(to.DynamicsDepth, 12);
  EXPECT_TRUE(to.DynamicsSideChain);
  EXPECT_EQ(to.DynamicGainShape, from.DynamicGainShape);
}

TEST(Equalizer, ClampsLoadedValues) {
  SevenBands equalizer;
  // Points are matched to bands by their order. A value out of range moves to the nearest limit:
  // y="99" becomes 24 and Order="77" becomes 9. What is not a number must not get through, since
  // it would spread into each filter computed from it.
  Load(equalizer, R"(<settings HighPassF="nan"><Graph>
    <point x="9" y="99" type="notch" Order="77" Harmonics.MaxCount="-3" Dynamics.Attack="1e9"/>
    <point x="inf" y="-99" q="20" type="unheard of" Dynamics.Depth="nan"/>
    <point enabled="0"><Harmonics><Item3 value="0"/></Harmonics></point></Graph></settings>)");
  auto bands = equalizer.GetBands();
  EXPECT_DOUBLE_EQ(HertzOf(bands[0]), 20000);
  EXPECT_EQ(bands[0].Gain, 24);
  EXPECT_EQ(bands[0].Q, 1) << "without a width: the widest";
  EXPECT_EQ(bands[0].Type, static_cast<int>(DynamicBandType::Notch));
  EXPECT_EQ(bands[0].Order, 9);
  EXPECT_EQ(bands[0].HarmonicsMaxCount, 0);
  EXPECT_EQ(bands[0].DynamicsAttack, 1);
  EXPECT_TRUE(std::isfinite(bands[1].Frequency));
  // The file holds a q but the band a width, which runs the other way: q="20" is the narrowest,
  // width 0.
  EXPECT_EQ(bands[1].Q, 0);
  // A type whose name is unknown becomes the first one.
  EXPECT_EQ(bands[1].Type, 0);
  EXPECT_EQ(bands[1].DynamicsDepth, 0);
  // The number in Item3 counts from zero, as the array does.
  EXPECT_FALSE(bands[2].Harmonics[3]);
  // Band 3 is on in a new equalizer, so this shows that loading has switched it off.
  EXPECT_FALSE(bands[3].Enabled) << "a band that the document lacks is off";
  EXPECT_FALSE(equalizer.GetHighPass());
}

TEST(Equalizer, ListeningSwitchesThePassFiltersOff) {
  SevenBands equalizer;
  EXPECT_FALSE(equalizer.GetHighPass());
  // A little above the lowest frequency, so the filter counts as on.
  equalizer.highPass.value = std::log10(21.001);
  EXPECT_TRUE(equalizer.GetHighPass());
  equalizer.autoListenEnabled = true;
  // Listening takes effect only with a band chosen. With -1 below, no band is current and the
  // filter returns although autoListenEnabled is still true.
  equalizer.currentBand = 2;
  EXPECT_FALSE(equalizer.GetHighPass());
  equalizer.currentBand = -1;
  EXPECT_TRUE(equalizer.GetHighPass());
}

TEST(BandParameters, TextsReadBackAsTheirValue) {
  SevenBands seven;
  ZEqualizerProcessor six;
  // The cast gives both list entries one type, without which the loop could not deduce it.
  for (ZEqualizerBase* equalizer : {static_cast<ZEqualizerBase*>(&seven), static_cast<ZEqualizerBase*>(&six)}) {
    BandParameters& parameters = equalizer->GetParameters();
    for (int i = 0; i < parameters.count; i++)
      for (double value : {0.0, 0.13, 0.5, 0.77, 1.0}) {
        parameters.SetValue(i, value, true);
        // Texts are compared, not values: a text is rounded, so the value read from it may differ
        // a little from the one set. Showing that value again must give the same text, or it would
        // drift each time a user confirms it.
        ZString text = parameters.GetValueName(i);
        double read = parameters.ParseValueName(i, text);
        parameters.SetValue(i, read, true);
        EXPECT_EQ(parameters.GetValueName(i), text) << parameters.GetName(i).ToUTF8() << " at " << value;
      }
  }
}

TEST(BandParameters, HostsSeeTheBandsInOrder) {
  SevenBands equalizer;
  BandParameters& parameters = equalizer.GetParameters();
  // Seven bands with 11 parameters each, all of one band before the next. Index 28 is 2 * 11 + 6,
  // the seventh parameter of band 3, and 76 is the last of band 7.
  EXPECT_EQ(parameters.count, 77);
  EXPECT_EQ(parameters.GetName(0), ZString("Equalizer band 1 - Enable 1"));
  EXPECT_EQ(parameters.GetName(28), ZString("Equalizer band 3 - Harmonics semitones 3"));
  EXPECT_EQ(parameters.GetName(76), ZString("Equalizer band 7 - Threshold 7"));

  // Positions run from 0 to 1. Frequency is logarithmic: 20 * 1000^0.566323 gives 1000 Hz. Gain is
  // linear from -24 to 24 dB: 0.375 * 48 - 24 gives -6 dB.
  struct {
    int index;
    double value;
    const char* text;
  } cases[] = {
      {1, 0.566323, "1000 Hz"}, {2, 0.375, "-6.00 dB"}, {4, 0.5, "Low-slope"}, {4, 1, "All-pass (resonant, 0 dB/oct)"},
      {8, 0, "Auto"},           {8, 0.5, "63 ms"},      {10, 0.5, "-12.0 dB"}};
  for (auto& c : cases) {
    parameters.SetValue(c.index, c.value, true);
    EXPECT_EQ(parameters.GetValueName(c.index), ZString(c.text));
  }
  // With true as the last argument, the values above were stored without a filter update. With
  // false, the next call brings one.
  EXPECT_EQ(equalizer.updates, 0);
  parameters.SetValue(2, 0.5, false);
  EXPECT_EQ(equalizer.updates, 1);
}

TEST(Equalizer, RandomizesBands) {
  SevenBands equalizer;
  const std::string before = Write(equalizer);
  // An amount of zero has to leave each saved value as it was.
  equalizer.RandomizeBands(0);
  EXPECT_EQ(Write(equalizer), before);
  // Many rounds let the values wander to the ends of their ranges, where a missing limit would
  // show.
  for (int i = 0; i < 50; i++) equalizer.RandomizeBands(0.4);
  for (const BandPoint& band : equalizer.GetBands()) {
    EXPECT_TRUE(band.Frequency >= BandPoint::LowestFrequency && band.Frequency <= BandPoint::HighestFrequency);
    EXPECT_LE(std::abs(band.Gain), BandPoint::GainRange);
    EXPECT_EQ(band.Enabled, &band == &equalizer.GetBands()[3]) << "small amounts leave switches alone";
  }
}

TEST(ValueQ, ReadsWhatItShows) {
  BandPoint band;
  // Built once for all cases: it looks up the type through the band on each call, so changing
  // band.Type switches between showing a q and showing a percentage.
  ZValueQ q(&band.Q, DynamicBandTypes, &band);
  // For a peak the text is a q, limited to 0.05 up to 20: "30" becomes 20, which is width 0, and a
  // text without a number ends at 0.05, width 1. For this shelf the text is the width itself in
  // percent, so "50" gives 0.5.
  struct {
    DynamicBandType type;
    const char* typed;
    double width;
    const char* shown;
  } cases[] = {{DynamicBandType::Peak, "0.707", WidthFromQ(0.707), "0.71"},
               {DynamicBandType::Peak, "30", 0, "20.00"},
               {DynamicBandType::Peak, "wide", 1, "0.05"},
               {DynamicBandType::BandShelfHO, "50", 0.5, "50.0%"},
               {DynamicBandType::BandShelfHO, "-3 %", 0, "0.00%"}};
  for (auto& c : cases) {
    band.Type = static_cast<int>(c.type);
    q.SetFromText(c.typed);
    EXPECT_NEAR(band.Q, c.width, 1e-9) << c.typed;
    EXPECT_EQ(q.GetText().ToUTF8(), c.shown);
  }
}

TEST(BandParameters, TellTheHostOnlyWhatTheUserChanged) {
  struct Plugin : TestPlugin {
    // Notes the parameter and passes the call on, so that the plug-in still keeps track of the
    // host's values.
    void SendAutomation(int identifier, double value) override {
      told.push_back(identifier);
      TestPlugin::SendAutomation(identifier, value);
    }
    std::vector<int> told;
  } plugin;
  SevenBands equalizer;
  plugin.AddAutomationAdapter(equalizer.GetParameters());
  plugin.UpdateAutomationAdapters();
  // Takes the current values as known to the host. Later edits are compared with these, and only
  // differences are told.
  plugin.RememberHostValues();
  // Returns what was told and empties the list, so each check sees the calls since the last one.
  const auto takeTold = [&] { return std::exchange(plugin.told, {}); };

  // Parameter 13 is 1 * 11 + 2, the gain of the second band. Neither the width, which is set to
  // the value it has, nor the order is told, and the three fields share one filter update.
  equalizer.Edit(1, {{BandField::Gain, 1}, {BandField::Q, equalizer.GetField(1, BandField::Q)}, {BandField::Order, 1}});
  EXPECT_EQ(takeTold(), std::vector{13});
  EXPECT_EQ(equalizer.updates, 1);
  MakeBandValue(equalizer, 1, BandField::Gain)->SetFromText("2");
  EXPECT_EQ(takeTold(), std::vector{13});

  // Loading tells the host nothing. As the loaded values are then remembered, pasting the band
  // with another gain tells parameter 2 alone and not the loaded width.
  Load(equalizer, R"(<settings><Graph><point y="3" q="2"/></Graph></settings>)");
  plugin.RememberHostValues();
  BandPoint pasted = equalizer.CopyBands()[0];
  pasted.Gain = 4;
  equalizer.Edit(0, pasted);
  EXPECT_EQ(takeTold(), std::vector{2});
  // Replacing all bands at once must leave no parameter on which host and plug-in disagree.
  equalizer.Edit(equalizer.MakeDefaultBands());
  for (int identifier = 0; identifier < plugin.GetParameterCount(); identifier++)
    EXPECT_EQ(plugin.GetHostValue(identifier), plugin.GetParameter(identifier)) << identifier;
}

TEST(BandParameters, RampsLeaveTheBandAlone) {
  SevenBands equalizer;
  BandParameters& parameters = equalizer.GetParameters();
  parameters.SetValue(2, 1, true);
  // A ramp lies over the stored value: position 0.5 reads as a gain of 0 dB while the band keeps
  // its 24. Were it written to the band, the user's setting would be lost when the ramp ends.
  parameters.SetRamp(2, 0.5);
  EXPECT_EQ(parameters.GetField(0, BandField::Gain), 0);
  EXPECT_EQ(equalizer.GetBands()[0].Gain, 24);
  parameters.ClearRamp(2);
  EXPECT_EQ(parameters.GetField(0, BandField::Gain), 24);
}

TEST(SixBands, DesignsBandsWithTheirHarmonics) {
  ZEqualizerProcessor equalizer;
  equalizer.sampleRate = 48000;
  BandPoint& band = equalizer.GetBands()[3];
  band.Frequency = 3;
  band.Gain = 6;
  equalizer.UpdateFilters();
  // No other band adds a section, so the response at 1000 Hz is that of this band alone.
  ASSERT_EQ(equalizer.GetSections().size(), 1u);
  EXPECT_NEAR(ZAudioFilters::ResponseInDecibels(equalizer.GetSections(), 1000, 48000), 6, 1e-6);

  // Each harmonic doubles the frequency and multiplies the gain by the depth. The first, 2000 Hz
  // with 3 dB, is switched off; 4000 Hz gets 6 * 0.5 * 0.5 = 1.5 dB. After 16000 Hz the next would
  // be 32000 Hz, above half the sampling rate.
  band.HarmonicsDepth = 0.5;
  band.Harmonics[0] = false;
  equalizer.UpdateFilters();
  std::vector<std::pair<double, double>> sections;
  for (auto& section : equalizer.GetSections()) sections.push_back({section.frequency, section.gain});
  EXPECT_EQ(sections, (std::vector<std::pair<double, double>>{{1000, 6}, {4000, 1.5}, {8000, 0.75}, {16000, 0.375}}));

  band.Type = static_cast<int>(ZAudioFilters::FilterType::LowPass);
  band.Order = 3;
  band.Harmonics[0] = true;
  equalizer.UpdateFilters();
  // A low-pass takes one section for each 12 dB per octave, so order 3 needs four. The harmonics,
  // all on again, add none.
  EXPECT_EQ(equalizer.GetSections().size(), 4u);
}

TEST(BandValue, ShowsReadsAndResetsEachKindOfField) {
  using enum BandField;
  // Columns are the text at the start, what the user types, the text after it, the stored value
  // and the text after a reset. A stored value has its own unit: "1 kHz" is kept as 3 and "15" ms
  // as 0.015. Names match in any case and from their beginning alone, a decimal comma works like a
  // point, and numbers beyond the range are limited. The order shows that a reset need not bring
  // back the starting value: it goes from 72 to 12 dB/oct.
  const struct {
    BandField field;
    const char *shown, *typed, *result;
    double stored;
    const char* reset;
  } cases[] = {
      {Frequency, "632 Hz", "1 kHz", "1000 Hz", 3, "632 Hz"},
      {Gain, "0.00 dB", "99", "+24.00 dB", 24, "0.00 dB"},
      {Q, "0.71", "30", "20.00", 0, "0.71"},
      {Type, "Peak", "notch", "Notch (resonant)", 10, "Peak"},
      {Type, "Peak", "high-pass", "High-pass (resonant, 12 dB/oct)", 12, "Peak"},
      {Type, "Peak", "Low-pass (resonant, 72 dB/oct)", "Low-pass (resonant, 12 dB/oct)", 11, "Peak"},
      {Order, "72 dB/oct", "24 dB/oct", "24 dB/oct", 1, "12 dB/oct"},
      {HarmonicsMaxCount, "16", "0", "1", 1, "16"},
      {DynamicsAttack, "Auto", "15", "15 ms", 0.015, "Auto"},
      {DynamicsThreshold, "silence", "-40", "-40.0 dB", 0.1, "silence"},
      {DynamicsShape, "Squared", "LOGARITHMIC", "Logarithmic", 2, "Squared"},
      {DynamicsSideChain, "Off", "on", "On", 1, "Off"},
      {DynamicsLowPassQ, "0.71", "0,05", "0.05", 1, "0.71"},
      {DynamicsGainShapeScale, "100.0%", "900", "400.0%", 4, "100.0%"},
  };
  for (const auto& c : cases) {
    // A new equalizer for each row, so that no typed value changes the starting text of the next.
    SevenBands equalizer;
    const auto value = MakeBandValue(equalizer, 3, c.field);
    EXPECT_EQ(value->GetDisplayText().ToUTF8(), c.shown);
    EXPECT_TRUE(value->SetFromText(c.typed)) << c.typed;
    EXPECT_EQ(value->GetDisplayText().ToUTF8(), c.result);
    EXPECT_NEAR(equalizer.GetField(3, c.field), c.stored, 1e-12) << c.typed;
    value->SetToDefault();
    EXPECT_EQ(value->GetDisplayText().ToUTF8(), c.reset);
  }
  SevenBands equalizer;
  EXPECT_EQ(MakeBandValue(equalizer, 0, Q)->GetDisplayText(), "87.5%");  // a shelf whose width sets its order
}

TEST(BandValue, MovesAsTheHostParameterDoes) {
  SevenBands equalizer;
  for (int item = 0; item < BandParameters::ItemCount; item++) {
    const auto value = MakeBandValue(equalizer, 1, static_cast<BandField>(item));
    for (const double position : {0.0, 0.3, 0.77, 1.0}) {
      // The item number is also the parameter index in the first band, and the control moves the
      // same field of the second. Both must turn a position into the same stored value, or a knob
      // and the host's slider would disagree.
      equalizer.GetParameters().SetValue(item, position, true);
      value->SetNormalized(position);
      EXPECT_NEAR(equalizer.GetField(1, BandField(item)), equalizer.GetField(0, BandField(item)), 1e-12) << item;
    }
  }
}

TEST(BandFields, FilesAreClampedToTheRangesOfTheControls) {
  ZXMLItem item("point");
  item.SetAttribute("Dynamics.GainShapeScale", -3.0);
  item.SetAttribute("Dynamics.LevelGain", 60.0);
  item.SetAttribute("Harmonics.MaxCount", 0);
  SevenBands equalizer;
  BandPoint band = equalizer.CopyBands()[2];
  // Works on a copy of the band; Edit then puts it into the equalizer.
  ZEqualizerBase::LoadBand(band, item, true);
  equalizer.Edit(2, band);
  const auto count = MakeBandValue(equalizer, 2, BandField::HarmonicsMaxCount);
  EXPECT_EQ(equalizer.GetField(2, BandField::DynamicsGainShapeScale), 0);
  EXPECT_EQ(equalizer.GetField(2, BandField::DynamicsLevelGain), 24);
  // A file may hold 0 although the control goes no lower than 1, so building the control must not
  // write its own limit back.
  EXPECT_EQ(equalizer.GetField(2, BandField::HarmonicsMaxCount), 0);  // making a control changes nothing
}

TEST(BandFields, RangesReachTheLastNameInFiles) {
  for (const bool dynamic : {false, true})
    for (const BandFieldInfo& info : GetBandFields(dynamic)) {
      if (!info.names) continue;
      // Loading limits a choice to this maximum. If a name were added without raising it, files
      // that use the new name would load as the one before.
      EXPECT_EQ(info.maximum, info.names().Count() - 1) << info.key;
    }
}

TEST(BandFields, EveryFieldSurvivesAListOfAnyLength) {
  std::vector<BandPoint> saved(9), loaded(1);
  for (size_t i = 0; i < saved.size(); i++) {
    saved[i].Reset(true);
    // Nine bands take positions 0, 1/8 and so on up to 1, so each field is tried at both ends of
    // its range and between them.
    for (const BandFieldInfo& info : GetBandFields(true)) info.Set(saved[i], info.FromPosition(double(i) / 8));
  }
  ZXMLItem list("list");
  ZEqualizerBase::SerializePoints({true, list}, saved, "point", true, false);
  ZEqualizerBase::SerializePoints({false, list}, loaded, "Point", true, false);
  // Without replacing, the nine are added to the one already there. The tag is also found with a
  // capital letter.
  EXPECT_EQ(loaded.size(), 10u);
  ZEqualizerBase::SerializePoints({false, list}, loaded, "point", true, true);
  ASSERT_EQ(loaded.size(), saved.size());
  // The tolerance allows for the digits lost when numbers are written as text.
  for (size_t i = 0; i < saved.size(); i++)
    for (const BandFieldInfo& info : GetBandFields(true))
      EXPECT_NEAR(info.Get(loaded[i]), info.Get(saved[i]), 1e-6) << info.key;
}

TEST(SixBands, ScalesItsGainsAndRunsItsPassFilters) {
  ZEqualizerProcessor equalizer;
  // The pass filters lie at 100 and 10000 Hz, far enough from the band at 1000 Hz to hardly touch
  // its level.
  ZParameterRecord highPass{.value = 2}, lowPass{.value = 4};
  equalizer.sampleRate = 48000;
  equalizer.BindHighPassFrequency(highPass);
  equalizer.BindLowPassFrequency(lowPass);
  equalizer.Edit(3, {{BandField::Frequency, 3}, {BandField::Gain, 12}});
  // Sends a sine through the filters and returns its level in decibels. Only the second half
  // counts, after the filters have settled: 4800 samples of a sine with amplitude 1 have squares
  // that add up to 2400, so an unchanged signal gives 0 dB.
  const auto measure = [&](double gainScale, double hertz) {
    equalizer.gainScale = gainScale;
    equalizer.UpdateFilters();
    std::vector<float> samples(9600);
    for (int i = 0; i < 9600; i++) samples[i] = static_cast<float>(std::sin(2 * M_PI * hertz * i / 48000));
    ZEqualizerProcessor::ChannelState state{};
    equalizer.Process(state, samples.data(), samples.data(), 9600);
    return 10 * std::log10(std::inner_product(&samples[4800], &samples.back() + 1, &samples[4800], 0.0) / 2400);
  };
  // Half of the band's 12 dB.
  EXPECT_NEAR(measure(0.5, 1000), 6, 0.02);
  // A scale of 0 takes the band out, so only the pass filters act. At its own frequency each lets
  // half the power through, which is -3.01 dB. They are not among the sections, so that list is
  // empty.
  EXPECT_NEAR(measure(0, 100), -3.01, 0.02);
  EXPECT_NEAR(measure(0, 10000), -3.01, 0.02);
  EXPECT_TRUE(equalizer.GetSections().empty());
}

}  // namespace
