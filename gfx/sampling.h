#pragma once

#include "gfx/bitmap.h"

/// How the columns (or rows) of a stretched picture fall on those of the target: corner on corner, linear in between.
/// What would lie outside the source is left out.
struct StretchedAxis {
  /// `sourceSize` is that of the whole source.
  StretchedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize);
  /// The place in the source, in pixels.
  float At(int i) const { return static_cast<float>(i - first) * step + start; }

  int64_t first, last;  // of the target; empty when last < first
  float start, step;
};

/// The same for a part of a picture that repeats, unscaled.
struct RepeatedAxis {
  RepeatedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize);
  int At(int i) const { return start + (i - static_cast<int>(first)) % period; }

  int64_t first, last;
  int start, period;
};

/// A point between four pixels. Each of its two steps rounds down: 255 becomes 253, also exactly on a pixel.
ZColor SampleBilinear(const ZBitmap& image, float x, float y);
/// The same without loss: to the nearest, and what is transparent gives no colour.
ZColor SampleExactly(const ZBitmap& image, float x, float y);
