/*
 * Defines how each field of a band is limited, stored and shown, as one constant table for dynamic
 * bands and a second one derived from it for plain bands. A row joins a pointer to the band's
 * member with its range, default, curve and unit. Text typed by a user goes through the unit's
 * reader, which gives a number, and Set then brings that number into the range before it reaches
 * the band. The readers can therefore be lenient about size. Rows are found by using the field's
 * enumerator as the index, so the order of the table is part of its meaning.
 */
#include "plugin/equalizer/band_fields.h"

#include <string_view>

#include "core/base/rounding.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/values/unit_text.h"
#include "plugin/equalizer/value_q.h"

namespace {

// Never empty, although it returns an optional: text without a number counts as 0. The units below
// rely on this when they dereference the result.
std::optional<double> ReadNumberOrZero(const ZString& text) {
  return ReadNumber(text).value_or(0);
}

// A negative index means that the name was not found. It becomes an empty result, because as a
// number it would be clamped to 0 and silently choose the first type.
std::optional<double> FoundIndex(int index) {
  return index < 0 ? std::nullopt : std::optional<double>(index);
}

// The value E() only selects the overload of NamesOf. As a function without parameters, this fits
// the `names` column of the table.
template <class E>
const ZEnumNames& Names() {
  return NamesOf(E());
}

// "Off" needs no test of its own: it holds no number and so reads as 0. A typed 1 also switches
// on.
constexpr ZUnit Switch{[](double value) -> ZString { return value >= 0.5 ? "On" : "Off"; },
                       [](const ZString& text) { return EqualNoCase(text, "On") ? 1.0 : ReadNumberOrZero(text); }};
constexpr ZUnit Decibels{[](double gain) { return Format("{+0.2} dB", gain); }, ReadNumberOrZero};
constexpr ZUnit Semitones{[](double semitones) { return Format("{0.02}", semitones); }, ReadNumberOrZero};
constexpr ZUnit Count{[](double count) { return ZString::FromInteger(RoundHalfUp(count)); }, ReadNumberOrZero};
// Both times start at 0, which is also their default and is shown as "Auto". Their curve gives
// short times more room: the middle of the release control is 10 s times 0.5 to the fourth power,
// or 625 ms.
constexpr ZUnit TimeOrAuto{FormatTimeOrAuto, ReadTimeMS};
// The band holds a width from 0 to 1, while users read and type a Q. Both directions have to
// convert, or typed text would not return the value that was shown.
constexpr ZUnit Width{FormatStandardQText,
                      [](const ZString& text) { return std::optional(WidthFromQ(*ReadNumberOrZero(text))); }};
// An order counts steps of 12 dB per octave, starting from 12 at 0. Order 5 shows 12 * (5 + 1) =
// 72 dB/oct, and a typed 72 gives 72 / 12 - 1 = 5. Text without a number gives -1, which Set
// raises to 0.
constexpr ZUnit Slope{[](double order) { return Format("{0} dB/oct", 12 * (RoundHalfUp(order) + 1)); },
                      [](const ZString& text) { return std::optional(*ReadNumberOrZero(text) / 12 - 1); }};
// The table of types is a template argument, so the functions need no capture and can stay plain
// constants. Dynamic and plain bands each get a unit of their own, with their own names.
template <const BandTypeTable& types>
constexpr ZUnit TypeName{[](double type) { return types.GetText(RoundHalfUp(type)); },
                         [](const ZString& text) { return FoundIndex(types.FindText(text)); }};
template <class E>
constexpr ZUnit EnumName{[](double value) { return EnumText(static_cast<E>(RoundHalfUp(value))); },
                         [](const ZString& text) { return std::optional<double>(Names<E>().Parse(text)); }};

using enum BandField;
using enum ZValueCurve;
using B = BandPoint;
using Mode = ZDynamicBandEqMode;
using Shape = ZDynamicBandEqShape;
constexpr double Lowest = B::LowestFrequency, Highest = B::HighestFrequency, Range = B::GainRange;
constexpr double Harmonics = B::MaximumHarmonics;
// The upper end of the Type row, so AllPass has to remain the last type. One added behind it would
// be clamped back to AllPass.
constexpr double LastType = static_cast<int>(DynamicBandType::AllPass);

// clang-format off
constexpr auto DynamicFields = std::to_array<BandFieldInfo>({
  // field                   key                          member                        from    to       default       text
  {Enabled,                  "enabled",                   &B::Enabled,                  0,      1,       1,            &Switch},
  {Frequency,                "x",                         &B::Frequency,                Lowest, Highest, 3,            &LogFrequencyUnit},  // each band has its own default: ZEqualizerBase::GetDefaultFrequency
  {Gain,                     "y",                         &B::Gain,                     -Range, Range,   0,            &Decibels},
  {Q,                        "q",                         &B::Q,                        0,      1,       DefaultWidth, &Width},
  {Type,                     "type",                      &B::Type,                     0,      LastType, 0,           &TypeName<DynamicBandTypes>, Linear, Names<DynamicBandType>},
  {HarmonicsDepth,           "Harmonics.Depth",           &B::HarmonicsDepth,           -1,     1,       0,            &PercentsUnit},
  {HarmonicsSemitones,       "Harmonics.Semitones",       &B::HarmonicsSemitones,       1,      48,      12,           &Semitones},
  {DynamicsDepth,            "Dynamics.Depth",            &B::DynamicsDepth,            -Range, Range,   0,            &Decibels},
  {DynamicsAttack,           "Dynamics.Attack",           &B::DynamicsAttack,           0,      1,       0,            &TimeOrAuto, FourthPower},
  {DynamicsRelease,          "Dynamics.Release",          &B::DynamicsRelease,          0,      10,      0,            &TimeOrAuto, FourthPower},
  {DynamicsThreshold,        "Dynamics.Threshold",        &B::DynamicsThreshold,        0,      1,       0,            &VolumeSqrUnit},
  {Order,                    "Order",                     &B::Order,                    0,      9,       5,            &Slope},
  {Left,                     "L",                         &B::Left,                     0,      1,       1,            &Switch},
  {Right,                    "R",                         &B::Right,                    0,      1,       1,            &Switch},
  {HarmonicsMaxCount,        "Harmonics.MaxCount",        &B::HarmonicsMaxCount,        0,      Harmonics, Harmonics,  &Count},
  {HarmonicsLinear,          "Harmonics.Linear",          &B::HarmonicsLinear,          0,      1,       0,            &Switch},
  {DynamicsEnabled,          "Dynamics.Enabled",          &B::DynamicsEnabled,          0,      1,       1,            &Switch},
  {DynamicsLevelGain,        "Dynamics.LevelGain",        &B::DynamicsLevelGain,        -Range, Range,   0,            &Decibels},
  {DynamicsLinkChannels,     "Dynamics.LinkChannels",     &B::DynamicsLinkChannels,     0,      1,       1,            &PercentsUnit},
  {DynamicsMode,             "Dynamics.Mode",             &B::DynamicsMode,             0,      2,       0,            &EnumName<Mode>, Linear, Names<Mode>},
  {DynamicsShape,            "Dynamics.Shape",            &B::DynamicsShape,            0,      2,       1,            &EnumName<Shape>, Linear, Names<Shape>},
  {DynamicsSideChain,        "Dynamics.SideChain",        &B::DynamicsSideChain,        0,      1,       0,            &Switch},
  {DynamicsBandPassEnabled,  "Dynamics.BandPassEnabled",  &B::DynamicsBandPassEnabled,  0,      1,       0,            &Switch},
  {DynamicsHighPass,         "Dynamics.HighPass",         &B::DynamicsHighPass,         Lowest, Highest, Lowest,       &LogFrequencyUnit},
  {DynamicsHighPassQ,        "Dynamics.HighPassQ",        &B::DynamicsHighPassQ,        0,      1,       DefaultWidth, &Width},
  {DynamicsLowPass,          "Dynamics.LowPass",          &B::DynamicsLowPass,          Lowest, Highest, Highest,      &LogFrequencyUnit},
  {DynamicsLowPassQ,         "Dynamics.LowPassQ",         &B::DynamicsLowPassQ,         0,      1,       DefaultWidth, &Width},
  {DynamicsGainShapeEnabled, "Dynamics.GainShapeEnabled", &B::DynamicsGainShapeEnabled, 0,      1,       0,            &Switch},
  {DynamicsGainShapeShift,   "Dynamics.GainShapeShift",   &B::DynamicsGainShapeShift,   -1,     1,       0,            &PercentsUnit},
  {DynamicsGainShapeScale,   "Dynamics.GainShapeScale",   &B::DynamicsGainShapeScale,   0,      4,       1,            &PercentsUnit},
});
// clang-format on

static_assert([] {
  // GetBandFieldInfo uses the enumerator as an index without searching. A row in the wrong place
  // would give a field the range and member of another one, so the build stops instead.
  for (size_t i = 0; i < DynamicFields.size(); i++)
    if (static_cast<size_t>(DynamicFields[i].field) != i) return false;
  // The loop can't notice rows that are missing at the end, so the last one is checked by name. A
  // field added at the end of BandField has to be named here too.
  return DynamicFields.back().field == DynamicsGainShapeScale;
}());

constexpr auto PlainFields = [] {
  // Starts from a full copy, including the dynamics rows that plain bands have no use for, so that
  // the same index finds the same field in both tables.
  auto fields = DynamicFields;
  BandFieldInfo& type = fields[static_cast<size_t>(Type)];
  // Range, text and names have to change together, because the same number stands for different
  // filters in the two lists of types.
  type.maximum = static_cast<int>(ZAudioFilters::FilterType::Notch);
  type.unit = &TypeName<GenericBandTypes>;
  type.names = Names<ZAudioFilters::FilterType>;
  // Plain bands start at 12 dB/oct, dynamic ones with order 5 at 72 dB/oct.
  fields[static_cast<size_t>(Order)].defaultValue = 0;
  return fields;
}();

}  // namespace

std::span<const BandFieldInfo> GetBandFields(bool dynamic) {
  // Both tables are constants of the same type that last as long as the program, so the span
  // refers to the table itself and callers may keep it.
  return dynamic ? DynamicFields : PlainFields;
}

bool BandFieldInfo::IsDynamics() const {
  // Decided by the key used in files: a new field for dynamic bands needs this prefix, with its
  // dot, to be recognized.
  return std::string_view(key).starts_with("Dynamics.");
}

double BandFieldInfo::Get(const BandPoint& band) const {
  // The variant knows whether the member is a double, an int or a bool; each is widened to double,
  // so a switch gives 0 or 1.
  return std::visit([&](auto pointer) -> double { return (band.*pointer).Get(); }, member);
}

void BandFieldInfo::Set(BandPoint& band, double value) const {
  // Has to come first: std::clamp lets NaN through, and converting it to an integer is undefined.
  if (std::isnan(value)) return;
  value = std::clamp(value, minimum, maximum);
  // A plain cast would turn a switch on for anything but 0, even for 0.3, and would cut 2.7 down
  // to 2. Rounded first, they become 0 and 3. The clamp before it also keeps the number small
  // enough for the cast.
  if (!IsContinuous()) value = RoundHalfUp(value);
  std::visit([&]<class T>(Member<T> pointer) { band.*pointer = static_cast<T>(value); }, member);
}

ZString FormatTimeOrAuto(double seconds) {
  // The tiny bound catches zero of either sign; any time that a user could set is far above it and
  // is shown in milliseconds.
  return std::abs(seconds) < 1e-50 ? ZString("Auto") : FormatTimeMS(seconds);
}
