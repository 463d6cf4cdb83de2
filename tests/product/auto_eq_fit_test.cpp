/*
 * Checks the fitting of equalizer bands against a slow second form of the same search, and the
 * derived correction curves against values worked out by hand. In the plain form PlainCandidates
 * lists filters by type and Q, PlainBest slides each along the curve and takes the band that
 * leaves the least squares, and PlainRest gives what remains for the next band. The other fitter
 * tests check what must hold for its bands, such as that each lowers the error. Curves for the
 * fitter are in dB, while DeriveCorrection takes spectra as linear amplitudes.
 */
#include "product/auto_eq_fit.h"

#include <complex>
#include <numeric>

#include "core/base/exception.h"
#include "product/auto_eq_curve.h"
#include "product/band_filters.h"

namespace {

using Curve = std::vector<double>;
// The numbers 512, 1023 and 1024 below rely on 1024 bins, and the bit mask in FoldedCentre needs a
// power of two.
constexpr int Bins = SpectrumBins;

// Bin 0 is 20 Hz, 512 is 632.5 Hz and 1024 is 20 kHz. Adding 0.5 to a whole bin gives its centre.
double FrequencyOf(double bin) {
  return 20 * std::pow(10, 3 * bin / Bins);
}

// The fit once more, as plainly as it can be said.

Curve PlainResponse(DynamicBandType type, double frequency, double gain, double Q, double rate) {
  ZDynamicEqProcessorFilters::FilterChain chain;
  Design(chain, {GetFilterKind(type), gain, frequency, rate, Q, WidthFromQ(Q), 1});
  Curve response(Bins);
  for (int i = 0; i < Bins; i++) {
    // The angle is negative, so this is already the delay by one sample, and the polynomials
    // multiply by it.
    const std::complex<double> z = std::polar(1.0, -2 * M_PI * FrequencyOf(i + 0.5) / rate);
    std::complex<double> whole = 1;
    for (const auto& section : chain.Sections()) {
      const auto& taps = section.taps;
      // The sections run one after the other, so their responses multiply.
      whole *= (taps.b0 + taps.b1 * z + taps.b2 * z * z) / (1.0 + taps.a1 * z + taps.a2 * z * z);
    }
    response[i] = 20 * std::log10(std::abs(whole));
  }
  return response;
}

// The response is that of a band at bin 512 with -24 dB. Other places and gains come from shifting
// and scaling it.
struct PlainCandidate {
  DynamicBandType type;
  double Q;
  Curve response;
  int highest;  // the last bin that it may have its centre at
};

std::vector<PlainCandidate> PlainCandidates(double rate) {
  std::vector<PlainCandidate> candidates;
  const double highestQ[] = {10, 10, 10, 10, 10, 2.5, 2.5, 0, 0};  // of the types with gain; 0: none
  // Q grows by a tenth each time. A highest Q of 10 gives 49 values from 0.1 on, and 2.5 gives 34.
  // The types without gain get two, 0.707 and 0.778, as their bound is 0.8.
  for (int type = 0; type < 9; type++)
    for (double Q = highestQ[type] > 0 ? 0.1 : std::sqrt(0.5); Q < std::max(highestQ[type], 0.8); Q *= 1.1) {
      const auto band = static_cast<DynamicBandType>(type);
      // Counts the bins from the middle up to the frequency (Q - 0.1) * 8000 + 1000; the number
      // subtracted is the logarithm of FrequencyOf(512). Q 0.1 gives 1000 Hz, 67 bins up, so 579
      // is the highest. At rates from 50 kHz on, the limit is 1024 for any Q.
      const double reach = (std::log10((Q - 0.1) * 8000 + 1000) - 2.8010299956639813) / 1.5 * 512;
      const int shift = rate < 50000 ? std::clamp(int(reach), 0, 512) : 512;
      candidates.push_back({band, Q, PlainResponse(band, FrequencyOf(512), -24, Q, rate), 512 + shift});
    }
  return candidates;
}

// Sums over exactly Bins values, so both pointers need that many behind them. Given the same curve
// twice, it yields its energy.
double Multiply(const double* a, const double* b) {
  return std::transform_reduce(a, a + Bins, b, 0.0);
}

// Finds the centre by a circular convolution over twice the bins. The response is read backwards,
// which fits shapes that are symmetric about bin 512: a centre c then shows up at c + 1024.
// Indexes below zero wrap around, so at 0 and i 1023 give -1535, which reads bin 513.
int FoldedCentre(const PlainCandidate& candidate, const Curve& curve) {
  double most = 0;
  int centre = 0;
  for (int at = 0; at < 2 * Bins; at++) {
    double sum = 0;
    for (int i = 0; i < Bins; i++)
      if (const int from = (at - 512 - i) & (2 * Bins - 1); from < Bins) sum += curve[i] * candidate.response[from];
    if (std::abs(sum) > most) most = std::abs(sum), centre = at - 1024;
  }
  return std::clamp(centre, 0, candidate.highest - 1);
}

/// What a band leaves of a curve.
Curve PlainRest(const Curve& curve, const FittedBand& band, double rate) {
  // Computed anew at the band's own frequency instead of shifted, since digital filters change
  // their shape towards half the sample rate.
  Curve rest = PlainResponse(band.type, band.frequency, band.gain, band.Q, rate);
  for (int i = 0; i < Bins; i++) rest[i] = curve[i] - rest[i];
  return rest;
}

// Works in two stages. Within each type the shifted responses decide, as that is quick. Between
// the nine winners the true responses decide, by the squares of what they leave.
FittedBand PlainBest(const std::vector<PlainCandidate>& candidates, const Curve& curve, ZFAAlgorithm algorithm,
                     double rate) {
  FittedBand best[9]{};  // of each type
  Curve least(9, 1e300);
  for (const PlainCandidate& candidate : candidates) {
    // The default form tries each centre from the highest down to 0, the optimized one only the
    // folded centre.
    int from = candidate.highest, to = 0;
    if (algorithm == ZFAAlgorithm::Optimized) from = to = FoldedCentre(candidate, curve);
    // A shifted response needs values beyond its ends, so it continues with its first and last
    // value. Centre 0 reads from index 1536 and centre 1024 from 512, both within the three
    // lengths.
    Curve endless(3 * Bins, candidate.response.back());
    std::fill_n(endless.begin(), Bins, candidate.response.front());
    std::copy(candidate.response.begin(), candidate.response.end(), endless.begin() + Bins);
    for (int centre = from; centre >= to; centre--) {
      const double* const response = &endless[Bins + 512 - centre];
      const double energy = Multiply(response, response), product = Multiply(response, curve.data());
      // The factor with the least squares is product / energy. The limits keep the gain within 24
      // dB either way: a factor of 0.5 means -12 dB.
      const double factor = std::clamp(product / energy, -1.0, 1.0);
      const double error = factor * factor * energy - 2 * factor * product;  // and what the curve alone has
      // On equal errors the earlier one stays, which is the higher centre, as the loop runs
      // downwards.
      if (error >= least[int(candidate.type)]) continue;
      least[int(candidate.type)] = error;
      // The centre can be 1024, one past the last bin, and is then reported as the last.
      best[int(candidate.type)] = {candidate.type, FrequencyOf(std::min(centre, Bins - 1) + 0.5), -24 * factor,
                                   candidate.Q};
    }
  }
  return *std::ranges::min_element(best, {}, [&](const FittedBand& band) {
    const Curve rest = PlainRest(curve, band, rate);
    return Multiply(rest.data(), rest.data());
  });
}

/// Some bends, none of which a single filter makes.
Spectrum MakeCurve(int seed) {
  Spectrum curve;
  for (int i = 0; i < Bins; i++) {
    const double x = double(i) / Bins;
    // The values stay between -12 and 8 dB. A test below relies on the upper bound.
    curve[i] = float(5 * std::sin(7 * x + seed) + 3 * std::cos(17 * x * x + seed) - 4 * x);
  }
  return curve;
}

TEST(BandFitter, EqualsThePlainForm) {
  const struct {
    double rate;
    ZFAAlgorithm algorithm;
  } cases[] = {{44100, ZFAAlgorithm::Default}, {96000, ZFAAlgorithm::Default}, {48000, ZFAAlgorithm::Optimized}};
  FilterFitContext context;
  for (const auto& [rate, algorithm] : cases) {
    context.Prepare(rate);
    EXPECT_EQ(context.GetCandidates().size(), 450u);
    const Spectrum curve = MakeCurve(int(rate));
    BandFitter fitter(context, curve, {.maximumBands = 2, .algorithm = algorithm});
    // The result tells whether another band may follow, so with two allowed the second call says
    // no.
    EXPECT_TRUE(fitter.FindNext());
    EXPECT_FALSE(fitter.FindNext());

    Curve left(curve.begin(), curve.end());
    const auto candidates = PlainCandidates(rate);
    for (const FittedBand& band : fitter.GetBands()) {
      const FittedBand plain = PlainBest(candidates, left, algorithm, rate);
      EXPECT_EQ(band.type, plain.type) << rate;
      EXPECT_NEAR(band.frequency / plain.frequency, 1, 1e-9) << rate;
      EXPECT_NEAR(band.gain, plain.gain, 1e-4) << rate;
      // Q must be equal to the last bit. PlainCandidates therefore has to reach it by repeated
      // multiplication; a power of 1.1 could round differently.
      EXPECT_EQ(band.Q, plain.Q) << rate;
      // Goes on from the plain band, not the fitter's, so that the reference stays independent of
      // what it checks.
      left = PlainRest(left, plain, rate);
    }
  }
}

TEST(BandFitter, NoBandMakesItWorseOrAmplifiesAgainstTheSetting) {
  constexpr double rate = 44100;
  FilterFitContext context;
  context.Prepare(rate);
  for (int seed = 0; seed < 12; seed++) {
    const bool neverAmplify = seed % 2;
    Spectrum curve = MakeCurve(seed);
    // Taking 8.5 from at most 8 dB keeps the curve below zero, so it asks for cuts alone. Doubling
    // it from bin 900 on adds a step that no band follows exactly.
    for (int i = 0; i < Bins; i++) curve[i] = (neverAmplify ? curve[i] - 8.5f : curve[i]) * (i < 900 ? 1 : 2);
    BandFitter fitter(context, curve, {.maximumBands = 7, .neverAmplify = neverAmplify});
    while (fitter.FindNext()) {
    }
    Curve left(curve.begin(), curve.end());
    for (const FittedBand& band : fitter.GetBands()) {
      const double before = Multiply(left.data(), left.data());
      left = PlainRest(left, band, rate);
      EXPECT_LT(Multiply(left.data(), left.data()), before) << seed;
      // The difference is what all the bands so far do together. It may exceed 0 dB only by a
      // trace.
      for (int i = 0; neverAmplify && i < Bins; i++) ASSERT_LT(curve[i] - left[i], 0.02) << seed << " " << i;
    }
  }
}

TEST(BandFitter, MayUseTypesWithoutGain) {
  FilterFitContext context;
  context.Prepare(48000);
  Spectrum curve;
  const Curve wanted = PlainResponse(DynamicBandType::HighPass, 200, 0, 0.7, 48000);
  std::copy(wanted.begin(), wanted.end(), curve.begin());
  for (bool allowed : {false, true}) {
    BandFitter fitter(context, curve, {.maximumBands = 1, .passNotchAllowed = allowed});
    fitter.FindNext();
    const FittedBand& band = fitter.GetBands()[0];
    // Both checks must fail when such types are not allowed: the fitter then has to settle for
    // another type, at another frequency.
    EXPECT_EQ(band.type == DynamicBandType::HighPass, allowed);
    EXPECT_EQ(std::abs(band.frequency - 200) < 10, allowed);
  }
}

TEST(BandFitter, KeepsToItsMaximumQ) {
  FilterFitContext context;
  context.Prepare(48000);
  Spectrum curve;
  const Curve narrow = PlainResponse(DynamicBandType::Peak, 1000, 12, 4, 48000);
  std::copy(narrow.begin(), narrow.end(), curve.begin());
  for (const double maximum : {20.0, 1.0, 0.0}) {
    BandFitter fitter(context, curve, {.maximumBands = 1, .maximumQ = maximum});
    fitter.FindNext();
    // The smallest Q among the candidates is 0.1, so a maximum of 0 still leaves that one. The
    // next check makes sure that a high maximum doesn't keep the fitter from the Q of about 4 that
    // the curve has.
    EXPECT_LE(fitter.GetBands()[0].Q, std::max(maximum, 0.1));
    EXPECT_EQ(fitter.GetBands()[0].Q > 3, maximum > 3);
  }
}

TEST(BandFitter, RefusesCurvesWithNaN) {
  FilterFitContext context;
  context.Prepare(48000);
  Spectrum curve = {};
  // One such bin is enough to spoil every sum. Comparisons with NaN are false, so a search for the
  // least error would end with an arbitrary band.
  curve[7] = NAN;
  for (ZFAAlgorithm algorithm : {ZFAAlgorithm::Default, ZFAAlgorithm::Optimized})
    EXPECT_THROW(BandFitter(context, curve, {.algorithm = algorithm}).FindNext(), ZException);
}

/// A spectrum of straight lines: dB at the bins 0, 512 and 1023.
Spectrum MakeSpectrum(double low, double middle, double high) {
  Spectrum spectrum;
  for (int i = 0; i < Bins; i++) {
    // The upper half has 511 steps, not 512, so that the last bin gets exactly the value asked
    // for.
    const double part = i < 512 ? i / 512.0 : (i - 512) / 511.0;
    spectrum[i] = float(std::pow(10, (i < 512 ? low + (middle - low) * part : middle + (high - middle) * part) / 20));
  }
  return spectrum;
}

TEST(AutoEqualizerCurve, SaysWhatTheTargetLacks) {
  const auto settings = [](auto change) {
    // Without smoothing, single bins can be checked. The line from 0 to 1 leaves the differences
    // as they are.
    CorrectionSettings result{.smoothness = 0};
    ResetCurveToLine(result.adaptionCurve, 0, 1);
    change(result);
    return result;
  };
  const Spectrum target = MakeSpectrum(0, -20, -40), source = MakeSpectrum(-6, 0, -60);
  const double edge = FrequencyOf(256);
  // The correction is source minus target in dB: at bin 256 it is -3 + 10 = 7. Cuts alone lower it
  // all by its peak of 20. The flat line at 0.5 turns each difference into 10 dB with its own
  // sign. Apart, it is -40 - source - target, at most 0: at bin 0 that is -40 + 6 - 0 = -34.
  const struct {
    const char* name;
    CorrectionSettings settings;
    double at[4];  // dB at the bins 0, 256, 512 and 1023
  } cases[] = {
      {"all", settings([](auto&) {}), {-6, 7, 20, -20}},
      {"a part", settings([&](auto& s) { s.lowestFrequency = edge, s.highestFrequency = 2000; }), {0, 7, 20, 0}},
      {"no part", settings([&](auto& s) { s.lowestFrequency = 2000, s.highestFrequency = edge; }), {0, 0, 0, 0}},
      {"cuts alone", settings([](auto& s) { s.neverAmplify = true; }), {-26, -13, 0, -40}},
      {"adapted", settings([](auto& s) { ResetCurveToLine(s.adaptionCurve, 0.5, 0.5); }), {-10, 10, 10, -10}},
      // The source is there at up to -40 dB: at its peak nothing above -40 dB stays.
      {"apart", settings([](auto& s) { s.separate = true; }), {-34, -27, -20, 0}},
      {"apart, loud alone", settings([](auto& s) { s.separate = true, s.spaceInMixLimit = -5; }), {0, 0, 0, 0}},
  };
  for (const auto& c : cases) {
    const std::optional<Spectrum> correction = DeriveCorrection(target, source, c.settings);
    const int bins[] = {0, 256, 512, 1023};
    // No correction counts as 0 dB here, which the cases that change nothing need.
    for (int i = 0; i < 4; i++) EXPECT_NEAR(correction ? (*correction)[bins[i]] : 0, c.at[i], 0.02) << c.name << i;
  }
  EXPECT_FALSE(DeriveCorrection(target, target, cases[0].settings));
}

TEST(AutoEqualizerCurve, LeavesAloneWhatNeitherSoundHas) {
  CorrectionSettings settings{.smoothness = 0.05};
  ResetCurveToLine(settings.adaptionCurve, 0, 1);
  Spectrum target, source;
  for (int i = 0; i < Bins; i++) {
    // From bin 900 on both sounds are at -180 dB. Half the amplitude below bin 500 asks for -6 dB
    // there. The bins checked keep away from that step, which smoothing spreads.
    target[i] = i < 900 ? 0.1f : 1e-9f;
    source[i] = target[i] * (i < 500 ? 0.5f : 1);
  }
  const std::optional<Spectrum> correction = DeriveCorrection(target, source, settings);
  ASSERT_TRUE(correction);
  EXPECT_NEAR((*correction)[200], -6, 0.1);
  for (int i = 800; i < Bins; i++) EXPECT_NEAR((*correction)[i], 0, 0.1) << i;
}

// As above the range of a lossy file.
TEST(AutoEqualizerCurve, EqualizesWhatIsHeard) {
  CorrectionSettings settings{.smoothness = 0};
  ResetCurveToLine(settings.adaptionCurve, 0, 1);
  // The plain differences would be 75, -75, 90, -90 and -70 dB. Only the last one comes through
  // whole; with one sound at -150 dB little or nothing of the others remains.
  const struct {
    double target, source, correction;  // dB
  } cases[] = {{-150, -75, 0}, {-75, -150, 0}, {-150, -60, 10}, {-60, -150, -20}, {-10, -80, -70}};
  for (const auto& c : cases) {
    // One octave differs anyway, else there is nothing to equalize.
    Spectrum target = MakeSpectrum(0, 0, 0), source = target;
    std::fill(target.begin() + 900, target.end(), float(std::pow(10, c.target / 20)));
    std::fill(source.begin() + 900, source.end(), float(std::pow(10, c.source / 20)));
    std::fill_n(source.begin(), 100, 0.5f);
    // The last bin lies in the range set above. Without any correction the optional would be empty
    // and must not be dereferenced.
    EXPECT_NEAR(DeriveCorrection(target, source, settings)->back(), c.correction, 0.01) << c.target << " " << c.source;
  }
}

}  // namespace
