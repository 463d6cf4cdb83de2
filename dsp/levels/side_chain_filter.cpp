/*
 * Prepares a side-chain for level detection by running each channel through a chain of optional
 * stages. Setting the sample rate designs the filters and clears the states; the setup call turns
 * the public settings into pass filters and two flags, which the filtering then reads. The first
 * active stage takes the source, and later ones work in place in the destination. The envelope
 * comes last and replaces the signal by a magnitude built from two all-pass branches.
 */
#include "dsp/levels/side_chain_filter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/filters/biquad_design.h"
#include "dsp/levels/gain_compensation.h"
#include "dsp/math/clones.h"
#include "dsp/math/vector_ops.h"

using ZAudioFilters::DesignBandFilter;
using ZAudioFilters::FilterType;
using ZAudioFilters::RunBiquadCascade;

namespace {

// Below the Nyquist limit of 0.5, so that no cutoff can reach it.
constexpr double HighestFrequency = 0.49;  // of the sample rate
constexpr int BlockSize = 256;

struct AllPass {
  double frequency, Q;
};
// Indexed by row, branch and stage.
constexpr AllPass Splitters[4][2][4] = {
    {{{11629.519168, 0.089854}, {13678.52373, 0.282245}, {10391.091572, 0.365443}, {72.411621, 0.289566}},
     {{14284.124297, 0.186869}, {16529.744963, 0.106929}, {15265.468762, 0.432385}, {222.787805, 0.342432}}},
    {{{3653.41648, 0.581283}, {14245.116716, 0.410442}, {90.659485, 0.26767}, {3269.131597, 0.781633}},
     {{5442.672761, 0.558864}, {18588.652068, 0.356319}, {313.151032, 0.308785}, {3217.662235, 0.936966}}},
    {{{3586.494248, 0.576997}, {13956.144219, 0.407778}, {88.003961, 0.278659}, {3450.337761, 0.764502}},
     {{5114.922844, 0.549216}, {18717.670741, 0.344937}, {296.397423, 0.332946}, {3492.548474, 0.966604}}},
    {{{3841.563842, 0.573919}, {13864.172427, 0.427956}, {202.512405, 0.237361}, {3045.122682, 0.791918}},
     {{4423.872157, 0.555974}, {18558.467804, 0.348683}, {592.129864, 0.440726}, {3797.800371, 0.986079}}},
};

/// The splitters were designed for 44.1 kHz. At other rates each section keeps the place that it has on an analogue
/// filter's frequency axis; at its plain frequency the branches would drift to half the distance.
double MoveToRate(double frequency, double sampleRate) {
  constexpr double DesignRate = 44100, pi = std::numbers::pi;
  // The tangent gives the analogue frequency and the arctangent brings it back at the new rate:
  // 11025 Hz becomes about 13017 Hz at 88.2 kHz and stays 11025 Hz at 44.1 kHz.
  return std::atan(std::tan(pi * frequency / DesignRate) * DesignRate / sampleRate) * sampleRate / pi;
}

// a and b stand a quarter wave apart; with their sum and difference there are four phases, an eighth of a wave apart,
// whose rectified sum hardly moves within a wave.
BRENVIK_CLONES void AddPhases(float* destination, const float* a, const float* b, int count) {
  // The root gives sum and difference the amplitude of a and b. For a wave of amplitude 1 the
  // result stays between about 0.854 (a = 1, b = 0) and 0.924 (22.5 degrees further).
  constexpr float root = 0.70710678f, scale = 0.35355338f;
  for (int i = 0; i < count; i++)
    destination[i] =
        scale * (std::abs(root * (a[i] + b[i])) + std::abs(root * (a[i] - b[i])) + std::abs(a[i]) + std::abs(b[i]));
}

}  // namespace

std::array<std::array<ZAudioFilters::Filter, 4>, 2> SetupPhaseSplitter(double sampleRate, int row) {
  std::array<std::array<ZAudioFilters::Filter, 4>, 2> branches;
  for (int branch = 0; branch < 2; branch++)
    for (int stage = 0; stage < 4; stage++) {
      const AllPass& section = Splitters[std::clamp(row, 0, 3)][branch][stage];
      branches[branch][stage] =
          DesignBandFilter(FilterType::AllPass, 0, MoveToRate(section.frequency, sampleRate), sampleRate, section.Q);
    }
  return branches;
}

void ZSideChainFilter::SetSideChainSampleRate(double rate) {
  // Comes first, as SetupSideChainFilters designs for the stored rate.
  sampleRate = rate;
  weighting = ZAudioFilters::DesignLoudnessWeighting(rate);
  splitter = SetupPhaseSplitter(rate);
  SetupSideChainFilters();
  channels = {};
  if (SideChainEq) {
    SideChainEq->SetSampleRate(rate);
    SideChainEq->ResetChannels();
  }
}

void ZSideChainFilter::SetupSideChainFilters() {
  // Filtering reads these flags and the stored designs, not the settings, so a changed setting has
  // no effect before this call.
  lowPassActive = EnabledSideChain && std::abs(SideChainMaxF - 20000) >= 1;
  highPassActive = EnabledSideChain && std::abs(SideChainMinF - 20) >= 1;
  auto design = [&](FilterType type, double frequency, double Q) {
    // At 32 kHz a cutoff of 20500 Hz becomes 15680 Hz.
    return DesignBandFilter(type, 0, std::clamp(frequency, 1.0, HighestFrequency * sampleRate), sampleRate,
                            std::max(Q, 0.01));
  };
  if (lowPassActive) lowPass = design(FilterType::LowPass, SideChainMaxF, SideChainResonance);
  if (highPassActive) highPass = design(FilterType::HighPass, SideChainMinF, SideChainMaxQ);
}

bool ZSideChainFilter::IsSideChainFilterActive() const {
  return DynamicsPsychoAcousticPrefiltering || ThreePhaseFiltering || SideChainEqEnabled || lowPassActive ||
         highPassActive;
}

void ZSideChainFilter::FilterSideChain(int channel, const float* source, float* destination, int frames) {
  if (frames <= 0) return;
  // Throws std::out_of_range for a channel outside 0 to 7.
  ChannelState& state = channels.at(channel);
  const float* last = source;
  auto run = [&](std::span<const Filter> sections, std::span<State> states) {
    RunBiquadCascade(sections, states, last, destination, frames);
    last = destination;
  };
  if (DynamicsPsychoAcousticPrefiltering) run(weighting, state.weighting);
  if (lowPassActive) run({&lowPass, 1}, state.lowPass);
  if (highPassActive) run({&highPass, 1}, state.highPass);
  if (SideChainEqEnabled && SideChainEq) {
    SideChainEq->ProcessChannel(channel, last, destination, frames);
    last = destination;
  }
  // With no stage run, last is still the source and the samples have yet to reach the destination.
  vec::copy(destination, last, frames);
  if (ThreePhaseFiltering) TakeEnvelope(state, destination, frames);
}

void ZSideChainFilter::TakeEnvelope(ChannelState& state, float* samples, int frames) const {
  float phases[2][BlockSize];
  for (int done = 0; done < frames; done += BlockSize) {
    const int count = std::min(frames - done, BlockSize);
    // Both branches must read the block before AddPhases overwrites it. Their states carry over,
    // so 600 frames run as 256, 256 and 88 without a seam.
    for (int branch = 0; branch < 2; branch++)
      RunBiquadCascade(splitter[branch], state.splitter[branch], samples + done, phases[branch], count);
    AddPhases(samples + done, phases[0], phases[1], count);
  }
}
