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
  /// Two shelves, each on its way from a blend of the orders 8 and 9 to one of 9 and 10.
  static constexpr int MaximumSections = 54;

  FilterChain() = default;
  FilterChain(const FilterChain& other) { *this = other; }
  FilterChain& operator=(const FilterChain& other) {
    count = other.count;
    std::copy_n(other.sections.begin(), count, sections.begin());
    std::copy_n(other.shares.begin(), count, shares.begin());
    std::copy_n(other.places.begin(), count, places.begin());
    return *this;
  }

  std::span<const ZAudioFilters::Filter> Sections() const { return {sections.data(), size_t(count)}; }
  /// One for each section, 0 for those without gain.
  std::span<const double> Shares() const { return {shares.data(), size_t(count)}; }
  /// What each section is within its kind of filter, in ascending order.
  std::span<const int> Places() const { return {places.data(), size_t(count)}; }
  int Count() const { return count; }

  void Clear() { count = 0; }
  /// Recomputes the coefficients for another gain of the whole band (dB).
  void SetGain(double gain);

 private:
  friend class ChainDesigner;
  friend class ChainMatch;
  friend bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings);

  int count = 0;
  std::array<double, MaximumSections> shares{};
  std::array<int, MaximumSections> places{};
  std::array<ZAudioFilters::Filter, MaximumSections> sections;
};

/// The states of a cascade go on with its next design. Sections that both designs have keep what they have heard, even
/// if their index changed; new sections start from silence.
void MoveStates(const FilterChain& from, const FilterChain& to, std::span<ZAudioFilters::FilterState> states);

/// True when both have the same sections, so that only coefficients differ.
bool HaveSameSections(const FilterChain& a, const FilterChain& b);

/// What a chain comes from while it moves from one design to the next.
struct ChainOrigin {
  std::array<ZAudioFilters::Taps, FilterChain::MaximumSections> taps;
  std::array<int, FilterChain::MaximumSections> indexes;  // in the chain before; -1 for new sections
  bool isReordered = false;

  /// The states of the chain before become those of the next one.
  void MoveStates(int count, std::span<ZAudioFilters::FilterState> states) const;
};

/// Prepares the way from one design to the next. Sections with gain come and go at 0 dB, where they are not heard:
/// those that only the old chain has are added to the new one, to end there. Remove them after the movement. False when
/// a section without gain comes or goes: that needs a crossfade.
bool Connect(const FilterChain& from, FilterChain& to, ChainOrigin& origin);
/// True when Connect has added sections that are no longer needed.
bool HasLeavingSections(const FilterChain& chain);

struct ChainSettings {
  FilterKind kind = FilterKind::Peak;
  double gain = 0;       // dB
  double frequency = 0;  // Hz
  double sampleRate = 0;
  double Q = 0;
  double width = 0;  // 0 to 1: some kinds take their order from it
  int order = 0;     // 0 to 9; those that have one
};

/// True when the filter may glide from one width to another: neither its order nor its edges jump far. `isDetector`: it
/// is made by DesignDetector.
bool CanGlide(FilterKind kind, double fromWidth, double toWidth, bool isDetector);

/// Designs the audible filter. Corner frequencies are clamped below Nyquist.
void Design(FilterChain& chain, const ChainSettings& settings);
/// Designs the detector filter, which passes the frequency region that the band affects; a soloed band sounds like it.
/// `band` is an optional shortcut: the audible filter for the same settings, at any gain.
void DesignDetector(FilterChain& chain, const ChainSettings& settings, const FilterChain* band = nullptr);

/// Fast path of Design and DesignDetector for a dynamic band when only frequency and width have changed. Needs a band
/// that is and stays a single section; otherwise it returns false and changes nothing. The band's coefficients are
/// stale until its gain is next set. An empty detector stays empty.
bool TryRetune(FilterChain& band, FilterChain& detector, const ChainSettings& settings);

}  // namespace ZDynamicEqProcessorFilters
