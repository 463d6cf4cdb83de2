/*
 * Checks the conversion between stored numbers and the texts that users see and type. Each unit is
 * a pair of functions, format and read, where read returns nothing if the text has no meaning.
 * Fixed tables cover both directions, then a sweep over each range proves that the two agree
 * within the precision of the text. Pitch names for frequencies are tested separately, since they
 * count octaves differently from notes.
 */
#include "core/values/unit_text.h"

namespace {

struct Shown {
  double value;
  const char* text;
};

void ExpectTexts(const ZUnit& unit, std::initializer_list<Shown> cases) {
  for (const Shown& c : cases) EXPECT_EQ(unit.format(c.value).ToUTF8(), c.text) << c.value;
}

TEST(UnitText, ShowsNumbersInTheirUnit) {
  // The number of decimals is chosen before rounding: 0.00999 lies below one percent and keeps
  // two, giving "1.00%", while 0.01 gets one.
  ExpectTexts(PercentsUnit,
              {{0.5, "50.0%"}, {0, "0.00%"}, {0.005, "0.50%"}, {0.00999, "1.00%"}, {0.01, "1.0%"}, {-0.25, "-25.0%"}});
  // Decibels are 20 * log10(value), so 0.5 gives -6.02. A result that rounds to zero must not keep
  // its minus sign, as with 0.9999.
  ExpectTexts(VolumeUnit, {{1, "0.00 dB"},
                           {0.9999, "0.00 dB"},
                           {0.5, "-6.02 dB"},
                           {0.1, "-20.0 dB"},
                           {1e-49, "-980.0 dB"},
                           {0, "silence"}});
  // The square doubles the decibels: 0.1 gives 40 * log10(0.1) = -40.
  ExpectTexts(VolumeSqrUnit, {{1, "0.00 dB"}, {0.1, "-40.0 dB"}});
  // The unit is also chosen before rounding, so 9999.5 becomes "10000 Hz" and not "10.0 kHz".
  ExpectTexts(FrequencyUnit, {{0.000001, "0 Hz"},
                              {0.5, "0.5000 Hz"},
                              {5, "5.00 Hz"},
                              {-5, "-5.00 Hz"},
                              {99.96, "100.0 Hz"},
                              {440.5, "441 Hz"},
                              {9999.5, "10000 Hz"},
                              {10000, "10.0 kHz"},
                              {12500, "12.5 kHz"}});
  // The stored number is the base 10 logarithm of the frequency: 10^2 = 100 Hz.
  ExpectTexts(LogFrequencyUnit, {{2, "100 Hz"}, {4, "10.0 kHz"}});
  ExpectTexts(
      TimeMSUnit,
      {{0, "0 ms"}, {0.00005, "0.050 ms"}, {0.0005, "0.50 ms"}, {0.0099, "9.9 ms"}, {0.01, "10 ms"}, {0.5, "500 ms"}});
  // In binary 0.29 * 100 is slightly less than 29, so cutting off the fraction would show 28%.
  ExpectTexts(PanUnit,
              {{0, "center"}, {-0.5, "50% left"}, {1, "100% right"}, {0.004, "0% right"}, {0.29, "29% right"}});
  ExpectTexts(DegreesUnit, {{0, "0° (0%)"}, {0.25, "90° (25.0%)"}, {1, "360° (100.0%)"}});
  // Octaves start at note 0 = C0, which makes 60 a C5. FormatPitch puts the same middle C, about
  // 261.63 Hz, at C4.
  ExpectTexts(NoteUnit, {{0, "C0"}, {60, "C5"}, {61, "C#5"}, {127, "G10"}, {-1, ""}});
  EXPECT_EQ(FormatFrequencyWithSeparator(12500, "<p>"), "12.5<p>kHz");
  EXPECT_EQ(FormatLogFrequencyWithSeparator(2, ""), "100Hz");
}

TEST(UnitText, ReadsWhatPeopleType) {
  const struct {
    const char* name;
    const ZUnit& unit;
    // Comma and point both mark decimals, and the typographic minus and the no-break space are
    // accepted. Without a unit the displayed one applies, so "250" is 250 ms. A side named in
    // words does not turn the sign twice: "-30% left" is still -0.3. Words without a number may
    // carry a value, as "left" does with -1.
    std::initializer_list<Shown> texts;
  } units[] = {
      {"percents", PercentsUnit, {{0.5, "50"}, {0.5, " 50 %"}, {0.125, "12,5%"}, {-0.25, "-25%"}, {0, "abc"}, {0, ""}}},
      {"volume",
       VolumeUnit,
       {{1, "0"}, {0.1, "-20 dB"}, {0.1, "-20db"}, {0.1, "\u221220 dB"}, {10, "+20"}, {0, "Silence"}, {0, "-inf dB"}}},
      {"frequency",
       FrequencyUnit,
       {{440, "440"},
        {2000, "2 kHz"},
        {2500, "2.5K"},
        {12500, "12,5 khz"},
        {2000, "2\u00A0kHz"},
        {1000, "1e3 Hz"},
        {0.5, ".5"},
        {5, "5. Hz"},
        {440, "A4"},
        {220, " a3"},
        {0, "Hz"}}},
      {"logarithm", LogFrequencyUnit, {{2, "100"}, {4, "10k"}}},
      {"time", TimeMSUnit, {{0.25, "250 ms"}, {0.25, "250"}, {1.5, "1.5 s"}, {2, "2sec"}}},
      {"pan",
       PanUnit,
       {{0.3, "30"},
        {-0.3, "-30"},
        {-0.3, "30 left"},
        {-0.3, "L30"},
        {0.3, "30%R"},
        {-0.3, "-30% left"},
        {-1, "left"},
        {0, "centre"}}},
      {"degrees", DegreesUnit, {{0.25, "90"}, {0.25, "25%"}}},
      {"note", NoteUnit, {{60, "60"}, {60, "c5"}, {70, "Bb5"}, {70, "A#5"}, {-12, "C-1"}}},
  };
  for (const auto& c : units)
    for (const Shown& typed : c.texts) {
      const std::optional<double> value = c.unit.read(ZString::FromUTF8(typed.text));
      // Must stop here on failure, because the next line dereferences the optional.
      ASSERT_TRUE(value) << c.name << ": " << typed.text;
      EXPECT_NEAR(*value, typed.value, 1e-12) << c.name << ": " << typed.text;
    }
  // Zero and negative frequencies have no logarithm, so there is nothing to return, unlike the 0
  // that the plain frequency gives for "Hz".
  EXPECT_FALSE(ReadLogFrequency("0"));
  EXPECT_FALSE(ReadLogFrequency("-5"));
  EXPECT_FALSE(ReadNote("h5"));
}

// A text may be coarser than the number behind it, but never means another one.
TEST(UnitText, ReadsBackEveryTextThatItShows) {
  const struct {
    const char* name;
    const ZUnit& unit;
    double from, to;
    // The largest error that the text may cause, often half of its last digit: above 10 kHz one
    // decimal means steps of 100 Hz, so 50.
    double coarseness;
  } units[] = {{"percents", PercentsUnit, -1, 2, 0.0005},
               {"volume", VolumeUnit, 0, 4, 0.024},
               {"square", VolumeSqrUnit, 0, 2, 0.012},
               {"frequency", FrequencyUnit, 0, 30000, 50},
               {"low frequency", FrequencyUnit, 0, 120, 0.5},
               {"logarithm", LogFrequencyUnit, -1, 4.5, 0.003},
               {"time", TimeMSUnit, 0, 3, 0.0005},
               {"short time", TimeMSUnit, 0, 0.01, 0.00005},
               {"pan", PanUnit, -1, 1, 0.01},
               {"degrees", DegreesUnit, 0, 1, 0.0014},
               {"note", NoteUnit, 0, 127, 1}};
  for (const auto& c : units)
    for (int i = 0; i <= 3000; i++) {
      const double value = c.from + (c.to - c.from) * i / 3000;
      const ZString text = c.unit.format(value);
      const std::optional<double> read = c.unit.read(text);
      ASSERT_TRUE(read) << c.name << ": " << text.ToUTF8();
      // The small factor leaves room for values that lie exactly between two texts.
      EXPECT_NEAR(*read, value, c.coarseness * 1.0001) << c.name << ": " << text.ToUTF8();
      // The first reading may lose digits, but a second round must not, or a value would drift
      // each time it is shown and confirmed.
      EXPECT_NEAR(*c.unit.read(c.unit.format(*read)), *read, 1e-9 + std::abs(*read) * 1e-9)
          << c.name << ": " << text.ToUTF8();
    }
}

TEST(UnitText, NamesPitches) {
  const struct {
    // Names come from the nearest semitone of 69 + 12 * log2(hertz / 440). For 15 Hz that is about
    // 10.51, so note 11, B-1, 49 cents below it. Zero, negative and infinite frequencies have no
    // pitch.
    double hertz;
    const char* pitch;
    const char* name;
  } cases[] = {{440, "A4 (0 cents)", "A4"},
               {1000, "B5 (+21 cents)", "B5"},
               {261.6256, "C4 (0 cents)", "C4"},
               {27.5, "A0 (0 cents)", "A0"},
               {15, "B-1 (-49 cents)", "B-1"},
               {0, "", ""},
               {-440, "", ""},
               {std::numeric_limits<double>::infinity(), "", ""}};
  for (const auto& c : cases) {
    EXPECT_EQ(FormatPitch(c.hertz).ToUTF8(), c.pitch);
    EXPECT_EQ(FormatNoteName(c.hertz).ToUTF8(), c.name);
  }
}

}  // namespace
