/*
 * Holds the tables that say what each band type is called, which controls it has and which filter
 * it stands for, along with the conversion from stored width to Q. The seven-band equalizer goes
 * from type to FilterKind to a row of FilterKinds, while the six-band one uses its type directly
 * as a row of GenericKinds. BandTypeTable hides that difference behind function pointers. The
 * arrays are indexed by enum value, so their rows have to keep the order of the enums.
 */
#include "plugin/equalizer/band_types.h"

#include <algorithm>
#include <cmath>

#include "core/base/string_compare.h"

namespace {

// icon, gain, order, Q, Q as percent, new row, maximum Q
constexpr FilterKindInfo FilterKinds[] = {
    {"peak", true, false, true, false, true, 10},       {"bandshelf", true, false, true, true, true, 10},
    {"bandshelf", true, true, true, true, false, 10},   {"lowshelf", true, false, true, true, true, 10},
    {"highshelf", true, false, true, true, false, 10},  {"lowslope", true, false, false, false, true, 1},
    {"highslope", true, false, false, false, false, 1}, {"lowpass", false, false, true, true, true, 10},
    {"highpass", false, false, true, true, false, 10},  {"bandpass", false, true, true, true, false, 10},
    {"lowshelf", true, false, true, false, true, 2.5},  {"highshelf", true, false, true, false, false, 2.5},
    {"lowpass", false, true, true, false, true, 1.2},   {"highpass", false, true, true, false, false, 1.2},
    {"bandpass", false, false, true, false, true, 1.2}, {"notch", false, false, true, false, false, 1.2},
    {"allpass", false, true, true, false, true, 1.2},
};

// The six-band equalizer's.
constexpr FilterKindInfo GenericKinds[] = {
    {"peak", true, false, true, false, true, 10},       {"lowshelf", true, false, true, false, true, 10},
    {"highshelf", true, false, true, false, false, 10}, {"lowpass", false, true, true, false, true, 10},
    {"highpass", false, true, true, false, false, 10},  {"lowpass", false, true, false, false, true, 10},
    {"highpass", false, true, false, false, false, 10}, {"bandpass", false, false, true, false, true, 10},
    {"notch", false, false, true, false, false, 10},
};

// Indexed by the type that users choose, whose order differs from that of the kinds: type 5,
// LowShelf, leads to row 10 of FilterKinds. LowPassHO, HighPassHO and BandPassHO are reached from
// no type.
constexpr FilterKind KindOfBandType[] = {
    FilterKind::Peak,       FilterKind::BandShelfHO, FilterKind::BandShelfOrderHO,
    FilterKind::LowShelfHO, FilterKind::HighShelfHO, FilterKind::LowShelf,
    FilterKind::HighShelf,  FilterKind::LowSlope,    FilterKind::HighSlope,
    FilterKind::BandPass,   FilterKind::Notch,       FilterKind::LowPass,
    FilterKind::HighPass,   FilterKind::AllPass,
};
// Proves that the highest kind used here has a row, 16 against 17 rows. It can't notice rows in
// the wrong order.
static_assert(static_cast<size_t>(std::ranges::max(KindOfBandType)) < std::size(FilterKinds));

// "Low-pass (resonant, 12 dB/oct)" becomes "Low-pass"; text without a bracket comes back whole.
ZString WithoutBracket(const ZString& typeText) {
  const int bracket = typeText.FindNoCase(" (");
  return bracket < 0 ? typeText : typeText.Mid(0, bracket);
}

}  // namespace

// The argument only selects the overload. These are the names that files hold, in the order of the
// enum.
const ZEnumNames& ZDynamicEqProcessorFilters::NamesOf(FilterType) {
  static constexpr const char* names[] = {"Peak",     "BandShelfHO", "BandShelfOrderHO", "LowShelfHO", "HighShelfHO",
                                          "LowShelf", "HighShelf",   "LowSlope",         "HighSlope",  "BandPass",
                                          "Notch",    "LowPass",     "HighPass",         "AllPass"};
  // A type added to one list but not the other stops the build here.
  static_assert(std::size(names) == std::size(KindOfBandType));
  return EnumTable<names>;
}

const ZEnumNames& NamesOf(ZDynamicBandEqMode) {
  static constexpr const char* names[] = {"Filtered compensated", "Filtered", "Entire spectrum"};
  return EnumTable<names>;
}

const ZEnumNames& NamesOf(ZDynamicBandEqShape) {
  static constexpr const char* names[] = {"Linear", "Squared", "Logarithmic"};
  return EnumTable<names, ZDynamicBandEqShape::Squared>;
}

const FilterKindInfo& GetFilterKindInfo(FilterKind kind) {
  return FilterKinds[static_cast<int>(kind)];
}

FilterKind GetFilterKind(DynamicBandType type) {
  return KindOfBandType[static_cast<int>(type)];
}

ZString FormatDynamicFilterTypeText(FilterKind kind, int order, const ZString& separator) {
  static constexpr struct {
    const char* name;
    bool resonant;
    int slope;  // dB an octave for each order; -1 shows none
  } rows[] = {{"Peak", false, -1},       {"Band-shelf A", false, -1}, {"Band-shelf B", false, 12},
              {"Low-shelf", false, -1},  {"High-shelf", false, -1},   {"Low-slope", false, -1},
              {"High-slope", false, -1}, {"Low-pass", false, -1},     {"High-pass", false, -1},
              {"Band-pass", false, 12},  {"Low-shelf", true, -1},     {"High-shelf", true, -1},
              {"Low-pass", true, 12},    {"High-pass", true, 12},     {"Band-pass", true, -1},
              {"Notch", true, -1},       {"All-pass", true, 0}};
  static_assert(std::size(rows) == std::size(FilterKinds));
  const auto& row = rows[static_cast<int>(kind)];
  // The negative case is kept out of the product, since -1 times order 2 would give -2 instead of
  // the mark for no slope. A resonant low-pass of order 2 shows 12 * 2 = 24 dB, and the all-pass
  // passes 0 at every order.
  return FormatFilterName(row.name, row.resonant, row.slope < 0 ? -1 : row.slope * order, separator);
}

ZString FormatFilterTypeName(DynamicBandType type, int order, const ZString& separator) {
  return FormatDynamicFilterTypeText(GetFilterKind(type), order, separator);
}

// Texts are made with order 1, so a low-pass reads 12 dB here whatever slope a band has. FindText
// allows for that.
const BandTypeTable DynamicBandTypes{
    NamesOf(DynamicBandType()),
    [](int type) { return FormatFilterTypeName(static_cast<DynamicBandType>(type), 1); },
    [](int type) { return &GetFilterKindInfo(KindOfBandType[type]); },
};
// The type is the row itself, so GenericKinds must follow the order of ZAudioFilters::FilterType.
const BandTypeTable GenericBandTypes{
    NamesOf(ZAudioFilters::FilterType()),
    [](int type) { return FormatFilterSlope(static_cast<ZAudioFilters::FilterType>(type), 1); },
    [](int type) { return &GenericKinds[type]; },
};

// Thanks to the fallback, the -1 of a failed FindText can be passed in here. GetText has no such
// check and needs a type from the table.
const FilterKindInfo& BandTypeTable::GetInfo(int type) const {
  return *info(type < 0 || type >= Count() ? 0 : type);
}

int BandTypeTable::FindText(const ZString& text) const {
  // Whole texts go first because names repeat: "Low-shelf" belongs to types 3 and 5 of the
  // seven-band table, and only the bracket tells the resonant one apart.
  for (int type = 0; type < Count(); type++)
    if (EqualNoCase(GetText(type), text)) return type;
  // The slope in the text is that of the lowest order, while windows show the band's own: the name is enough.
  const ZString name = WithoutBracket(text);
  // "Low-pass (resonant, 24 dB/oct)" matches no whole text, as the table says 12, but its name
  // finds type 11.
  for (int type = 0; type < Count(); type++)
    if (EqualNoCase(WithoutBracket(GetText(type)), name)) return type;
  // Last come the names in files, such as "LowShelfHO".
  return names.Find(text);
}

// Undoes the fourth power of WidthFromQ by two square roots. Width 0 gives Q 20, width 1 gives
// 0.05, and 0.0625 has the fourth root 0.5 and gives 20 - 19.95 * 0.5 = 10.025. Widths outside 0
// to 1 count as the nearer end.
double QFromWidth(double width) {
  return HighestBandQ - (HighestBandQ - LowestBandQ) * std::sqrt(std::sqrt(std::clamp(width, 0.0, 1.0)));
}
