#pragma once

#include <algorithm>

#include "core/base/string.h"
#include "dsp/filters/filter_types.h"

namespace ZDynamicEqProcessorFilters {

/// The types of bands in the seven-band equalizer. HO: of high order. Songs automate a type as its place between the
/// first and the last, so that one more would change what they play.
enum class FilterType {
  Peak,
  BandShelfHO,
  BandShelfOrderHO,
  LowShelfHO,
  HighShelfHO,
  LowShelf,
  HighShelf,
  LowSlope,
  HighSlope,
  BandPass,
  Notch,
  LowPass,
  HighPass,
  AllPass,
};

const ZEnumNames& NamesOf(FilterType);

}  // namespace ZDynamicEqProcessorFilters

/// The signal that a band's detector measures.
enum class ZDynamicBandEqMode { FilteredCompensated, Filtered, EntireSpectrum };
const ZEnumNames& NamesOf(ZDynamicBandEqMode);

/// How the gain follows the detected level. Fallback: Squared.
enum class ZDynamicBandEqShape { Linear, Squared, Logarithmic };
const ZEnumNames& NamesOf(ZDynamicBandEqShape);

/// The properties of a filter type.
struct FilterKindInfo {
  const char* icon;  // drawn by tools/assets/module_pictures.cpp; the editor does not open without it
  bool hasGain;      // the band's gain, and with it its dynamics, takes effect
  bool hasOrder;     // the band's order can be chosen
  bool hasQ;         // the band's width takes effect
  bool qAsPercent;   // the width sets an order: shown as a percentage instead of a Q
  bool startsRow;    // its button begins a new row among the type buttons
  double maximumQ;   // the highest Q that the automatic equalizer tries
};

/// The filters that the seven-band equalizer designs.
enum class FilterKind {
  Peak,
  BandShelfHO,
  BandShelfOrderHO,
  LowShelfHO,
  HighShelfHO,
  LowSlope,
  HighSlope,
  LowPassHO,
  HighPassHO,
  BandPassHO,
  LowShelf,
  HighShelf,
  LowPass,
  HighPass,
  BandPass,
  Notch,
  AllPass,
};
const FilterKindInfo& GetFilterKindInfo(FilterKind kind);

/// The type that users choose for a band of the seven-band equalizer.
using DynamicBandType = ZDynamicEqProcessorFilters::FilterType;
FilterKind GetFilterKind(DynamicBandType type);

/// "Low-pass (resonant, 24 dB/oct)"; `separator` stands before the bracket.
ZString FormatDynamicFilterTypeText(FilterKind kind, int order, const ZString& separator = " ");
ZString FormatFilterTypeName(DynamicBandType type, int order, const ZString& separator = " ");

/// The two tables of band types: that of the seven-band equalizer, and that of the six-band one in which a type is the
/// section's own type.
class BandTypeTable {
 public:
  int Count() const { return names.Count(); }
  /// Types outside the table read as the first.
  const FilterKindInfo& GetInfo(int type) const;
  /// The name with its slope and whether it is resonant: "Low-pass (resonant, 12 dB/oct)".
  ZString GetText(int type) const { return text(type); }
  /// Reads GetText, its name alone ("Low-pass": the first of that name) and the names in files, ignoring case. -1 for
  /// anything else.
  int FindText(const ZString& text) const;

  const ZEnumNames& names;  // in files
  ZString (*text)(int type);
  const FilterKindInfo* (*info)(int type);
};
extern const BandTypeTable DynamicBandTypes;
extern const BandTypeTable GenericBandTypes;

// A band's width is stored as 0 (Q 20) to 1 (Q 0.05).

inline constexpr double LowestBandQ = 0.05, HighestBandQ = 20;
double QFromWidth(double width);
constexpr double WidthFromQ(double q) {
  const double x = (HighestBandQ - std::clamp(q, LowestBandQ, HighestBandQ)) / (HighestBandQ - LowestBandQ);
  return x * x * x * x;
}
inline constexpr double DefaultWidth = WidthFromQ(0.7071067811865);
