// The labels of an axis, and where they stand. Graph editors and static axes paint them.
#pragma once

#include <vector>

#include "core/base/geometry.h"
#include "core/base/string.h"
#include "core/values/frequency_range.h"

class ZFont;

struct ZAxisLabel {
  ZString text;
  double value = 0;                 // 0 at the start of the whole axis, 1 at its end
  std::vector<double> minorValues;  // further grid lines up to the next label, on the same scale
  bool isZero = false;              // of the numbers; it stays when labels are thinned out
};

/// The labels that fit beside each other, and the minor grid lines.
struct ZAxisLayout {
  struct Line {
    double pixel, value;
  };
  struct Label : Line {
    ZString text;
    ZRect rect;
  };
  std::vector<Label> labels;  // by ascending value
  std::vector<Line> gridLines;
  bool hasGrid = false;  // else the painter divides the space between the labels evenly
};

/// A list of labels. Owners fill it themselves or use one of the classes below.
class ZAxisRenderer {
 public:
  enum class Orientation { Horizontal, Vertical };  // values grow to the right, or upwards

  std::vector<ZAxisLabel> Labels;  // by ascending value
  bool HasGrid = false;            // the minor values are the grid

  /// Places the labels along `rect`, which shows the values `from` to `to`. Labels at 0 and 1 stay inside the ends of
  /// the axis; of the others, those that would come closer than `gap` pixels to a neighbour are left out. An axis
  /// without a grid of its own is thinned out evenly where its number of labels allows that.
  ZAxisLayout LayoutLabels(ZFont& font, const ZRect& rect, Orientation orientation, int gap, double from = 0,
                           double to = 1) const;
};

/// "silence", then -120 dB to the maximum in steps of 6, placed by the square root of the amplitude.
struct ZAxisRendererVolumedB : ZAxisRenderer {
  explicit ZAxisRendererVolumedB(int maximumDecibels);
};

/// Evenly spaced decibels. 0 dB is among them when it lies in the range.
struct ZAxisRendererVolumedBValues : ZAxisRenderer {
  void BuildLabels(double minimum, double maximum, int step, bool withUnits);
};

/// "20", "50", "100" to "20k". The range is in log10 of Hz.
struct ZAxisRendererFrequencyLog : ZAxisRenderer {
  explicit ZAxisRendererFrequencyLog(double minimum = LowestLogFrequency, double maximum = HighestLogFrequency);
};

struct ZAxisRendererPercents : ZAxisRenderer {
  void BuildLabels(int from, int to, int step);
};

struct ZAxisRendererIntegers : ZAxisRenderer {
  void BuildLabels(int from, int to, int step);
};
