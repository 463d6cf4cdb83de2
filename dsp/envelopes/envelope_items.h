#pragma once

#include <cstdint>

/// One segment of an evaluated curve: an interval of the x axis and its interpolation formula.
///
/// All formulas use the normalized position t within the segment (0 to 1), so a curve whose x counts samples is as
/// precise after hours as at its start. An x outside the segment is clamped to it.
class ZEnvelopeItem {
 public:
  struct Point {
    double x, y;
  };
  static constexpr double Endless = 1.7e308;

  ZEnvelopeItem() = default;
  static ZEnvelopeItem Constant(double end, double value);
  static ZEnvelopeItem Linear(Point from, Point to);
  /// Curvatures are -1 to 1, 0 is a straight line; positive ones rise late.
  static ZEnvelopeItem Quadratic(Point from, Point to, double curvature);
  static ZEnvelopeItem FourthOrder(Point from, Point to, double curvature);
  static ZEnvelopeItem Exponential(Point from, Point to, double curvature);
  /// An S: one fourth-order curve up to the middle, its mirror image behind.
  static ZEnvelopeItem Double(Point from, Point to, double curvature);
  /// Cubic Hermite segment with the given slopes at its ends.
  static ZEnvelopeItem Cubic(Point from, double startSlope, Point to, double endSlope);
  /// Pulled towards `control`, whose x lies between the two.
  static ZEnvelopeItem Bezier(Point from, Point control, Point to);

  /// Repetitions that a curvature stands for: 1 to 64.
  static int GetRepetitions(double curvature);
  /// Equal steps; the last one lies one step before the end value.
  static ZEnvelopeItem Stairs(Point from, Point to, double curvature);
  /// Waves between the two values. A negative curvature turns saws, triangles and sines upside down, a positive one
  /// pulses.
  static ZEnvelopeItem Pulses(Point from, Point to, double curvature);
  static ZEnvelopeItem Saw(Point from, Point to, double curvature);
  static ZEnvelopeItem Triangles(Point from, Point to, double curvature);
  static ZEnvelopeItem Sines(Point from, Point to, double curvature);

  double End = Endless;  // exclusive end of the segment

  double GetValue(double x) const;
  double GetSlopeLeft(double x) const { return GetSlope(x, -1); }
  double GetSlopeRight(double x) const { return GetSlope(x, 1); }
  /// The values at x, x + step, and so on. A sample on the edge between two stairs or pulses still gets the earlier
  /// one.
  void Render(float* values, double x, double step, int count) const;
  void Render(double* values, double x, double step, int count) const;

 private:
  enum class Kind : uint8_t {
    Constant,
    Polynomial,
    Double,
    Bezier,
    Exponential,
    Stairs,
    Pulses,
    Saw,
    Triangles,
    Sines
  };

  ZEnvelopeItem(Kind kind, Point from, Point to);
  static ZEnvelopeItem Wave(Kind kind, Point from, Point to, double curvature);
  double GetSlope(double x, int side) const;
  template <Kind kind>
  double Evaluate(double t) const;
  double EvaluateAny(double t) const;
  template <class T>
  void RenderValues(T* values, double x, double step, int count) const;
  template <Kind kind, class T>
  void RenderKind(T* values, double t, double step, int count) const;
  template <class T>
  void RenderSteps(T* values, double t, double step, int count, int steps) const;

  Kind kind = Kind::Constant;
  int repetitions = 1;
  double start = 0;
  double scale = 0;       // 1 / width
  double first = 0;       // value at the start, or where a wave begins
  double difference = 0;  // to the value at the end, or to the wave's other side
  double a[4] = {};       // coefficients of t to t^4, or what the kind keeps
  double b[4] = {};       // those of the second half
};
