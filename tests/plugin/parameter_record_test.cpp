/*
 * Checks how a parameter record turns positions, texts and random steps into values within its
 * range, how records are written to XML attributes and read back, and how a gain parameter ramps
 * over a block. Small helpers build the records, and tables of cases list the values expected.
 * Several cases share a record or an XML item, so their results also show what one step leaves
 * behind for the next.
 */
#include "plugin/parameters/parameter_record.h"

#include <gtest/gtest.h>

#include "core/base/random.h"
#include "core/values/unit_text.h"
#include "core/xml/xml_item.h"
#include "plugin/parameters/gain_parameter.h"

namespace {

constexpr const char* Names[] = {"Off", "Low", "High", "Highest"};

// The value starts at the minimum, which is also what is given as the default. The identifier is
// "Gain" for the kinds built on this one too, so records that share an XML item need their own.
ZParameterRecord Number(double minimum, double maximum, ZValueCurve curve = ZValueCurve::Linear) {
  ZParameterRecord record = MakeNumberParameter("Gain", "Gain", "", minimum, maximum, minimum);
  record.curve = curve;
  return record;
}

ZParameterRecord Integer(double minimum, double maximum) {
  ZParameterRecord record = Number(minimum, maximum);
  record.kind = ZParameterKind::Integer;
  return record;
}

ZParameterRecord Boolean() {
  ZParameterRecord record = Integer(0, 1);
  record.kind = ZParameterKind::Boolean;
  return record;
}

std::string Text(const ZString& text) {
  return text.ToUTF8();
}

}  // namespace

TEST(ParameterRecord, MapsPositionsToValues) {
  const ZParameterRecord squared = Number(20, 20000, ZValueCurve::Square), low = Number(0, 1, ZValueCurve::FourthPower);
  const ZParameterRecord semitones = Integer(-12, 12), choice = MakeEnumParameter("", "", "", Names),
                         empty = Number(3, 3);
  struct {
    const ZParameterRecord& record;
    // Where a position is clamped or rounded, back differs from it. The square curve gives 20 +
    // 19980 * 0.25 = 5015 at 0.5. Integers round: 0.53 is -12 + 12.72 = 0.72, so 1, which lies at
    // 13/24. A choice gives its four entries equal shares going in, so 0.25 * 4 is entry 1, but
    // spaces them by thirds coming back. An empty range and NAN end at position 0.
    double position, value, back;
  } cases[] = {
      {squared, 0.5, 5015, 0.5},
      {low, 0.5, 0.0625, 0.5},
      {squared, 7, 20000, 1},
      {squared, -1, 20, 0},
      {semitones, 0.5, 0, 0.5},
      {semitones, 0.52, 0, 0.5},
      {semitones, 0.53, 1, 13.0 / 24},
      {choice, 0.24, 0, 0},
      {choice, 0.25, 1, 1.0 / 3},
      {choice, 0.99, 3, 1},
      {choice, 1, 3, 1},
      {empty, 0.7, 3, 0},
      {squared, NAN, 20, 0},
  };
  for (auto& c : cases) {
    EXPECT_DOUBLE_EQ(c.record.FromNormalized(c.position), c.value) << c.position;
    EXPECT_DOUBLE_EQ(c.record.ToNormalized(c.value), c.back) << c.value;
  }
}

TEST(ParameterRecord, EveryTextReadsBack) {
  // The range of frequency is in powers of ten: 3 stands for 1000 Hz.
  ZParameterRecord gain = Number(-24, 24), plain = Number(0, 10000), percent = Number(0, 1),
                   frequency = Number(1.3, 4.3);
  gain.displayFormat = "{+0.2} dB";
  percent.unit = &PercentsUnit;
  frequency.unit = &LogFrequencyUnit;
  // This is the value that ParseText must give back below, when "0 Hz" has no logarithm.
  frequency.value = 2;
  ZRelaxed<bool> storage;
  const ZParameterRecord group = MakeSwitchParameter("", "", "", storage);
  struct {
    const ZParameterRecord& record;
    double value;
    const char* text;
  } cases[] = {
      {gain, 1.5, "+1.50 dB"},
      {gain, -3, "-3.00 dB"},
      {plain, 5015, "5015.000000"},
      {percent, 0.5, "50.0%"},
      {frequency, 3, "1000 Hz"},
      {Integer(-12, 12), -5, "-5"},
      {MakeEnumParameter("", "", "", Names), 2, "High"},
      {Boolean(), 1, "On"},
      {Boolean(), 0, "Off"},
      {group, 1, "On"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(Text(c.record.GetText(c.value)), c.text);
    EXPECT_NEAR(c.record.ParseText(c.text), c.value, 1e-9) << c.text;
  }
  // The names of a choice are found whatever their case, and a number beyond the range, as in the
  // next line, is clamped to its end.
  EXPECT_EQ(cases[6].record.ParseText("LOW"), 1);
  EXPECT_EQ(gain.ParseText("99"), 24);
  EXPECT_EQ(gain.ParseText("-1,5 db"), -1.5) << "as where there is a unit";
  EXPECT_EQ(frequency.ParseText("0 Hz"), 2) << "no logarithm: the value stays";
  ZParameterRecord rate = Number(0.001, 1);
  rate.unit = &FrequencyUnit;
  rate.value = 0.5;
  // These texts are not clamped to the minimum of 0.001: ParseText gives the present value back
  // instead.
  for (const char* none : {"0 Hz", "-1", "fast"}) EXPECT_EQ(rate.ParseText(none), 0.5) << none;
}

TEST(ParameterRecord, AssignsNamesTextsAndValue) {
  ZParameterRecord from = MakeNumberParameter("Depth", "Depth", "How deep", 0, 10, 5, "{0.1} m");
  ZParameterRecord to = MakeNumberParameter("Gain", "Gain", "How loud", -24, 24, 0);
  AssignParameterRecord(to, from);
  // The value 5 and its format come from the other record, while the help text and the range stay
  // those of the target.
  EXPECT_EQ(to.GetText(to.Get()).ToUTF8(), "5.0 m");
  EXPECT_EQ(to.GetHelpTitle().ToUTF8(), "Depth - How loud");
  EXPECT_EQ(to.minimum, -24);

  // A switch keeps its value in storage outside the record. Assigning must write through to the
  // storage of the target and leave its pointer alone, or both records would turn the same switch.
  ZRelaxed<bool> first, second;
  from = MakeSwitchParameter("A", "A", "", first, true);
  to = MakeSwitchParameter("B", "B", "", second);
  AssignParameterRecord(to, from);
  EXPECT_TRUE(second);
  EXPECT_EQ(to.groupSwitch, &second);
}

TEST(ParameterRecord, RandomizesWithinItsRange) {
  SetRandomState(1);
  ZParameterRecord number = Number(0, 100, ZValueCurve::Square), choice = MakeEnumParameter("", "", "", Names, 1);
  ZParameterRecord flag = Boolean(), fixed = Number(0, 1);
  fixed.randomizable = false;
  // A step of up to 0.1 leads to positions from 0.4 to 0.6, which the square curve turns into 16
  // to 36.
  number.value = 25;  // position 0.5
  bool changed = false;
  for (int i = 0; i < 1000; i++) {
    // A fresh copy starts each round at 25. One record used again and again would wander out of
    // the bounds checked here.
    ZParameterRecord near = number;
    near.Randomize(0.1);
    EXPECT_GE(near.value, 16 - 1e-9);
    EXPECT_LE(near.value, 36 + 1e-9);
    EXPECT_EQ(near.committedValue, near.value);
    choice.Randomize(1);
    EXPECT_GE(choice.Index(), 0);
    EXPECT_LE(choice.Index(), 3);
    // From off, a step of 0.4 stays below the middle of the range, so the flag can't turn on.
    flag.Randomize(0.4);
    EXPECT_EQ(flag.value, 0);
    // Seeing the last entry at least once shows that Randomize does move the choice, which starts
    // at 1.
    changed = changed || choice.Index() == 3;
  }
  EXPECT_TRUE(changed);

  // A record that stays as it is takes no number from the sequence.
  SetRandomState(7);
  fixed.Randomize(1);
  EXPECT_EQ(fixed.value, 0);
  const int first = NextRandom();
  SetRandomState(7);
  EXPECT_EQ(first, NextRandom());
}

TEST(ParameterXML, WritesWhatItReads) {
  ZRelaxed<bool> storage;
  std::vector<ZParameterRecord> records = {Number(0, 1),
                                           Integer(-20, 20),
                                           MakeEnumParameter("", "Type", "", Names),
                                           Boolean(),
                                           MakeSwitchParameter("", "sync", "", storage),
                                           ZParameterRecord()};
  // Without identifiers of their own, the integer and the flag would write to the same attribute
  // as the number.
  records[1].identifier = "Steps";
  records[3].identifier = "On";
  records[5].kind = ZParameterKind::Text;
  records[5].identifier = "Note";
  records[0].value = 1.0 / 3;
  records[1].value = -12;
  records[2].value = 1;
  records[3].value = 1;
  storage = true;
  records[5].text = "Hello";

  ZXMLItem item("settings");
  WriteParameters(records, item);
  EXPECT_EQ(Text(item.GetAttribute("parameterGain")), "0.333333333333");
  // A choice is written by name under an attribute with "Enum" at its end, and not as an index as
  // well.
  EXPECT_EQ(Text(item.GetAttribute("parameterTypeEnum")), "Low");
  EXPECT_FALSE(item.HasAttribute("parameterType"));

  const auto saved = records;
  // Clearing the records first makes sure that what is compared below has come from the XML. Set
  // also turns storage off, through the switch record.
  for (auto& record : records) record.Set(0);
  records[5].text.Clear();
  ReadParameters(records, item);
  // Twelve decimals are written, so 1/3 comes back with a small error. The switch is checked
  // through its storage, which the saved copy shares and so could not tell apart.
  for (int i = 0; i < 4; i++) EXPECT_NEAR(records[i].value, saved[i].value, 1e-11) << i;
  EXPECT_TRUE(storage);
  EXPECT_EQ(Text(records[5].text), "Hello");
}

TEST(ParameterXML, ReadsAnythingIntoItsRange) {
  ZParameterRecord number = Number(0, 1), choice = MakeEnumParameter("", "Gain", "", Names, 2);
  // The default differs from the starting value 0, so the first case shows that a missing
  // attribute brings the default and doesn't leave the record as it was.
  number.defaultValue = 0.25;
  struct {
    const char* attribute;
    const char* text;
    double number, index;
  } cases[] = {
      {"other", "1", 0.25, 2},
      {"parameterGain", "1.7", 1, 1},
      {"parametergain", "9", 1, 3},
      {"parameterGain", "nan", 0.25, 0},
      {"parameterGain", "-3", 0, 0},
      {"parameterGainEnum", "low", 0.25, 1},
      {"parameterGainEnum", "unknown", 0.25, 2},
  };
  // Both records are called "Gain" and read the same item. A plain number is clamped for the one
  // and cut to an index for the other: 1.7 gives 1 and entry 1. Names of attributes and entries
  // match in any case. An unknown entry name gives the default 2, but "nan" as an index gives 0.
  for (auto& c : cases) {
    ZXMLItem item("settings");
    item.SetAttribute(c.attribute, c.text);
    ReadParameters({&number, 1}, item);
    ReadParameters({&choice, 1}, item);
    EXPECT_EQ(number.value, c.number) << c.attribute << " " << c.text;
    EXPECT_EQ(choice.value, c.index) << c.attribute << " " << c.text;
  }
}

TEST(ParameterXML, GroupsReadEachOther) {
  std::vector<ZParameterRecord> records(6);
  // A group reaches from its own record to the next group, so records 1 and 2 belong to group 0,
  // and 4 and 5 to group 3.
  for (int i : {0, 3}) records[i].kind = ZParameterKind::Group;
  for (int i : {1, 2, 4, 5}) records[i] = Number(0, 10);
  // The number and the space at the end of an identifier are left out of the attribute. That is
  // how "Gain3 " and "Gain12" meet in "parameterGain".
  records[1].identifier = "Gain3 ";
  records[2].identifier = "Q3";
  records[4].identifier = "Gain12";
  records[5].identifier = "Q12";
  records[1].value = 7;
  records[2].value = 2;

  ZXMLItem item("group");
  WriteParameterGroup(records, 0, item);
  EXPECT_EQ(item.GetAttributes().size(), 2u);
  EXPECT_TRUE(item.HasAttribute("parameterGain"));
  ReadParameterGroup(records, 3, item);
  EXPECT_EQ(records[4].value, 7);
  EXPECT_EQ(records[5].value, 2);
  WriteParameterGroup(records, 6, item);  // behind the last
}

TEST(GainParameter, RampsInEveryUnit) {
  // The two values mean a factor of 1 and of 4 in each unit: 0 and about 12.04 dB without a unit,
  // 1 and 4 as a plain factor, 1 and 2 where the value is squared.
  const struct {
    const ZUnit* unit;
    double unity, fourfold;
  } cases[] = {{nullptr, 0, 20 * std::log10(4.0)}, {&VolumeUnit, 1, 4}, {&VolumeSqrUnit, 1, 2}};
  for (const auto& c : cases) {
    ZParameterRecord gain = MakeNumberParameter("Gain", "Gain", "", 0, 24, c.unity, "", c.unit);
    // Committing makes the factor 1 the start of the ramp to come.
    CommitParameterValues({&gain, 1});
    gain.Set(c.fourfold);
    EXPECT_FALSE(GetGainParameterRamp(gain, 0).Moves());  // a block without frames leaves the change to the next

    std::vector<float> in(3, 1), out(3, 10);
    const float* const inputs[] = {in.data()};
    float* const outputs[] = {out.data()};
    // The ramp from 1 to 4 over three frames uses 1, 2 and 3; the next block starts at 4. Doubled
    // and added to the 10 already there, this gives 12, 14 and 16.
    ApplyGainParameter(gain, inputs, outputs, 3, 2, true);
    EXPECT_EQ(out, (std::vector<float>{12, 14, 16}));
    ApplyGainParameter(gain, inputs, outputs, 3);
    EXPECT_EQ(out, (std::vector<float>{4, 4, 4}));
    // In place, the 4 left by the last call is multiplied by 4 * 0.5.
    ApplyGainParameterInPlace(gain, outputs, 3, 1, 0.5);
    EXPECT_EQ(out, (std::vector<float>{8, 8, 8}));
  }
}
