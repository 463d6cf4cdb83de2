// Where the parts of an envelope lie in a graph editor, and the edits that are defined by pixels.
#pragma once

#include <optional>

#include "dsp/envelopes/envelope_computer.h"
#include "gui/graphs/graph.h"

/// A short-lived view on an envelope in an editor. The computer was built from the envelope.
class EnvelopeGeometry {
 public:
  using ControlPoint = ZEnvelope::ControlPoint;

  EnvelopeGeometry(const ZEnvelope& envelope, ZEnvelopeComputer& computer, const ZGraphEditor& editor);

  const ZGraphMapping mapping;

  ZPoint GetPixel(const ControlPoint& point) const { return mapping.ToNearestPixel({point.X, point.Y}); }
  /// Of the segment that starts at a point. Nothing for types without a curvature.
  std::optional<ZPoint> GetCurvatureHandle(int segment) const;
  struct Columns {
    int first, last;
  };
  /// The ends of a point's smoothing bar. Needs two points.
  Columns GetSmoothingBar(int index) const;
  /// The value under a pixel, on the grid where the envelope asks for that.
  ZGraphPoint GetSnappedValue(ZPoint pixel) const;

  // Each answers the index of the first point that matches; for a segment, the point at which it starts.

  std::optional<int> HitTestPoint(ZPoint pixel) const;
  std::optional<int> HitTestCurvatureHandle(ZPoint pixel) const;
  std::optional<int> HitTestSmoothingHandle(ZPoint pixel) const;
  std::optional<int> HitTestSegment(ZPoint pixel) const;

  // These change `target`, which is the envelope or a copy of it. `previous` is the column where the pointer came from.

  /// Answers the index of the new point; nothing when it found no room.
  std::optional<int> AddPoint(ZEnvelope& target, ZPoint pixel) const;
  /// The pencil: replaces the points in the swept columns by one at the pointer, or moves those that must stay.
  void DrawColumns(ZEnvelope& target, ZPoint pixel, int previous, int maximumPointCount) const;
  /// The eraser.
  void EraseColumns(ZEnvelope& target, int column, int previous) const;

 private:
  template <class Matches>
  std::optional<int> FindPoint(int count, Matches&& matches) const;
  bool IsNear(ZPoint a, ZPoint b, int tolerance) const;
  bool IsInView(ZPoint pixel) const;
  bool LiesIn(const ControlPoint& point, Columns columns) const;
  Columns GetSweptColumns(int column, int previous) const;
  void RemoveCollinearPoint(ZEnvelope& target, int added, int side, ZPoint pixel) const;

  const ZEnvelope& envelope;
  ZEnvelopeComputer& computer;
  const ZGraphEditor& editor;
  const int pointCount;
};

/// Points that are fixed in a direction, or locked, are never deleted by the mouse.
bool IsProtected(const ZEnvelope::ControlPoint& point);
/// Calls ClampPoints, and answers where one point stands afterwards; nothing when it found no room.
std::optional<int> ClampAndFollow(ZEnvelope& envelope, int index);
