#include "core/values/enum_catalogue.h"

#include "core/base/exception.h"
#include "core/values/system_enums.h"
#include "gfx/drawing_enums.h"
#include "gfx/style_enums.h"
#include "gui/base/control_enums.h"
#include "gui/styledtext/size_text.h"

namespace {

/// Every name finds its own value in any case, so no name stands twice; the last enumerator has the last name.
template <class E>
void ExpectNames(E last) {
  const ZEnumNames& names = NamesOf(E());
  ASSERT_EQ(names.Count(), static_cast<int>(last) + 1) << EnumText(last).ToUTF8();
  for (int i = 0; i < names.Count(); i++) {
    const ZString name = EnumText(static_cast<E>(i));
    EXPECT_EQ(ParseEnum<E>(name), static_cast<E>(i)) << name.ToUTF8();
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
  ExpectNames(ZStyleMetric::WindowBorderSizeY);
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
  ExpectNames(static_cast<ZLocale::Language>(141));
  ExpectNames(static_cast<ZLocale::Country>(240));
}

TEST(EnumCatalogue, FallsBackOrRefusesUnknownNames) {
  for (const char* name : {"", "unheard of"}) {
    EXPECT_EQ(ParseEnum<ZLFOMode>(name), ZLFOMode::Normal);
    EXPECT_EQ(ParseEnum<ZSpectralAnalyzerChannelMode>(name), ZSpectralAnalyzerChannelMode::Mix);
    EXPECT_EQ(ParseEnum<ZAttackReleaseMode>(name), ZAttackReleaseMode::Fast);
    EXPECT_EQ(ParseEnum<ZDynamicBandEqShape>(name), ZDynamicBandEqShape::Squared);
  }
  EXPECT_EQ(ParseEnum<ZColorOp>(""), ZColorOp::Alphablend);
  EXPECT_EQ(ParseEnum<ZAlignment>(""), ZAlignment::CenterCenter);

  const auto refusal = [](auto parse) -> std::string {
    try {
      parse();
    } catch (const ZException& exception) {
      return exception.message.ToUTF8();
    }
    return "none";
  };
  EXPECT_EQ(refusal([] { ParseEnum<ZColorOp>("Multiply"); }), "Invalid ZColorOp identifier to parse (Multiply).");
  EXPECT_EQ(refusal([] { ParseEnum<ZAlignment>("center"); }), "Invalid ZAlignment identifier to parse (center).");
  EXPECT_EQ(refusal([] { ParseEnum<ZBitmapFill>("x"); }), "Invalid ZBitmapFill identifier to parse (x).");
  EXPECT_EQ(refusal([] { ParseEnum<ZLayoutCornerTarget>(""); }), "Invalid target for corner layout.");
}

TEST(EnumCatalogue, ReadsSizeTexts) {
  using Kind = ZSizeText::Kind;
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

}  // namespace
