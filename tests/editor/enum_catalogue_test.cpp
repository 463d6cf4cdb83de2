/*
 * Checks the conversions between enum values and their texts. One helper walks a whole enum
 * through its name table, out to text and back, and the first test calls it with the last
 * enumerator of one enum after another. The other tests fix what becomes of texts that name no
 * value, how layout sizes are read, and how curves, filters and signal shapes are worded. They
 * share no state, so their order does not matter.
 */
#include "core/values/enum_catalogue.h"

#include "core/base/exception.h"
#include "core/values/system_enums.h"
#include "dsp/analysis/advanced_analyzer.h"
#include "dsp/generator/shape_position.h"
#include "dsp/generator/signal_generator.h"
#include "dsp/levels/level_follower.h"
#include "gfx/drawing_enums.h"
#include "gfx/style_enums.h"
#include "gui/base/control_enums.h"
#include "gui/styledtext/size_text.h"
#include "plugin/adapter/controllers.h"
#include "plugin/adapter/multiparameter.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/base/configuration.h"
#include "plugin/equalizer/band_types.h"
#include "plugin/modulators/modulator.h"
#include "product/auto_eq_fit.h"

namespace {

/// Every name finds its own value in any case, so no name stands twice; the last enumerator has the last name.
template <class E>
void ExpectNames(E last) {
  const ZEnumNames& names = NamesOf(E());
  // The count ties the table to the enum: with a last value of 3 it must hold 4 names, for 0 to 3.
  // When an enumerator is added at the end, the call below has to name the new one. A failed
  // ASSERT leaves this helper alone, so the calls after it still run.
  ASSERT_EQ(names.Count(), static_cast<int>(last) + 1) << EnumText(last).ToUTF8();
  for (int i = 0; i < names.Count(); i++) {
    const ZString name = EnumText(static_cast<E>(i));
    EXPECT_EQ(ParseEnum<E>(name), static_cast<E>(i)) << name.ToUTF8();
    // Parsing must ignore case; two names that differ in case alone would collide here, and one of
    // them would come back as the other's value.
    EXPECT_EQ(ParseEnum<E>(name.ToUpper()), static_cast<E>(i)) << name.ToUTF8();
  }
}

TEST(EnumCatalogue, NamesEveryValue) {
  ExpectNames(ZAudioFilters::FilterType::Notch);
  ExpectNames(ZAudioFilters::LowPassType::LP120);
  ExpectNames(ZAudioFilters::HighPassType::HP120);
  ExpectNames(ZDynamicEqProcessorFilters::FilterType::AllPass);
  ExpectNames(ZSignalWindowType::Kaiser);
  ExpectNames(ZAttackReleaseMode::CustomLogarithmic);
  ExpectNames(ZReleaseTimeMode::Opto);
  ExpectNames(ZSignalGeneratorMode::Harmonics);
  ExpectNames(ZSignalGeneratorShape::Mess);
  ExpectNames(ZEnvelopePointType::Sines);
  ExpectNames(ZEnvelopeSmoothingType::Mode2);
  ExpectNames(ZEditorMode::Buttons);
  ExpectNames(ZRangeMode::Interval);
  ExpectNames(ZLFOFollowerMode::Direct);
  ExpectNames(ZLFOEnvelopeMode::Audio);
  ExpectNames(ZLFOMode::Pitch);
  ExpectNames(ZMultiParameterMode::Banks);
  ExpectNames(ZMultiParameterValueMode::ByFirstParameter);
  ExpectNames(ZNoteControllerMode::SwitchAllOctaves);
  ExpectNames(ZChannelMode::Surround);
  ExpectNames(ZSpectralAnalyzerChannelMode::LeftAndRight);
  ExpectNames(ZFAAlgorithm::Optimized);
  ExpectNames(ZDynamicBandEqMode::EntireSpectrum);
  ExpectNames(ZDynamicBandEqShape::Logarithmic);

  ExpectNames(ZStdIcon::Phone);
  ExpectNames(ZStdBitmap::Exclamation);
  ExpectNames(ZStdCursor::Hollow);
  ExpectNames(ZStdFont::Large4);
  ExpectNames(ZStdColor::Blue);
  ExpectNames(ZStyleMetric::ValueBorderX);
  ExpectNames(ZControlType::MenuBar);
  ExpectNames(ZCaptionType::Large);
  ExpectNames(ZModalValue::No);
  ExpectNames(ZCheckBoxState::Grayed);
  ExpectNames(ZHorizontalObjectLayout::Right);
  ExpectNames(ZVerticalObjectLayout::Bottom);
  ExpectNames(ZAlignment::RightBottom);
  ExpectNames(ZLayoutCornerTarget::Bottom);
  ExpectNames(ZBitmapFill::Pattern);
  ExpectNames(ZColorOp::AddAndOverflow);
  ExpectNames(ZThread::Priority::Critical);
  // The number is the last value itself, so the table must hold 142 names, and the one for
  // countries 241. Both numbers have to grow with their enums.
  ExpectNames(static_cast<ZLocale::Language>(141));
  ExpectNames(static_cast<ZLocale::Country>(240));
}

TEST(EnumCatalogue, FallsBackOrRefusesUnknownNames) {
  // These enums take an empty and an unknown name alike and answer with a default instead of
  // throwing.
  for (const char* name : {"", "unheard of"}) {
    EXPECT_EQ(ParseEnum<ZLFOMode>(name), ZLFOMode::Normal);
    EXPECT_EQ(ParseEnum<ZSpectralAnalyzerChannelMode>(name), ZSpectralAnalyzerChannelMode::Mix);
    EXPECT_EQ(ParseEnum<ZAttackReleaseMode>(name), ZAttackReleaseMode::Fast);
    EXPECT_EQ(ParseEnum<ZDynamicBandEqShape>(name), ZDynamicBandEqShape::Squared);
  }
  // These two accept an empty name as their default, yet throw for an unknown one, as the refusals
  // below show.
  EXPECT_EQ(ParseEnum<ZColorOp>(""), ZColorOp::Alphablend);
  EXPECT_EQ(ParseEnum<ZAlignment>(""), ZAlignment::CenterCenter);

  // Turns the outcome of a parse into text: the message of the exception, or "none" if nothing was
  // thrown. The stated return type lets both returns become a std::string.
  const auto refusal = [](auto parse) -> std::string {
    try {
      parse();
    } catch (const ZException& exception) {
      return exception.message.ToUTF8();
    }
    return "none";
  };
  EXPECT_EQ(refusal([] { ParseEnum<ZColorOp>("Multiply"); }), "Invalid ZColorOp identifier to parse (Multiply).");
  // Part of a name is not enough, though CenterCenter begins with it.
  EXPECT_EQ(refusal([] { ParseEnum<ZAlignment>("center"); }), "Invalid ZAlignment identifier to parse (center).");
  EXPECT_EQ(refusal([] { ParseEnum<ZBitmapFill>("x"); }), "Invalid ZBitmapFill identifier to parse (x).");
  // Here even the empty name is refused, and with a message of its own.
  EXPECT_EQ(refusal([] { ParseEnum<ZLayoutCornerTarget>(""); }), "Invalid target for corner layout.");
}

TEST(EnumCatalogue, ReadsSizeTexts) {
  using Kind = ZSizeText::Kind;
  // Rows that name no metric expect DefLayoutSpace. Digits are read up to the first other
  // character, so "5%0" is 5 percent. A minus sign does not start a number, which makes "-5" an
  // unknown metric name with value 0, and a number too large for an int stops at 0x7FFFFFFF.
  const struct {
    const char* text;
    Kind kind;
    int value;
    ZStyleMetric metric = ZStyleMetric::DefLayoutSpace;
  } cases[] = {{"", Kind::Pixels, 0},      {"120", Kind::Pixels, 120},
               {"12px", Kind::Pixels, 12}, {"50%", Kind::Percents, 50},
               {"5%0", Kind::Percents, 5}, {"menubarleftsize", Kind::Metric, 0, ZStyleMetric::MenuBarLeftSize},
               {"-5", Kind::Metric, 0},    {"99999999999", Kind::Pixels, 0x7FFFFFFF}};
  for (const auto& c : cases) {
    const ZSizeText size = ZSizeText::Parse(c.text);
    EXPECT_EQ(size.kind, c.kind) << c.text;
    EXPECT_EQ(size.value, c.value) << c.text;
    EXPECT_EQ(size.metric, c.metric) << c.text;
  }
}

TEST(EnumCatalogue, DescribesCurvesAndFilters) {
  using ZAudioFilters::FilterType;
  using BandType = DynamicBandType;
  EXPECT_EQ(FormatEnvelopePointShape(ZEnvelopePointType::Mode2, 0.255, 0), "26%");
  // The second parameter comes first in the text: 0.25 gives the 25%, 0.5 the 50%.
  EXPECT_EQ(FormatEnvelopePointShape(ZEnvelopePointType::Free1, 0.5, 0.25), "25% x 50%");
  EXPECT_EQ(FormatEnvelopePointShape(ZEnvelopePointType::Stairs, 0.1, 0), "1 stair");
  EXPECT_EQ(FormatEnvelopePointShape(ZEnvelopePointType::Saw, 0.5, 0), "16 teeth");
  EXPECT_EQ(FormatEnvelopePointShape(ZEnvelopePointType::Smooth1, 0.5, 0), "");

  // Each order adds 12 dB per octave, so order 2 reads 24; HighPass6 below states 6 at order 1.
  EXPECT_EQ(FormatFilterSlope(FilterType::LowPass, 2), "Low-pass (24 dB/oct)");
  EXPECT_EQ(FormatFilterSlope(FilterType::HighPass6, 1), "High-pass (6 dB/oct)");
  EXPECT_EQ(FormatFilterSlope(FilterType::Peak, 2), "Peak");
  EXPECT_EQ(FormatFilterTypeName(BandType::BandShelfOrderHO, 1), "Band-shelf B (12 dB/oct)");
  EXPECT_EQ(FormatFilterTypeName(BandType::LowShelfHO, 2), "Low-shelf");
  // The third argument replaces the space between the name and the bracket.
  EXPECT_EQ(FormatFilterTypeName(BandType::LowShelf, 2, "<p>"), "Low-shelf<p>(resonant)");
  EXPECT_EQ(FormatFilterTypeName(BandType::LowPass, 2), "Low-pass (resonant, 24 dB/oct)");
  EXPECT_EQ(FormatDynamicFilterTypeText(FilterKind::HighPassHO, 2), "High-pass");
  EXPECT_EQ(FormatDynamicFilterTypeText(FilterKind::BandPassHO, 3), "Band-pass (36 dB/oct)");
}

TEST(EnumCatalogue, ShapePositionsReadBackAsShown) {
  // The whole part of a position picks a shape and the fraction blends in the next one, rounded to
  // whole percents: 5.996 is 100% of the next shape, 5.004 is 0% of it. Positions beyond either
  // end stop at the first or last shape. When typed, a single share is enough, as the rest goes to
  // the next shape.
  const struct {
    double position;
    const char* text;
  } shown[] = {{5, "Sine"},          {5.25, "75% Sine, 25% Harmonics"},
               {5.996, "Harmonics"}, {5.004, "Sine"},
               {-1, "Exponencial"},  {14.999, "Mess"},
               {99, "Mess"}},
    typed[] = {{5.25, "5.25"}, {5, "sine"}, {5.25, "75% sine"}};
  for (const auto& c : shown) EXPECT_EQ(FormatSignalGeneratorShape(c.position), c.text);
  for (const auto& c : typed) EXPECT_EQ(ReadSignalGeneratorShape(c.text), c.position) << c.text;
  EXPECT_FALSE(ReadSignalGeneratorShape("square"));

  ZValueSignalGeneratorShape value;
  // The value runs from 0 to 1 over 15 steps, so a third is position 5.
  EXPECT_EQ(value.GetTextOf(1.0 / 3), "Sine");
  // Whole percents can be off by half a percent, which is 0.005 of a position; the rest of the
  // tolerance is for floating-point error.
  for (double position = 0; position <= 15; position += 0.013)
    EXPECT_NEAR(ReadSignalGeneratorShape(FormatSignalGeneratorShape(position)).value(), position, 0.00501);
}

}  // namespace
