/*
 * Draws a text twice at most: an inverted copy one pixel to the right and down, then the text over
 * it. DrawText lays the text out, moves a whole-pixel pen along each line, and hands DrawCharacter
 * the pen plus the element's fraction.
 */
#include <cmath>

#include "core/text/code_points.h"
#include "gfx/drawer.h"
#include "gfx/font.h"
#include "gfx/span_ops.h"
#include "gfx/text_layout.h"

void ZDrawer::AlignedTextOut(ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color,
                             ZColorOp op) {
  constexpr int SmallestWithShadow = 11;
  const int shadowAlpha = GetWeight(color.alpha, textShadowAlpha);
  if (shadowAlpha != 0 && font.GetLineHeight() >= SmallestWithShadow) {
    ZColor shadow = Inverted(color);
    shadow.alpha = static_cast<uint8_t>(shadowAlpha);
    DrawText(font, rect.Moved(1, 1), text, flags, shadow, op);
  }
  if (color.alpha != 0) DrawText(font, rect, text, flags, color, op);
}

void ZDrawer::DrawText(ZFont& font, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZColorOp op) {
  ZPlainText elements(font, text);
  const ZTextLayout layout(elements, rect, flags);
  for (ZTextLine line : layout.lines) {
    // Lines follow each other downwards, so the rest lies below, too. The first line is tried even
    // then.
    if (line.y > rect.bottom && line.first > 0) return;
    int x = line.x;
    for (int i = 0; i < line.drawn; ++i) {
      const char32_t character = GetCodePointAt(text, line.first + i);
      if (!IsDrawn(character)) continue;
      const ZTextElement element = elements.At(line.first + i);
      DrawCharacter(font, character, x + element.offset, line.y, color, op);
      // `line` is a copy, as TakeBlankSpace uses up its counts.
      x += element.width + line.step;
      if (character <= ' ') x += line.TakeBlankSpace();
    }
  }
}

void ZDrawer::DrawCharacter(ZFont& font, char32_t character, double x, int top, ZColor color, ZColorOp op) {
  // Rounds to quarters: 10.3 gives 41, pixel 10 and quarter 1. Also right below zero: -0.25 gives
  // pixel -1, quarter 3.
  const int quarters = static_cast<int>(std::lround(x * 4));
  const ZGlyph& glyph = font.FindGlyph(character, quarters & 3);
  const ZPoint corner{(quarters >> 2) + glyph.left, top + glyph.top};
  AlphaMask(ZRect::FromSize(corner, glyph.mask.GetSize()), glyph.mask, {0, 0}, color, op);
}
