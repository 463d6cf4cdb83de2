/*
 * Converts magnitudes per bin into display levels, peaks and colours. ZSpectrumScale ties the bins
 * to the axis, ZSpectrumLevels converts a whole spectrum once and then answers for any position
 * and width, and FindPeaks works on the magnitudes themselves. ToLevel and the ZSpectrumLevels
 * constructor hold the same formula and must agree, or peaks would leave their curve.
 */
#include "editor/analyzer/spectrum_levels.h"

#include <cmath>

#include "dsp/analysis/advanced_analyzer.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"
#include "gui/graphs/graph.h"

namespace {

constexpr double LowestFrequency = 20, HighestFrequency = 20000, Decades = 3;
// 20 / ln 10, which turns natural logarithms into decibels.
constexpr double DecibelsPerNeper = 8.685889;
constexpr int MostPeaks = 4;

double ToLevel(float magnitude, ZSpectrumScale scale) {
  // With a floor of -90, a magnitude at -45 dB gives 0.5. The lower bound of 1e-10 is -200 dB and
  // avoids the logarithm of zero.
  return 1 - 20 * std::log10(std::max(magnitude, 1e-10f)) / scale.floor;
}

/// The middle of a peak 3 dB below its top, or as far down as both its sides reach. The highest bin alone would only
/// tell the nearest frequency of the Fourier transform: 54 Hz for a tone of 50 Hz. The sides tell where between two of
/// them the tone lies.
double FindMiddle(const Spectrum& spectrum, int peak) {
  float level = 0.7071f * spectrum[peak];
  // Walks down one side until a bin is at or below `level`, or until the next one no longer falls.
  const auto descend = [&](int side) {
    int bin = peak;
    while (spectrum[bin] > level && bin + side >= 0 && bin + side < SpectrumBins &&
           spectrum[bin + side] < spectrum[bin])
      bin += side;
    return bin;
  };
  // If a valley ends the walk above 3 dB down, the level rises to the higher valley, so that both
  // sides cross it.
  level = std::max({level, spectrum[descend(-1)], spectrum[descend(1)]});
  const auto cross = [&](int side) {
    // The peak must be strictly above both neighbours, as FindPeaks ensures. The walk then takes
    // at least one step, and `bin - side` lies above the level.
    const int bin = descend(side);
    const double above = std::log(spectrum[bin - side] / level),
                 below = std::log(level / std::max(spectrum[bin], 1e-20f));
    return bin - side * below / (above + below);
  };
  return (cross(-1) + cross(1)) / 2;
}

}  // namespace

ZSpectrumScale ZSpectrumScale::Of(const ZSpectralAnalyzerAdvanced& analyzer) {
  // The lower limit of 40 Hz keeps the span positive. At a sample rate of 8000 the bins end at
  // 4000 Hz, a span of log10(200) / 3 = 0.77.
  const double highest = std::clamp(analyzer.sampleRate / 2, 2 * LowestFrequency, HighestFrequency);
  return {analyzer.GetResolution(), std::log10(highest / LowestFrequency) / Decades};
}

double ZSpectrumPeak::GetFrequency() const {
  return LowestFrequency * std::pow(10, position * Decades);
}

ZSpectrumLevels::ZSpectrumLevels(const Spectrum& spectrum, ZSpectrumScale scale) : levels(spectrum), span(scale.span) {
  vec::log(levels.data(), SpectrumBins);
  vec::scale(levels.data(), float(DecibelsPerNeper / -scale.floor), SpectrumBins);
  vec::addConstant(levels.data(), 1, SpectrumBins);
  vec::clamp(levels.data(), 0, 1, SpectrumBins);
}

float ZSpectrumLevels::Interpolate(float bin) const {
  // For the last bin the pair is the last two, with full weight on the upper.
  const int below = std::min(int(bin), SpectrumBins - 2);
  return levels[below] + (levels[below + 1] - levels[below]) * (bin - float(below));
}

float ZSpectrumLevels::GetHighest(double position, double width) const {
  if (position - width / 2 > span) return 0;
  // A bin stands in the middle of its share of the axis.
  const double binsPerUnit = SpectrumBins / span;
  const auto toBin = [&](double at) { return std::clamp(float(at * binsPerUnit - 0.5), 0.f, SpectrumBins - 1.f); };
  const float first = toBin(position - width / 2), last = toBin(position + width / 2);
  // When zoomed in, a pixel may lie between two bins; the loop then finds none, and the
  // interpolated edges decide.
  float highest = std::max(Interpolate(first), Interpolate(last));
  for (int bin = int(first) + 1; bin <= int(last); bin++) highest = std::max(highest, levels[bin]);
  return highest;
}

void ZSpectrumLevels::GetColumns(const ZGraphMapping& mapping, int firstColumn, std::span<float> columns) const {
  const double width = mapping.ToValueX(1) - mapping.ToValueX(0);
  for (int i = 0; i < std::ssize(columns); i++) columns[i] = GetHighest(mapping.ToValueX(firstColumn + i), width);
}

std::vector<ZSpectrumPeak> FindPeaks(const Spectrum& spectrum, ZSpectrumScale scale) {
  const float maximum = vec::maxAbs(spectrum.data(), SpectrumBins);
  if (maximum <= 1e-10f) return {};
  std::vector<int> bins;
  // Two neighbours are needed on each side. The comparison is strict, so a flat top of equal bins
  // gives no peak.
  for (int i = 2; i < SpectrumBins - 2; i++)
    if (spectrum[i] > std::max({0.1f * maximum, spectrum[i - 2], spectrum[i - 1], spectrum[i + 1], spectrum[i + 2]}))
      bins.push_back(i);
  const int count = std::min(int(bins.size()), MostPeaks);
  std::ranges::partial_sort(bins, bins.begin() + count, std::greater(), [&](int bin) { return spectrum[bin]; });

  std::vector<ZSpectrumPeak> peaks;
  for (int rank = 0; rank < count; rank++) {
    const double middle = FindMiddle(spectrum, bins[rank]);
    const int below = int(middle);
    const double level =
        std::lerp(ToLevel(spectrum[below], scale), ToLevel(spectrum[below + 1], scale), middle - below);
    // A skipped peak leaves a gap in the ranks; the others keep theirs.
    if (level <= 0 || level > 1.0001) continue;  // a normalized maximum may be a rounding error above 1
    // The half bin matches GetHighest, which subtracts it again.
    peaks.push_back({(middle + 0.5) / SpectrumBins * scale.span, std::min(level, 1.0), rank});
  }
  return peaks;
}

ZLevelGradient GetLevelGradient(const ZSpectralAnalyzerAdvanced& analyzer) {
  ZLevelGradient gradient;
  std::ranges::copy(analyzer.sonogramColors, gradient.begin());
  return gradient;
}

ZColor GetLevelColor(const ZLevelGradient& gradient, float level) {
  // A level of 0.5 gives place 2.5, halfway between colours 2 and 3. From 0.8 on the place is 4,
  // and index 3 with a full mix yields the last colour.
  const float place = std::clamp(5 * level, 0.f, 4.f);
  const int index = std::min(int(place), 3);
  return Mix(gradient[index], gradient[index + 1], int((place - float(index)) * 255));
}
