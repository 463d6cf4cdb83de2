#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "gfx/bitmap.h"

/// How the columns (or rows) of an unscaled picture fall on those of the target: `from` on the first.
struct PlainAxis {
  PlainAxis(int toFirst, int toLast, int from, int sourceSize)
      : start(std::max(from, 0)),
        first(int64_t{toFirst} - from + start),
        last(std::min<int64_t>(toLast, first - start + sourceSize - 1)) {}
  int At(int i) const { return static_cast<int>(i - first) + start; }

  int start;
  int64_t first, last;  // of the target; empty when last < first
};

/// How the columns (or rows) of a stretched picture fall on those of the target: corner on corner, linear in between.
/// What would lie outside the source is left out.
struct StretchedAxis {
  /// `sourceSize` is that of the whole source.
  StretchedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize);
  /// The place in the source, in pixels.
  float At(int i) const { return static_cast<float>(i - first) * step + start; }

  int64_t first, last;
  float start, step;
};

/// The same for a part of a picture that repeats, unscaled.
struct RepeatedAxis {
  RepeatedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize);
  int At(int i) const { return static_cast<int>((i - first) % period) + start; }

  int64_t first, last;
  int start, period;
};

/// A point between four pixels. Each of its two steps rounds down: 255 becomes 253, also exactly on a pixel.
ZColor SampleBilinear(const ZBitmap& image, float x, float y);

/// Stretches without loss: to the nearest, and what is transparent gives no colour. It mixes two rows of the source,
/// then takes the pixels of the target from between the columns of that.
class LosslessSampler {
 public:
  /// `columns` are places in the source.
  LosslessSampler(const ZBitmap& image, const std::vector<float>& columns);
  /// The row that Fetch takes pixels from, a place in the source.
  void SetRow(float y);
  /// `count` pixels, from those for columns[first] on.
  void Fetch(ZColor* to, int first, int count) const;

 private:
  using Channels = std::array<float, 4>;  // blue, green and red, each times alpha, and alpha
  struct Column {
    int before, behind;
    float part;
  };

  const ZBitmap& image;
  std::vector<Column> columns;
  std::vector<Channels> mixed;
  int firstMixed = 0;  // column of the source
  float row = -1;
};
