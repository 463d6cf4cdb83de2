#pragma once

#include <vector>

#include "dsp/filters/biquad.h"

class ZEqualizerBase;

/// A snapshot of one channel's magnitude response. Editors take it under the lock and then draw without blocking the
/// audio thread.
class ResponseCurve {
 public:
  /// 0 is the first channel, 1 the second. Waits for the equalizer's lock.
  void Take(const ZEqualizerBase& equalizer, int channel);
  /// In dB, at a frequency in log10 of Hz. Flat before the first Take.
  double GetLevel(double logFrequency) const;

 private:
  std::vector<ZAudioFilters::Filter> sections;
  double sampleRate = 0;
};
