#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "dsp/filters/biquad.h"
#include "plugin/equalizer/band_types.h"

/// What the seven-band equalizer's filters are made of.
namespace ZDynamicEqProcessorFilters {

struct ChainSettings;

/// Sections that run one after the other. When the band's gain moves, each of those that have a gain carries its share
/// of it: together they make the whole.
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
  /// The taps for another gain of the whole band (dB).
  void SetGain(double gain);

 private:
  friend class ChainDesigner;
  friend bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings);

  std::array<ZAudioFilters::Filter, MaximumSections> sections;
  std::array<double, MaximumSections> shares{};
  int count = 0;
};

/// Sorts what a chain's sections remember for another design of the chain. Sections that both have go on sounding, also
/// when others have come or gone before them; new ones begin silent.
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

/// The filter that one hears.
void Design(FilterChain& chain, const ChainSettings& settings);
/// What the band works on: its detector listens through this filter, and a band that is heard alone sounds like it.
/// `band`: the filter that was designed for the same settings, whatever its gain; without it this takes longer.
void DesignDetector(FilterChain& chain, const ChainSettings& settings, const FilterChain* band = nullptr);

/// The short way to both, for a band whose gain moves, after a change of nothing but its frequency and width. Only for
/// a band that has one section and keeps it, and with it its states: else false, and nothing has changed. The band's
/// taps stay behind until it is given a gain. An empty detector stays empty.
bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings);

}  // namespace ZDynamicEqProcessorFilters
