// The types and slopes of filter sections, with their names in files and their display texts.
#pragma once

#include "core/values/enum_catalogue.h"

namespace ZAudioFilters {

/// A filter section, and the band of the six-band equalizer.
enum class FilterType {
  Peak,
  LowShelf,
  HighShelf,
  LowPass,
  HighPass,
  LowPass6,
  HighPass6,
  BandPass,
  Notch,
  AllPass,
  AllPass6,  // sections only: no band has these types, and files don't name them
};

/// Slopes of the pass filters in dB an octave.
enum class LowPassType { LP6, LP12, LP24, LP36, LP48, LP60, LP72, LP84, LP96, LP108, LP120 };
enum class HighPassType { HP6, HP12, HP24, HP36, HP48, HP60, HP72, HP84, HP96, HP108, HP120 };

const ZEnumNames& NamesOf(FilterType);
const ZEnumNames& NamesOf(LowPassType);
const ZEnumNames& NamesOf(HighPassType);

}  // namespace ZAudioFilters

/// A filter with its slope, for example "Low-pass (24 dB/oct)"; `separator` stands between the two.
ZString FormatFilterSlope(ZAudioFilters::FilterType type, int order, const ZString& separator = " ");
/// "Low-pass (resonant, 24 dB/oct)". A negative `slope` is left out.
ZString FormatFilterName(const char* name, bool resonant, int slope, const ZString& separator);
