// What the envelope menu does to several points at once.
#pragma once

#include <functional>

#include "dsp/envelopes/envelope.h"

struct ZStepSequence;

/// Some points of an envelope, followed through the operations below. They are remembered by value, so a point that
/// somebody else changes or replaces meanwhile is no longer among them.
class ListedPoints {
 public:
  using ControlPoint = ZEnvelope::ControlPoint;

  /// Indexes without a point are ignored.
  ListedPoints(const ZEnvelope& envelope, const std::vector<int>& indexes);

  /// From left to right, as they were after the last operation.
  const std::vector<ControlPoint>& Get() const { return points; }

  /// Changes each point, then brings the envelope into its ranges and into order.
  void Change(ZEnvelope& envelope, const std::function<void(ControlPoint&)>& change);
  /// Spaces the points equally between the first and the last one. Those that are locked or fixed in x stay.
  void Distribute(ZEnvelope& envelope);
  /// Moves each point up or down by at most a tenth of the range. Those that are locked or fixed in y stay.
  void Randomize(ZEnvelope& envelope);
  /// Points fixed in x or y stay; locked ones go too.
  void Delete(ZEnvelope& envelope);

 private:
  bool Contains(const ControlPoint& point) const;
  std::vector<int> FindIn(const ZEnvelope& envelope) const;
  void Take(const ZEnvelope& envelope, const std::vector<int>& indexes);

  std::vector<ControlPoint> points;
};

/// Replaces all points by a staircase of equally wide steps.
void BuildStaircase(ZEnvelope& envelope, const ZStepSequence& steps);

/// The next random number, from just above -1 to 1.
double NextRandomSigned();
