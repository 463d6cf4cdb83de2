/*
 * Computes one period of samples from the settings, and finds the harmonics of a given period. In
 * Normal mode the sources are mixed into the destination, which the later stages rework in place
 * with two scratch periods between them. In Harmonics mode a spectrum is filled in and transformed
 * back. The analysis uses the same transform and undoes the renderer's conventions for amplitude
 * and phase, so that its result can be rendered again. Indexes come straight from the settings,
 * which therefore must be within their ranges.
 */
#include "dsp/generator/signal_generator_render.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/base/rounding.h"
#include "dsp/analysis/gaussian_smoother.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/generator/signal_shapes.h"
#include "dsp/math/real_fft.h"
#include "dsp/math/resample.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

// A period in Normal mode, from left to right:
//
//     shapes ─┐
//     curve  ─┤ mixed by   phase, skews,    added       time        smoothed   largest    amplitude
//     steps  ─┤ depth    → moved middle  →  harmonics → transform →          → value 1 → transform
//     sample ─┘

namespace {

using Settings = ZSignalGeneratorSettings;
using Period = Settings::Period;
// A power of two: positions are wrapped with & (Size - 1), which works for negative indexes too.
constexpr int Size = Settings::PeriodSize;
constexpr double Pi = std::numbers::pi;

bool IsSet(double value) {
  return std::abs(value) >= 1e-50;
}
// Depths within 0.00001 of either end count as off or full, which lets MixSources skip sources
// that would not be heard.
bool IsOn(double depth) {
  return depth >= 1e-5;
}
bool IsFull(double depth) {
  return depth >= 0.99999;
}

/// The value at a position in samples; the period goes on for ever.
float ValueAt(const Period& period, double position) {
  // Rounds down where a cast would round towards 0, so `between` stays from 0 to 1. Position -0.25
  // gives below -1 and between 0.75, a mix of samples 8191 and 0.
  const double below = std::floor(position);
  const double between = position - below;
  const auto index = static_cast<int>(below);
  return static_cast<float>((1 - between) * period[index & (Size - 1)] + between * period[(index + 1) & (Size - 1)]);
}

/// Runs through the period in another way: `place` gives for 0 to 1 where in the period to be, 0 to 1.
template <class Function>
void Warp(float* signal, Period& copy, Function place) {
  // The signal is overwritten while other places of it are still to be read, hence the copy. Both
  // ends count: n = 8191 asks for place 1, so a function that keeps 0 and 1 keeps the first and
  // last sample.
  std::copy_n(signal, Size, copy.begin());
  for (int n = 0; n < Size; n++) signal[n] = ValueAt(copy, place(n / (Size - 1.0)) * (Size - 1));
}

// A step of 1 / Size stops just short of 1, where the next period begins; 1 / (Size - 1) reaches 1
// itself.
void RenderCurve(const ZEnvelope& curve, float* values, double step) {
  ZEnvelopeComputer(curve).Render(values, 0, step, Size);
}

// Each source is laid over the mix so far, so the later ones weigh more. With curve and sample at
// 0.5 and no steps, the shape keeps 0.25, the curve gets 0.25 and the sample 0.5.
void MixSources(const Settings& settings, float* signal, Period& scratch, Period& steps) {
  const double curveDepth = settings.EnvelopeDepth, stepDepth = settings.StepDepth;
  const double sampleDepth = settings.CustomSample ? settings.CustomSampleDepth : 0;
  if (IsFull(sampleDepth)) return vec::copy(signal, settings.CustomSample->data(), Size);

  // The steps are scaled here and weighted again where they are mixed: they come in slowly.
  if (IsOn(stepDepth)) settings.RenderSteps(steps, stepDepth);
  if (!IsOn(sampleDepth)) {
    if (IsFull(stepDepth)) return vec::copy(signal, steps.data(), Size);
    if (IsFull(curveDepth)) {
      RenderCurve(settings.Envelope, signal, 1.0 / Size);
      // Weight 1, as RenderSteps has already applied the depth to the values; mixIn below weights
      // them once more.
      if (IsOn(stepDepth)) vec::mix(signal, signal, static_cast<float>(1 - stepDepth), steps.data(), 1, Size);
      return;
    }
  }

  if (IsFull(curveDepth) || IsFull(stepDepth)) {
    vec::zero(signal, Size);
  } else {
    // Stops at the last shape but one, so that shape + 1 exists: position 15 becomes shape 14 with
    // a weight of 1 for the next. Position 5.25 mixes 0.75 of shape 5 with 0.25 of shape 6.
    const int shape = std::min(static_cast<int>(settings.ShapePosition), SignalShapeCount - 2);
    const double next = settings.ShapePosition - shape;
    vec::mix(signal, GetSignalShape(shape).data(), static_cast<float>(1 - next), GetSignalShape(shape + 1).data(),
             static_cast<float>(next), Size);
  }
  const auto mixIn = [&](const Period& source, double depth) {
    vec::mix(signal, signal, static_cast<float>(1 - depth), source.data(), static_cast<float>(depth), Size);
  };
  if (IsOn(curveDepth) && !IsFull(stepDepth)) {
    RenderCurve(settings.Envelope, scratch.data(), 1.0 / Size);
    mixIn(scratch, curveDepth);
  }
  if (IsOn(stepDepth)) mixIn(steps, stepDepth);
  if (IsOn(sampleDepth)) mixIn(*settings.CustomSample, sampleDepth);
}

void Bend(const Settings::OperationSettings& operations, float* signal, Period& copy) {
  if (IsSet(operations.Phase)) {
    // A phase of 0.25 gives a shift of 2048, and what was at 0 moves to 2048. The mask wraps
    // negative phases: -0.25 becomes 6144. Whole periods give 0 and change nothing.
    const int shift = RoundHalfUp(operations.Phase * Size) & (Size - 1);
    std::rotate(signal, signal + (Size - shift) % Size, signal + Size);
  }
  if (IsSet(operations.Skew)) {
    // A cubic from 0 to 1 with the same slope at both ends.
    const double k = std::pow(3, operations.Skew);
    // k is the slope at the ends, from 1/3 to 3, and the middle stays at 0.5. With k = 3 the place
    // for 0.25 is 0.4375 and the slope in the middle is 0; a larger k would make time run
    // backwards there.
    Warp(signal, copy, [k](double t) { return ((2 * k - 2) * t + (3 - 3 * k)) * t * t + k * t; });
  }
  if (IsSet(operations.FullSkew)) {
    // From 1 to 10. With an exponent of 2, half way reads the source at 0.25 for a positive skew
    // and at 0.75 for a negative one.
    const double exponent = std::pow(10, std::abs(operations.FullSkew));
    if (operations.FullSkew > 0)
      Warp(signal, copy, [exponent](double t) { return std::pow(t, exponent); });
    else
      Warp(signal, copy, [exponent](double t) { return 1 - std::pow(1 - t, exponent); });
  }
  const int farthest = Size / 2 - 2;  // each half keeps two samples
  // Halve = 0.5 puts the middle at 4096 + 2047 = 6143: the first half is stretched to 6143
  // samples, the second squeezed into 2049.
  const int middle = Size / 2 + static_cast<int>(operations.Halve * farthest);
  if (middle != Size / 2) {
    std::copy_n(signal, Size, copy.begin());
    const std::span<const float> source(copy);
    vec::resampleArrayLinear({signal, signal + middle}, source.first(Size / 2));
    vec::resampleArrayLinear({signal + middle, signal + Size}, source.last(Size / 2));
  }
}

void AddHarmonics(const Settings::OperationSettings& operations, float* signal, Period& copy) {
  // Reading from the copy keeps the added harmonics from feeding each other.
  std::copy_n(signal, Size, copy.begin());
  for (size_t i = 0; i < operations.HarmonicLevels.size(); i++) {
    const auto level = static_cast<float>(operations.HarmonicLevels[i]);
    if (!IsSet(level)) continue;
    const double start = operations.HarmonicPhases[i] * Size;
    const int multiple = static_cast<int>(i) + 2;
    // Entry 0 is the double frequency: sample 1000 gets the copy's value at 2000 plus the start.
    // ValueAt wraps what runs past the period.
    for (int n = 0; n < Size; n++) signal[n] += level * ValueAt(copy, start + n * multiple);
  }
}

void RenderNormal(const Settings& settings, float* signal) {
  struct Work {
    Period first, second;
  };
  // The memory is not cleared, so a stage has to fill a buffer before reading it.
  const auto work = std::make_unique_for_overwrite<Work>();
  const Settings::OperationSettings& operations = settings.Operations;
  MixSources(settings, signal, work->first, work->second);
  Bend(operations, signal, work->first);
  AddHarmonics(operations, signal, work->first);
  if (operations.TransformEnable) {
    std::copy_n(signal, Size, work->first.begin());
    RenderCurve(operations.Transform, work->second.data(), 1.0 / (Size - 1));
    // Round curves may swing past the ends a little.
    vec::makeFinite(work->second.data(), Size);
    // One period beyond either end is still allowed, as ValueAt wraps. The limits also keep the
    // position within the range of int.
    vec::clamp(work->second.data(), -1, 2, Size);
    for (int n = 0; n < Size; n++) signal[n] = ValueAt(work->first, work->second[n] * Size);
  }
  if (IsSet(settings.Smoothness)) {
    ZGaussianSmoother smoother;
    smoother.SetWidth(settings.Smoothness * 256);
    smoother.ApplySymmetricKernelCircular(signal, signal, Size, true);
  }
  vec::makeFinite(signal, Size);
  // The divisor is at least 0.1, so quiet signals are raised tenfold at most: a peak of 0.5
  // becomes 1, a peak of 0.02 becomes 0.2. The amplitude transform comes after this because its
  // curve covers -1 to 1.
  vec::scale(signal, static_cast<float>(1 / std::max<double>(vec::maxAbs(signal, Size), 0.1)), Size);
  if (operations.AmplitudeTransformEnable) ZEnvelopeComputer(operations.AmplitudeTransform).Map(signal, Size);
}

/// The tables are made once and shared by all copies.
vec::RealFFT GetTransform() {
  static const vec::RealFFT transform(Size);
  return transform;
}

void RenderHarmonics(const Settings::HarmonicsSettings& harmonics, float* signal) {
  vec::zero(signal, Size);
  for (int k = 0; k < harmonics.Count; k++) {
    const double angle = harmonics.Phases[k] * 2 * Pi;
    const double amplitude = harmonics.Magnitudes[k] * harmonics.Magnitudes[k];
    // The spectrum holds pairs of real and imaginary parts; the first pair is skipped, so harmonic
    // k + 1 starts at 2 * k + 2. This pair is a sine: phase 0 gives a real part of 0 and a
    // negative imaginary one.
    signal[2 * k + 2] = static_cast<float>(amplitude * std::sin(angle));
    signal[2 * k + 3] = static_cast<float>(-amplitude * std::cos(angle));
  }
  GetTransform().inverse(signal);
  // Scaling to the peak also makes the transform's own gain irrelevant. Silence, as with a Count
  // of 0, is left alone.
  const float peak = vec::maxAbs(signal, Size);
  if (peak > 1e-10f) vec::scale(signal, static_cast<float>(1.0 / peak), Size);
}

}  // namespace

void ZSignalGeneratorSettings::RenderSteps(std::span<float, PeriodSize> destination, double scale) const {
  const int steps = std::min(StepItemCount, MaximumSteps);
  for (int k = 0, begin = 0; k < steps; k++) {
    // Computed from the whole period, so rounding does not add up and the last step ends at 8192.
    // Three steps end at 2730, 5461 and 8192.
    const int end = PeriodSize * (k + 1) / steps, length = end - begin;
    const double value = StepValues[k] * scale;
    const ZStepShape& shape = GetStepShape(StepTypes[k]);
    for (int i = 0; i < length; i++) {
      const double part = shape[static_cast<int>(shape.size()) * i / length];
      const bool fromLowest = StepBaseLowest && StepTypes[k] != 0;
      // With a value of 0.5, a shape running from 0 to 1 goes from -1 to 0.5 here, or from 0 to
      // 0.5 without the low base. Type 0 does not use the low base.
      destination[begin + i] = static_cast<float>(fromLowest ? part * (value + 1) - 1 : part * value);
    }
    begin = end;
  }
}

void RenderSignal(const Settings& settings, std::span<float, Size> period) {
  if (settings.Mode == ZSignalGeneratorMode::Harmonics)
    RenderHarmonics(settings.Harmonics, period.data());
  else
    RenderNormal(settings, period.data());
  // The amplitude transform runs after RenderNormal's own check, so the result is checked once
  // more.
  vec::makeFinite(period.data(), Size);
}

void AnalyzeHarmonics(Settings::HarmonicsSettings& harmonics, std::span<const float, Size> period) {
  constexpr int Count = Settings::MaximumHarmonics;
  std::vector<float> spectrum(period.begin(), period.end());
  vec::makeFinite(spectrum.data(), Size);
  GetTransform().forward(spectrum.data());
  vec::addConstant(spectrum.data(), 1e-15f, Size);

  std::array<float, Count> phases;
  float* const magnitudes = harmonics.Magnitudes.data();
  vec::magnitudes(magnitudes, spectrum.data() + 2, Count);
  vec::phases(phases.data(), spectrum.data() + 2, Count);
  // The renderer squares magnitudes, so the root is taken here: 0.25 becomes 0.5.
  vec::squareRoot(magnitudes, Count);
  vec::normalizeToUnitRange(magnitudes, magnitudes, Count);
  for (int k = 0; k < Count; k++) {
    // The transform's phases are those of cosines.
    const double turns = std::fmod(phases[k] / (2 * Pi) + 1.25, 1.0);
    // A quarter turn leads from cosine to sine, and the whole turn added with it keeps fmod's
    // argument positive: -0.25 gives 1.0 and so 0. Phases of very faint harmonics are dropped, and
    // those just below a full turn become 0.
    harmonics.Phases[k] = magnitudes[k] > 0.001f && turns < 0.99999 ? static_cast<float>(turns) : 0;
  }
}
