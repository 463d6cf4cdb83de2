/*
 * Measures text by trial layouts. ZPlainText turns characters into elements of whole-pixel width
 * on demand and keeps them. ZTextLayout and GetWidestWord read them, so a search over several
 * widths places each character just once.
 */
#include "gfx/text_layout.h"

#include <cmath>

#include "core/text/code_points.h"
#include "gfx/font.h"

namespace {

constexpr ZRect Unbounded = {0, 0, 0x7FFFFFFD, 0x7FFFFFFD};

}  // namespace

// Letters of 3.4 pixels start at 0, 3.4 and 6.8 and get the widths 3, 4 and 3. The last field is
// the letter's offset from its whole pixel: 0, 0.4 and -0.2.
ZTextElement ZTextPen::Place(ZFont& font, int code, char32_t character) {
  const double start = position, whole = std::round(start);
  if (IsDrawn(character)) position += font.GetAdvance(character);
  return {code, static_cast<int>(std::round(position) - whole), font.GetLineHeight(), font.GetAscent(),
          static_cast<float>(start - whole)};
}

ZTextElement ZPlainText::At(int index) {
  // A place depends on all letters before it, so gaps are filled in order.
  for (int i = static_cast<int>(elements.size()); i <= index; ++i)
    elements.push_back(pen.Place(font, text[i], GetCodePointAt(text, i)));
  return elements[index];
}

ZPoint MeasureText(ZFont& font, const ZString& text) {
  ZPlainText elements(font, text);
  const ZTextLayout layout(elements, Unbounded, 0);
  return {layout.widestLine, layout.totalHeight};
}

int GetTextMinWidth(ZFont& font, const ZString& text, uint8_t flags) {
  ZPlainText elements(font, text);
  if (flags & ZTextFlags::SingleLine) return ZTextLayout(elements, Unbounded, flags).widestLine;
  return GetWidestWord(elements);
}

int GetTextBalancedWidth(ZFont& font, const ZString& text, int height, uint8_t flags) {
  ZPlainText elements(font, text);
  const int widest = ZTextLayout(elements, Unbounded, flags).widestLine;
  if (flags & ZTextFlags::SingleLine) return widest;
  int tooNarrow = GetWidestWord(elements), enough = widest;
  // Bisects between the widest word and the unbounded width, which is the answer when no trial
  // fits. From 40 and 200 the first trial is 120 wide; its right edge is 119, as rectangles are
  // inclusive.
  while (enough - tooNarrow > 1) {
    const int width = tooNarrow + (enough - tooNarrow) / 2;
    const ZTextLayout layout(elements, {0, 0, width - 1, Unbounded.bottom}, flags);
    if (layout.totalHeight <= height)
      enough = layout.widestLine;
    else
      tooNarrow = width;
  }
  return enough;
}
