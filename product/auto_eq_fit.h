#pragma once

#include <array>
#include <optional>
#include <vector>

#include "core/values/enum_catalogue.h"
#include "dsp/analysis/spectrum_interpolator.h"
#include "dsp/math/real_fft.h"
#include "plugin/equalizer/band_types.h"

/// How the automatic equalizer finds its bands.
enum class ZFAAlgorithm { Default, Optimized };
const ZEnumNames& NamesOf(ZFAAlgorithm);

/// One band of the fitted result.
struct FittedBand {
  DynamicBandType type;
  double frequency;  // Hz
  double gain;       // dB
  double Q;

  /// Slope step of the types that have one: 24 dB an octave.
  static constexpr int Order = 1;
};

/// The catalogue of candidate filter responses for one sample rate. Building it takes some tens of milliseconds.
class FilterFitContext {
 public:
  static constexpr int Origin = SpectrumBins / 2;  // the bin that the shapes have their centres at

  struct Candidate {
    DynamicBandType type;
    double Q;
    bool hasGain;
    int maximumShift;   // how far up it may be moved, in bins
    Spectrum response;  // dB, of a gain of -24 dB where it has one
  };

  /// Does nothing when it has been done for that rate.
  void Prepare(double sampleRate);
  double GetSampleRate() const { return sampleRate; }
  const std::vector<Candidate>& GetCandidates() const { return candidates; }

 private:
  void AddCandidate(DynamicBandType type, double Q);

  double sampleRate = 0;
  std::vector<Candidate> candidates;
};

/// Greedy least-squares fit of bands to a curve: each band is the best match for the residual that the earlier ones
/// left.
///
///     BandFitter fitter(context, curve, {.maximumBands = 4});
///     while (fitter.FindNext());    // some hundredths of a second each
///     Use(fitter.GetBands());
class BandFitter {
 public:
  struct Settings {
    int maximumBands = 4;
    bool passNotchAllowed = false;  // also types without gain
    bool neverAmplify = false;
    ZFAAlgorithm algorithm = ZFAAlgorithm::Default;
    double maximumQ = 20;  // at least 0.1
  };

  /// The curve holds dB. The context is prepared and outlives the fitter.
  BandFitter(const FilterFitContext& context, const Spectrum& curve, const Settings& settings);

  /// False: no further band is allowed, or would help. Throws "Invalid source data. Please perform an analysis." for a
  /// curve that isn't finite.
  bool FindNext();
  const std::vector<FittedBand>& GetBands() const { return bands; }
  /// From 0 to 1.
  double GetProgress() const { return double(bands.size()) / settings.maximumBands; }

 private:
  using Candidate = FilterFitContext::Candidate;
  struct Placement {
    double error;
    int centre;     // bin
    double factor;  // of the candidate's response
  };

  /// Judged by the responses in the catalogue. None where the type must not be used.
  std::optional<FittedBand> FindBest(DynamicBandType type);
  /// Of a residual: the sum of its squares, or infinite where the bands amplify and must not.
  double GetError(const Spectrum& residual) const;
  /// Only an error below `errorToBeat` needs to be exact.
  Placement FindBestShiftDirect(const Candidate& candidate, double errorToBeat);
  Placement FindBestShiftByCorrelation(const Candidate& candidate);
  /// The best factor for a response that is moved down by `shift` bins.
  Placement Place(const Candidate& candidate, int shift) const;
  /// The same from the response's energy, and from the product with the curve as far as the two overlap.
  Placement Place(const Candidate& candidate, int shift, double responseEnergy, double overlap) const;
  void SumCurve();
  /// The cross-correlation of response and curve, by FFT, into `products`.
  void MultiplyAll(const Candidate& candidate);

  const FilterFitContext& context;
  const Settings settings;
  const Spectrum wanted;
  Spectrum curve = wanted;  // the residual
  std::vector<FittedBand> bands;

  std::array<double, SpectrumBins + 1> sums;  // of the curve's first values
  double energy = 0;                          // the sum of its squares
  vec::RealFFT transform{2 * SpectrumBins};
  std::vector<float> curveSpectrum, products;
};
