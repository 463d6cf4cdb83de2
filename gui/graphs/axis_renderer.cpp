/*
 * Builds lists of axis labels and places them in pixels. The constructors and BuildLabels methods
 * fill Labels with texts and positions from 0 to 1 over the whole axis; LayoutLabels then measures
 * them for the visible part, decides which ones fit, and returns their rectangles and the grid
 * lines. Labels must ascend, because the layout walks from the last to the first and compares each
 * label only with the space still free.
 */
#include "gui/graphs/axis_renderer.h"

#include <algorithm>
#include <cmath>

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "gfx/text_layout.h"

namespace {

/// Logarithms put a label a rounding error beside the end of its axis.
constexpr double Tolerance = 1e-12;

bool StandsAt(const ZAxisLabel& label, double value) {
  return std::abs(label.value - value) < Tolerance;
}

/// The pixels that a label covers along its axis.
struct Span {
  // Both ends are covered: a label of 30 pixels that begins at 71 ends at 100.
  int first, last;
};

/// The smallest n for which every n-th label, both ends, one between them and `kept` included, keeps the gap to the
/// next. 1 when there is none.
int FindStride(const std::vector<Span>& spans, int gap, int kept) {
  const int intervals = static_cast<int>(spans.size()) - 1;
  // The stride must divide the intervals to reach both ends, and the index `kept` to reach that
  // label. With 11 labels and `kept` 4, only 1 and 2 qualify; 5 would pass over label 4.
  for (int stride = 1; stride < intervals; ++stride) {
    bool fits = intervals % stride == 0 && kept % stride == 0;
    for (int i = stride; fits && i <= intervals; i += stride) fits = spans[i].first > spans[i - stride].last + gap;
    if (fits) return stride;
  }
  return 1;
}

std::vector<ZAxisLabel> NumberLabels(const char* pattern, int from, int to, int step) {
  std::vector<ZAxisLabel> labels;
  // 64 bits keep the sum from overflowing when `to` is near the largest int. A step of 0 or less
  // gives no labels instead of an endless loop.
  for (int64_t number = from; number <= to && step > 0; number += step)
    labels.push_back({.text = Format(pattern, number),
                      .value = from < to ? (number - from) / (double(to) - from) : 0,
                      .isZero = number == 0});
  return labels;
}

}  // namespace

ZAxisLayout ZAxisRenderer::LayoutLabels(ZFont& font, const ZRect& rect, Orientation orientation, int gap, double from,
                                        double to) const {
  ZAxisLayout layout{.hasGrid = HasGrid};
  // Written so that a NaN in the range also ends here, before the division by its length.
  if (Labels.empty() || !(to > from)) return layout;

  // Offsets count from the start of the axis: its left end, or its bottom.
  const bool horizontal = orientation == Orientation::Horizontal;
  // A width of 101 pixels gives offsets 0 to 100, so `to` falls on the last pixel.
  const int length = (horizontal ? rect.Width() : rect.Height()) - 1;
  const auto offsetOf = [&](double value) { return (value - from) / (to - from) * length; };
  const auto lineAt = [&](double value) {
    return ZAxisLayout::Line{horizontal ? rect.left + offsetOf(value) : rect.bottom - offsetOf(value), value};
  };
  const int last = static_cast<int>(Labels.size()) - 1;
  // A single label can only be pinned at the high end, so no label is pinned at both.
  const bool pinsLast = StandsAt(Labels.back(), 1), pinsFirst = last > 0 && StandsAt(Labels.front(), 0);
  std::vector<Span> spans;
  for (int i = 0; i <= last; ++i) {
    const ZPoint size = MeasureText(font, Labels[i].text);
    const int extent = horizontal ? size.x : size.y;
    // With an extent of 30, a pinned last label at offset 100 covers 71 to 100, a pinned first one
    // at 0 covers 0 to 29, and any other is centred on its value.
    const int before = pinsLast && i == last ? extent - 1 : pinsFirst && i == 0 ? 0 : extent / 2;
    // Deep zooming puts labels far outside. The limit leaves room in an int for adding the extent
    // and the gap.
    const int first = RoundHalfUp(std::clamp(offsetOf(Labels[i].value), -1e9, 1e9)) - before;
    spans.push_back({first, first + extent - 1});
  }

  // Labels are kept greedily from the high end.
  std::vector<const ZAxisLabel*> shown;
  const auto zero = std::ranges::find_if(Labels, &ZAxisLabel::isZero);
  // Without a zero label this is 0, which every stride divides, so it restricts nothing.
  const int kept = zero == Labels.end() ? 0 : static_cast<int>(zero - Labels.begin());
  // With a grid each label must be visited, since one that doesn't fit still leaves its line.
  const int stride = HasGrid ? 1 : FindStride(spans, gap, kept);
  // The space that is left for labels that aren't pinned. It begins behind the pinned first label,
  // which is placed last but must find its room.
  Span free{pinsFirst ? spans.front().last + gap + 1 : INT32_MIN, INT32_MAX};
  for (int i = last; i >= 0; i -= stride) {
    const ZAxisLabel& label = Labels[i];
    const Span span = spans[i];
    const bool pinned = (pinsLast && i == last) || (pinsFirst && i == 0);
    if (pinned || (span.first >= free.first && span.last <= free.last)) {
      const ZRect place = horizontal ? ZRect{rect.left + span.first, rect.top, rect.left + span.last, rect.bottom}
                                     : ZRect{rect.left, rect.bottom - span.last, rect.right, rect.bottom - span.first};
      layout.labels.push_back({lineAt(label.value), label.text, place});
      shown.push_back(&label);
      // After a label that begins at 71, a gap of 4 lets the next one end at 66 at most.
      free.last = span.first - gap - 1;
    } else if (HasGrid && label.value >= from && label.value < to) {
      layout.gridLines.push_back(lineAt(label.value));
    }
  }
  // The loop collected from high to low, but the layout promises ascending values.
  std::ranges::reverse(layout.labels);
  std::ranges::reverse(shown);

  // Where labels were left out there is no room for a finer grid than theirs.
  if (HasGrid && layout.gridLines.empty())
    for (const ZAxisLabel* label : shown)
      for (const double value : label->minorValues) layout.gridLines.push_back(lineAt(value));
  return layout;
}

ZAxisRendererVolumedB::ZAxisRendererVolumedB(int maximumDecibels) {
  HasGrid = true;
  Labels.push_back({Translate("silence"), 0});
  // Amplitude is 10^(dB/20), so its square root has 40 as the divisor: 12 dB below the maximum
  // stands at about 0.5. The last label stands at 1 only if the maximum is reached in steps of 6
  // from -120.
  for (int decibels = -120; decibels <= maximumDecibels; decibels += 6)
    Labels.push_back({Format("{0} dB", decibels), std::pow(10, (decibels - maximumDecibels) / 40.0)});
}

void ZAxisRendererVolumedBValues::BuildLabels(double minimum, double maximum, int step, bool withUnits) {
  Labels.clear();
  if (step < 1) return;
  int lowest = RoundHalfUp(minimum);
  const int highest = RoundHalfUp(maximum);
  // Division truncates towards zero, which moves the start onto a multiple of the step: -50 with
  // step 12 begins at -48 and so meets 0.
  if (lowest < 0 && highest >= 0) lowest = lowest / step * step;
  for (int64_t decibels = lowest; decibels <= highest; decibels += step)
    Labels.push_back({.text = Format(withUnits ? "{0} dB" : "{0}", decibels),
                      .value = decibels == highest ? 1 : (decibels - minimum) / (maximum - minimum),
                      .isZero = decibels == 0});
}

ZAxisRendererFrequencyLog::ZAxisRendererFrequencyLog(double minimum, double maximum) {
  static constexpr struct {
    const char* text;
    int hertz, minorStep, minorCount;
  } Majors[] = {{"20", 20, 10, 2},    {"50", 50, 10, 4}, {"100", 100},          {"200", 200, 100, 2},
                {"500", 500, 100, 4}, {"1k", 1000},      {"2k", 2000, 1000, 2}, {"5k", 5000, 1000, 4},
                {"10k", 10000},       {"20k", 20000}};
  // On a range from 1 to 5, which is 10 Hz to 100 kHz, 100 Hz stands at (2 - 1) / 4 = 0.25.
  const auto valueOf = [&](int hertz) { return (std::log10(hertz) - minimum) / (maximum - minimum); };

  HasGrid = true;
  for (const auto& major : Majors) {
    ZAxisLabel label{major.text, valueOf(major.hertz)};
    // The negated test also drops the NaN that an empty range can produce.
    if (!(label.value > -Tolerance && label.value < 1 + Tolerance)) continue;
    for (int i = 1; i <= major.minorCount; ++i) label.minorValues.push_back(valueOf(major.hertz + i * major.minorStep));
    Labels.push_back(std::move(label));
  }
}

// From 0 to 100 in steps of 30 the labels end at 90%: the end gets one only when whole steps reach
// it.
void ZAxisRendererPercents::BuildLabels(int from, int to, int step) {
  Labels = NumberLabels("{0}%", from, to, step);
}

void ZAxisRendererIntegers::BuildLabels(int from, int to, int step) {
  Labels = NumberLabels("{0}", from, to, step);
}
