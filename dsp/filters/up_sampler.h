#pragma once

#include <array>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "dsp/math/real_fft.h"

/// Oversampling: lets an effect run at 2, 3 or 4 times the host's sample rate. For one channel:
///
///     channel.UpSample(hostInput, frames);
///     effect(channel.Input(), channel.Output(), frames * factor);
///     channel.DownSample(hostOutput, frames, false);
///
/// High quality uses linear-phase FIR anti-aliasing filters, which add latency. Otherwise they are IIR filters, which
/// report no latency but shift the phase near the host's Nyquist frequency. Audio thread, except for Setup.
class ZProcessingState {
 public:
  /// Clears the filter states. Allocates buffers for blocks of up to `maxFrames` host samples.
  void Setup(int factor, double sampleRate, bool highQuality, int maxFrames);

  /// Clears the filter states alone.
  void Reset();

  void UpSample(const float* source, int frames);
  /// Writes over the destination or adds to it.
  void DownSample(float* destination, int frames, bool accumulate);

  const float* Input() const { return input.data(); }
  float* Input() { return input.data(); }
  /// Silent after UpSample.
  float* Output() { return output.data(); }

  /// The latency of upsampling and downsampling together, in host samples.
  static int Latency(int factor, double sampleRate, bool highQuality);
  /// How many host samples after Setup or Reset the filters have heard enough for a steady sound.
  static int SettlingTime(int factor, double sampleRate, bool highQuality);

 private:
  /// The state of one overlap-add FFT convolution with the linear-phase filter.
  struct Convolution {
    std::vector<float> in, out, overlap;
    int position = 0;

    void Clear(size_t size);
  };

  void Filter(Convolution& convolution, std::array<ZAudioFilters::FilterState, 10>& states, float* samples, int n);
  void Convolve(Convolution& convolution);

  int factor = 1;
  bool linearPhase = true;
  std::vector<float> input, output;

  vec::RealFFT fft;
  std::vector<float> kernelSpectrum, work;
  Convolution up, down;

  ZAudioFilters::PassFilterBank recursive;
  std::array<ZAudioFilters::FilterState, 10> upStates, downStates;
};
