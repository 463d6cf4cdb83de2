#include "product/auto_eq_curve.h"

#include <cmath>

#include "dsp/analysis/gaussian_smoother.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

namespace {

constexpr float Silence = -200;     // dB
constexpr float Unheard = -70;      // dB below the loudest
constexpr float Inaudible = 0.01f;  // dB

float Loudest(const Spectrum& spectrum) {
  return vec::maximumAt(spectrum.data(), SpectrumBins).value;
}

/// The smoothed spectrum in dB below its peak.
Spectrum ToDecibels(Spectrum spectrum, ZGaussianSmoother& smoother) {
  // Not the fast way: its rounding is as loud as what lies above the range of an MP3 file.
  if (smoother.GetHalfWidth() > 1) smoother.ApplySymmetricKernel(spectrum.data(), spectrum.data(), SpectrumBins, false);
  const float peak = Loudest(spectrum);
  if (peak >= 1e-20f) vec::scale(spectrum.data(), 1 / peak, SpectrumBins);
  vec::log(spectrum.data(), SpectrumBins);
  vec::scale(spectrum.data(), 8.685889f, SpectrumBins);
  vec::raiseBelow(spectrum.data(), Silence, SpectrumBins);
  return spectrum;
}

/// The first bin whose middle is not below a frequency.
int FirstBinFrom(double frequency) {
  const double bin = std::log10(frequency / 20) * SpectrumBins / 3 - 0.5;
  return std::clamp(int(std::ceil(bin - 1e-9)), 0, SpectrumBins);
}

/// Gives each correction the size that the curve has for it. Cuts and boosts are treated alike.
void Adapt(float* correction, int count, const ZEnvelope& curve) {
  const float most = vec::maximumAt(correction, count).value, least = vec::minimumAt(correction, count).value;
  if (most <= least) return;
  const float largest = std::max(std::abs(most), std::abs(least));
  ZEnvelopeComputer computer(curve);
  for (int i = 0; i < count; i++)
    correction[i] = std::copysign(largest * computer.GetValueAt(std::abs(correction[i]) / largest), correction[i]);
}

}  // namespace

std::optional<Spectrum> DeriveCorrection(const Spectrum& target, const Spectrum& source,
                                         const CorrectionSettings& settings) {
  ZGaussianSmoother smoother;
  smoother.SetSmoothness(settings.smoothness);
  Spectrum current = ToDecibels(target, smoother);
  Spectrum wanted = ToDecibels(source, smoother);
  if (settings.separate) {
    const auto limit = float(settings.spaceInMixLimit);
    for (int i = 0; i < SpectrumBins; i++) wanted[i] = std::min(current[i], limit - std::max(wanted[i], limit));
  } else {
    // Differences in what nobody hears would take the bands from what is heard. A source may be drawn lower.
    for (int i = 0; i < SpectrumBins; i++) {
      wanted[i] = std::max(wanted[i], current[i] > Unheard ? Unheard - 10 : Unheard);
      current[i] = std::max(current[i], Unheard);
    }
  }

  Spectrum correction = wanted;
  vec::subtract(correction.data(), current.data(), SpectrumBins);
  const int first = FirstBinFrom(settings.lowestFrequency);
  const int end = std::max(FirstBinFrom(settings.highestFrequency), first);
  vec::zero(correction.data(), first);
  vec::zero(correction.data() + end, SpectrumBins - end);
  if (vec::maxAbs(correction.data(), SpectrumBins) < Inaudible) return {};

  if (settings.neverAmplify) vec::addConstant(correction.data(), -Loudest(correction), SpectrumBins);
  Adapt(correction.data() + first, end - first, settings.adaptionCurve);
  return correction;
}
