// Lines begin where the whole line begins, however little of it is to be seen: the pixels of a curve that is repaired
// in parts fit those around them.

#include <cmath>

#include "gfx/drawer.h"
#include "gfx/painter.h"

namespace {

/// Calls plot(x, y, coverage) for the pixels of a line in those rows or columns, whichever it crosses more of, that
/// `clip` holds. Step k of a line with the longer side M and the shorter side m lies s = (2mk + M) / 2M pixels across.
/// The exact line passes beside that pixel by up to half a pixel; the neighbour on that side gets this part of the
/// coverage.
template <class Plot>
void WalkLine(ZPoint from, ZPoint to, const ZRect& clip, Plot&& plot) {
  if (from.x > to.x) std::swap(from, to);
  const int64_t width = int64_t{to.x} - from.x, height = int64_t{to.y} - from.y;
  const bool steep = std::abs(height) >= width;
  const int64_t longer = steep ? std::abs(height) : width, shorter = steep ? width : std::abs(height);
  const int down = height < 0 ? -1 : 1;
  if (longer == 0) return plot(from.x, from.y, 255);

  // The steps that fall between the edges of the clip rectangle.
  const int64_t start = steep ? from.y : from.x;
  const int64_t low = (steep ? clip.top : clip.left) - start, high = (steep ? clip.bottom : clip.right) - start;
  const bool backwards = steep && down < 0;
  const int64_t first = std::max<int64_t>(backwards ? -high : low, 0);
  const int64_t last = std::min(backwards ? -low : high, longer);

  const __int128 across = __int128{2} * shorter * first + longer;
  auto side = static_cast<int64_t>(across / (2 * longer));
  auto rest = static_cast<int64_t>(across % (2 * longer));
  for (int64_t k = first; k <= last; ++k) {
    const int beside = shorter == 0 || shorter == longer ? 0 : static_cast<int>(128 * (rest - longer) / longer);
    const auto plotAt = [&](int64_t side, int coverage) {
      if (steep)
        plot(from.x + side, from.y + down * k, coverage);
      else
        plot(from.x + k, from.y + down * side, coverage);
    };
    plotAt(side, 255 - std::abs(beside));
    if (beside) plotAt(side + (beside > 0 ? 1 : -1), std::abs(beside));
    rest += 2 * shorter;
    if (rest >= 2 * longer) {
      rest -= 2 * longer;
      ++side;
    }
  }
}

void DrawLine(const Painter& painter, ZPoint from, ZPoint to) {
  if (from.y == to.y) return painter.Row(std::min(from.x, to.x), std::max(from.x, to.x), from.y);
  WalkLine(from, to, painter.GetClip(), [&](int64_t x, int64_t y, int coverage) { painter.Plot(x, y, coverage); });
}

/// std::floor is a call on the oldest processors.
int64_t RoundDown(double value) {
  const auto whole = static_cast<int64_t>(value);
  return value < whole ? whole - 1 : whole;
}

/// Spreads a point over the four pixels around it.
void DrawSoftPoint(const Painter& painter, double x, double y) {
  const int64_t column = RoundDown(x), row = RoundDown(y);
  const int right = static_cast<int>((x - column) * 255), below = static_cast<int>((y - row) * 255);
  const auto plot = [&](int64_t x, int64_t y, int coverage) {
    if (coverage) painter.Plot(x, y, coverage);
  };
  plot(column + 1, row + 1, (right + 1) * below >> 8);
  plot(column + 1, row, (right + 1) * (255 - below) >> 8);
  plot(column, row + 1, (256 - right) * below >> 8);
  plot(column, row, (256 - right) * (255 - below) >> 8);
}

/// Narrows the steps from `first` to `last` to those at which start + step x k touches pixels from `low` to `high`.
void NarrowSteps(double start, double step, int low, int high, double& first, double& last) {
  const double atLow = (low - 1 - start) / step, atHigh = (high + 1 - start) / step;  // a step of 0 gives infinities
  if (step == 0 && (start < low - 1 || start > high + 1)) last = -1;
  if (step == 0) return;
  first = std::max(first, std::floor(std::min(atLow, atHigh)));
  last = std::min(last, std::ceil(std::max(atLow, atHigh)));
}

/// Soft points, one pixel apart. Most pixels are blended twice.
void DrawSoftLine(const Painter& painter, ZVector2DT<double> from, ZVector2DT<double> to) {
  if (from.x > to.x) std::swap(from, to);
  const double length = std::sqrt((to.x - from.x) * (to.x - from.x) + (to.y - from.y) * (to.y - from.y));
  if (!(length < 1e15)) return;  // not finite, or beyond what pixels can be told apart in
  ZVector2DT<double> step =
      length > 0 ? ZVector2DT<double>{(to.x - from.x) / length, (to.y - from.y) / length} : ZVector2DT<double>{1, 0};
  const bool upright = step.x < 0.001;  // then drawn from the upper end
  if (upright && from.y > to.y) {
    std::swap(from, to);
    step = {-step.x, -step.y};
  }

  double first = 0, last = std::ceil(length);
  const ZRect& clip = painter.GetClip();
  NarrowSteps(from.x, step.x, clip.left, clip.right, first, last);
  NarrowSteps(from.y, step.y, clip.top, clip.bottom, first, last);
  for (double k = first; k <= last; ++k) {
    const double x = from.x + step.x * k, y = from.y + step.y * k;
    if (upright ? y > to.y : x > to.x) break;
    DrawSoftPoint(painter, x, y);
  }
}

}  // namespace

void ZDrawer::LineTo(ZPoint point, ZColor color, ZColorOp op) {
  if (!GetSpanOps(op)) return;
  const Painter painter(*target, color, op);
  const ZPoint end = point + origin;
  if (painter && end != pen) DrawLine(painter, pen, end);
  pen = end;
}

void ZDrawer::LineToF(ZVector2DT<double> point, ZColor color, ZColorOp op) {
  if (!GetSpanOps(op)) return;
  const Painter painter(*target, color, op);
  const ZVector2DT<double> end = MoveF(point);
  if (painter && end != penF) DrawSoftLine(painter, penF, end);
  penF = end;
}

void ZDrawer::PolyLine(std::span<const ZPoint> points, ZColor color, ZColorOp op) {
  if (points.empty() || !GetSpanOps(op)) return;
  MoveTo(points[0]);
  for (const ZPoint point : points.subspan(1)) LineTo(point, color, op);
}

void ZDrawer::DottedLine(ZPoint from, ZPoint to, ZColor even, ZColor odd) {
  const Painter painters[] = {{*target, even, ZColorOp::Alphablend}, {*target, odd, ZColorOp::Alphablend}};
  WalkLine(from + origin, to + origin, target->GetClipRect(),
           [&](int64_t x, int64_t y, int) { painters[(x + y) & 1].Plot(x, y, 255); });
}
