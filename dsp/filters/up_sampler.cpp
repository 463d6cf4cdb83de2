#include "dsp/filters/up_sampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "dsp/math/signal_window.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

// The linear-phase filter has one tap more than a block has samples. A block and the filter together fill a transform
// of twice the block: its first half goes out, its second half overlaps the next block. The output of a block is heard
// while the next one is collected, so that calls of any length see the same delay.

namespace {

constexpr int ShortBlock = 512, LongBlock = 2048;

/// The sharper filter takes over where an octave has more room for it.
int BlockSize(int factor, double sampleRate) {
  return factor * sampleRate > 200000 ? LongBlock : ShortBlock;
}

std::vector<float> DesignLowPassFIR(double cutoff, int taps) {
  ZSignalWindow window;
  GenerateSignalWindow(window, taps, ZSignalWindowType::Kaiser);
  std::vector<float> result(taps);
  const int centre = taps / 2;
  for (int i = 0; i < taps; ++i) {
    const double x = std::numbers::pi * (i - centre);
    result[i] = float((i == centre ? cutoff : std::sin(cutoff * x) / x) * window.values[i]);
  }
  // The window changes the sum a little; a neutral effect must give back the very sound that it gets.
  vec::scale(result.data(), float(1 / std::accumulate(result.begin(), result.end(), 0.0)), taps);
  return result;
}

}  // namespace

int ZProcessingState::Latency(int factor, double sampleRate, bool highQuality) {
  // Each way: a block, and half the length of the filter.
  return factor <= 1 || !highQuality ? 0 : 3 * BlockSize(factor, sampleRate) / factor;
}

int ZProcessingState::SettlingTime(int factor, double sampleRate, bool highQuality) {
  constexpr int OfRecursiveFilters = 256;
  if (factor <= 1) return 0;
  return highQuality ? 4 * BlockSize(factor, sampleRate) / factor : OfRecursiveFilters;
}

void ZProcessingState::Convolution::Clear(size_t size) {
  in.assign(size, 0.0f);
  out.assign(size, 0.0f);
  overlap.assign(size, 0.0f);
  position = 0;
}

void ZProcessingState::Setup(int newFactor, double sampleRate, bool highQuality, int maxFrames) {
  factor = std::max(newFactor, 1);
  linearPhase = highQuality;
  input.assign(size_t(factor) * std::max(maxFrames, 0), 0.0f);
  output = input;
  if (factor == 1) return;
  if (linearPhase) {
    const int block = BlockSize(factor, sampleRate);
    if (fft.size() != 2 * block) fft = vec::RealFFT(2 * block);
    work.resize(2 * block);
    kernelSpectrum = DesignLowPassFIR(0.98 / factor, block + 1);
    kernelSpectrum.resize(2 * block);
    fft.forward(kernelSpectrum.data());
    up.Clear(block);
    down.Clear(block);
  } else {
    // 20 kHz at 44.1 kHz.
    ZAudioFilters::DesignLowPass(recursive, sampleRate * 0.45351473922902497, sampleRate * factor,
                                 ZAudioFilters::LowPassType::LP120);
    upStates = downStates = {};
  }
}

void ZProcessingState::Reset() {
  up.Clear(up.in.size());
  down.Clear(down.in.size());
  upStates = downStates = {};
}

void ZProcessingState::UpSample(const float* source, int frames) {
  const int n = frames * factor;
  if (n > int(input.size())) {
    input.resize(n);
    output.resize(n);
  }
  vec::zeroStuff(input.data(), source, frames, factor);
  vec::makeFinite(input.data(), n);
  if (factor > 1) Filter(up, upStates, input.data(), n);
  vec::zero(output.data(), n);
}

void ZProcessingState::DownSample(float* destination, int frames, bool accumulate) {
  const int n = frames * factor;
  vec::makeFinite(output.data(), n);
  if (factor > 1) Filter(down, downStates, output.data(), n);
  for (int i = 0; i < frames; ++i) destination[i] = output[i * factor] + (accumulate ? destination[i] : 0);
}

void ZProcessingState::Filter(Convolution& convolution, std::array<ZAudioFilters::FilterState, 10>& states,
                              float* samples, int n) {
  if (!linearPhase) return ZAudioFilters::RunBiquadCascade(recursive.Sections(), states, samples, samples, n);
  const int block = int(convolution.in.size());
  while (n > 0) {
    const int now = std::min(n, block - convolution.position);
    vec::copy(convolution.in.data() + convolution.position, samples, now);
    vec::copy(samples, convolution.out.data() + convolution.position, now);
    convolution.position += now;
    if (convolution.position == block) Convolve(convolution);
    samples += now, n -= now;
  }
}

void ZProcessingState::Convolve(Convolution& convolution) {
  const int block = int(convolution.in.size());
  vec::copy(work.data(), convolution.in.data(), block);
  vec::zero(work.data() + block, block);
  fft.forward(work.data());
  vec::multiplySpectra(work.data(), kernelSpectrum.data(), 2 * block);
  fft.inverse(work.data());
  vec::copy(convolution.out.data(), work.data(), block);
  vec::add(convolution.out.data(), convolution.overlap.data(), block);
  vec::copy(convolution.overlap.data(), work.data() + block, block);
  convolution.position = 0;
}
