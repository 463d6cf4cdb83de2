/*
 * Turns filter types and slopes into text through tables that list their entries in the order of
 * the enums, so a new enum value needs its entry at the same place. NamesOf hands out the plain
 * names, while FormatFilterSlope looks up a display name with its slope and leaves the wording to
 * FormatFilterName.
 */
#include "dsp/filters/filter_types.h"

#include "core/text/formatter.h"

const ZEnumNames& ZAudioFilters::NamesOf(FilterType) {
  static constexpr const char* names[] = {"Peak",     "LowShelf",  "HighShelf", "LowPass", "HighPass",
                                          "LowPass6", "HighPass6", "BandPass",  "Notch"};
  return EnumTable<names>;
}

const ZEnumNames& ZAudioFilters::NamesOf(LowPassType) {
  static constexpr const char* names[] = {"LP 6",  "LP 12", "LP 24", "LP 36",  "LP 48", "LP 60",
                                          "LP 72", "LP 84", "LP 96", "LP 108", "LP 120"};
  return EnumTable<names>;
}

const ZEnumNames& ZAudioFilters::NamesOf(HighPassType) {
  static constexpr const char* names[] = {"HP 6",  "HP 12", "HP 24", "HP 36",  "HP 48", "HP 60",
                                          "HP 72", "HP 84", "HP 96", "HP 108", "HP 120"};
  return EnumTable<names>;
}

ZString FormatFilterName(const char* name, bool resonant, int slope, const ZString& separator) {
  if (resonant && slope >= 0) return Format("{0}{1}(resonant, {2} dB/oct)", name, separator, slope);
  if (resonant) return Format("{0}{1}(resonant)", name, separator);
  if (slope >= 0) return Format("{0}{1}({2} dB/oct)", name, separator, slope);
  return name;
}

ZString FormatFilterSlope(ZAudioFilters::FilterType type, int order, const ZString& separator) {
  static constexpr struct {
    const char* name;
    int slope;  // dB an octave for each order; 0 has none
  } rows[] = {{"Peak", 0},       {"Low-shelf", 0}, {"High-shelf", 0}, {"Low-pass", 12},
              {"High-pass", 12}, {"Low-pass", 6},  {"High-pass", 6},  {"Band-pass", 0},
              {"Notch", 0},      {"All-pass", 12}, {"All-pass", 6}};
  const auto& row = rows[static_cast<int>(type)];
  // A row without a slope passes -1, since FormatFilterName would print a 0 as "(0 dB/oct)". A
  // LowPass of order 2 gives 12 * 2 = 24, a LowPass6 of order 1 gives 6.
  return FormatFilterName(row.name, false, row.slope > 0 ? row.slope * order : -1, separator);
}
