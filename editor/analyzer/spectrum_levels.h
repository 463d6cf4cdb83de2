// A spectrum in the units of the analyzer's display, as curves and sonogram rows are drawn from it.
//
// Positions run from 0 at 20 Hz to 1 at 20 kHz, evenly by pitch. Levels run from 0 at the display's floor to 1 at 0 dB.
#pragma once

#include <span>
#include <vector>

#include "core/values/color.h"
#include "dsp/analysis/spectrum_interpolator.h"

class ZGraphMapping;
class ZSpectralAnalyzerAdvanced;

struct ZSpectrumScale {
  /// The scale of the spectra that an analyzer measures now.
  static ZSpectrumScale Of(const ZSpectralAnalyzerAdvanced& analyzer);

  int floor = -90;  // dB
  double span = 1;  // the position at which the bins end; below 1 when Nyquist is under 20 kHz

  bool operator==(const ZSpectrumScale&) const = default;
};

struct ZSpectrumPeak {
  double position, level;
  int rank;  // 0 for the strongest

  double GetFrequency() const;
  bool operator==(const ZSpectrumPeak&) const = default;
};

class ZSpectrumLevels {
 public:
  ZSpectrumLevels() = default;
  /// Levels outside the display are held at its edges.
  ZSpectrumLevels(const Spectrum& spectrum, ZSpectrumScale scale);

  /// The highest level within `width` around a position, interpolated between the bins. With the width of a pixel, a
  /// narrow peak keeps its height at every zoom and the curve has no steps.
  float GetHighest(double position, double width) const;
  /// The same for the pixel columns from `firstColumn` on.
  void GetColumns(const ZGraphMapping& mapping, int firstColumn, std::span<float> columns) const;

  bool operator==(const ZSpectrumLevels&) const = default;

 private:
  float Interpolate(float bin) const;

  Spectrum levels = {};
  double span = 1;
};

/// Of the four strongest peaks within 20 dB of the maximum, those that lie inside the display. The strongest first.
std::vector<ZSpectrumPeak> FindPeaks(const Spectrum& spectrum, ZSpectrumScale scale);

/// Five colours from silence to full level.
using ZLevelGradient = std::array<ZColor, 5>;
ZLevelGradient GetLevelGradient(const ZSpectralAnalyzerAdvanced& analyzer);
/// The last colour is reached at a level of 0.8.
ZColor GetLevelColor(const ZLevelGradient& gradient, float level);
