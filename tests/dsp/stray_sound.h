#pragma once

#include "dsp/math/real_fft.h"
#include "tests/dsp/signals.h"

/// The peak of all that lies more than 800 Hz from a tone, in the 4096 samples on either side of a place: clicks and
/// thumps alone. A Blackman window keeps the tone itself out.
inline double StraySound(const std::vector<float>& samples, int place, double tone, double rate) {
  constexpr int Half = 4096, Size = 2 * Half;
  std::vector<float> part(Size);
  for (int i = 0; i < Size; i++) {
    const int at = place - Half + i;
    const double x = 2 * M_PI * i / Size, window = 0.42 - 0.5 * std::cos(x) + 0.08 * std::cos(2 * x);
    if (at >= 0 && at < std::ssize(samples)) part[i] = static_cast<float>(samples[at] * window);
  }
  vec::RealFFT fft(Size);
  fft.forward(part.data());
  for (int bin = 0; bin < Half; bin++)
    if (std::abs(bin * rate / Size - tone) <= 800) {
      part[2 * bin] = 0;
      if (bin > 0) part[2 * bin + 1] = 0;
    }
  fft.inverse(part.data());
  return GetPeak(part);
}
