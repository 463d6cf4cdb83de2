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
    if (line.y > rect.bottom && line.first > 0) return;
    int x = line.x, y = line.y;
    for (int i = 0; i < line.drawn; ++i) {
      const char32_t character = GetCodePointAt(text, line.first + i);
      if (character < ' ' && character != '\t') continue;
      const ZGlyph& glyph = font.FindGlyph(character);
      AlphaMask(ZRect::FromSize({x + glyph.left, y + glyph.top}, glyph.mask.GetSize()), glyph.mask, {0, 0}, color, op);
      x += glyph.advanceX + font.SpaceBetweenChars + line.step;
      if (character <= ' ') x += line.TakeBlankSpace();
      y += glyph.advanceY;
    }
  }
}
