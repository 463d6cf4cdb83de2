/*
 * Limits samples against the level of unheard copies of the same sound. Join brings both copies up
 * to date with the samples, Run passes them through one record's filter at fixed gains, and
 * LimitLow or LimitAll has Follow compare levels and turns down what is too loud. Between guarded
 * filters the copies hold differences, which Leave stores and the next Join turns back into
 * sounds. Watches lie record by record, with one entry for each channel.
 */
#include "product/dynamics_guard.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/moving_gain.h"
#include "dsp/filters/to_sample.h"
#include "product/limiting_factor.h"

using namespace ZAudioFilters;

namespace {

constexpr double Edge = 400;   // Hz; where the low sounds end. Several slopes together lift far up to there
constexpr double Highest = 4;  // the limit, as a factor of the still sound's level
constexpr double Decay = -150, FastDecay = -1000;  // dB a second, of levels
constexpr double SmoothingSeconds = 0.001;
// With a target of 1, the part only creeps up to it: from 0.5 at 48 kHz it passes Whole after
// about 620 samples, and from then on samples stay exactly as they are. NearlySilent keeps the
// division in Follow defined when both levels are 0.
constexpr double Whole = 1 - 1e-6, NearlySilent = 1e-15;

/// Beside its edge it lifts most with the lowest gain.
bool IsNarrowShelf(const BandRecord& record) {
  if (record.filter.Count() != 1) return false;
  const FilterType type = record.filter.Sections()[0].type;
  return type == FilterType::LowShelf || type == FilterType::HighShelf;
}

}  // namespace

DynamicsGuard::DynamicsGuard(double sampleRate, int recordCount, int channelCount)
    : watches(recordCount * channelCount), limits(channelCount), still(channelCount), lowest(channelCount) {
  // A rate of 0, below 0 or NaN leaves the factors at 1. At 48 kHz decay becomes about 0.99964 and
  // fastDecay about 0.9976 a sample.
  if (!(sampleRate > 0)) return;
  decay = std::pow(10, Decay / 20 / sampleRate);
  fastDecay = std::pow(10, FastDecay / 20 / sampleRate);
  smoothing = std::min(1 / (SmoothingSeconds * sampleRate), 1.0);
  DesignHighPass(highPass, Edge, sampleRate, HighPassType::HP36);
}

void DynamicsGuard::Begin(int index) {
  std::fill_n(watches.begin() + index * still.size(), still.size(), Watch());
}

// Both copies take over the states of the filter, while the limit and its high-pass start afresh.
// There is room for MaximumSections states.
void DynamicsGuard::Begin(int index, int channel, std::span<const FilterState> states) {
  Watch& watch = watches[index * still.size() + channel];
  watch = {};
  std::ranges::copy(states, watch.still.begin());
  std::ranges::copy(states, watch.lowest.begin());
}

void DynamicsGuard::MoveStates(int index, const BandRecord& record) {
  for (size_t c = 0; c < still.size(); c++) {
    Watch& watch = watches[index * still.size() + c];
    record.origin.MoveStates(record.filter.Count(), watch.still);
    record.origin.MoveStates(record.filter.Count(), watch.lowest);
  }
}

void DynamicsGuard::ResetChannel(int channel) {
  // Steps from record to record: with 2 channels, channel 1 owns entries 1, 3, 5 and so on.
  for (size_t i = channel; i < watches.size(); i += still.size()) watches[i] = {};
  limits[channel] = {};
}

void DynamicsGuard::Join(const float* const* samples, int frames) {
  const bool isFirst = !std::exchange(isRunning, true);
  for (Sound* const sound : {&still, &lowest})
    for (size_t c = 0; c < sound->size(); c++)
      for (int i = 0; i < frames; i++) {
        float& sample = (*sound)[c][i];
        // A copy at 0.5 beside a sample of 0.3 was left as 0.2. If the sample is 0.4 by now, the
        // copy becomes 0.6.
        sample = isFirst ? samples[c][i] : ToSample(double(sample) + samples[c][i]);
      }
}

void DynamicsGuard::Run(int index, const BandRecord& record, int frames) {
  const int channelCount = static_cast<int>(still.size());
  const BandMotion& motion = record.motion;
  const auto run = [&](Sound& sound, float gain, auto getStates) {
    std::array<FilterState*, MaximumChannels> states;
    std::array<float*, MaximumChannels> channels;
    size_t count = 0;
    for (int c = 0; c < channelCount; c++) {
      // Skipped channels leave no gap, so states and channels stay paired.
      if (!record.ActsOn(c, channelCount)) continue;
      states[count] = getStates(watches[index * channelCount + c]);
      channels[count++] = sound[c].data();
    }
    float gains[MaximumFrames];
    std::fill_n(gains, frames, static_cast<float>(record.gain) + gain);
    ProcessChainSections(record.filter.Sections(), record.filter.Shares(),
                         {motion.tunings, motion.shares, motion.isRetuning ? std::max(motion.left, frames) : 0},
                         std::span(states).first(count), channels.data(), gains, frames);
  };
  run(still, record.dynamics.GetHighestGain(), [](Watch& w) { return w.still.data(); });
  // For any other filter the lowest copy passes this record unchanged.
  if (IsNarrowShelf(record)) run(lowest, record.dynamics.GetLowestGain(), [](Watch& w) { return w.lowest.data(); });
}

// Both levels are peaks that fall a little with each sample. A smaller part applies at once, a
// larger one is eased in: at 48 kHz, 0.5 on its way to 1 becomes 0.5 + 0.5 / 48, about 0.51.
// `still` must not be negative, since only `heard` is made absolute here.
double DynamicsGuard::Follow(Limit& limit, double still, double heard, double heardDecay) const {
  limit.allowed = std::max(limit.allowed * decay, Highest * still);
  limit.heard = std::max(limit.heard * heardDecay, std::abs(heard));
  const double part = GetLimitingFactor(limit.heard / (limit.allowed + NearlySilent));
  limit.part = part < limit.part ? part : limit.part + (part - limit.part) * smoothing;
  return limit.part;
}

void DynamicsGuard::LimitLow(int index, const BandRecord& record, float* const* samples, int frames) {
  float rest[MaximumFrames];
  const int channelCount = static_cast<int>(still.size());
  for (int c = 0; c < channelCount; c++) {
    if (!record.ActsOn(c, channelCount)) continue;
    Watch& watch = watches[index * channelCount + c];
    Limit limit = watch.limit;
    RunBiquadCascade(highPass.Sections(), watch.highPass, samples[c], rest, frames);
    for (int i = 0; i < frames; i++) {
      // Low is whatever the high-pass changes, so rest + low gives back the sample, and scaling
      // low alone leaves the rest untouched.
      const double low = double(samples[c][i]) - rest[i];
      const double part = Follow(limit, std::abs(still[c][i]), low, decay);
      if (part < Whole) samples[c][i] = static_cast<float>(rest[i] + low * part);
    }
    watch.limit = limit;
  }
  Leave(samples, frames);
}

// Needs Join first, so that the copies are whole sounds. The louder copy sets what is allowed. No
// Leave follows, because the first Join after BeginPiece overwrites the copies.
void DynamicsGuard::LimitAll(float* const* samples, int frames) {
  for (size_t c = 0; c < still.size(); c++) {
    Limit limit = limits[c];
    for (int i = 0; i < frames; i++) {
      const double part =
          Follow(limit, std::max(std::abs(still[c][i]), std::abs(lowest[c][i])), samples[c][i], fastDecay);
      if (part < Whole) samples[c][i] = static_cast<float>(samples[c][i] * part);
    }
    limits[c] = limit;
  }
}

void DynamicsGuard::Leave(const float* const* samples, int frames) {
  for (Sound* const sound : {&still, &lowest})
    for (size_t c = 0; c < sound->size(); c++)
      for (int i = 0; i < frames; i++) (*sound)[c][i] = ToSample(double((*sound)[c][i]) - samples[c][i]);
}
