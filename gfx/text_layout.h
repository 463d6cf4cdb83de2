#pragma once

#include "core/base/string.h"
#include "gfx/line_breaker.h"

class ZFont;

/// Characters placed one behind the other. Letters advance by fractions of a pixel, elements by whole ones: so each
/// gets the width that keeps their sum at the rounded sum of the letters.
class ZTextPen {
 public:
  /// `code` is what the line breaker sees of the character.
  ZTextElement Place(ZFont& font, int code, char32_t character);

 private:
  double position = 0;
};

/// Control characters take no room.
constexpr bool IsDrawn(char32_t character) {
  return character >= ' ' || character == '\t';
}

/// A text of one font.
class ZPlainText final : public ZTextElements {
 public:
  ZPlainText(ZFont& font, ZString text) : font(font), text(std::move(text)) {}
  int Count() override { return text.Length(); }
  ZTextElement At(int index) override;

 private:
  ZFont& font;
  const ZString text;
  ZTextPen pen;
  std::vector<ZTextElement> elements;  // those that were asked for, and all before them
};

/// The size of a text that breaks only at its line feeds.
ZPoint MeasureText(ZFont& font, const ZString& text);
/// The least width that keeps all words whole. For a single line that of the line.
int GetTextMinWidth(ZFont& font, const ZString& text, uint8_t flags);
/// The least width at which the text is no higher than `height`, its lines about equally long.
int GetTextBalancedWidth(ZFont& font, const ZString& text, int height, uint8_t flags);
