#pragma once

#include <cstdint>
#include <vector>

#include "core/base/geometry.h"

/// Where a text stands in its rectangle. The values add up; 24, a single line in the middle, is the usual one.
struct ZTextFlags {
  enum Values : uint8_t {
    Left = 0,
    Center = 1,
    Right = 2,
    Justify = 3,
    Top = 0,
    Bottom = 4,
    Middle = 8,
    SingleLine = 16
  };
};

/// One character of a text, or an object that stands in it.
struct ZTextElement {
  int code = -1;  // -1: an object
  int width = 0, lineHeight = 0, ascent = 0;
  float offset = 0;  // from the whole pixel where it begins to its true place, at most half a pixel
};

/// A text to be broken into lines: plain, or of several fonts.
struct ZTextElements {
  virtual ~ZTextElements() = default;
  virtual int Count() = 0;
  virtual ZTextElement At(int index) = 0;
};

/// A line and its place. Its characters stand on one baseline, `ascent` below `y`.
struct ZTextLine {
  int first = 0;     // element
  int drawn = 0;     // elements that it shows
  int consumed = 0;  // those and the break behind them
  int blanks = 0;    // blanks and tabs among the drawn
  int x = 0, y = 0, width = 0, height = 0, ascent = -1;
  // A justified line leaves `step` more pixels after every element, and spreads `remainder` over its blanks.
  int step = 0, remainder = 0;
  bool hardEnd = false;  // ends with a line feed or with the text

  /// What the next blank is wider by.
  int TakeBlankSpace();
};

/// Breaks a text into lines and places them in a rectangle by ZTextFlags. Lines break at blanks and control characters,
/// words that are too long where they no longer fit. A place too narrow for one character ends the text there. What is
/// too high begins at the top and runs out of the bottom.
struct ZTextLayout {
  ZTextLayout(ZTextElements& text, const ZRect& rect, uint8_t flags);

  std::vector<ZTextLine> lines;
  int widestLine = 0, totalHeight = 0;
};

/// Room for this keeps all words whole.
int GetWidestWord(ZTextElements& text);
