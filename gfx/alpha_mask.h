#pragma once

#include <cstdint>
#include <vector>

#include "core/base/geometry.h"

/// How far each pixel of a shape is covered, 0 to 255: a glyph, or an icon that takes its colour when it is drawn.
class ZAlphaMask {
 public:
  ZAlphaMask() = default;
  /// Covers nothing. Width and height are 0 or more.
  ZAlphaMask(int width, int height) : width(width), coverage(static_cast<size_t>(width) * height) {}

  int GetWidth() const { return IsEmpty() ? 0 : width; }
  int GetHeight() const { return IsEmpty() ? 0 : static_cast<int>(coverage.size() / width); }
  ZPoint GetSize() const { return {GetWidth(), GetHeight()}; }
  bool IsEmpty() const { return coverage.empty(); }

  uint8_t* GetRow(int y) { return coverage.data() + static_cast<size_t>(y) * width; }
  const uint8_t* GetRow(int y) const { return coverage.data() + static_cast<size_t>(y) * width; }

 private:
  int width = 0;
  std::vector<uint8_t> coverage;
};
