// Soft outlines are walked from both ends of a quarter circle towards its diagonal. In every column (and, mirrored, in
// every row) the circle passes between two pixels, which share the coverage by their distance from it. All corners are
// drawn at once, so they mirror each other exactly.

#include <cmath>
#include <numbers>

#include "gfx/alpha_mask.h"
#include "gfx/drawer.h"
#include "gfx/painter.h"

namespace {

/// The outline of a rectangle with rounded corners. With a radius of 0 the four corner pixels are painted twice.
void DrawRoundOutline(const Painter& painter, const ZRect& rect, int64_t radius) {
  const int64_t left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
  // Afterwards innerLeft can't lie beyond innerRight, nor innerTop below innerBottom. A rectangle
  // from 0 to 9 across and 0 to 5 down holds a radius of 4 to 2.
  radius = std::min({radius, (right - left) / 2, (bottom - top) / 2});
  const int64_t innerLeft = left + radius, innerRight = right - radius;
  const int64_t innerTop = top + radius, innerBottom = bottom - radius;

  // The straight sides stop one pixel short of innerRight and innerBottom, and the four plots
  // close them. In a circle these runs are empty, and the plots alone set the outermost pixels,
  // once each.
  painter.Row(innerLeft, innerRight - 1, top);
  painter.Row(innerLeft, innerRight - 1, bottom);
  painter.Column(left, innerTop, innerBottom - 1);
  painter.Column(right, innerTop, innerBottom - 1);
  painter.Plot(innerRight, bottom, 255);
  painter.Plot(innerRight, top, 255);
  painter.Plot(right, innerBottom, 255);
  painter.Plot(left, innerBottom, 255);
  // The walk would begin with the root of -1.
  if (radius == 0) return;

  const auto plotCorners = [&](int64_t x, int64_t y, int coverage) {
    painter.Plot(innerRight + x, innerBottom + y, coverage);
    painter.Plot(innerRight + x, innerTop - y, coverage);
    painter.Plot(innerLeft - x, innerBottom + y, coverage);
    painter.Plot(innerLeft - x, innerTop - y, coverage);
  };
  // Offset 0 belongs to the straight sides, so the walk begins at 1. With radius 5, i = 1 gives a
  // distance of 4.90 and an outer pixel of 5 with coverage 229; pixel 4 gets the other 26. At i =
  // 3 the distance is exactly 4, so pixel 5 gets 0 and pixel 4 all 255.
  for (int64_t i = 1;; ++i) {
    const float distance = std::sqrt(static_cast<float>(radius * radius - i * i));
    const auto outer = static_cast<int64_t>(distance + 1.0f);
    const float beyond = std::abs(static_cast<float>(outer) - distance);
    const auto coverage = static_cast<uint8_t>(static_cast<int>(255.0f - beyond * 255.0f));
    const bool atDiagonal = outer <= i + 1;
    plotCorners(i, outer, coverage);
    if (outer > i) {
      plotCorners(outer, i, coverage);
      if (coverage < 255) {
        plotCorners(i, outer - 1, 255 - coverage);
        // At the diagonal this pixel is (i, i), its own mirror image, and would be painted twice.
        if (!atDiagonal) plotCorners(outer - 1, i, 255 - coverage);
      }
    }
    if (atDiagonal) return;
  }
}

/// A row of a filled round shape, `dy` below the centres of its corners. It reaches `reach` pixels beyond the centres
/// at `left` and `right`. The rows at the top and at the bottom of the shape are soft all along, others at their ends.
void FillRoundRow(const Painter& painter, int64_t left, int64_t right, int64_t y, int64_t radius, int64_t dy,
                  int64_t reach) {
  const auto plot = [&](int64_t center, int64_t dx) {
    // Full up to the radius, then fading out over one pixel. For radius 5, dx = 3 and dy = 5 the
    // distance is 5.83, which leaves 0.17 and a coverage of 43.
    const float inside = static_cast<float>(radius) - std::sqrt(static_cast<float>(dx * dx + dy * dy)) + 1.0f;
    painter.Plot(center + dx, y, static_cast<int>(std::clamp(inside, 0.0f, 1.0f) * 255.0f));
  };
  if (std::abs(dy) == radius) {
    for (int64_t dx = -reach; dx < 0; ++dx) plot(left, dx);
    painter.Row(left, right - 1, y);
    // Begins at 0 because the straight part stops before `right`; in a disc, where both centres
    // are the same, the middle pixel is thus painted once.
    for (int64_t dx = 0; dx <= reach; ++dx) plot(right, dx);
  } else {
    plot(left, -reach);
    painter.Row(left - reach + 1, right + reach - 1, y);
    plot(right, reach);
  }
}

void FillRound(const Painter& painter, const ZRect& rect, int64_t radius) {
  const int64_t left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
  radius = std::min({radius, (right - left) / 2, (bottom - top) / 2});
  // Without a radius no row is round, so the plain rows must include `bottom`.
  const int64_t innerTop = top + radius, innerBottom = radius ? bottom - radius : bottom + 1;
  const ZRect& clip = painter.GetClip();
  for (int64_t y = std::max<int64_t>(top, clip.top); y <= std::min<int64_t>(bottom, clip.bottom); ++y) {
    if (y >= innerTop && y < innerBottom) {
      painter.Row(left, right, y);
      continue;
    }
    const int64_t dy = y < innerTop ? y - innerTop : y - innerBottom;
    // Taken at the row's edge nearer to the centre, where the circle is wider. In the outermost
    // row of radius 5 that is 4.5, the width is sqrt(25 - 20.25) = 2.18, and the reach 3.
    const float height = static_cast<float>(std::abs(dy)) - 0.5f;
    const float width = std::sqrt(static_cast<float>(radius * radius) - height * height);
    FillRoundRow(painter, left + radius, right - radius, y, radius, dy, static_cast<int64_t>(width + 0.99f));
  }
}

/// Its rows are a little wider than those of a rounded rectangle.
void FillDisc(const Painter& painter, int64_t x, int64_t y, int64_t radius) {
  const ZRect& clip = painter.GetClip();
  const int64_t last = std::min(radius, clip.bottom - y);
  for (int64_t dy = std::max(-radius, clip.top - y); dy <= last; ++dy) {
    const double height = static_cast<double>(std::abs(dy)) - 0.5;
    // The squares are subtracted as doubles, since a float holds every whole number only up to
    // 16777216, the square of 4096.
    const float width = std::sqrt(static_cast<float>(static_cast<double>(radius * radius) - height * height));
    FillRoundRow(painter, x, x, y + dy, radius, dy, static_cast<int64_t>(width + 0.5f));
  }
}

}  // namespace

void ZDrawer::Rectangle(const ZRect& rect, ZColor color, ZColorOp op) {
  if (op == ZColorOp::Copy || (op == ZColorOp::Alphablend && color.alpha >= 240)) {
    op = ZColorOp::Copy;
    color.alpha = 255;
  }
  const Painter painter(*target, color, op);
  if (!painter) return;
  const ZRect moved = Move(rect);
  // The braces matter: for a list, minmax returns values, while for two arguments it would return
  // references to temporaries that end with this line.
  const auto [left, right] = std::minmax({int64_t{moved.left}, int64_t{moved.right}});
  const auto [top, bottom] = std::minmax({int64_t{moved.top}, int64_t{moved.bottom}});
  painter.Row(left, right, top);
  if (bottom != top) painter.Row(left, right, bottom);
  // The columns leave out the corners that the rows have painted, so a translucent outline stays
  // even.
  painter.Column(left, top + 1, bottom - 1);
  if (right != left) painter.Column(right, top + 1, bottom - 1);
}

void ZDrawer::FillRectangle(const ZRect& rect, ZColor color, ZColorOp op) {
  if (op == ZColorOp::Alphablend && color.alpha == 255) op = ZColorOp::Copy;  // exact
  const Painter painter(*target, color, op);
  if (!painter) return;
  const ZRect part = Move(rect).Intersect(painter.GetClip());
  for (int y = part.top; y <= part.bottom; ++y) painter.Row(part.left, part.right, y);
}

void ZDrawer::FillRectangleGradient(const ZRect& rect, ZColor first, ZColor last, int direction, ZColorOp op) {
  if (rect.IsEmpty()) return;
  const bool across = direction == 1;
  const int64_t start = across ? rect.left : rect.top, end = across ? rect.right : rect.bottom;
  const ZRect visible = rect.Intersect(GetClipRect());
  const int visibleEnd = across ? visible.right : visible.bottom;
  for (int i = across ? visible.left : visible.top; i <= visibleEnd; ++i) {
    // Counted from the start of the whole rectangle, so a partial repaint gives the same colours.
    // From 0 to 99, strip 50 has weight 50 * 255 / 99 = 128 and strip 99 has 255. A single strip
    // has weight 0.
    const auto weight = static_cast<int>((i - start) * 255 / std::max<int64_t>(end - start, 1));
    FillRectangle(across ? ZRect{i, rect.top, i, rect.bottom} : ZRect{rect.left, i, rect.right, i},
                  Mix(first, last, weight), op);
  }
}

void ZDrawer::RoundRectangle(const ZRect& rect, int radius, ZColor color, ZColorOp op) {
  const Painter painter(*target, color, op);
  // DrawRoundOutline walks its whole arc whatever the clip rectangle holds, so shapes out of view
  // are dropped first.
  if (painter && radius >= 0 && !rect.IsEmpty() && !Move(rect).Intersect(painter.GetClip()).IsEmpty())
    DrawRoundOutline(painter, Move(rect), radius);
}

void ZDrawer::FillRoundRectangle(const ZRect& rect, int radius, ZColor color, ZColorOp op) {
  const Painter painter(*target, color, op);
  if (painter && radius >= 0 && !rect.IsEmpty()) FillRound(painter, Move(rect), radius);
}

void ZDrawer::Circle(ZPoint center, int radius, ZColor color, ZColorOp op) {
  RoundRectangle({center.x - radius, center.y - radius, center.x + radius, center.y + radius}, radius, color, op);
}

void ZDrawer::FillCircle(ZPoint center, int radius, ZColor color, ZColorOp op) {
  const Painter painter(*target, color, op);
  // Radius 0 is kept out, as FillDisc would take the root of -0.25.
  if (painter && radius > 0) FillDisc(painter, center.x + origin.x, center.y + origin.y, radius);
}

void ZDrawer::Arc(ZVector2DT<double> center, double radius, double width, double from, double to, ZColor color,
                  ZColorOp op) {
  using std::numbers::pi;
  // Written so that a NaN is turned away too.
  if (!(radius > 0 && width > 0 && to >= from)) return;
  const auto pointAt = [&](double angle) {
    return ZVector2DT<double>{center.x - radius * std::sin(angle), center.y + radius * std::cos(angle)};
  };
  const ZVector2DT<double> first = pointAt(from), last = pointAt(to);
  const double reach = radius + width / 2 + 1;
  const ZPoint corner{static_cast<int>(std::floor(center.x - reach)), static_cast<int>(std::floor(center.y - reach))};
  const int side = static_cast<int>(std::ceil(2 * reach)) + 1;
  ZAlphaMask mask(side, side);
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const double right = corner.x + x - center.x, down = corner.y + y - center.y;
      double distance = std::abs(std::hypot(right, down) - radius);
      // Pixels passed over are not written, so the mask must start out as zeros. The end points
      // lie on the ring's centre line and can't be nearer than it, so no coverage is lost.
      if (distance > width / 2 + 1) continue;
      const double angle = std::atan2(-right, down);
      // Brings the angle past `from` into one turn, across the jump of atan2 at pi: from = 3 and
      // angle = -3 give -6 + 6.28 = 0.28.
      const double behindStart = angle - from - 2 * pi * std::floor((angle - from) / (2 * pi));
      if (behindStart > to - from) {
        const auto distanceTo = [&](ZVector2DT<double> end) {
          return std::hypot(corner.x + x - end.x, corner.y + y - end.y);
        };
        // Beyond the sweep the nearer end point counts, which rounds the ends.
        distance = std::min(distanceTo(first), distanceTo(last));
      }
      // With a width of 4, a distance up to 1.5 gives 255, 2 gives 128, and 2.5 gives 0.
      mask.GetRow(y)[x] = static_cast<uint8_t>(std::lround(255 * std::clamp(width / 2 + 0.5 - distance, 0.0, 1.0)));
    }
  }
  // The mask gathers the whole arc first, so no pixel is blended twice.
  AlphaMask(ZRect::FromSize(corner, mask.GetSize()), mask, {0, 0}, color, op);
}
