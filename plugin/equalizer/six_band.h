#pragma once

#include <array>

#include "dsp/filters/pass_filters.h"
#include "plugin/equalizer/equalizer_base.h"

/// The static six-band equalizer in a modulator's side-chain. Its pass filters, where their frequencies are bound, come
/// after the bands. The owner keeps UpdateFilters and Process from running concurrently.
class ZEqualizerProcessor final : public ZEqualizerBase {
 public:
  /// Six bands, each with its harmonic copies.
  static constexpr int MaximumSections = 6 * (1 + BandPoint::MaximumHarmonics);
  /// The filter states of one channel; zero when new.
  struct ChannelState {
    std::array<ZAudioFilters::FilterState, MaximumSections> bands;
    std::array<ZAudioFilters::FilterState, 10> highPass, lowPass;
  };

  ZEqualizerProcessor() : ZEqualizerBase(Kind::SixBands) {}

  /// Multiplies the gain of every band; at 0 there are no bands.
  ZRelaxed<double> gainScale{1};

  void UpdateFilters() override;
  void GetResponse(int channel, std::vector<ZAudioFilters::Filter>& sections) const override;
  /// The destination may be the source.
  void Process(ChannelState& state, const float* source, float* destination, int frames) const;
  std::span<const ZAudioFilters::Filter> GetSections() const { return {sections.data(), size_t(sectionCount)}; }

 private:
  void DesignBand(const BandPoint& band, bool solo);
  void AddSection(ZAudioFilters::FilterType type, double gain, double frequency, double Q);

  std::array<ZAudioFilters::Filter, MaximumSections> sections;
  int sectionCount = 0;
  ZAudioFilters::PassFilterBank highPass, lowPass;
};
