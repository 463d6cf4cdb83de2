// A row of a polygon belongs to the sides that come into it from above and to those that go on below it; at a corner
// these differ. Each of the two sets is paired by winding and gives runs of pixels; the row is all of them together.

#include "gfx/drawer.h"
#include "gfx/painter.h"

namespace {

/// A side of the polygon, from its upper end down. Level sides bound no row.
struct Side {
  int64_t top, bottom, topX, bottomX;
  int direction;  // 1 when the outline runs downwards here, else -1

  int64_t GetX(int64_t y) const { return (bottomX - topX) * (y - top) / (bottom - top) + topX; }
};

std::vector<Side> GetSides(std::span<const ZPoint> points) {
  std::vector<Side> sides;
  ZPoint from = points.back();
  for (const ZPoint to : points) {
    if (from.y < to.y) sides.push_back({from.y, to.y, from.x, to.x, 1});
    if (from.y > to.y) sides.push_back({to.y, from.y, to.x, from.x, -1});
    from = to;
  }
  std::sort(sides.begin(), sides.end(), [](const Side& a, const Side& b) { return a.top < b.top; });
  return sides;
}

struct Crossing {
  int64_t x;
  int direction;
};
struct Run {
  int64_t left, right;
};

/// Appends a run for every stretch that the outline winds around.
void AddRuns(std::vector<Crossing>& crossings, std::vector<Run>& runs) {
  std::sort(crossings.begin(), crossings.end(), [](const Crossing& a, const Crossing& b) { return a.x < b.x; });
  int winding = 0;
  for (const Crossing& crossing : crossings) {
    if (winding == 0) runs.push_back({crossing.x, crossing.x});
    winding += crossing.direction;
    runs.back().right = crossing.x;
  }
}

}  // namespace

void ZDrawer::FillPolygon(std::span<const ZPoint> points, ZColor color, ZColorOp op) {
  const Painter painter(*target, color, op);
  if (!painter || points.empty()) return;
  const std::vector<Side> sides = GetSides(points);
  if (sides.empty()) return;

  const ZRect& clip = painter.GetClip();
  std::vector<Side> active;
  std::vector<Crossing> above, below;
  std::vector<Run> runs;
  auto next = sides.begin();
  const int64_t firstRow = std::max(sides.front().top, int64_t{clip.top} - origin.y);
  for (int64_t y = firstRow; y <= int64_t{clip.bottom} - origin.y; ++y) {
    for (; next != sides.end() && next->top <= y; ++next) active.push_back(*next);
    std::erase_if(active, [y](const Side& side) { return side.bottom < y; });
    if (active.empty() && next == sides.end()) return;

    above.clear();
    below.clear();
    runs.clear();
    for (const Side& side : active) {
      const Crossing crossing{side.GetX(y), side.direction};
      if (side.top < y) above.push_back(crossing);
      if (side.bottom > y) below.push_back(crossing);
    }
    AddRuns(above, runs);
    AddRuns(below, runs);
    std::sort(runs.begin(), runs.end(), [](const Run& a, const Run& b) { return a.left < b.left; });
    int64_t done = INT64_MIN;  // each pixel is painted once
    for (const Run& run : runs) {
      painter.Row(std::max(run.left, done) + origin.x, run.right + origin.x, y + origin.y);
      done = std::max(done, run.right + 1);
    }
  }
}
