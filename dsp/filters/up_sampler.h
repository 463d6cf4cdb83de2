#pragma once

#include <array>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "dsp/math/real_fft.h"

/// Lets an effect run at 2, 3 or 4 times the host's sample rate. One channel:
///
///     channel.UpSample(hostInput, frames);
///     effect(channel.Input(), channel.Output(), frames * factor);
///     channel.DownSample(hostOutput, frames, false);
///
/// High quality filters with linear phase, and comes later. The other one comes at once, and turns the phase near half
/// the host's sample rate. Audio thread, but for Setup.
class ZProcessingState {
 public:
  /// Starts again from silence. Allocates, for blocks of up to `maxFrames` host samples.
  void Setup(int factor, double sampleRate, bool highQuality, int maxFrames);

  void UpSample(const float* source, int frames);
  /// Writes over the destination or adds to it.
  void DownSample(float* destination, int frames, bool accumulate);

  const float* Input() const { return input.data(); }
  float* Input() { return input.data(); }
  /// Silent after UpSample.
  float* Output() { return output.data(); }

  /// What both ways together delay the sound by, in host samples.
  static int Latency(int factor, double sampleRate, bool highQuality);

 private:
  /// One signal's way through the linear-phase filter, block by block.
  struct Convolution {
    std::vector<float> in, out, overlap;
    int position = 0;

    void Clear(int size);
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
