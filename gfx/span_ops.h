#pragma once

#include "core/values/color.h"
#include "gfx/drawing_enums.h"

/// What a colour operation does to a row of pixels. All shapes, lines, pictures and texts are drawn with these three.
struct SpanOps {
  /// Lets `color` act on every pixel with the same weight, 0 to 255.
  void (*fill)(ZColor* to, int count, ZColor color, int weight);
  /// The same with a coverage for each pixel, as glyphs have them. A pixel without coverage stays as it is.
  void (*cover)(ZColor* to, const uint8_t* coverage, int count, ZColor color);
  /// Lets each pixel of `from` act on the one below it. `from` and `to` don't overlap.
  void (*image)(ZColor* to, const ZColor* from, int count, int drawingAlpha);
};

/// Null for None and for numbers that name no operation: these draw nothing.
const SpanOps* GetSpanOps(ZColorOp op);

/// How strongly a colour or a pixel acts: its alpha, held back by a coverage or by a drawing alpha.
constexpr int GetWeight(int alpha, int coverage) {
  return (alpha + 1) * coverage >> 8;
}

/// The colour with its alpha reduced to `weight` 256ths.
constexpr ZColor Faded(ZColor color, int weight) {
  color.alpha = static_cast<uint8_t>(GetWeight(color.alpha, weight));
  return color;
}
