#include "dsp/generator/harmonics_synthesis.h"

#include <algorithm>
#include <cmath>

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "dsp/analysis/pitch_detector.h"
#include "dsp/generator/signal_generator_render.h"
#include "dsp/math/resample.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

// Each harmonic above the fundamental is the product of three weights. Harmonic 3, for example, lies 19.02 semitones
// above the fundamental, very near a fifth (class 7), so Harmonicity 0.5 leaves it nearly 0.8:
//
//     chance, by Fullness   x   place in the spectrum, by Slope   x   consonance, by Harmonicity

namespace {

using Settings = ZSignalGeneratorSettings;
using Harmonics = Settings::HarmonicsSettings;
constexpr int Size = Settings::PeriodSize, Count = Settings::MaximumHarmonics;

/// How well a tone sounds with the fundamental, by the semitones between them without the octaves.
constexpr double Consonance[12] = {1.0, 0.1, 0.6, 0.3, 0.3, 0.5, 0.15, 0.8, 0.15, 0.4, 0.45, 0.2};

class Chance {
 public:
  explicit Chance(uint64_t seed) : state((seed + 1) * (seed * 0xABCDEF12)) {}
  /// 0 to 1.
  double Next() {
    state = state * 214013 + 2531011;
    return std::ldexp(static_cast<double>(state), -64);
  }

 private:
  uint64_t state;
};

/// Where the signal rises through 0: the first sample from `from` on, below `end`, that is not negative after one that
/// is; -1 without one.
int FindRise(std::span<const float> samples, int from, int end) {
  end = std::min(end, static_cast<int>(samples.size()));
  for (int i = std::max(from, 1); i < end; i++)
    if (samples[i - 1] < 0 && samples[i] >= 0) return i;
  return -1;
}

/// One period from rise to rise, with the first sample of the next one. Without rises: up to 8192 samples.
std::span<const float> FindPeriod(std::span<const float> samples, int estimatedLength) {
  int begin = FindRise(samples, 1, Size + 1);
  if (begin < 0) begin = std::min(Size, static_cast<int>(samples.size()) - Size);
  const int next = FindRise(samples, begin + std::max(estimatedLength - 2, 1), begin + Size);
  const int length = next < 0 ? std::min(Size, static_cast<int>(samples.size()) - begin) : next - begin + 1;
  return samples.subspan(begin, length);
}

double FindPitch(std::span<const float> samples, double sampleRate) {
  // Below this rate not even the lowest voice has a place in the spectrum.
  if (!(sampleRate >= 200)) return 0;
  const auto detector = std::make_unique<ZPitchDetectorFFT>();
  detector->SetSampleRate(sampleRate);
  detector->LowestPitch = 20;
  detector->Write(samples.data(), std::min(static_cast<int>(samples.size()), std::max(RoundHalfUp(sampleRate), Size)));
  return detector->GetPitch();
}

ZHarmonicsSynthesis AnalyzeSample(Harmonics& harmonics) {
  const int length = harmonics.Sample ? ToInteger<int>(harmonics.Sample->samples.size()) : 0;
  if (length < Size) return {Translate("Sample not loaded or too short."), nullptr};
  const double sampleRate = harmonics.Sample->sampleRate;
  const int start = std::clamp(ToInteger<int>(length * harmonics.SamplePosition), 0, std::max(length - 2 * Size, 0));
  const auto samples = std::span<const float>(harmonics.Sample->samples).subspan(start);

  const double pitch = FindPitch(samples, sampleRate);
  if (pitch <= 10) return {Translate("Unable to detect sample pitch."), nullptr};
  const auto period = FindPeriod(samples, std::min(ToInteger<int>(sampleRate / pitch), Size));
  const auto stretched = std::make_shared<Settings::Period>();
  vec::resampleArrayLinear(*stretched, period);
  vec::makeFinite(stretched->data(), Size);
  AnalyzeHarmonics(harmonics, *stretched);
  return {Format(Translate("Sample analyzed successfully.\nDetected pitch {0}Hz, length of a period {1} samples"),
                 pitch, static_cast<int>(period.size())),
          stretched};
}

double GetHarmonicityWeight(int harmonic, double harmonicity) {
  const double semitones = 12 * std::log2(harmonic), nearest = RoundedHalfUp(semitones);
  const double away = 2 * (semitones - nearest);
  const double consonance = std::max(Consonance[static_cast<int>(nearest) % 12] - away * away, 0.0);
  if (harmonicity >= 0.5) return std::pow(consonance, (harmonicity - 0.5) * 8 + 1);
  if (harmonicity >= 0) return 1 - 2 * harmonicity + 2 * harmonicity * consonance;
  if (harmonicity > -0.5) return 1 + 2 * harmonicity * consonance;
  return std::pow(1 - consonance, (-harmonicity - 0.5) * 8 + 1);
}

/// Mixes harmonics by chance into those that are there; at weight 1 they take their place.
void MixSynthetic(Harmonics& harmonics, double weight, Chance& chance) {
  std::array<float, Count> synthetic;
  synthetic[0] = static_cast<float>(harmonics.FundamentalMinimum + (1 - harmonics.FundamentalMinimum) * chance.Next());
  harmonics.Phases[0] = static_cast<float>(harmonics.Phases[0] * (1 - weight));

  const double emptiness = std::pow(1 - harmonics.Fullness, 10);
  const double lowest = -1000 * emptiness, highest = 200 * emptiness + 1;
  const double steepness = 10 * harmonics.Slope * harmonics.Slope;
  for (int k = 1; k < Count; k++) {
    harmonics.Phases[k] = static_cast<float>(chance.Next() * weight + harmonics.Phases[k] * (1 - weight));
    const double gate = std::clamp(std::lerp(lowest, highest, chance.Next()), 0.0, 1.0);
    const double place = k / static_cast<double>(Count);
    const double slope = std::pow(harmonics.Slope >= 0 ? place : 1 - place, steepness);
    synthetic[k] = static_cast<float>(gate * slope * GetHarmonicityWeight(k + 1, harmonics.Harmonicity));
  }
  float* const magnitudes = harmonics.Magnitudes.data();
  vec::mix(magnitudes, magnitudes, static_cast<float>(1 - weight), synthetic.data(), static_cast<float>(weight), Count);
}

void PostProcess(Harmonics& harmonics, Chance& chance) {
  const auto& amounts = harmonics.PostProcess;
  auto& magnitudes = harmonics.Magnitudes;
  const auto isOn = [](double amount) { return amount > 1e-5; };
  const bool sharpen = std::abs(amounts.Sharpen) >= 1e-50;
  if (sharpen) vec::power(magnitudes.data(), static_cast<float>(std::pow(4, amounts.Sharpen)), Count);
  if (isOn(amounts.Noise)) {
    for (int k = 1; k < Count; k++) {
      const double noise = (2 * chance.Next() - 1) * static_cast<float>(amounts.Noise);
      magnitudes[k] = std::clamp(static_cast<float>(magnitudes[k] + noise), 0.0f, 1.0f);
    }
  }
  if (isOn(amounts.Clean)) {
    const auto full = static_cast<float>(amounts.Clean), silent = 0.9f * full;
    for (float& value : magnitudes)
      if (value < full) value = value < silent ? 0 : (value - silent) * full / (full - silent);
  }
  if (isOn(amounts.Compress)) {
    const auto knee = static_cast<float>(0.5 - 0.499 * amounts.Compress), raised = 1 - knee;
    for (float& value : magnitudes)
      value = value < knee ? value * raised / knee : (value - knee) * knee / raised + raised;
  }
  if (isOn(amounts.Harmonize)) {
    // From the top down, so that each harmonic hands on to its octaves only what it had of its own.
    const auto share = static_cast<float>(amounts.Harmonize);
    for (int harmonic = Count / 2; harmonic >= 1; harmonic--) {
      float value = magnitudes[harmonic - 1];
      for (int octave = 2 * harmonic; octave <= Count && value >= 1e-5f; octave *= 2)
        magnitudes[octave - 1] += value *= share;
    }
  }
  if (sharpen || isOn(amounts.Noise) || isOn(amounts.Clean) || isOn(amounts.Compress) || isOn(amounts.Harmonize))
    vec::clamp(magnitudes.data(), 0, 1, Count);
}

}  // namespace

ZHarmonicsSynthesis SynthesizeHarmonics(Harmonics& harmonics) {
  ZHarmonicsSynthesis result = AnalyzeSample(harmonics);
  const double weight = result.samplePeriod ? 1 - harmonics.SampleRatio : 1;
  Chance chance(harmonics.Seed);
  if (std::abs(weight) >= 1e-50) MixSynthetic(harmonics, weight, chance);

  float* const magnitudes = harmonics.Magnitudes.data();
  const float largest = vec::maximumAt(magnitudes, Count).value;
  if (largest > 1e-10f) vec::scale(magnitudes, 1 / largest, Count);
  PostProcess(harmonics, chance);
  return result;
}
