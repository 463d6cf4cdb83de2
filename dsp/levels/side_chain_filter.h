#pragma once

#include <array>
#include <span>

#include "dsp/filters/biquad.h"

/// An equalizer that a side-chain runs through.
class ZSideChainEqualizer {
 public:
  virtual void SetSampleRate(double sampleRate) = 0;
  /// Clears the filter states.
  virtual void ResetChannels() = 0;
  /// The destination may be the source. Audio thread.
  virtual void ProcessChannel(int channel, const float* source, float* destination, int frames) = 0;

 protected:
  ~ZSideChainEqualizer() = default;
};

/// The detector path of a modulator. Its side-chain passes up to five stages, in this order: loudness weighting,
/// low-pass, high-pass, equalizer, and Hilbert envelope.
///
///     filter.SideChainMaxF = 500;
///     filter.SetupSideChainFilters();                    // after each change
///     if (filter.IsSideChainFilterActive()) filter.FilterSideChain(channel, in, out, frames);
///
/// It has no lock: settings and filtering belong to one thread at a time.
class ZSideChainFilter {
 public:
  static constexpr int ChannelCount = 8;

  bool EnabledSideChain = false;      // the two pass filters
  double SideChainMinF = 20;          // Hz; the high-pass is off within 1 Hz of 20
  double SideChainMaxF = 20000;       // Hz; the low-pass is off within 1 Hz of 20000
  double SideChainResonance = 0.707;  // Q of the low-pass
  double SideChainMaxQ = 0.5;         // Q of the high-pass
  bool DynamicsPsychoAcousticPrefiltering = false;
  bool ThreePhaseFiltering = false;  // the Hilbert envelope, free of ripple at the signal's frequency
  bool SideChainEqEnabled = false;
  ZSideChainEqualizer* SideChainEq = nullptr;  // the owner's

  /// Designs all filters for the sample rate, also the equalizer's, and clears their states.
  void SetSideChainSampleRate(double sampleRate);
  /// Designs the two pass filters. Allocates nothing.
  void SetupSideChainFilters();
  bool IsSideChainFilterActive() const;
  /// Channels 0 to 7. The destination may be the source.
  void FilterSideChain(int channel, const float* source, float* destination, int frames);

 private:
  using Filter = ZAudioFilters::Filter;
  using State = ZAudioFilters::FilterState;
  struct ChannelState {
    std::array<State, 2> weighting;
    std::array<State, 1> lowPass, highPass;
    std::array<std::array<State, 4>, 2> splitter;
  };

  void TakeEnvelope(ChannelState& state, float* samples, int frames) const;

  double sampleRate = 44100;
  bool lowPassActive = false, highPassActive = false;
  std::array<Filter, 2> weighting;
  Filter lowPass, highPass;
  std::array<std::array<Filter, 4>, 2> splitter;
  std::array<ChannelState, ChannelCount> channels;
};

/// A Hilbert transformer: two all-pass chains whose outputs are 90 degrees apart from 40 Hz up, at any sample rate.
/// `row`, 0 to 3, selects one of four designs.
std::array<std::array<ZAudioFilters::Filter, 4>, 2> SetupPhaseSplitter(double sampleRate, int row = 0);
