/*
 * Allocates, fills, flips and swaps the pixels of a bitmap and extracts their alphas. Create sets
 * size and clip rectangle only once the pixels exist, so a failed allocation leaves the empty
 * state that Clear made.
 */
#include "gfx/bitmap.h"

#include <algorithm>
#include <new>

#include "core/base/exception.h"
#include "gfx/alpha_mask.h"

void ZBitmap::Create(ZPoint newSize) {
  if (newSize == size) return;
  Clear();
  if (newSize.x < 1 || newSize.y < 1) return;
  const int64_t count = int64_t{newSize.x} * newSize.y;
  try {
    if (count > INT32_MAX) throw std::bad_alloc();
    pixels.resize(static_cast<size_t>(count));
  } catch (const std::bad_alloc&) {
    throw ZException(Translate("Out of memory."));
  }
  size = newSize;
  clip = GetBounds();
}

void ZBitmap::Fill(ZColor color) {
  std::fill(pixels.begin(), pixels.end(), color);
}

void ZBitmap::FlipVertical() {
  // The middle row of an odd height stays where it is.
  for (int top = 0, bottom = size.y - 1; top < bottom; ++top, --bottom)
    std::swap_ranges(GetRow(top), GetRow(top) + size.x, GetRow(bottom));
}

ZAlphaMask ZBitmap::ToAlphaMask() const {
  ZAlphaMask mask(size.x, size.y);
  // One pass does for all rows, as both classes store them without gaps.
  std::transform(pixels.begin(), pixels.end(), mask.GetRow(0), [](ZColor color) { return color.alpha; });
  return mask;
}

void ZBitmap::Swap(ZBitmap& other) noexcept {
  std::swap(size, other.size);
  std::swap(clip, other.clip);
  pixels.swap(other.pixels);
}
