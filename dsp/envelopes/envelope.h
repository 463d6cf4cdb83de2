#pragma once

#include <cstdint>
#include <vector>

#include "core/values/enum_catalogue.h"

enum class ZEnvelopePointType {
  Mode1,
  Mode2,
  Mode3,
  Free1,
  Double1,
  Smooth1,
  Smooth2,
  Stairs,
  Pulses,
  Saw,
  Triangles,
  Sines,
};
const ZEnumNames& NamesOf(ZEnvelopePointType);

enum class ZEnvelopeSmoothingType { Mode1, Mode2 };
const ZEnumNames& NamesOf(ZEnvelopeSmoothingType);

/// The curve of an envelope point: "50%", "16 stairs". Empty for the types without one.
ZString FormatEnvelopePointShape(ZEnvelopePointType type, double curvature, double curvatureX);

/// A breakpoint curve that users draw: control points over an x range and a y range, sorted by x. Each point defines
/// the segment to the next one. Used for modulator and gain curves, ADSR shapes and the automatic equalizer's curves.
/// ZEnvelopeComputer evaluates it.
///
///     ZEnvelope curve;
///     ResetCurveToLine(curve, 0, 1);
///     double middle = curve.GetValueAt(0.5);
///
/// Not thread-safe: an owner that shares it between threads guards it with a lock.
class ZEnvelope {
 public:
  using ControlPointType = ZEnvelopePointType;
  using SmoothingType = ZEnvelopeSmoothingType;
  static constexpr int ControlPointTypeCount = 12;

  enum Flag : uint8_t {
    XFixed = 1,  // editors don't move the point sideways, ClampPoints doesn't push it
    YFixed = 2,
    LockSides = 4,     // SmoothX1 rounds both sides of the corner
    Proportional = 8,  // the corner is rounded equally far on both sides
    Selected = 16,
    Locked = 64,  // can't be moved or changed
  };

  struct ControlPoint {
    double X = 0;
    double Y = 0;
    double CurvatureX = 0;  // -1 to 1; only "Free 1" has it
    double Curvature = 0;   // -1 to 1; for stairs and waves its square gives the number of repetitions
    double SmoothX1 = 0;    // 0 to 1: how far the corner is rounded towards the previous point
    double SmoothX2 = 0;    // and towards the next one
    ZEnvelopePointType Type = ZEnvelopePointType::Mode2;                   // of the segment to the next point
    ZEnvelopeSmoothingType SmoothingType = ZEnvelopeSmoothingType::Mode1;  // how a rounded corner is drawn
    uint8_t Flags = LockSides | Proportional;

    bool Has(Flag flag) const { return (Flags & flag) != 0; }
    bool operator==(const ControlPoint&) const = default;
  };

  /// What editors show and offer for a type.
  struct TypeInfo {
    const char* description;
    bool usesCurvatureX;
    bool usesCurvature;
    bool handleOnCurve;  // the curvature handle sits on the curve, not in the box between the points
  };
  static const TypeInfo& GetTypeInfo(ControlPointType type);
  /// True when the segment after the point is a straight line.
  static bool IsLinearSegment(const ControlPoint& point);

  std::vector<ControlPoint> Points;
  double MinX = 0, MaxX = 1;
  double MinY = 0, MaxY = 1;

  // Editor settings that are stored with the curve.
  bool DrawingMode = false;
  bool SnapToGridX = false, SnapToGridY = false;
  int OverrideUnitsX = 0, OverrideUnitsY = 0;  // lines of the grid, 0 for the graph's own
  /// The ranges belong to the curve and are stored with it.
  bool StoreRanges = false;

  bool operator==(const ZEnvelope&) const = default;

  /// Clamps the points to the ranges and keeps them in order. A point that was moved past a neighbour stops beside it;
  /// one that finds no room is removed. Expects sorted points: loaders call SortPoints first.
  void ClampPoints();
  /// By x. Of points at the same x the one fixed in both directions comes first, the others keep their order.
  void SortPoints();
  /// Appends (MinX, y0) and (MaxX, y1), both fixed in x.
  void AddEndPoints(double y0, double y1);

  struct Range {
    double left, right;
  };
  /// How far smoothing may round the corner at a point. Needs two points.
  Range GetSmoothingRange(int index) const;
  /// Slow: builds a ZEnvelopeComputer for this one value. Keep a computer to evaluate many.
  double GetValueAt(double x) const;
  bool IsConstant(double value) const;

  int CountSelected() const;
  void SelectAll();
  void DeselectAll();
  /// Points fixed in x or y stay.
  void DeleteSelected();

  /// Spreads all values but the first over the y range.
  void NormalizeValues();
};

/// Leaves only the two end points.
void ResetCurveToLine(ZEnvelope& curve, double y0, double y1);
/// The neutral shape of a follower's attack or release: 1 everywhere, up to 4 can be drawn.
void ResetCurveToDefault(ZEnvelope& curve);
/// Multiplies the values, and the y range when `range` is set.
void ScaleCurveY(ZEnvelope& curve, double factor, bool range);
/// Moves all points, and the ranges when `range` is set.
void OffsetCurve(ZEnvelope& curve, double dx, double dy, bool range);
/// Multiplies all positions and the x range.
void ScaleCurveX(ZEnvelope& curve, double factor);
