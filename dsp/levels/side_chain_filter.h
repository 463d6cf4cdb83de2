#pragma once

#include <array>
#include <span>

#include "dsp/filters/biquad.h"

/// An equalizer that a side-chain runs through.
class ZSideChainEqualizer {
 public:
  virtual void SetSampleRate(double sampleRate) = 0;
  /// Forgets the sound so far.
  virtual void ResetChannels() = 0;
  /// The destination may be the source. Audio thread.
  virtual void ProcessChannel(int channel, const float* source, float* destination, int frames) = 0;

 protected:
  ~ZSideChainEqualizer() = default;
};

/// What a modulator hears: its side-chain through up to five stages, in this order: loudness weighting, low-pass,
/// high-pass, equalizer, and the envelope of the signal.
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
  bool ThreePhaseFiltering = false;  // the envelope, free of the ripple that single waves leave
  bool SideChainEqEnabled = false;
  ZSideChainEqualizer* SideChainEq = nullptr;  // the owner's

  /// Designs all filters for the rate, the equalizer's too, and forgets the sound so far.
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

/// Two chains of all-pass sections whose outputs stand a quarter wave apart from 40 Hz up: exactly at 44.1 kHz, less so
/// at higher rates. The rows 0 to 3 are four designs.
std::array<std::array<ZAudioFilters::Filter, 4>, 2> SetupPhaseSplitter(double sampleRate, int row = 0);
