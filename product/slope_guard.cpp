/*
 * Holds down low sounds by comparing the heard samples with `still`, the same sound run through
 * slopes whose gain stands still. Join completes the still sound from the samples, Run sends it
 * through a slope, and Limit measures the slope's heard output against it. Limit then leaves only
 * the difference in `still`, which the next Join relies on. The watches carry filter states and
 * levels from one piece to the next.
 */
#include "product/slope_guard.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/moving_gain.h"
#include "dsp/filters/to_sample.h"
#include "product/limiting_factor.h"

using namespace ZAudioFilters;

namespace {

constexpr double Edge = 400;    // Hz; where the low sounds end. Several slopes together lift far up to there
constexpr double Highest = 4;   // the limit, as a factor of the still sound's level
constexpr double Decay = -150;  // dB a second, of levels
constexpr double SmoothingSeconds = 0.001;
constexpr double Whole = 1 - 1e-6, NearlySilent = 1e-15;

}  // namespace

SlopeGuard::SlopeGuard(double sampleRate, int recordCount, int channelCount)
    : watches(recordCount * channelCount), still(channelCount) {
  if (!(sampleRate > 0)) return;
  decay = std::pow(10, Decay / 20 / sampleRate);
  // At 48 kHz this is 1/48 a sample. Below 1000 Hz the quotient would exceed 1 and the smoothing
  // would overshoot.
  smoothing = std::min(1 / (SmoothingSeconds * sampleRate), 1.0);
  DesignHighPass(highPass, Edge, sampleRate, HighPassType::HP36);
}

void SlopeGuard::Begin(int index) {
  std::fill_n(watches.begin() + index * still.size(), still.size(), Watch());
}

void SlopeGuard::MoveStates(int index, const BandRecord& record) {
  for (size_t c = 0; c < still.size(); c++)
    record.origin.MoveStates(record.filter.Count(), watches[index * still.size() + c].still);
}

void SlopeGuard::ResetChannel(int channel) {
  for (size_t i = channel; i < watches.size(); i += still.size()) watches[i] = {};
}

void SlopeGuard::Join(const float* const* samples, int frames) {
  const bool isFirst = !std::exchange(isRunning, true);
  for (size_t c = 0; c < still.size(); c++)
    for (int i = 0; i < frames; i++)
      still[c][i] = isFirst ? samples[c][i] : ToSample(double(still[c][i]) + samples[c][i]);
}

void SlopeGuard::Run(int index, const BandRecord& record, int frames) {
  std::array<FilterState*, MaximumChannels> states;
  std::array<float*, MaximumChannels> channels;
  const int channelCount = static_cast<int>(still.size());
  size_t count = 0;
  for (int c = 0; c < channelCount; c++) {
    if (!record.ActsOn(c, channelCount)) continue;
    states[count] = watches[index * channelCount + c].still.data();
    channels[count++] = still[c].data();
  }
  // One gain for all frames keeps this copy free of traces. A static 6 with a highest dynamic gain
  // of 12 makes 18.
  float gains[MaximumFrames];
  std::fill_n(gains, frames,
              static_cast<float>(record.gain) + (record.isDynamic ? record.dynamics.GetHighestGain() : 0));
  const BandMotion& motion = record.motion;
  ProcessChainSections(record.filter.Sections(), record.filter.Shares(),
                       {motion.tunings, motion.shares, record.isDynamic && motion.isRetuning ? motion.left : 0},
                       std::span(states).first(count), channels.data(), gains, frames);
}

void SlopeGuard::Limit(int index, const BandRecord& record, float* const* samples, int frames) {
  float rest[MaximumFrames];
  const int channelCount = static_cast<int>(still.size());
  for (int c = 0; c < channelCount; c++) {
    if (record.ActsOn(c, channelCount)) {
      Watch& w = watches[index * channelCount + c];
      RunBiquadCascade(highPass.Sections(), w.highPass, samples[c], rest, frames);
      for (int i = 0; i < frames; i++) {
        const double low = double(samples[c][i]) - rest[i];
        // Both levels rise at once and fall slowly, so a zero crossing doesn't count as quiet. A
        // still sample of 0.1 allows 0.4; a low sound of 0.8 then gives a ratio of 2.
        w.allowed = std::max(w.allowed * decay, Highest * std::abs(still[c][i]));
        w.low = std::max(w.low * decay, std::abs(low));
        const double part = GetLimitingFactor(w.low / (w.allowed + NearlySilent));
        w.part = part < w.part ? part : w.part + (part - w.part) * smoothing;
        if (w.part < Whole) samples[c][i] = static_cast<float>(rest[i] + low * w.part);
      }
    }
    // Also for channels that the record doesn't act on, and only after the loop above has read the
    // whole still sound.
    for (int i = 0; i < frames; i++) still[c][i] = ToSample(double(still[c][i]) - samples[c][i]);
  }
}
