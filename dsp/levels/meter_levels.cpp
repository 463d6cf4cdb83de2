/*
 * Turns blocks of audio or gains into falling bars, held peaks and signed maxima. Inputs are first
 * brought to a value that grows from 0: an amplitude, 1 minus a linear gain, or the decibels of a
 * cut or boost. Add applies the ballistics to it, and the readers map it to positions or text by
 * the scale. Resets only raise flags: readers then show 0, and the channel's next Add clears the
 * stored values, so that these are written by the feeding thread alone.
 */
#include "dsp/levels/meter_levels.h"

#include <algorithm>
#include <cmath>

#include "core/text/formatter.h"
#include "core/values/unit_text.h"
#include "dsp/math/vector_ops.h"

MeterLevels::MeterLevels(Scale scale, double minimum, double maximum)
    : scale(scale), minimum(minimum), maximum(maximum) {}

void MeterLevels::SetSampleRate(double sampleRate) {
  fallFrames = 0.3 * sampleRate;
  holdFrames = static_cast<int>(2 * sampleRate);
}

void MeterLevels::Add(Channel& channel, Track& track, double value, int frames) {
  // Clears both tracks, since a gain range calls Add twice per block and only the first call sees
  // the flag.
  if (channel.levelIsOld.exchange(false, std::memory_order_relaxed)) {
    for (Track* old : {&channel.main, &channel.boost}) {
      old->power = old->held = 0.0;
      old->heldFrames = 0;
    }
  }
  // Filters ring out, and followers add tiny numbers against denormals: neither ever reaches 0.
  constexpr double Silence = 1e-10;
  if (!(value >= Silence) || !std::isfinite(value)) value = 0;
  // Power falls to 1/e in 0.3 s, so the amplitude falls to about 0.61. The tiny addend keeps the
  // decay out of denormals.
  track.power = std::max(value * value, track.power * std::exp(-frames / fallFrames)) + 1e-15f;
  track.heldFrames += frames;
  // Once the hold is over, the mark drops to this block's value, even to 0.
  if (value > track.held || track.heldFrames >= holdFrames) {
    track.held = value;
    track.heldFrames = 0;
  }
  const double largest = channel.maximumIsOld.exchange(false, std::memory_order_relaxed) ? 0 : channel.maximum.Get();
  const bool isCut = scale == Scale::GainRange && &track == &channel.main;
  // Compares magnitudes but stores the sign: a cut of 3 dB replaces +2 with -3.
  channel.maximum = value > std::abs(largest) ? (isCut ? -value : value) : largest;
}

void MeterLevels::AddPeak(int index, double value, int frames) {
  if (index < 0 || index >= ChannelCount) return;
  if (scale == Scale::GainRange) return AddGainRange(index, value, value, frames);
  // A gain of 0.25 becomes a reduction of 0.75; gains above 1 count as none.
  if (scale != Scale::Level) value = std::max(0.0, 1 - value);
  Add(channels[index], channels[index].main, value, frames);
}

void MeterLevels::AddSamples(int channel, const float* samples, int frames) {
  AddPeak(channel, vec::maxAbs(samples, frames), frames);
}

void MeterLevels::AddGainRange(int index, double lowest, double highest, int frames) {
  if (index < 0 || index >= ChannelCount) return;
  // A block without a cut still adds 0, so that the track goes on falling.
  Add(channels[index], channels[index].main, std::max(0.0, -lowest), frames);
  Add(channels[index], channels[index].boost, std::max(0.0, highest), frames);
}

double MeterLevels::GetGainPosition(double decibels) const {
  return std::clamp((decibels - minimum) / (maximum - minimum), 0.0, 1.0);
}

double MeterLevels::GetReductionPosition(double reduction) const {
  const double gain = std::max(1 - reduction, 0.0);
  if (scale == Scale::Reduction) return std::sqrt(gain);
  // With a minimum of -24, half the gain (-6.02 dB) lies at about 0.75. Zero gain has no
  // logarithm.
  return gain > 0 ? std::clamp(1 - 20 * std::log10(gain) / minimum, 0.0, 1.0) : 0;
}

MeterLevels::Bar MeterLevels::GetBar(int index) const {
  const Channel& channel = channels.at(index);
  const bool old = channel.levelIsOld.load(std::memory_order_relaxed);
  const double level = old ? 0 : std::sqrt(channel.main.power), held = old ? 0 : channel.main.held.Get();
  if (scale == Scale::Level) return {0, std::min(std::sqrt(level), 1.0), std::min(std::sqrt(held), 1.0)};
  if (scale != Scale::GainRange) return {GetReductionPosition(level), 1, GetReductionPosition(held)};

  const double boost = old ? 0 : std::sqrt(channel.boost.power), heldBoost = old ? 0 : channel.boost.held.Get();
  return {GetGainPosition(-level), GetGainPosition(boost), GetGainPosition(held > heldBoost ? -held : heldBoost)};
}

double MeterLevels::GetMaximum(int index) const {
  const Channel& channel = channels.at(index);
  return channel.maximumIsOld.load(std::memory_order_relaxed) ? 0 : channel.maximum.Get();
}

double MeterLevels::GetMaximum() const {
  return GetMaximum(0, ChannelCount);
}

double MeterLevels::GetMaximum(int first, int count) const {
  double largest = 0;
  for (int i = first; i < first + count; i++)
    if (const double maximum = GetMaximum(i); std::abs(maximum) > std::abs(largest)) largest = maximum;
  return largest;
}

ZString MeterLevels::FormatValue(double value) const {
  if (scale == Scale::GainRange) return Format("{+0.2}", value);
  // Undoes the 1 - gain of AddPeak: 0.75 reads as -12.04 dB.
  return FormatDecibels(scale == Scale::Level ? value : 1 - value);
}

void MeterLevels::ResetMaxima() {
  for (Channel& channel : channels) channel.maximumIsOld.store(true, std::memory_order_relaxed);
}

void MeterLevels::Reset() {
  for (Channel& channel : channels) channel.levelIsOld.store(true, std::memory_order_relaxed);
  if (scale == Scale::Level || scale == Scale::GainRange) ResetMaxima();
}
