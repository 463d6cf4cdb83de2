/*
 * Calculates the values and slopes of single curve pieces. A factory function turns the end points
 * and the shape of a piece into a start, a scale, a first value, a difference and a few
 * coefficients, so that evaluating needs little work. Each x is then mapped to t, which runs from
 * 0 to 1 across the piece and is clamped there, and the formula of the piece's kind gives the
 * value. GetValue and GetSlope look up the kind on each call, while Render looks it up once for a
 * whole run. Evaluating changes nothing in a piece; choosing the right piece for an x is left to
 * the caller.
 */
#include "dsp/envelopes/envelope_items.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// A curve from 0 to 1 that starts flat for curvature 1 and ends flat for -1, times `height`.
void SetFourthOrder(double (&coefficients)[4], double c, double height) {
  // For c > 0 this is (1 - c) t + c t^4, and otherwise the same curve turned by 180 degrees. Half
  // way, c = 1 gives 1/16 of the height and c = -1 gives 15/16. The first branch leaves
  // coefficients 1 and 2 alone, so they must arrive as 0.
  if (c > 0) {
    coefficients[0] = (1 - c) * height;
    coefficients[3] = c * height;
  } else {
    coefficients[0] = (1 - 3 * c) * height;
    coefficients[1] = 6 * c * height;
    coefficients[2] = -4 * c * height;
    coefficients[3] = c * height;
  }
}

// Has no constant term: it is 0 at t = 0 and the sum of the coefficients at t = 1, which the
// factories make equal to the height.
inline double Polynomial(const double (&c)[4], double t) {
  return t * (c[0] + t * (c[1] + t * (c[2] + t * c[3])));
}

// The slope per unit of t; GetSlope multiplies by scale to get it per unit of x.
inline double PolynomialSlope(const double (&c)[4], double t) {
  return c[0] + t * (2 * c[1] + t * (3 * c[2] + t * 4 * c[3]));
}

// Not a number becomes 0.
inline double ToPiece(double t) {
  // The order of the arguments matters: std::max returns its first one when the comparison with t
  // fails. Evaluate casts multiples of t to int, which not a number would make undefined.
  return std::min(std::max(0.0, t), 1.0);
}

}  // namespace

// Needs to.x > from.x, since the width is a divisor. ZEnvelopeComputer handles narrower segments
// before it gets here.
ZEnvelopeItem::ZEnvelopeItem(Kind kind, Point from, Point to)
    : End(to.x), kind(kind), start(from.x), scale(1 / (to.x - from.x)), first(from.y), difference(to.y - from.y) {}

ZEnvelopeItem ZEnvelopeItem::Constant(double end, double value) {
  ZEnvelopeItem item;
  item.End = end;
  item.first = value;
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Linear(Point from, Point to) {
  ZEnvelopeItem item(Kind::Polynomial, from, to);
  item.a[0] = item.difference;
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Quadratic(Point from, Point to, double curvature) {
  ZEnvelopeItem item(Kind::Polynomial, from, to);
  // The slope goes from (1 - curvature) to (1 + curvature) times that of the chord, so within -1
  // to 1 the curve doesn't turn back.
  item.a[0] = item.difference * (1 - curvature);
  item.a[1] = item.difference * curvature;
  return item;
}

ZEnvelopeItem ZEnvelopeItem::FourthOrder(Point from, Point to, double curvature) {
  ZEnvelopeItem item(Kind::Polynomial, from, to);
  SetFourthOrder(item.a, curvature, item.difference);
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Exponential(Point from, Point to, double curvature) {
  ZEnvelopeItem item(Kind::Exponential, from, to);
  // The exponent p of 1 - (1 - t^p)^(1/p). Curvature 0 gives p = 1, a straight line; 1 gives about
  // 20, which stays near the first value for long.
  item.a[0] = std::exp(3 * curvature);
  item.a[1] = 1 / item.a[0];
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Double(Point from, Point to, double curvature) {
  ZEnvelopeItem item(Kind::Double, from, to);
  // Two halves of half the height with opposite curvatures. Their slopes agree where they meet, so
  // the S shape has no kink in the middle.
  SetFourthOrder(item.a, curvature, item.difference / 2);
  SetFourthOrder(item.b, -curvature, item.difference / 2);
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Cubic(Point from, double startSlope, Point to, double endSlope) {
  ZEnvelopeItem item(Kind::Polynomial, from, to);
  double width = to.x - from.x;
  // Slopes per unit of x become slopes per unit of t. From 0 to 1 over a width of 2, two slopes of
  // 0.5 give s0 = s1 = 1 and the coefficients 1, 0, 0: a straight line.
  double s0 = startSlope * width, s1 = endSlope * width;
  item.a[0] = s0;
  item.a[1] = 3 * item.difference - 2 * s0 - s1;
  item.a[2] = s0 + s1 - 2 * item.difference;
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Bezier(Point from, Point control, Point to) {
  ZEnvelopeItem item(Kind::Bezier, from, to);
  // The position of the control point across the piece. Within 0 to 1, x never runs backwards
  // along the curve, so each x has one value.
  double k = ToPiece((control.x - from.x) * item.scale);
  item.a[0] = k;
  item.a[1] = 1 - 2 * k;
  item.a[2] = 2 * (control.y - from.y);
  item.a[3] = from.y - 2 * control.y + to.y;
  return item;
}

int ZEnvelopeItem::GetRepetitions(double curvature) {
  // The sign doesn't count: 0.5 and -0.5 both give 16, and 0 gives 1.
  return static_cast<int>(std::clamp(std::floor(curvature * curvature * 64 + 0.5), 1.0, 64.0));
}

ZEnvelopeItem ZEnvelopeItem::Wave(Kind kind, Point from, Point to, double curvature) {
  ZEnvelopeItem item(kind, from, to);
  item.repetitions = GetRepetitions(curvature);
  // The sign of the curvature chooses the end value at which the wave starts. Pulses from 0 to 1
  // start at 1 for a positive curvature, the other waves for a negative one; stairs ignore the
  // sign.
  bool swapped = kind == Kind::Pulses ? curvature > 1e-20 : curvature < 0;
  if (swapped && kind != Kind::Stairs) {
    item.first = to.y;
    item.difference = -item.difference;
  }
  return item;
}

ZEnvelopeItem ZEnvelopeItem::Stairs(Point from, Point to, double curvature) {
  return Wave(Kind::Stairs, from, to, curvature);
}
ZEnvelopeItem ZEnvelopeItem::Pulses(Point from, Point to, double curvature) {
  return Wave(Kind::Pulses, from, to, curvature);
}
ZEnvelopeItem ZEnvelopeItem::Saw(Point from, Point to, double curvature) {
  return Wave(Kind::Saw, from, to, curvature);
}
ZEnvelopeItem ZEnvelopeItem::Triangles(Point from, Point to, double curvature) {
  return Wave(Kind::Triangles, from, to, curvature);
}
ZEnvelopeItem ZEnvelopeItem::Sines(Point from, Point to, double curvature) {
  return Wave(Kind::Sines, from, to, curvature);
}

// Expects t within 0 to 1. The kind is a template argument, so the loop in RenderKind doesn't
// branch on it for each value.
template <ZEnvelopeItem::Kind kind>
inline double ZEnvelopeItem::Evaluate(double t) const {
  if constexpr (kind == Kind::Polynomial) {
    return first + Polynomial(a, t);
  } else if constexpr (kind == Kind::Double) {
    return t < 0.5 ? first + Polynomial(a, 2 * t) : first + difference / 2 + Polynomial(b, 2 * t - 1);
  } else if constexpr (kind == Kind::Bezier) {
    // The curve's own parameter, from t = 2k s + (1 - 2k) s^2. This form of the root stays exact for k near the middle.
    double root = std::sqrt(std::max(a[0] * a[0] + a[1] * t, 0.0));
    // The lower bound only matters for k = 0 at t = 0, where 0 / 0 would give not a number.
    double s = t / std::max(a[0] + root, 1e-150);
    return first + s * (a[2] + s * a[3]);
  } else if constexpr (kind == Kind::Exponential) {
    // Rounding must not make the base negative, as pow would then return not a number.
    return first + difference * (1 - std::pow(std::max(1 - std::pow(t, a[0]), 0.0), a[1]));
  } else if constexpr (kind == Kind::Stairs) {
    // Four stairs from 0 to 1 stand at 0, 0.25, 0.5 and 0.75; the end value itself is left to the
    // next piece. The minimum keeps t = 1 on the last stair.
    int step = std::min(static_cast<int>(t * repetitions), repetitions - 1);
    return first + difference / repetitions * step;
  } else if constexpr (kind == Kind::Pulses) {
    int half = std::min(static_cast<int>(t * (2 * repetitions)), 2 * repetitions - 1);
    return half % 2 == 0 ? first : first + difference;
  } else if constexpr (kind == Kind::Saw) {
    // The end belongs to the last tooth.
    double tooth = std::min(std::trunc(t * repetitions), repetitions - 1.0);
    return first + difference * (t * repetitions - tooth);
  } else if constexpr (kind == Kind::Triangles) {
    // An odd number of ramps, so the wave ends at the value opposite to its first: two triangles
    // go up, down and up again. Sines count their half waves the same way.
    return first + difference * (1 - std::abs(std::fmod(t * (2 * repetitions - 1), 2.0) - 1));
  } else if constexpr (kind == Kind::Sines) {
    return first + difference * 0.5 * (1 - std::cos(t * ((2 * repetitions - 1) * std::numbers::pi)));
  } else {
    return first;
  }
}

double ZEnvelopeItem::EvaluateAny(double t) const {
  switch (kind) {
    case Kind::Constant:
      break;
    case Kind::Polynomial:
      return Evaluate<Kind::Polynomial>(t);
    case Kind::Double:
      return Evaluate<Kind::Double>(t);
    case Kind::Bezier:
      return Evaluate<Kind::Bezier>(t);
    case Kind::Exponential:
      return Evaluate<Kind::Exponential>(t);
    case Kind::Stairs:
      return Evaluate<Kind::Stairs>(t);
    case Kind::Pulses:
      return Evaluate<Kind::Pulses>(t);
    case Kind::Saw:
      return Evaluate<Kind::Saw>(t);
    case Kind::Triangles:
      return Evaluate<Kind::Triangles>(t);
    case Kind::Sines:
      return Evaluate<Kind::Sines>(t);
  }
  return first;
}

double ZEnvelopeItem::GetValue(double x) const {
  // Uses start and scale but not End, so a piece that ZEnvelopeComputer shortens for a rounded
  // corner keeps its shape.
  return EvaluateAny(ToPiece((x - start) * scale));
}

double ZEnvelopeItem::GetSlope(double x, int side) const {
  double t = ToPiece((x - start) * scale);
  switch (kind) {
    case Kind::Constant:
    // The jumps of stairs and pulses are left out, as is the drop between saw teeth below.
    case Kind::Stairs:
    case Kind::Pulses:
      return 0;
    case Kind::Polynomial:
      return PolynomialSlope(a, t) * scale;
    case Kind::Double:
      // Each half runs through its polynomial at twice the speed of t, hence the factor 2.
      return (t < 0.5 ? PolynomialSlope(a, 2 * t) : PolynomialSlope(b, 2 * t - 1)) * 2 * scale;
    case Kind::Saw:
      return difference * repetitions * scale;
    default:
      break;
  }
  // Some of these curves begin or end upright: the difference over a short way stays finite.
  double way = 1e-10 * std::max(1.0, scale) * side;
  return (EvaluateAny(ToPiece(t + way)) - EvaluateAny(t)) / way * scale;
}

template <ZEnvelopeItem::Kind kind, class T>
void ZEnvelopeItem::RenderKind(T* values, double t, double step, int count) const {
  // Each position is calculated from i, not added up, so rounding errors don't accumulate over a
  // long run.
  for (int i = 0; i < count; i++) values[i] = static_cast<T>(Evaluate<kind>(ToPiece(t + i * step)));
}

// Fills whole runs of equal values instead of evaluating each. With 4 steps, t = 0 and a step of
// 0.1, the first edge is at 0.25 and the run has trunc(2.5) + 1 = 3 values. The added 1 also
// guarantees progress.
template <class T>
void ZEnvelopeItem::RenderSteps(T* values, double t, double step, int count, int steps) const {
  for (int done = 0; done < count;) {
    double position = ToPiece(t + done * step);
    double edge = (std::trunc(position * steps) + 1) / steps;
    double run = step > 0 ? std::trunc((edge - position) / step) + 1 : count;
    // Compared as double first, because a tiny step can make a run too long for an int.
    int end = run < count - done ? done + static_cast<int>(run) : count;
    std::fill(values + done, values + end, static_cast<T>(EvaluateAny(position)));
    done = end;
  }
}

template <class T>
void ZEnvelopeItem::RenderValues(T* values, double x, double step, int count) const {
  double t = (x - start) * scale;
  step *= scale;
  switch (kind) {
    case Kind::Constant:
      std::fill_n(values, std::max(count, 0), static_cast<T>(first));
      break;
    case Kind::Polynomial:
      RenderKind<Kind::Polynomial>(values, t, step, count);
      break;
    case Kind::Double:
      RenderKind<Kind::Double>(values, t, step, count);
      break;
    case Kind::Bezier:
      RenderKind<Kind::Bezier>(values, t, step, count);
      break;
    case Kind::Exponential:
      RenderKind<Kind::Exponential>(values, t, step, count);
      break;
    case Kind::Stairs:
      RenderSteps(values, t, step, count, repetitions);
      break;
    case Kind::Pulses:
      // Each pulse has two levels, whereas a stair has one.
      RenderSteps(values, t, step, count, 2 * repetitions);
      break;
    case Kind::Saw:
      RenderKind<Kind::Saw>(values, t, step, count);
      break;
    case Kind::Triangles:
      RenderKind<Kind::Triangles>(values, t, step, count);
      break;
    case Kind::Sines:
      RenderKind<Kind::Sines>(values, t, step, count);
      break;
  }
}

void ZEnvelopeItem::Render(float* values, double x, double step, int count) const {
  RenderValues(values, x, step, count);
}
void ZEnvelopeItem::Render(double* values, double x, double step, int count) const {
  RenderValues(values, x, step, count);
}
