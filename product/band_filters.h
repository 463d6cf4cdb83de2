#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "dsp/filters/biquad.h"
#include "plugin/equalizer/band_types.h"

/// Filter design for the seven-band equalizer: each band type as a cascade of biquads.
namespace ZDynamicEqProcessorFilters {

struct ChainSettings;

/// A biquad cascade. When the band's gain changes, each peak or shelf section takes its share of the change.
class FilterChain {
 public:
  /// Two shelves, each a blend of the orders 9 and 10.
  static constexpr int MaximumSections = 38;

  FilterChain() = default;
  FilterChain(const FilterChain& other) { *this = other; }
  FilterChain& operator=(const FilterChain& other) {
    count = other.count;
    std::copy_n(other.sections.begin(), count, sections.begin());
    std::copy_n(other.shares.begin(), count, shares.begin());
    return *this;
  }

  std::span<const ZAudioFilters::Filter> Sections() const { return {sections.data(), size_t(count)}; }
  /// One for each section, 0 for those without gain.
  std::span<const double> Shares() const { return {shares.data(), size_t(count)}; }
  int Count() const { return count; }

  void Clear() { count = 0; }
  /// Recomputes the coefficients for another gain of the whole band (dB).
  void SetGain(double gain);

 private:
  friend class ChainDesigner;
  friend bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings);

  int count = 0;
  std::array<double, MaximumSections> shares{};
  std::array<ZAudioFilters::Filter, MaximumSections> sections;
};

/// Maps the filter states of a cascade to its new design. Sections that both designs have keep their state, even if
/// their index changed; new sections start from zero.
void MoveStates(const FilterChain& from, const FilterChain& to, std::span<ZAudioFilters::FilterState> states);

/// True when MoveStates would leave them as they are.
bool KeepsStates(const FilterChain& from, const FilterChain& to);

struct ChainSettings {
  FilterKind kind = FilterKind::Peak;
  double gain = 0;       // dB
  double frequency = 0;  // Hz
  double sampleRate = 0;
  double Q = 0;
  double width = 0;  // 0 to 1: some kinds take their order from it
  int order = 0;     // 0 to 9; those that have one
};

/// Designs the audible filter. Corner frequencies are clamped below Nyquist.
void Design(FilterChain& chain, const ChainSettings& settings);
/// Designs the detector filter, which passes the frequency region that the band affects; a soloed band sounds like it.
/// `band` is an optional shortcut: the audible filter for the same settings, at any gain.
void DesignDetector(FilterChain& chain, const ChainSettings& settings, const FilterChain* band = nullptr);

/// Fast path of Design and DesignDetector for a dynamic band when only frequency and width have changed. Needs a
/// single-section band whose state stays valid; otherwise it returns false and changes nothing. The band's coefficients
/// are stale until its gain is next set. An empty detector stays empty.
bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings);

}  // namespace ZDynamicEqProcessorFilters
