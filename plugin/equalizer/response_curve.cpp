/*
 * Copies the designed biquads and their sample rate under the equalizer's lock; levels are then
 * computed from that copy alone.
 */
#include "plugin/equalizer/response_curve.h"

#include <cmath>

#include "dsp/filters/biquad_design.h"
#include "plugin/equalizer/equalizer_base.h"

void ResponseCurve::Take(const ZEqualizerBase& equalizer, int channel) {
  ZSynchronizerGuard hold(equalizer.lock);
  equalizer.GetResponse(channel, sections);
  sampleRate = equalizer.sampleRate;
}

double ResponseCurve::GetLevel(double logFrequency) const {
  // Also keeps the initial sample rate of 0 out of the calculation.
  if (sections.empty()) return 0;
  return ZAudioFilters::ResponseInDecibels(sections, std::pow(10, logFrequency), sampleRate);
}
