#include "core/values/enum_catalogue.h"

namespace {

/// The one table of an enumeration, made from its list of names when the program is compiled.
template <const auto& names, int fallback = 0>
constexpr ZEnumNames Table{names, fallback};

constexpr const char* FilterTypes[] = {"Peak",     "LowShelf",  "HighShelf", "LowPass", "HighPass",
                                       "LowPass6", "HighPass6", "BandPass",  "Notch"};
constexpr const char* LowPassTypes[] = {"LP 6",  "LP 12", "LP 24", "LP 36",  "LP 48", "LP 60",
                                        "LP 72", "LP 84", "LP 96", "LP 108", "LP 120"};
constexpr const char* HighPassTypes[] = {"HP 6",  "HP 12", "HP 24", "HP 36",  "HP 48", "HP 60",
                                         "HP 72", "HP 84", "HP 96", "HP 108", "HP 120"};
constexpr const char* BandFilterTypes[] = {"Peak",     "BandShelfHO", "BandShelfOrderHO", "LowShelfHO", "HighShelfHO",
                                           "LowShelf", "HighShelf",   "LowSlope",         "HighSlope",  "BandPass",
                                           "Notch",    "LowPass",     "HighPass",         "AllPass"};

constexpr const char* SignalWindowTypes[] = {"Rectangular", "Hamming",  "Hann",  "Blackman", "Cosine",
                                             "Lanczos",     "Bartlett", "Gauss", "Kaiser"};
constexpr const char* AttackReleaseModes[] = {"Slowest", "Slow",    "Medium", "Fast",
                                              "Fastest", "Extreme", "Custom", "Custom (logarithmic)"};
constexpr const char* ReleaseTimeModes[] = {"Manual", "Automatic", "Automatic fast", "Linear 1", "Linear 2", "Opto"};
constexpr const char* SignalGeneratorModes[] = {"Normal", "Harmonics"};
constexpr const char* SignalGeneratorShapes[] = {
    "Exponencial",    "Triangle",     "Sine power 8",     "Sine power 4", "Sine square", "Sine", "Harmonics",
    "More harmonics", "Disharmonics", "Sine square root", "Sine 4-root",  "Rectangle",   "Saw",  "Full saw",
    "Noise",          "Mess"};
constexpr const char* EnvelopePointTypes[] = {"Mode 1",   "Mode 2", "Mode 3", "Free 1", "Double 1",  "Smooth 1",
                                              "Smooth 2", "Stairs", "Pulses", "Saw",    "Triangles", "Sines"};
constexpr const char* EnvelopeSmoothingTypes[] = {"Mode 1", "Mode 2"};
constexpr const char* EditorModes[] = {"Sliders", "Knobs", "Buttons"};

constexpr const char* RangeModes[] = {"Up and down", "Full range", "Up only", "Down only", "Interval"};
constexpr const char* LFOFollowerModes[] = {"Linear", "Squared", "Logarithmic", "Direct"};
constexpr const char* LFOEnvelopeModes[] = {"MIDI", "Audio"};
constexpr const char* LFOModes[] = {"Normal", "Envelope", "MIDI Envelope", "Random", "Pitch"};
constexpr const char* MultiParameterModes[] = {"Normal", "Switch", "Trigger", "Banks"};
constexpr const char* MultiParameterValueModes[] = {"Percents", "By first parameter"};
constexpr const char* NoteControllerModes[] = {"Linear", "Logarithmic",         "On/Off", "On/Off (all octaves)",
                                               "Switch", "Switch (all octaves)"};
constexpr const char* ChannelModes[] = {"Left + Right",       "Left",    "Right", "Mono", "Stereo", "Mono + Stereo",
                                        "Left + Right (neg)", "Surround"};

constexpr const char* AnalyzerChannelModes[] = {"Left", "Right", "Mix", "Left and right"};
constexpr const char* FAAlgorithms[] = {"Default", "Optimized"};
constexpr const char* DynamicBandEqModes[] = {"Filtered compensated", "Filtered", "Entire spectrum"};
constexpr const char* DynamicBandEqShapes[] = {"Linear", "Squared", "Logarithmic"};

}  // namespace

const ZEnumNames& ZAudioFilters::NamesOf(FilterType) {
  return Table<FilterTypes>;
}
const ZEnumNames& ZAudioFilters::NamesOf(LowPassType) {
  return Table<LowPassTypes>;
}
const ZEnumNames& ZAudioFilters::NamesOf(HighPassType) {
  return Table<HighPassTypes>;
}
const ZEnumNames& ZDynamicEqProcessorFilters::NamesOf(FilterType) {
  return Table<BandFilterTypes>;
}

const ZEnumNames& NamesOf(ZSignalWindowType) {
  return Table<SignalWindowTypes>;
}
const ZEnumNames& NamesOf(ZAttackReleaseMode) {
  return Table<AttackReleaseModes, static_cast<int>(ZAttackReleaseMode::Fast)>;
}
const ZEnumNames& NamesOf(ZReleaseTimeMode) {
  return Table<ReleaseTimeModes>;
}
const ZEnumNames& NamesOf(ZSignalGeneratorMode) {
  return Table<SignalGeneratorModes>;
}
const ZEnumNames& NamesOf(ZSignalGeneratorShape) {
  return Table<SignalGeneratorShapes>;
}
const ZEnumNames& NamesOf(ZEnvelopePointType) {
  return Table<EnvelopePointTypes>;
}
const ZEnumNames& NamesOf(ZEnvelopeSmoothingType) {
  return Table<EnvelopeSmoothingTypes>;
}
const ZEnumNames& NamesOf(ZEditorMode) {
  return Table<EditorModes>;
}

const ZEnumNames& NamesOf(ZRangeMode) {
  return Table<RangeModes>;
}
const ZEnumNames& NamesOf(ZLFOFollowerMode) {
  return Table<LFOFollowerModes>;
}
const ZEnumNames& NamesOf(ZLFOEnvelopeMode) {
  return Table<LFOEnvelopeModes>;
}
const ZEnumNames& NamesOf(ZLFOMode) {
  return Table<LFOModes>;
}
const ZEnumNames& NamesOf(ZMultiParameterMode) {
  return Table<MultiParameterModes>;
}
const ZEnumNames& NamesOf(ZMultiParameterValueMode) {
  return Table<MultiParameterValueModes>;
}
const ZEnumNames& NamesOf(ZNoteControllerMode) {
  return Table<NoteControllerModes>;
}
const ZEnumNames& NamesOf(ZChannelMode) {
  return Table<ChannelModes>;
}

const ZEnumNames& NamesOf(ZSpectralAnalyzerChannelMode) {
  return Table<AnalyzerChannelModes, static_cast<int>(ZSpectralAnalyzerChannelMode::Mix)>;
}
const ZEnumNames& NamesOf(ZFAAlgorithm) {
  return Table<FAAlgorithms>;
}
const ZEnumNames& NamesOf(ZDynamicBandEqMode) {
  return Table<DynamicBandEqModes>;
}
const ZEnumNames& NamesOf(ZDynamicBandEqShape) {
  return Table<DynamicBandEqShapes, static_cast<int>(ZDynamicBandEqShape::Squared)>;
}
