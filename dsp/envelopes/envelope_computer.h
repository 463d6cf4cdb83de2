#pragma once

#include <vector>

#include "dsp/envelopes/envelope.h"
#include "dsp/envelopes/envelope_items.h"

/// Evaluates an envelope: value by value, or a run of equally spaced ones.
///
///     ZEnvelopeComputer computer(curve);
///     float gain = computer.GetValueAt(level);    // any x
///     computer.Render(buffer, 0, 1.0 / 512, 512);
///
/// It caches the segment of the last x, so sequential evaluation costs one comparison per value instead of a search.
/// Evaluating therefore mutates it: one thread at a time. Outside its points the curve holds the first or last value.
/// Without points it is the middle of the y range.
class ZEnvelopeComputer {
 public:
  /// 0 everywhere until something is built.
  ZEnvelopeComputer() : items(1) {}
  explicit ZEnvelopeComputer(const ZEnvelope& envelope) { Build(envelope); }

  /// The envelope's points are sorted. Allocates nothing when an envelope with as many points was built before.
  /// Throws "Invalid control point type.".
  void Build(const ZEnvelope& envelope);

  /// For non-decreasing x. Call SeekBack first to go back.
  double GetValue(double x) {
    while (x >= items[current].End && current + 1 < items.size()) current++;
    return items[current].GetValue(x);
  }
  void SeekBack(double x) {
    while (current > 0 && items[current - 1].End > x) current--;
  }
  double GetValueAt(double x) {
    SeekBack(x);
    return GetValue(x);
  }
  /// Replaces each x by the curve's value there.
  void Map(float* values, int count);

  /// The values at x, x + step, and so on. As with GetValue, x does not lie before the last one evaluated.
  void Render(float* values, double x, double step, int count);
  void Render(double* values, double x, double step, int count);

  /// From here on the curve stays at 0; ZEnvelopeItem::Endless when it does not end in 0.
  double GetSilenceStart() const { return silenceStart; }

 private:
  void BuildSmoothSegments(const std::vector<ZEnvelope::ControlPoint>& points, double height);
  void RoundCorners(const ZEnvelope& envelope, double height);
  template <class T>
  void RenderValues(T* values, double x, double step, int count);

  // Ordered by their ends. The first is the level before the first point, the last one never ends.
  std::vector<ZEnvelopeItem> items;
  size_t current = 0;
  double silenceStart = ZEnvelopeItem::Endless;
};
