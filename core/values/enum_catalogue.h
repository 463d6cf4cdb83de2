#pragma once

#include <cstdint>

#include "core/values/enum_names.h"

// The enumerations of sound, plug-in and product, with the names that files hold and users read.
//
//     EnumText(ZLFOMode::Pitch)                   "Pitch"
//     ParseEnum<ZLFOMode>("pitch")                ZLFOMode::Pitch; empty and unknown names give the fallback
//     NamesOf(ZLFOMode()).Count()                 5
//
// The order of the values is fixed: parameters and tables are numbered by it. Where no other is named, the fallback is
// the first value.

template <class E>
ZString EnumText(E value) {
  return NamesOf(value).GetName(static_cast<int>(value));
}

template <class E>
E ParseEnum(const ZString& name) {
  return static_cast<E>(NamesOf(E()).Parse(name));
}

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

namespace ZDynamicEqProcessorFilters {

/// The band of the seven-band equalizer. HO: of high order.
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

enum class ZSignalWindowType { Rectangular, Hamming, Hann, Blackman, Cosine, Lanczos, Bartlett, Gauss, Kaiser };
/// How fast a level follower moves. Fallback: Fast.
enum class ZAttackReleaseMode { Slowest, Slow, Medium, Fast, Fastest, Extreme, Custom, CustomLogarithmic };
enum class ZReleaseTimeMode { Manual, Automatic, AutomaticFast, Linear1, Linear2, Opto };
enum class ZSignalGeneratorMode { Normal, Harmonics };
/// Neighbours blend into one another.
enum class ZSignalGeneratorShape {
  Exponential,
  Triangle,
  SinePower8,
  SinePower4,
  SineSquare,
  Sine,
  Harmonics,
  MoreHarmonics,
  Disharmonics,
  SineSquareRoot,
  Sine4Root,
  Rectangle,
  Saw,
  FullSaw,
  Noise,
  Mess
};
enum class ZEnvelopePointType {
  Mode1,
  Mode2,
  Mode3,
  Free1,
  Double1,
  Smooth1,
  Smooth2,
  Stairs,
  Pulses,
  Saw,
  Triangles,
  Sines,
};
enum class ZEnvelopeSmoothingType { Mode1, Mode2 };
enum class ZEditorMode { Sliders, Knobs, Buttons };

const ZEnumNames& NamesOf(ZSignalWindowType);
const ZEnumNames& NamesOf(ZAttackReleaseMode);
const ZEnumNames& NamesOf(ZReleaseTimeMode);
const ZEnumNames& NamesOf(ZSignalGeneratorMode);
const ZEnumNames& NamesOf(ZSignalGeneratorShape);
const ZEnumNames& NamesOf(ZEnvelopePointType);
const ZEnumNames& NamesOf(ZEnvelopeSmoothingType);
const ZEnumNames& NamesOf(ZEditorMode);

/// How a modulation moves a parameter within its range.
enum class ZRangeMode { UpAndDown, FullRange, UpOnly, DownOnly, Interval };
enum class ZLFOFollowerMode { Linear, Squared, Logarithmic, Direct };
enum class ZLFOEnvelopeMode { MIDI, Audio };
enum class ZLFOMode { Normal, Envelope, MIDIEnvelope, Random, Pitch };
enum class ZMultiParameterMode { Normal, Switch, Trigger, Banks };
enum class ZMultiParameterValueMode { Percents, ByFirstParameter };
enum class ZNoteControllerMode { Linear, Logarithmic, OnOff, OnOffAllOctaves, Switch, SwitchAllOctaves };
/// Which channels the effect processes.
enum class ZChannelMode { LeftRight, Left, Right, Mono, Stereo, MonoStereo, LeftRightNegative, Surround };

const ZEnumNames& NamesOf(ZRangeMode);
const ZEnumNames& NamesOf(ZLFOFollowerMode);
const ZEnumNames& NamesOf(ZLFOEnvelopeMode);
const ZEnumNames& NamesOf(ZLFOMode);
const ZEnumNames& NamesOf(ZMultiParameterMode);
const ZEnumNames& NamesOf(ZMultiParameterValueMode);
const ZEnumNames& NamesOf(ZNoteControllerMode);
const ZEnumNames& NamesOf(ZChannelMode);

/// Fallback: Mix.
enum class ZSpectralAnalyzerChannelMode { Left, Right, Mix, LeftAndRight };
/// How the automatic equalizer finds its bands.
enum class ZFAAlgorithm { Default, Optimized };
/// What a band's dynamics listen to.
enum class ZDynamicBandEqMode { FilteredCompensated, Filtered, EntireSpectrum };
/// Fallback: Squared.
enum class ZDynamicBandEqShape { Linear, Squared, Logarithmic };

const ZEnumNames& NamesOf(ZSpectralAnalyzerChannelMode);
const ZEnumNames& NamesOf(ZFAAlgorithm);
const ZEnumNames& NamesOf(ZDynamicBandEqMode);
const ZEnumNames& NamesOf(ZDynamicBandEqShape);
