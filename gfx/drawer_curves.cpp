// Graphs are repainted many times a second, so both routines touch only the pixels that they change.
//
// StrokeCurve goes column by column. A pixel's coverage follows from its distance to the nearest segment.
// FillCurve also goes column by column, but paints rows, which are contiguous in memory: it remembers for each row the
// column in which the area began to cover it, and fills that span when the area leaves the row again.

#include <cmath>

#include "gfx/drawer.h"
#include "gfx/painter.h"

namespace {

using Point = ZVector2DT<double>;

/// Pixel rows or columns, both ends included.
struct Interval {
  int first = 0, last = -1;
};

/// The pixels from `first` to `last` whose centres lie between `low` and `high`.
Interval PixelsBetween(double low, double high, int first, int last) {
  // Measured from the limits, the numbers are positive, and truncation rounds them in the right direction.
  const double count = last - first + 1;
  return {last + 1 - static_cast<int>(std::clamp(last + 1 - low, 0.0, count)),
          first - 1 + static_cast<int>(std::clamp(high - first + 1, 0.0, count))};
}

/// For the pixels of one column: the squared distance to the nearest segment, where that is below `reach`.
class ColumnDistances {
 public:
  ColumnDistances(const ZRect& clip, double reach) : clip(clip), reach(reach), squares(clip.Height(), reach * reach) {}

  void Add(int column, Point from, Point to) {
    const Point along = to - from;
    double y0 = from.y, y1 = to.y;
    if (along.x > reach) {  // only a part of a long segment is near the column
      y0 = from.y + along.y * std::clamp((column - reach - from.x) / along.x, 0.0, 1.0);
      y1 = from.y + along.y * std::clamp((column + reach - from.x) / along.x, 0.0, 1.0);
    }
    const Interval rows = PixelsBetween(std::min(y0, y1) - reach, std::max(y0, y1) + reach, clip.top, clip.bottom);
    const double inverseSquare = 1 / std::max(along.x * along.x + along.y * along.y, 1e-12), x = column - from.x;
    for (int row = rows.first; row <= rows.last; ++row) {
      const double y = row - from.y, t = std::clamp((x * along.x + y * along.y) * inverseSquare, 0.0, 1.0);
      const double dx = x - t * along.x, dy = y - t * along.y;
      squares[row - clip.top] = std::min(squares[row - clip.top], dx * dx + dy * dy);
    }
    touched = {std::min(touched.first, rows.first), std::max(touched.last, rows.last)};
  }

  /// Paints the column and makes room for the next.
  void Flush(const Painter& painter, int column) {
    for (int row = touched.first; row <= touched.last; ++row) {
      const double distance = std::sqrt(std::exchange(squares[row - clip.top], reach * reach));
      const int coverage = static_cast<int>(std::min(reach - distance, 1.0) * 255);
      if (coverage > 0) painter.Plot(column, row, coverage);
    }
    touched = Untouched;
  }

 private:
  static constexpr Interval Untouched = {INT32_MAX, INT32_MIN};
  const ZRect clip;
  const double reach;
  std::vector<double> squares;
  Interval touched = Untouched;
};

/// Calls `visit` for the rows of `a` that are not in `b`.
template <class Visit>
void ForRowsOutside(Interval a, Interval b, Visit&& visit) {
  if (b.first > b.last) b = {a.last + 1, a.last + 1};
  for (int row = a.first; row <= std::min(a.last, b.first - 1); ++row) visit(row);
  for (int row = std::max(a.first, b.last + 1); row <= a.last; ++row) visit(row);
}

}  // namespace

void ZDrawer::StrokeCurve(std::span<const Point> points, double width, ZColor color, ZColorOp op) {
  const Painter painter(*target, color, op);
  if (!painter || points.size() < 2) return;
  const ZRect& clip = painter.GetClip();
  const double reach = width / 2 + 0.5;
  const auto at = [&](size_t i) { return MoveF(points[i]); };

  ColumnDistances distances(clip, reach);
  const Interval columns = PixelsBetween(at(0).x - reach, at(points.size() - 1).x + reach, clip.left, clip.right);
  size_t first = 0;  // segment that reaches the column
  for (int column = columns.first; column <= columns.last; ++column) {
    while (first + 2 < points.size() && at(first + 1).x <= column - reach) ++first;
    for (size_t i = first; i + 1 < points.size() && at(i).x < column + reach; ++i)
      distances.Add(column, at(i), at(i + 1));
    distances.Flush(painter, column);
  }
}

void ZDrawer::FillCurve(std::span<const Point> points, double base, ZColor color, ZColorOp op) {
  const Painter painter(*target, color, op);
  if (!painter || points.empty()) return;
  const ZRect& clip = painter.GetClip();
  base += origin.y;

  std::vector<int> spanStarts(clip.Height());
  Interval open;
  const auto advance = [&](int column, Interval covered) {
    ForRowsOutside(open, covered, [&](int row) { painter.Row(spanStarts[row - clip.top], column - 1, row); });
    ForRowsOutside(covered, open, [&](int row) { spanStarts[row - clip.top] = column; });
    open = covered;
  };

  int column = static_cast<int>(points[0].x) + origin.x;
  for (const Point& point : points) {
    const double top = std::min(point.y + origin.y, base), bottom = std::max(point.y + origin.y, base);
    const Interval whole = PixelsBetween(top + 0.5, bottom - 0.5, clip.top, clip.bottom);
    advance(column, whole);
    ForRowsOutside(PixelsBetween(top - 0.5, bottom + 0.5, clip.top, clip.bottom), whole, [&](int row) {
      const int coverage = static_cast<int>((std::min(bottom, row + 0.5) - std::max(top, row - 0.5)) * 255);
      if (coverage > 0) painter.Plot(column, row, coverage);
    });
    ++column;
  }
  advance(column, {});
}
