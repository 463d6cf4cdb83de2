#include "product/slope_guard.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/moving_gain.h"
#include "product/limiting_factor.h"

using namespace ZAudioFilters;

namespace {

constexpr double MostRumble = 4;    // as a factor of the level of the slope that stands still
constexpr double EdgeFactor = 2.5;  // the limit may reach higher than a RumbleGuard's: it tells a bass from a trace
constexpr double Decay = -150;      // dB a second, of levels
constexpr double SmoothingSeconds = 0.001;
constexpr double Whole = 1 - 1e-6, NearlySilent = 1e-15;

}  // namespace

SlopeGuard::SlopeGuard(double sampleRate, int recordCount, int channelCount)
    : sampleRate(sampleRate), watches(recordCount * channelCount), still(channelCount) {
  if (!(sampleRate > 0)) return;
  decay = std::pow(10, Decay / 20 / sampleRate);
  smoothing = std::min(1 / (SmoothingSeconds * sampleRate), 1.0);
}

void SlopeGuard::Begin(int index) {
  std::fill_n(watches.begin() + index * still.size(), still.size(), Watch());
}

void SlopeGuard::ResetChannel(int channel) {
  for (size_t i = channel; i < watches.size(); i += still.size()) watches[i] = {};
}

void SlopeGuard::RunStill(int index, const BandRecord& record, const float* const* samples, int frames, bool isFirst) {
  std::array<FilterState*, MaximumChannels> states;
  std::array<float*, MaximumChannels> channels;
  for (size_t c = 0; c < still.size(); c++) {
    if (isFirst) std::copy_n(samples[c], frames, still[c].begin());
    states[c] = watches[index * still.size() + c].still.data();
    channels[c] = still[c].data();
  }
  float gains[MaximumFrames];
  std::fill_n(gains, frames, static_cast<float>(record.gain) + record.dynamics.GetHighestGain());
  const BandMotion& motion = record.motion;
  ProcessChainSections(record.filter.Sections(), record.filter.Shares(),
                       {motion.tunings, motion.shares, motion.isRetuning ? motion.left : 0},
                       std::span(states).first(still.size()), channels.data(), gains, frames);
}

void SlopeGuard::Limit(int index, const BandRecord& record, const Rumble& rumble, float* const* samples, int frames) {
  if (edge != rumble.edge) DesignHighPass(highPass, EdgeFactor * rumble.edge, sampleRate, HighPassType::HP36);
  edge = rumble.edge;
  float rest[MaximumFrames];
  const int count = static_cast<int>(still.size());
  for (int c = 0; c < count; c++) {
    if (!record.ActsOn(c, count)) continue;
    Watch& w = watches[index * count + c];
    RunBiquadCascade(highPass.Sections(), w.highPass, samples[c], rest, frames);
    for (int i = 0; i < frames; i++) {
      const double low = double(samples[c][i]) - rest[i];
      w.allowed = std::max(w.allowed * decay, MostRumble * std::abs(still[c][i]));
      w.rumble = std::max(w.rumble * decay, std::abs(low));
      const double part = GetLimitingFactor(w.rumble / (w.allowed + NearlySilent));
      w.part = part < w.part ? part : w.part + (part - w.part) * smoothing;
      if (w.part < Whole) samples[c][i] = static_cast<float>(rest[i] + low * w.part);
    }
  }
}
