// Moved along the frequency axis, which is logarithmic, a filter's response keeps its shape, and in dB it grows evenly
// with the gain. So one response stands for all bands of its type and Q: the fit looks for the shift k and the factor g
// with the least squared error
//
//     sum (D[i] - g r[i + k])^2 = E_dd - 2 g E_rd + g^2 E_rr        best: g = E_rd / E_rr
//
// Beyond its ends a response goes on with its first or last value.
//
// Near Nyquist and at other gains filters have somewhat other shapes. So the best band of each type is judged once
// more, by its true response.

#include "product/auto_eq_fit.h"

#include <cmath>

#include "core/base/exception.h"
#include "dsp/filters/biquad_design.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"
#include "product/band_filters.h"

namespace {

constexpr int Bins = SpectrumBins, Origin = FilterFitContext::Origin;
constexpr double LowestFrequency = 20, Decades = 3;
constexpr double CandidateGain = -24;  // dB
constexpr double Butterworth = 0.7071067811865476;
constexpr double Flat = 1e-6;      // a response with less energy does nothing
constexpr double Rounding = 1e-5;  // of a product by way of the spectra, for energies of 1

/// `bin` may be a whole number for an edge, or lie 0.5 above it for a bin's middle.
double FrequencyAt(double bin) {
  return LowestFrequency * std::pow(10, bin * Decades / Bins);
}

/// In dB.
Spectrum ComputeResponse(const FittedBand& band, double sampleRate) {
  using namespace ZDynamicEqProcessorFilters;
  FilterChain chain;
  Design(chain, {.kind = GetFilterKind(band.type),
                 .gain = band.gain,
                 .frequency = band.frequency,
                 .sampleRate = sampleRate,
                 .Q = band.Q,
                 .width = WidthFromQ(band.Q),
                 .order = FittedBand::Order});
  Spectrum response;
  for (int i = 0; i < Bins; i++)
    response[i] = float(ZAudioFilters::ResponseInDecibels(chain.Sections(), FrequencyAt(i + 0.5), sampleRate));
  return response;
}

double Square(double x) {
  return x * x;
}

/// A response moved down by `shift` bins.
struct ShiftedResponse {
  const Spectrum& response;
  int shift;

  double At(int bin) const { return response[std::clamp(bin + shift, 0, Bins - 1)]; }
  double Energy() const {
    double sum = 0;
    for (int i = 0; i < Bins; i++) sum += Square(At(i));
    return sum;
  }
};

/// The bins at which a response is not beyond its ends when it is moved down by `shift`.
struct Overlap {
  explicit Overlap(int shift) : first(std::max(-shift, 0)), end(std::min(Bins - shift, Bins)) {}
  int first, end;
};

}  // namespace

void FilterFitContext::Prepare(double rate) {
  if (rate == sampleRate) return;
  sampleRate = rate;
  candidates.clear();
  for (int i = 0; i < DynamicBandTypes.Count(); i++) {
    const FilterKindInfo& info = DynamicBandTypes.GetInfo(i);
    const auto type = static_cast<DynamicBandType>(i);
    if (!info.hasQ) AddCandidate(type, Butterworth);
    for (double Q = 0.1; info.hasQ && Q < info.maximumQ; Q *= 1.1) AddCandidate(type, Q);
  }
}

void FilterFitContext::AddCandidate(DynamicBandType type, double Q) {
  Candidate& candidate = candidates.emplace_back();
  candidate.type = type;
  candidate.Q = Q;
  candidate.hasGain = GetFilterKindInfo(GetFilterKind(type)).hasGain;
  candidate.response = ComputeResponse({type, FrequencyAt(Origin), CandidateGain, Q}, sampleRate);

  candidate.maximumShift = Origin;
  if (sampleRate < 50000) {
    // Near Nyquist the bilinear transform distorts the shape of wide bands.
    const double highest = (Q - 0.1) * 8000 + 1000;
    candidate.maximumShift = std::clamp(int(std::log10(highest / FrequencyAt(Origin)) / Decades * Bins), 0, Origin);
  }
}

BandFitter::BandFitter(const FilterFitContext& context, const Spectrum& curve, const Settings& settings)
    : context(context), settings(settings), wanted(curve) {
  SumCurve();
}

void BandFitter::SumCurve() {
  sums[0] = 0;
  for (int i = 0; i < Bins; i++) sums[i + 1] = sums[i] + curve[i];
  energy = vec::dot(curve.data(), curve.data(), Bins);
  curveSpectrum.assign(2 * Bins, 0);
  vec::copy(curveSpectrum.data() + Bins / 2, curve.data(), Bins);
  transform.forward(curveSpectrum.data());
  // Conjugating the spectrum turns the convolution into a correlation.
  if (settings.algorithm == ZFAAlgorithm::Default)
    for (int i = 3; i < 2 * Bins; i += 2) curveSpectrum[i] = -curveSpectrum[i];
}

bool BandFitter::FindNext() {
  double least = GetError(curve);
  if (!std::isfinite(least)) throw ZException(Translate("Invalid source data. Please perform an analysis."));
  std::optional<FittedBand> best;
  Spectrum left;
  for (int type = 0; type < DynamicBandTypes.Count(); type++) {
    const std::optional<FittedBand> band = FindBest(static_cast<DynamicBandType>(type));
    if (!band) continue;
    Spectrum residual = curve;
    vec::subtract(residual.data(), ComputeResponse(*band, context.GetSampleRate()).data(), Bins);
    const double error = GetError(residual);
    if (!(error < least)) continue;
    least = error;
    best = band;
    left = residual;
  }
  if (!best) return false;
  bands.push_back(*best);
  curve = left;
  SumCurve();
  return int(bands.size()) < settings.maximumBands;
}

double BandFitter::GetError(const Spectrum& residual) const {
  double error = 0;
  for (int i = 0; i < Bins; i++) {
    if (settings.neverAmplify && wanted[i] - residual[i] > 0.01f) return INFINITY;
    error += Square(residual[i]);
  }
  return error;
}

std::optional<FittedBand> BandFitter::FindBest(DynamicBandType type) {
  const Candidate* best = nullptr;
  Placement place{3.4e38, 0, 0};
  for (const Candidate& candidate : context.GetCandidates()) {
    if (candidate.type != type || (!candidate.hasGain && !settings.passNotchAllowed)) continue;
    if (candidate.Q > std::max(settings.maximumQ, 0.1)) continue;
    const Placement next = settings.algorithm == ZFAAlgorithm::Optimized ? FindBestShiftByCorrelation(candidate)
                                                                         : FindBestShiftDirect(candidate, place.error);
    if (!(next.error < place.error)) continue;
    best = &candidate;
    place = next;
  }
  if (!best) return {};
  const double frequency = FrequencyAt(std::clamp(place.centre, 0, Bins - 1) + 0.5);
  return FittedBand{type, frequency, best->hasGain ? place.factor * CandidateGain : 0, best->Q};
}

BandFitter::Placement BandFitter::Place(const Candidate& candidate, int shift, double responseEnergy,
                                        double overlap) const {
  if (responseEnergy < Flat) return {INFINITY, 0, 0};
  // Where only the curve is, the response stands still.
  const Overlap both(shift);
  const double product = overlap + candidate.response.front() * sums[both.first] +
                         candidate.response.back() * (sums[Bins] - sums[both.end]);
  const double factor = std::clamp(product / responseEnergy, candidate.hasGain ? -1.0 : 1.0, 1.0);
  return {factor * factor * responseEnergy - 2 * factor * product + energy, Origin - shift, factor};
}

BandFitter::Placement BandFitter::Place(const Candidate& candidate, int shift) const {
  const Overlap both(shift);
  const double overlap =
      vec::dot(curve.data() + both.first, candidate.response.data() + both.first + shift, both.end - both.first);
  return Place(candidate, shift, ShiftedResponse{candidate.response, shift}.Energy(), overlap);
}

void BandFitter::MultiplyAll(const Candidate& candidate) {
  products.assign(2 * Bins, 0);
  vec::copy(products.data(), candidate.response.data(), Bins);
  transform.forward(products.data());
  vec::multiplySpectra(products.data(), curveSpectrum.data(), 2 * Bins);
  transform.inverse(products.data());
}

// The FFT has rounding errors, so it only shortlists shifts. Those are then evaluated exactly.
BandFitter::Placement BandFitter::FindBestShiftDirect(const Candidate& candidate, double errorToBeat) {
  MultiplyAll(candidate);
  const double rounding = Rounding * std::sqrt(energy * ShiftedResponse{candidate.response, 0}.Energy());
  std::array<double, 2 * Origin + 1> least;  // what the error may be at each shift
  double enough = INFINITY;                  // what the best one has at most
  ShiftedResponse response{candidate.response, -candidate.maximumShift};
  double responseEnergy = response.Energy();
  for (; response.shift <= Origin; response.shift++) {
    const float overlap = products[(response.shift - Origin) & (2 * Bins - 1)];
    const Placement roughly = Place(candidate, response.shift, responseEnergy, overlap);
    const double doubt = 2 * std::abs(roughly.factor) * rounding;
    least[response.shift + Origin] = roughly.error - doubt;
    enough = std::min(enough, roughly.error + doubt);
    responseEnergy += Square(response.At(Bins)) - Square(response.At(0));
  }

  Placement best{INFINITY, 0, 0};
  for (int shift = -candidate.maximumShift; shift <= Origin; shift++) {
    if (!(least[shift + Origin] <= enough && least[shift + Origin] < errorToBeat)) continue;
    const Placement next = Place(candidate, shift);
    if (next.error < best.error) best = next;
  }
  return best;
}

// Convolves curve and response: for a symmetric shape the peak of the result is the best position.
BandFitter::Placement BandFitter::FindBestShiftByCorrelation(const Candidate& candidate) {
  MultiplyAll(candidate);
  const vec::Extreme most = vec::maximumAt(products.data(), 2 * Bins),
                     least = vec::minimumAt(products.data(), 2 * Bins);
  const int peak = std::abs(least.value) > std::abs(most.value) ? least.index : most.index;
  return Place(candidate, Origin - std::clamp(peak - Bins, 0, candidate.maximumShift + Origin - 1));
}

const ZEnumNames& NamesOf(ZFAAlgorithm) {
  static constexpr const char* names[] = {"Default", "Optimized"};
  return EnumTable<names>;
}
