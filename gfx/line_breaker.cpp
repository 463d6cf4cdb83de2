/*
 * Cuts a sequence of characters and objects into lines, then gives each line its place in a
 * rectangle. BreakLine feeds a LineBuilder until the width is used up and goes back to the last
 * break if there was one; GetSingleLine stops at a line feed alone. The constructor goes on from
 * the elements consumed, sums the heights, and works out x, y and the justifying space that
 * DrawText later spends.
 */
#include "gfx/line_breaker.h"

#include <algorithm>
#include <optional>

namespace {

// Objects have a code of -1, so a line doesn't break at them.
bool IsBreak(int code) {
  return code >= 0 && code <= ' ';
}
bool IsBlank(int code) {
  return code == ' ' || code == '\t';
}

/// Takes elements into a line, which may be cut back to the last place where it can break.
class LineBuilder {
 public:
  explicit LineBuilder(int first) { line.first = first; }

  /// The height counts also for what doesn't fit, and for line feeds.
  void Touch(const ZTextElement& element) {
    line.height = std::max(line.height, element.lineHeight);
    if (element.code < 0) return;
    ascent = std::max(ascent, element.ascent);
    hasCharacters |= element.lineHeight > 0;
  }

  void Take(const ZTextElement& element) {
    line.width += element.width;
    line.blanks += IsBlank(element.code);
    // Equal while elements are taken; a break moves `consumed` ahead.
    line.drawn = ++line.consumed;
  }

  int GetWidth() const { return line.width; }
  int Count() const { return line.consumed; }

  ZTextLine Finish() const {
    ZTextLine result = line;
    result.ascent = hasCharacters ? ascent : line.height - 1;  // objects stand on the bottom
    return result;
  }

 private:
  ZTextLine line;
  int ascent = 0;
  bool hasCharacters = false;
};

/// The line that begins with element `first`, not yet placed.
ZTextLine BreakLine(ZTextElements& text, int first, int64_t availableWidth) {
  LineBuilder line(first);
  // The line as it was before the latest break. In "ab cd" with room for four characters, 'd'
  // doesn't fit, so the line shows 2 elements, consumes 3, and the next begins at 'c'.
  std::optional<ZTextLine> atBreak;
  const auto endAtBreak = [&](bool hardEnd) {
    ZTextLine result = atBreak ? *atBreak : line.Finish();
    result.hardEnd = hardEnd;
    return result;
  };
  for (const int count = text.Count(); first + line.Count() < count;) {
    const ZTextElement element = text.At(first + line.Count());
    // Before the copy is made, so that a line holding just a line feed has a height. Objects count
    // once they fit.
    if (element.code >= 0) line.Touch(element);
    if (IsBreak(element.code)) {
      atBreak = line.Finish();
      ++atBreak->consumed;
      if (element.code == '\n') return endAtBreak(true);
    }
    // A blank that doesn't fit ends the line at itself and is consumed, so it doesn't begin the
    // next.
    if (int64_t{line.GetWidth()} + element.width > availableWidth) return endAtBreak(false);
    line.Touch(element);
    line.Take(element);
  }
  ZTextLine result = line.Finish();
  result.hardEnd = true;
  return result;
}

/// All up to the first line feed, however wide.
ZTextLine GetSingleLine(ZTextElements& text) {
  LineBuilder line(0);
  ZTextElement element;
  const int count = text.Count();
  while (line.Count() < count) {
    element = text.At(line.Count());
    line.Touch(element);
    if (element.code == '\n') break;
    line.Take(element);
  }
  ZTextLine result = line.Finish();
  if (result.drawn > 0 && element.code > 0 && element.code != '\n' && IsBreak(element.code)) {
    --result.drawn;  // a blank at the end counts only in the width
    result.blanks -= IsBlank(element.code);
  }
  result.consumed = result.drawn;
  result.hardEnd = true;
  return result;
}

}  // namespace

int ZTextLine::TakeBlankSpace() {
  if (blanks == 0) return 0;
  // Dividing what is left by the blanks left spends it all: 7 over 3 blanks gives 2, 2 and 3.
  const int space = remainder / blanks--;
  remainder -= space;
  return space;
}

ZTextLayout::ZTextLayout(ZTextElements& text, const ZRect& rect, uint8_t flags) {
  // Both edges are included. 64 bits keep far-apart edges from overflowing.
  const int64_t width = int64_t{rect.right} - rect.left + 1, height = int64_t{rect.bottom} - rect.top + 1;
  if (flags & ZTextFlags::SingleLine) {
    lines.push_back(GetSingleLine(text));
  } else {
    for (int first = 0;; first += lines.back().consumed) {
      const ZTextLine line = BreakLine(text, first, width);
      // The text is at its end, or not one element fits; going on would never finish.
      if (line.consumed == 0) break;
      lines.push_back(line);
    }
  }
  for (const ZTextLine& line : lines) {
    widestLine = std::max(widestLine, line.width);
    totalHeight += line.height;
  }

  int64_t y = 0;
  if (flags & ZTextFlags::Middle)
    y = (height - totalHeight) / 2;
  else if (flags & ZTextFlags::Bottom)
    y = height - totalHeight;
  y = rect.top + std::max<int64_t>(y, 0);
  for (ZTextLine& line : lines) {
    const int64_t free = width - line.width;
    int64_t x = rect.left;
    // Justify has the bits of Center and Right, so it also serves as their mask.
    const int alignment = flags & ZTextFlags::Justify;
    // Half of the free space, rounded up: 5 gives 3. For a line too wide it is negative, and the
    // line sticks out on both sides.
    if (alignment == ZTextFlags::Center) x += (free + 1) >> 1;
    if (alignment == ZTextFlags::Right) x += free;
    if (alignment == ZTextFlags::Justify && !line.hardEnd && &line != &lines.back()) {
      const int gaps = line.consumed - 1;
      // With 23 pixels free and 10 gaps, each step is 2 and 3 remain for the blanks.
      line.step = gaps > 0 ? static_cast<int>(free / gaps) : 0;
      line.remainder = static_cast<int>(free - int64_t{gaps} * line.step);
    }
    line.x = static_cast<int>(x);
    line.y = static_cast<int>(y);
    y += line.height;
  }
}

int GetWidestWord(ZTextElements& text) {
  int widest = 0, word = 0;
  for (int i = 0, count = text.Count(); i < count; ++i) {
    const ZTextElement element = text.At(i);
    // Objects add to the word they stand in, as BreakLine doesn't break at them.
    word = IsBreak(element.code) ? 0 : word + element.width;
    widest = std::max(widest, word);
  }
  return widest;
}
