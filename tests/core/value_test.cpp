/*
 * Tests editable values: numbers with range and increments, enumerations, unit values, curved
 * scales and lists of names. A value holds its number itself or works on a variable of the caller,
 * and text, normalized position from 0 to 1, steps and XML are different ways to the same number.
 * The setters tested for it report whether the number really changed. Many tests keep one value
 * through several calls, so the starting point of a line is the result of the one before.
 */
#include "core/values/value.h"

#include "core/base/list.h"
#include "core/values/value_enum.h"
#include "core/values/value_list.h"
#include "core/values/value_scale.h"
#include "core/values/value_units.h"
#include "core/xml/xml_item.h"

namespace {

enum class Direction { UpAndDown, UpOnly, DownOnly, Interval };

// The argument serves just to choose the overload by type. A name's index is the number of its
// enumerator, so both lists must keep the same order.
const ZEnumNames& NamesOf(Direction) {
  static constexpr const char* names[] = {"Up and down", "Up only", "Down only", "Interval"};
  return EnumTable<names>;
}

TEST(ValueNumber, TakesItsRangeAndIncrementsFromTheStart) {
  double variable = 150;
  ZValueNumber<double> bound(&variable, 0, 100);
  // The constructor holds the caller's variable to the range at once, and the corrected 100 also
  // becomes the default.
  EXPECT_EQ(variable, 100);
  EXPECT_EQ(bound.defaultValue, 100);
  // Derived from the width of the range: a thousandth for the increment, a hundredth for its
  // maximum.
  EXPECT_NEAR(bound.increment, 0.1, 1e-15);
  EXPECT_NEAR(bound.maximumIncrement, 1, 1e-15);

  ZValueNumber<double> empty(0, 0, 0);
  ZValueNumber<int> narrow(0, 0, 10);
  // An empty range would give an increment of 0, and so would 10 / 1000 in whole numbers. Both
  // fall back to 1, so stepping can still move.
  EXPECT_EQ(empty.increment, 1);
  EXPECT_EQ(narrow.increment, 1);
  EXPECT_EQ(narrow.maximumIncrement, 10);
  for (const int step : {2, 3, 4, 1000}) EXPECT_EQ(ZValueNumber<int64_t>(0, 0, step * 1000).increment, step);
}

TEST(ValueNumber, ReadsItsOwnFormats) {
  ZValueNumber<int64_t> number(0, 0, int64_t{1} << 60);
  const struct {
    const char* format;
    const char* text;
    // The case with 9007199254740993 is 2^53 + 1, which a double cannot hold, so 64-bit numbers
    // must be read without passing through one. Under "{0x}" the digits are hexadecimal: "10" is
    // 16. The fixed text of a format may be left out, as in "8" for "1:{0}".
    int64_t value;
  } cases[] = {{"{0x}", "AB", 171},   {"{0x}", "10", 16}, {"{+0}", "+9007199254740993", 9007199254740993},
               {"{{{0}}}", "{7}", 7}, {"1:{0}", "8", 8},  {"{0}", "1e3", 1000}};
  for (const auto& c : cases) {
    number.format = c.format;
    number.SetFromText(c.text);
    EXPECT_EQ(number.Get(), c.value) << c.format << " " << c.text;
  }
  ZValueNumber<double> braces(0, 0, 100);
  // Doubled braces are literal ones, so the text is the number with one decimal inside a single
  // pair.
  braces.format = "{{{0.1}}}";
  EXPECT_TRUE(braces.SetFromText("{12.5}"));
  EXPECT_EQ(braces.Get(), 12.5);
}

TEST(ValueNumber, StandsForVariablesOfOtherTypes) {
  ZRelaxed<double> shared = 0.25;
  float narrow = 0.25f;
  Direction mode = Direction::UpOnly;
  // Both work in double, yet write through to a relaxed atomic and to a float, so the number must
  // be converted to the variable's own type.
  ZValuePercents first(&shared), second(&narrow);
  ZValueEnum<Direction> third(&mode);
  first.SetFromText("75%");
  second.SetFromText("75%");
  third.SetFromText("interval");
  EXPECT_EQ(shared, 0.75);
  EXPECT_EQ(narrow, 0.75f);
  EXPECT_EQ(mode, Direction::Interval);
  // Without a variable it holds its own.
  ZValuePercents own(static_cast<double*>(nullptr));
  EXPECT_TRUE(own.SetNormalized(0.5));
  EXPECT_EQ(own.Get(), 0.5);
}

TEST(ValueNumber, MovesByStepsNotchesAndPositions) {
  ZValueNumber<double> value(50, 0, 100);
  // Makes a move and returns the distance, checking on the way that the returned flag agrees with
  // what happened to the number.
  const auto moves = [](auto& value, auto move) {
    const double before = value.Get();
    const bool changed = move();
    EXPECT_EQ(changed, value.Get() != before);
    return value.Get() - before;
  };
  // The second argument doubles the increment that many times: 0.1 * 2^3 = 0.8. With 4 it would be
  // 1.6, but maximumIncrement holds it at 1.
  EXPECT_NEAR(moves(value, [&] { return value.Step(1, 3); }), 0.8, 1e-9);
  EXPECT_NEAR(moves(value, [&] { return value.Step(1, 4); }), 1.0, 1e-9);  // no further
  EXPECT_NEAR(moves(value, [&] { return value.Step(-2); }), -0.2, 1e-9);
  EXPECT_NEAR(moves(value, [&] { return value.Increment(3); }), 0.3, 1e-9);

  ZValueNumber<int> whole(50, 0, 100);
  // Notches are scaled down for whole numbers, yet a small turn still counts: 3 notches move by 1,
  // 8 by 2 and -9 by -2.
  const int notches[][2] = {{3, 1}, {8, 2}, {-9, -2}, {0, 0}};
  for (const auto& [count, change] : notches) EXPECT_EQ(moves(whole, [&] { return whole.Increment(count); }), change);
  const struct {
    double position;
    int value;
  } positions[] = {{0.5, 50}, {0.994, 99}, {0.996, 100}, {-1, 0}, {1e300, 100}, {-1e300, 0}};
  for (const auto& c : positions) {
    whole.SetNormalized(c.position);
    EXPECT_EQ(whole.Get(), c.value) << c.position;
  }
  // Both ends count, so 0 to 100 has 101 steps.
  EXPECT_EQ(whole.GetStepCount(), 101);
  EXPECT_EQ(whole.GetStepText(7), "7");
  EXPECT_TRUE(whole.SetStepOf(7));
  EXPECT_EQ(whole.Get(), 7);

  ZValueNumber<int16_t> small(30000, -32768, 32767);
  ZValueNumber<int> large(2147483000, -2147483647 - 1, 2147483647);
  // 30000 + 32000 does not fit into 16 bits. The sum must be limited in a wider type, or it would
  // wrap to a negative number. The next line does the same to int.
  small.Step(32000);
  large.Step(2147483647, 31);
  EXPECT_EQ(small.Get(), 32767);
  EXPECT_EQ(large.Get(), 2147483647);
}

TEST(ValueNumber, NeverStoresNaN) {
  const double nan = std::nan("");
  ZValueNumber<double> number(0.5, 0, 1);
  // A range from 0 is the hard case for a logarithmic scale, since 0 has no finite logarithm.
  ZValueFrequency frequency(1000), fromZero(100, 0, 20000);
  ZValueFrequencyLog logarithm(2);
  for (ZValueNumber<double>* value :
       std::initializer_list<ZValueNumber<double>*>{&number, &frequency, &fromZero, &logarithm}) {
    const double before = value->Get();
    value->Set(nan);
    value->SetNormalized(nan);
    // NaN fails every comparison, so limiting alone might let it through. The value has to refuse
    // it and keep the old number.
    EXPECT_EQ(value->Get(), before);
    for (double position : {0.0, 1e-9, 1.0}) {
      value->SetNormalized(position);
      EXPECT_TRUE(std::isfinite(value->Get()));
      // Reading the position back shows that the low end really is reached, and not replaced by
      // some finite but distant number.
      EXPECT_NEAR(value->GetNormalized(), position, 1e-6);
    }
  }
  ZValuePercentsF narrow(0.5f);
  narrow.FromText("1e300");  // more than a float holds
  EXPECT_TRUE(std::isfinite(narrow.Get()));
  for (const char* text : {"0", "-5", "Hz"}) {
    // Set again each time, so that a rejected text can be recognized by the 2 that remains.
    logarithm.Set(2);
    logarithm.SetFromText(text);
    EXPECT_EQ(logarithm.Get(), 2) << text;
  }
}

TEST(Value, RoundTripsThroughXML) {
  ZXMLItem item;
  const auto stored = [&](const ZValue& value) {
    value.Save(item);
    // Save uses the value's name as the attribute, so calls with the same name overwrite each
    // other in the shared item.
    return item.GetAttribute(value.name).ToUTF8();
  };
  ZValueNumber<double> number(0.1, 0, 1);
  EXPECT_EQ(stored(number), "0.1");
  // A float is stored with six decimals, a double with as few digits as it needs.
  EXPECT_EQ(stored(ZValuePercentsF(0.1f)), "0.100000");
  EXPECT_EQ(stored(ZValueNumber<int>(-7, -10, 10)), "-7");
  // The digits of 2^60 are written as an integer, with no exponent and no rounding.
  EXPECT_EQ(stored(ZValueNumber<int64_t>(int64_t{1} << 60, 0, int64_t{1} << 62)), "1152921504606846976");
  EXPECT_EQ(stored(ZValueEnum<Direction>(Direction::UpOnly)), "Up only");
  // Not the text for users.
  number.textConverter = {[] { return ZString("Auto"); }, [](const ZString&) {}};
  EXPECT_EQ(stored(number), "0.1");

  const struct {
    const char* text;
    double value;
  } cases[] = {{"0.25", 0.25}, {"5", 5}, {"rubbish", 0.5}, {"", 0.5}, {nullptr, 0.1}};
  for (const auto& c : cases) {
    number.Set(0.5);
    if (c.text)
      item.SetAttribute("value", c.text);
    else
      item.RemoveAttribute("value");
    number.Load(item);
    EXPECT_EQ(number.Get(), c.value) << (c.text ? c.text : "no attribute");
  }
}

TEST(Value, ReadsItsDefinition) {
  ZXMLItem item;
  item.SetAttribute("id", "Depth");
  item.SetAttribute("max", "50");
  item.SetAttribute("value", "20");
  item.SetAttribute("inc", "4");
  item.SetAttribute("format", "{0.1} x");
  ZValueNumber<double> number(0, 0, 100);
  number.LoadDefinition(item);
  EXPECT_EQ(number.name, "Depth");
  EXPECT_EQ(number.GetText(), "20.0 x");
  // Without a "default" attribute the loaded value becomes the default as well. Adding one below
  // separates the two.
  EXPECT_EQ(number.defaultValue, 20);
  // The "inc" attribute limits the largest step, too.
  EXPECT_EQ(number.maximumIncrement, 4);
  item.SetAttribute("default", "10");
  number.LoadDefinition(item);
  EXPECT_EQ(number.Get(), 20);
  EXPECT_EQ(number.defaultValue, 10);

  // The item is used again, so its number and default are replaced by names. These are matched
  // without regard to case.
  item.SetAttribute("value", "Interval");
  item.SetAttribute("default", "down only");
  ZValueEnum<Direction> mode;
  mode.LoadDefinition(item);
  EXPECT_EQ(mode.GetText(), "Interval");
  EXPECT_TRUE(mode.SetToDefault());
  EXPECT_EQ(mode.GetText(), "Down only");
}

TEST(Value, AsksItsConverterForTexts) {
  double seconds = 0;
  ZValueNumber<double> value(&seconds, 0, 1);
  // The converter writes straight to the variable and so bypasses the range: "5000" makes it 5
  // seconds, and the value must correct that to 1 afterwards.
  value.textConverter = {[&] { return seconds == 0 ? ZString("Auto") : FormatTimeMS(seconds); },
                         [&](const ZString& text) { seconds = *ReadTimeMS(text); }};
  EXPECT_EQ(value.GetDisplayText(), "Auto");
  EXPECT_EQ(value.GetDisplayText(), "Auto");
  EXPECT_TRUE(value.SetFromText("5000"));
  EXPECT_EQ(seconds, 1);  // held to the range all the same
}

// Whatever text a value shows, typing it again changes nothing that users could see, and so do common ways to write it.
TEST(UnitValue, ReadsBackWhatItShows) {
  ZValuePercents percents;
  ZValuePercentsF percentsF;
  ZValueDegreesFrom01 degrees;
  ZValueFrequency frequency;
  ZValueFrequencyLog frequencyLog;
  ZValueFrequencyLinear frequencyLinear;
  ZValueVolume volume;
  ZValueVolumeSqr volumeSqr;
  ZValueGain gain(3, -9, 9), ratio(1, 1, 100);
  ZValueTimeMS time;
  ZValueMIDINote note;
  ZValue2Pow power(2, 0, 12);
  ZValuePan pan;
  ZValuePitch pitch;
  ZValueStepDouble step;
  ZValueStepPercents stepPercents(1, 0.8, 2, 0.1);
  ZValueNumber<int> offset(0, -100, 100);
  ZValueEnum<Direction> mode;
  // Formats have to be set before the loop, since its first check reads the text of the default.
  gain.format = "{+0.2} dB";
  ratio.format = "1:{0.1}";
  power.format = "{0}x";
  offset.format = "{+0}";
  const struct {
    ZValue& value;
    const char* shown;  // at the default
    const char* typed;  // another value, as people write it
    // What the value makes of the typed text after limits and grid: 1e9 Hz stops at 20 kHz, 127%
    // moves to 130% on a grid of 10%, and 1000 falls to the lower power of two, 512.
    const char* result;
  } cases[] = {{percents, "0.00%", "12,5", "12.5%"},
               {percentsF, "0.00%", "50", "50.0%"},
               {degrees, "0° (0%)", "90", "90° (25.0%)"},
               {frequency, "1000 Hz", "12.5k", "12.5 kHz"},
               {frequencyLog, "100 Hz", "2 kHz", "2000 Hz"},
               {frequencyLinear, "1000 Hz", "1e9", "20.0 kHz"},
               {volume, "0.00 dB", "-inf", "silence"},
               {volumeSqr, "0.00 dB", "-6", "-6.00 dB"},
               {gain, "+3.00 dB", "-1.5db", "-1.50 dB"},
               {ratio, "1:1.0", "4", "1:4.0"},
               {time, "1000 ms", "0.25 s", "250 ms"},
               {note, "C4", "bb5", "A#5"},
               {power, "4x", " 1000", "512x"},
               {pan, "center", "L30", "30% left"},
               {pitch, "+1.00", "2", "+2.00"},
               {step, "0.0000", "0.375", "0.3800"},
               {stepPercents, "100.0%", "127%", "130.0%"},
               {offset, "0", "+5", "+5"},
               {mode, "Up and down", "down ONLY", "Down only"}};
  for (const auto& c : cases) {
    // Has to come first, as the lines after it change the value for good.
    EXPECT_EQ(c.value.GetText().ToUTF8(), c.shown);
    EXPECT_TRUE(c.value.SetFromText(c.typed)) << c.typed;
    EXPECT_EQ(c.value.GetText().ToUTF8(), c.result) << c.typed;
    for (int i = 0; i <= 200; i++) {
      c.value.SetNormalized(i / 200.0);
      const double position = c.value.GetNormalized();
      c.value.SetFromText(c.value.GetText());
      // The text may be coarser than the number, so typing it once can move the position a little.
      EXPECT_NEAR(c.value.GetNormalized(), position, 0.013) << c.value.GetText().ToUTF8();
      const ZString text = c.value.GetText();
      c.value.SetFromText(text);
      // After that first round the text must be stable: typing it again gives exactly the same
      // text.
      EXPECT_EQ(c.value.GetText(), text) << text.ToUTF8();
    }
  }
}

TEST(UnitValue, FrequencyScaleIsLogarithmic) {
  // The geometric middle of 20 and 20000: the square root of 400000. A linear scale would put it
  // near 0.03.
  ZValueFrequency frequency(632.4555320336759);
  EXPECT_NEAR(frequency.GetNormalized(), 0.5, 1e-12);
  EXPECT_EQ(frequency.GetTextOf(0.5), "632 Hz");
  frequency.Increment(100);
  // An increment is a thousandth of the scale, so 100 of them are a tenth, and the frequency grows
  // by the factor 1000^0.1, about 2.
  EXPECT_NEAR(frequency.Get(), 632.4555320336759 * std::pow(1000, 0.1), 1e-6);
  // With no width the scale cannot be divided by, so the position is fixed at 1.
  EXPECT_EQ(ZValueFrequency(50, 50, 50).GetNormalized(), 1);
}

TEST(UnitValue, QuantizesToItsGrid) {
  ZValueStepDouble value(0, 0, 1.1, 0.25);
  // Halves go up: 0.375 / 0.25 = 1.5 leads to step 2, which is 0.5. The maximum 1.1 may be reached
  // although it is not a multiple of 0.25.
  const double cases[][2] = {{0.37, 0.25}, {0.375, 0.5}, {5, 1.1}, {-1, 0}};
  for (const auto& [set, held] : cases) {
    value.Set(set);
    EXPECT_EQ(value.Get(), held) << set;
  }
  // A step size of 0 turns the grid off and must not be divided by.
  value.stepSize = 0;
  value.Set(0.37);
  EXPECT_EQ(value.Get(), 0.37);

  ZValueStepPercents scale(1, 0.8, 2, 0.1);  // its increment is finer than that
  // A move smaller than half a step would be rounded back to where it began, so any real move has
  // to reach at least the next step.
  EXPECT_TRUE(scale.Increment(4));
  EXPECT_EQ(scale.GetText(), "110.0%");
  EXPECT_TRUE(scale.Step(-1));
  EXPECT_EQ(scale.GetText(), "100.0%");
  EXPECT_FALSE(scale.Increment(0));
  scale.Set(2);
  EXPECT_FALSE(scale.Step(1));
}

TEST(UnitValue, NamesEveryNoteOfItsMenu) {
  ZValueMIDINote note(60);
  EXPECT_EQ(note.GetStepText(0), "C0");
  EXPECT_EQ(note.GetStepText(127), "G10");
  EXPECT_EQ(note.GetStepText(128), "");
  // A position gives the plain number, whereas the step texts above give names.
  EXPECT_EQ(note.GetTextOf(1), "127");
}

TEST(ValueScale, SkewGivesTheLowEndMoreResolution) {
  ZValueNumber<double> value(0.25, 0, 1);
  value.name = "Release";
  ZValueScale square(value, ZValueCurve::Square);
  // The scale shows the square root of the inner position, sqrt(0.25) = 0.5, and setting squares
  // it again.
  EXPECT_EQ(square.GetNormalized(), 0.5);
  square.SetNormalized(0.2);
  EXPECT_NEAR(value.Get(), 0.04, 1e-15);
  // Increments are added to the curved position and not to the number: 0.2 + 10 * 0.001 = 0.21,
  // then squared.
  square.Increment(10);
  EXPECT_NEAR(value.Get(), 0.21 * 0.21, 1e-15);

  // Here the scale takes ownership of the inner value, while the one above refers to a value that
  // must outlive it.
  ZValueScale fourth(std::make_unique<ZValueNumber<int>>(5, 0, 10), ZValueCurve::FourthPower);
  // 0.5^4 * 10 = 0.625, which rounds to 1.
  EXPECT_EQ(fourth.GetTextOf(0.5), "1");
  EXPECT_EQ(fourth.GetStepText(4), "4");  // steps are even
  ZXMLItem item;
  // Saving goes through to the inner value, so the attribute has its name.
  square.Save(item);
  EXPECT_TRUE(item.HasAttribute("Release"));
}

TEST(ValueList, ChoosesFromItsNames) {
  constexpr const char* channels[] = {"All", "1", "2", "3", "4"};
  int channel = 7;
  ZValueList value(&channel, ZEnumNames(channels));
  // Five names allow 0 to 4, so the 7 is corrected in the caller's variable during construction.
  EXPECT_EQ(channel, 4);
  EXPECT_EQ(value.GetNormalized(), 1);
  EXPECT_TRUE(value.SetFromText("all"));
  EXPECT_EQ(channel, 0);
  for (const char* unknown : {"17", ""}) {
    channel = 2;
    EXPECT_FALSE(value.SetFromText(unknown));
    EXPECT_EQ(channel, 2);
  }
  const struct {
    double position;
    int value;
  } positions[] = {{0.62, 2}, {0.63, 3}, {-5, 0}, {1e300, 4}, {std::nan(""), 0}};
  for (const auto& c : positions) {
    value.SetNormalized(c.position);
    EXPECT_EQ(channel, c.value) << c.position;
  }
  EXPECT_TRUE(value.Step(3));
  // Starting from 3, adding this much would overflow an int, so the step must be limited before
  // the addition.
  EXPECT_TRUE(value.Step(2147483647));
  EXPECT_FALSE(value.Step(1));
  value.SetStepOf(99);
  EXPECT_EQ(value.GetText(), "4");

  ZStringList names;
  // The list is referred to and not copied, so names added later become choices. Until then the
  // value has no text, and its position is 0 instead of a division by zero.
  ZValueList list(3, names);
  EXPECT_EQ(list.GetText(), "");
  EXPECT_EQ(list.GetNormalized(), 0);
  names.Add("Pedal");
  names.Add("Wheel");
  EXPECT_EQ(list.GetTextOf(1), "Wheel");
  EXPECT_TRUE(list.SetFromText("wheel"));

  // Somebody else has changed the variable behind the value's back.
  ZXMLItem item;
  item.SetAttribute("value", "nobody's name");
  channel = 99;
  value.Load(item);
  // The unknown name chooses nothing, but loading still brings the 99 back into the range.
  EXPECT_EQ(channel, 4);
  channel = 99;
  // Returns false because the text was not accepted, even though the variable is corrected to 4 on
  // the way.
  EXPECT_FALSE(value.SetFromText("nobody's name"));
  EXPECT_EQ(channel, 4);
}

}  // namespace
