/*
 * Measures how loud a modulator's input is and maps that to 0 to 1. For each block, Process first
 * takes over changed times and filter limits, then filters the channels, sums their squares and
 * feeds them to the level detector in short pieces; Normalize places the result within the level
 * range. Direct mode goes around the detector and uses the middle between the block's extreme
 * samples. Times and limits are remembered as last applied, so the costly setup runs only after a
 * change, or when Update forces it.
 */
#include "plugin/modulators/follower.h"

#include <numbers>

#include "dsp/math/vector_ops.h"

namespace {

// The length of the stack buffers in Process, and so the most that one pass can take.
constexpr int PieceSize = 256;
constexpr double LongestRMSLength = 0.1;  // s
// Turns a natural logarithm into decibels: ln 0.1 is about -2.303, which gives -20.
constexpr double DecibelsPerNeper = 20 / std::numbers::ln10;

}  // namespace

void ZModulatorFollower::Equalizer::SetSampleRate(double sampleRate) {
  // The filters are computed from the rate, so it has to be set first.
  bands.sampleRate = sampleRate;
  bands.UpdateFilters();
}

void ZModulatorFollower::Equalizer::ProcessChannel(int channel, const float* source, float* destination, int frames) {
  bands.Process(states[channel], source, destination, frames);
}

ZModulatorFollower::ZModulatorFollower(ZSynchronizer& lock) {
  // Only addresses are handed over: the lock must outlive this object, and the side chain reaches
  // the equalizer through a pointer to a member.
  SideChainEq.lock = &lock;
  SideChain.SideChainEq = &equalizer;
  SideChain.EnabledSideChain = true;
}

void ZModulatorFollower::ResetSettings() {
  Detector = {};
  CustomShapes.ResetCustomShapes();
  SideChain.DynamicsPsychoAcousticPrefiltering = SideChain.ThreePhaseFiltering = SideChain.SideChainEqEnabled = false;
}

void ZModulatorFollower::Prepare(double rate) {
  // The follower learns of the new rate in SetupFollower, which Update calls, but Process only
  // when one of the times has changed.
  sampleRate = rate;
  SideChain.SetSideChainSampleRate(rate);
  BeginSound();
  state.Mean = {};                                // gives back what a higher rate needed
  state.Mean.SetLength(LongestRMSLength * rate);  // longer windows never come: blocks don't allocate
}

ZModulatorFollower::Times ZModulatorFollower::GetTimes(const Settings& settings) {
  // SetupFollower reads these by index, so the order must be the same there.
  return {settings.Attack.Current(), settings.Release.Current(), settings.RMSLength.Current(), settings.Hold.Current()};
}

void ZModulatorFollower::SetupFollower(const Times& next) {
  times = next;
  // A copy, so that the current times and rate don't overwrite what Detector holds.
  ZDynamicsProcessorFollower::Settings settings = Detector;
  settings.SampleRate = sampleRate;
  settings.Attack = times[0];
  settings.Release = times[1];
  settings.RMSLength = times[2];
  settings.PeakHold = times[3];
  follower.Setup(settings, &CustomShapes);
  follower.AttachStateToSettings(state);
}

void ZModulatorFollower::FollowBandPass(const Settings& settings) {
  const double low = settings.BandPassMin.Current(), high = settings.BandPassMax.Current(),
               Q = settings.BandPassQ.Current();
  if (low == bandPassMin && high == bandPassMax && Q == bandPassQ) return;
  bandPassMin = low;
  bandPassMax = high;
  bandPassQ = Q;
  // The limits are exponents of ten: 2 stands for 100, 3 for 1000.
  SideChain.SideChainMinF = std::pow(10, low);
  SideChain.SideChainMaxF = std::pow(10, high);
  SideChain.SideChainResonance = SideChain.SideChainMaxQ = Q;
  SideChain.SetupSideChainFilters();
}

void ZModulatorFollower::Update(const Settings& settings) {
  SetupFollower(GetTimes(settings));
  // Differs from a Q above 0, so FollowBandPass designs the filters even when the band itself is
  // unchanged.
  bandPassQ = 0;
  FollowBandPass(settings);
  SideChainEq.UpdateFilters();
}

ZDetectorOptions ZModulatorFollower::GetOptions() const {
  const ZSynchronizerGuard hold(SideChainEq.lock);
  return {.TrueRMS = Detector.TrueRMS,
          .PsychoAcousticPrefiltering = SideChain.DynamicsPsychoAcousticPrefiltering,
          .SpectralSmoothing = SideChain.ThreePhaseFiltering,
          .SideChainEqEnabled = SideChain.SideChainEqEnabled,
          .AttackMode = Detector.AttackMode,
          .ReleaseMode = Detector.ReleaseMode};
}

void ZModulatorFollower::ReplaceOptions(const ZDetectorOptions& expected, const ZDetectorOptions& next,
                                        const Settings& settings) {
  // Held from the comparison to the update, so that no load can slip in between. GetOptions takes
  // the same lock again, which therefore has to allow nesting within a thread.
  const ZSynchronizerGuard hold(SideChainEq.lock);
  if (GetOptions() != expected) return;
  Detector.TrueRMS = next.TrueRMS;
  SideChain.DynamicsPsychoAcousticPrefiltering = next.PsychoAcousticPrefiltering;
  SideChain.ThreePhaseFiltering = next.SpectralSmoothing;
  SideChain.SideChainEqEnabled = next.SideChainEqEnabled;
  Detector.AttackMode = next.AttackMode;
  Detector.ReleaseMode = next.ReleaseMode;
  Update(settings);
}

double ZModulatorFollower::FromDecibels(double decibels) {
  return std::pow(10, decibels / 20);
}

double ZModulatorFollower::Normalize(const Settings& settings, double amplitude) {
  const double lowest = settings.LevelMin.Current();
  // At least 1 dB of range keeps the divisions below from dividing by zero.
  const double highest = std::max(settings.LevelMax.Current(), lowest + 1);
  const ZLFOFollowerMode mode = settings.Mode;
  if (mode == ZLFOFollowerMode::Logarithmic) {
    // The lower bound keeps the logarithm of silence finite. In a range of -60 to 0, an amplitude
    // of 0.1 is -20 dB and gives 0.67.
    const double decibels = DecibelsPerNeper * std::log(std::max(amplitude, 1e-15));
    return std::clamp((decibels - lowest) / (highest - lowest), 0.0, 1.0);
  }
  const double low = lowestAmplitude(lowest), high = highestAmplitude(highest);
  // The amplitude has a sign here: the range runs from -low to high. With 0.1 and 1, silence lies
  // at 0.1 / 1.1, about 0.09.
  if (mode == ZLFOFollowerMode::Direct) return std::clamp((amplitude + low) / (high + low), 0.0, 1.0);
  const double place = std::clamp((amplitude - low) / (high - low), 0.0, 1.0);
  // The root lifts the lower part of the range: 0.25 becomes 0.5.
  return mode == ZLFOFollowerMode::Squared ? std::sqrt(place) : place;
}

void ZModulatorFollower::Process(const Settings& settings, const float* const* channels, int channelCount, int frames) {
  if (const Times next = GetTimes(settings); next != times) SetupFollower(next);
  FollowBandPass(settings);

  const bool isDirect = settings.Mode == ZLFOFollowerMode::Direct;
  const bool isFiltered = SideChain.IsSideChainFilterActive();
  const bool maximize = settings.Maximize;
  const auto threshold = static_cast<float>(settings.Threshold.Current());
  // 20 dB below the range: towards digital silence, a logarithmic release would be over at once.
  const auto floor = static_cast<float>(std::pow(lowestAmplitude(settings.LevelMin.Current()) / 10, 2));
  // The first sample replaces both starting values. An empty block starts from 0 instead, so
  // direct mode then sees silence.
  float lowest = frames > 0 ? std::numeric_limits<float>::max() : 0, highest = -lowest;
  alignas(64) float squares[PieceSize], filtered[PieceSize];
  for (int done = 0; done < frames; done += PieceSize) {
    const int length = std::min(frames - done, PieceSize);
    for (int channel = 0; channel < channelCount; channel++) {
      const float* samples = channels[channel] + done;
      if (isFiltered) {
        SideChain.FilterSideChain(channel, samples, filtered, length);
        samples = filtered;
      }
      if (isDirect) {
        lowest = std::min(lowest, vec::minimumAt(samples, length).value);
        highest = std::max(highest, vec::maximumAt(samples, length).value);
      } else if (channel == 0) {
        // The first channel overwrites what the last piece left in the buffer; the others add to
        // it.
        vec::square(squares, samples, length);
      } else {
        vec::addProduct(squares, samples, samples, length);
      }
    }
    if (isDirect) continue;
    if (maximize)
      for (int i = 0; i < length; i++) squares[i] = squares[i] < threshold ? 0.f : 1.f;
    vec::scale(squares, 1.f / static_cast<float>(channelCount), length);
    vec::raiseBelow(squares, floor, length);
    follower.Process(state, squares, length);
  }
  // In direct mode, extremes of -0.2 and 0.6 give 0.2. Otherwise it is the detector's level after
  // the last piece.
  level = Normalize(settings, isDirect ? (static_cast<double>(lowest) + highest) / 2 : state.Level);
}
