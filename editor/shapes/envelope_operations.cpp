/*
 * Edits several envelope points together and keeps track of them by value. FindIn looks up the
 * remembered copies in the envelope, and after an edit Take stores the points as they now are, so
 * that the next operation finds them. Distribute and Randomize only supply the change for a point
 * and leave lookup, sorting and clamping to Change.
 */
#include "editor/shapes/envelope_operations.h"

#include <algorithm>

#include "core/base/random.h"
#include "dsp/generator/step_sequence.h"

ListedPoints::ListedPoints(const ZEnvelope& envelope, const std::vector<int>& indexes) {
  Take(envelope, indexes);
}

void ListedPoints::Take(const ZEnvelope& envelope, const std::vector<int>& indexes) {
  points.clear();
  for (const int index : indexes)
    if (index >= 0 && index < std::ssize(envelope.Points)) points.push_back(envelope.Points[index]);
}

bool ListedPoints::Contains(const ControlPoint& point) const {
  return std::ranges::find(points, point) != points.end();
}

std::vector<int> ListedPoints::FindIn(const ZEnvelope& envelope) const {
  std::vector<int> indexes;
  for (int i = 0; i < std::ssize(envelope.Points); i++)
    if (Contains(envelope.Points[i])) indexes.push_back(i);
  return indexes;
}

void ListedPoints::Change(ZEnvelope& envelope, const std::function<void(ControlPoint&)>& change) {
  // The indexes stay valid through the loop only if the change neither adds nor removes points.
  std::vector<int> indexes = FindIn(envelope);
  for (const int index : indexes) change(envelope.Points[index]);
  Take(envelope, indexes);

  // Sorting keeps the values and clamping keeps the indexes, unless a point finds no room and is removed.
  envelope.SortPoints();
  indexes = FindIn(envelope);
  const size_t count = envelope.Points.size();
  envelope.ClampPoints();
  Take(envelope, envelope.Points.size() == count ? indexes : FindIn(envelope));
}

void ListedPoints::Distribute(ZEnvelope& envelope) {
  // Drops points that are no longer in the envelope, so that the count and both ends match what
  // Change will visit.
  Take(envelope, FindIn(envelope));
  const int last = static_cast<int>(points.size()) - 1;
  if (last < 2) return;
  const double left = points.front().X, step = (points.back().X - left) / last;
  int index = 0;
  Change(envelope, [&](ControlPoint& point) {
    // Skipped points still use up their index, so the others keep their places. Points at 0, 0.1
    // and 1 give a step of 0.5 and move the middle one to 0.5.
    if (index < last && !point.Has(ZEnvelope::XFixed) && !point.Has(ZEnvelope::Locked)) point.X = left + index * step;
    index++;
  });
}

void ListedPoints::Randomize(ZEnvelope& envelope) {
  const double amplitude = (envelope.MaxY - envelope.MinY) * 0.1;
  Change(envelope, [&](ControlPoint& point) {
    const double offset = NextRandomSigned() * amplitude;
    if (!point.Has(ZEnvelope::YFixed) && !point.Has(ZEnvelope::Locked)) point.Y += offset;
  });
}

void ListedPoints::Delete(ZEnvelope& envelope) {
  std::erase_if(envelope.Points, [this](const ControlPoint& point) {
    return Contains(point) && !point.Has(ZEnvelope::XFixed) && !point.Has(ZEnvelope::YFixed);
  });
  Take(envelope, FindIn(envelope));
}

void BuildStaircase(ZEnvelope& envelope, const ZStepSequence& steps) {
  envelope.Points.clear();
  for (int i = 0; i < steps.Count; i++) {
    // Four steps over a range from 0 to 1 start at 0, 0.25, 0.5 and 0.75.
    envelope.Points.push_back({.X = envelope.MinX + (envelope.MaxX - envelope.MinX) * i / steps.Count,
                               .Y = steps.Values[i],
                               .Type = ZEnvelopePointType::Stairs});
  }
  envelope.ClampPoints();
}

double NextRandomSigned() {
  // A draw of 0 gives about -0.99994, 16383 gives 0 and 32767 gives 1.
  return (NextRandom() - 16383) / 16384.0;
}
