/*
 * Copies, repeats and stretches pictures and colours masks. A rectangle is moved into the target's
 * coordinates, an axis for each direction maps target pixels to source pixels, and GetVisible cuts
 * both to the clip rectangle. What remains is painted row by row, straight from the source or
 * through a small buffer that DrawFetched has filled. AlignedBitBlt only computes a place and
 * leaves the painting to BitBlt or StretchBlt.
 */
#include "gfx/alpha_mask.h"
#include "gfx/drawer.h"
#include "gfx/sampling.h"
#include "gfx/span_ops.h"

namespace {

/// What the clip rectangle shows of the pixels that two axes reach.
template <class AxisX, class AxisY>
ZRect GetVisible(const ZBitmap& target, const AxisX& columns, const AxisY& rows) {
  const ZRect& clip = target.GetClipRect();
  // Limits are clamped in 64 bits before they are narrowed, so a far-off axis can't wrap around
  // into view. One that misses the clip rectangle comes out inverted: columns 120 to 150 against a
  // clip of 0 to 99 become 120 to 99, which is empty.
  const auto last = [](int64_t a, int b) { return static_cast<int>(std::clamp<int64_t>(a, INT32_MIN, b)); };
  const auto first = [](int64_t a, int b) { return static_cast<int>(std::clamp<int64_t>(a, b, INT32_MAX)); };
  return {first(columns.first, clip.left), first(rows.first, clip.top), last(columns.last, clip.right),
          last(rows.last, clip.bottom)};
}

/// Draws the pixels that fetch(to, count, x, y) gives for a piece of the target's row `y`, from column `x` on.
template <class Fetch>
void DrawFetched(ZBitmap& target, const ZRect& visible, uint8_t alpha, const SpanOps& ops, Fetch&& fetch) {
  std::array<ZColor, 256> pixels;
  for (int y = visible.top; y <= visible.bottom; ++y) {
    for (int x = visible.left; x <= visible.right; x += static_cast<int>(pixels.size())) {
      // A row of 600 pixels is fetched in pieces of 256, 256 and 88.
      const int count = std::min(visible.right - x + 1, static_cast<int>(pixels.size()));
      fetch(pixels.data(), count, x, y);
      ops.image(target.GetRow(y) + x, pixels.data(), count, alpha);
    }
  }
}

/// Draws what lies between the pixels of `image`. Alphablend shows them without loss: the stretched edges of a frame
/// match its unscaled corners.
template <class AxisX, class AxisY>
void DrawStretched(ZBitmap& target, const ZBitmap& image, const AxisX& columns, const AxisY& rows, uint8_t alpha,
                   ZColorOp op) {
  const SpanOps* ops = GetSpanOps(op);
  const ZRect visible = GetVisible(target, columns, rows);
  if (!ops || visible.IsEmpty()) return;
  // All rows share the same source columns, so these are computed once. Entry 0 belongs to
  // `visible.left`, which is why that is subtracted below.
  std::vector<float> places;
  for (int x = visible.left; x <= visible.right; ++x) places.push_back(static_cast<float>(columns.At(x)));
  if (op == ZColorOp::Alphablend) {
    LosslessSampler sampler(image, places);
    DrawFetched(target, visible, alpha, *ops, [&](ZColor* to, int count, int x, int y) {
      // Fetch is told only columns, so the row must be set before it, again for every piece of a
      // wide row.
      sampler.SetRow(static_cast<float>(rows.At(y)));
      sampler.Fetch(to, x - visible.left, count);
    });
  } else {
    DrawFetched(target, visible, alpha, *ops, [&](ZColor* to, int count, int x, int y) {
      for (int i = 0; i < count; ++i)
        to[i] = SampleBilinear(image, places[x - visible.left + i], static_cast<float>(rows.At(y)));
    });
  }
}

template <class Axis>
Axis Across(const ZRect& to, const ZBitmap& image, const ZRect& part) {
  return Axis(to.left, to.right, part.left, part.right, image.GetWidth());
}

template <class Axis>
Axis Down(const ZRect& to, const ZBitmap& image, const ZRect& part) {
  return Axis(to.top, to.bottom, part.top, part.bottom, image.GetHeight());
}

}  // namespace

void ZDrawer::BitBlt(const ZRect& to, const ZBitmap& image, ZPoint from, uint8_t alpha, ZColorOp op) {
  const SpanOps* ops = GetSpanOps(op);
  if (!ops) return;
  const ZRect moved = Move(to);
  const PlainAxis columns(moved.left, moved.right, from.x, image.GetWidth());
  const PlainAxis rows(moved.top, moved.bottom, from.y, image.GetHeight());
  const ZRect part = GetVisible(*target, columns, rows);
  if (part.IsEmpty()) return;
  for (int y = part.top; y <= part.bottom; ++y) {
    // One lookup serves the whole row, as a plain axis goes on by one source pixel for each target
    // pixel.
    const ZColor* source = image.GetRow(rows.At(y)) + columns.At(part.left);
    ZColor* pixels = target->GetRow(y) + part.left;
    if (op == ZColorOp::Copy)
      std::copy_n(source, part.Width(), pixels);
    else
      ops->image(pixels, source, part.Width(), alpha);
  }
}

void ZDrawer::PatBlt(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op) {
  const auto columns = Across<RepeatedAxis>(Move(to), image, part);
  const auto rows = Down<RepeatedAxis>(Move(to), image, part);
  const SpanOps* ops = GetSpanOps(op);
  if (!ops) return;
  DrawFetched(*target, GetVisible(*target, columns, rows), alpha, *ops, [&](ZColor* to, int count, int x, int y) {
    const ZColor* tile = image.GetRow(rows.At(y)) + columns.start;
    // The place within the tile is looked up once per piece and then counted on. With a start of
    // 10, a period of 4 and At(x) = 12, the pixels come from columns 12, 13, 10, 11.
    int column = columns.At(x) - columns.start;
    for (int i = 0; i < count; ++i) {
      to[i] = tile[column];
      if (++column == columns.period) column = 0;
    }
  });
}

void ZDrawer::StretchBlt(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op) {
  DrawStretched(*target, image, Across<StretchedAxis>(Move(to), image, part),
                Down<StretchedAxis>(Move(to), image, part), alpha, op);
}

void ZDrawer::StretchBltH(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op) {
  DrawStretched(*target, image, Across<StretchedAxis>(Move(to), image, part), Down<RepeatedAxis>(Move(to), image, part),
                alpha, op);
}

void ZDrawer::StretchBltV(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t alpha, ZColorOp op) {
  DrawStretched(*target, image, Across<RepeatedAxis>(Move(to), image, part), Down<StretchedAxis>(Move(to), image, part),
                alpha, op);
}

void ZDrawer::AlignedBitBlt(const ZRect& to, const ZBitmap& image, const ZRect& part, uint8_t flags, uint8_t alpha,
                            ZColorOp op) {
  // All sizes here are one less than the number of pixels.
  const int64_t partWidth = part.right - part.left, partHeight = part.bottom - part.top;
  const int64_t placeWidth = to.right - to.left, placeHeight = to.bottom - to.top;
  // Also keeps the divisions below from dividing by 0.
  if (partWidth < 1 || partHeight < 1 || placeWidth < 1 || placeHeight < 1) return;

  int64_t width = partWidth, height = partHeight;
  if (width > placeWidth || height > placeHeight) {
    // Cross-multiplied, the proportions are compared without rounding; `tall` means that the
    // height limits the size. A part of 200 x 100 in a place of 100 x 100 compares 20000 with
    // 10000, so the width becomes 100 and the height 100 * 100 / 200 = 50.
    const bool tall = placeHeight * partWidth < placeWidth * partHeight;
    width = tall ? placeHeight * partWidth / partHeight : placeWidth;
    height = tall ? placeHeight : placeWidth * partHeight / partWidth;
  }
  // Returns where the picture begins and may change `size`, so both calls must precede the use of
  // `width` and `height` below. Stretching wins over alignment, and the first side over the last.
  // A size of 50 in a place of 100 begins at 25 when centered.
  const auto align = [flags](int first, int64_t place, int64_t& size, int atFirst, int atLast, int stretch) {
    if (flags & stretch) size = place;
    if (flags & (stretch | atFirst)) return first;
    return first + static_cast<int>(flags & atLast ? place - size : (place - size) / 2);
  };
  const int x = align(to.left, placeWidth, width, ZImageFlags::Left, ZImageFlags::Right, ZImageFlags::StretchWidth);
  const int y = align(to.top, placeHeight, height, ZImageFlags::Top, ZImageFlags::Bottom, ZImageFlags::StretchHeight);
  const ZRect place = {x, y, x + static_cast<int>(width), y + static_cast<int>(height)};
  // `place` is still in this drawer's coordinates, because both methods add the origin themselves.
  if (width == partWidth && height == partHeight)
    BitBlt(place, image, {part.left, part.top}, alpha, op);
  else
    StretchBlt(place, image, part, alpha, op);
}

void ZDrawer::AlphaMask(const ZRect& to, const ZAlphaMask& mask, ZPoint from, ZColor color, ZColorOp op) {
  const SpanOps* ops = GetSpanOps(op);
  if (!ops) return;
  const ZRect moved = Move(to);
  const PlainAxis columns(moved.left, moved.right, from.x, mask.GetWidth());
  const PlainAxis rows(moved.top, moved.bottom, from.y, mask.GetHeight());
  const ZRect part = GetVisible(*target, columns, rows);
  if (part.IsEmpty()) return;
  for (int y = part.top; y <= part.bottom; ++y)
    ops->cover(target->GetRow(y) + part.left, mask.GetRow(rows.At(y)) + columns.At(part.left), part.Width(), color);
}
