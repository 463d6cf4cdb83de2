#pragma once

#include <array>

#include "gfx/drawer.h"
#include "gfx/font.h"

/// A white bitmap with a drawer whose style is easy to calculate with: monospaced fonts, green icons of 10 x 20 pixels,
/// content borders of 3 x 2 and gaps of 5 x 4.
class PlainCanvas : private ZDrawerStyle {
 public:
  static constexpr ZColor White{255, 255, 255}, Black{0, 0, 0}, Red{255, 0, 0}, Green{0, 255, 0};

  explicit PlainCanvas(ZPoint size = {200, 100}) : bitmap(size.x, size.y) {
    for (int i = 0; ZFont & font : fonts) {
      const auto kind = static_cast<ZStdFont>(i++);
      font.LoadSystemFont("DejaVu Sans Mono", kind == ZStdFont::Bold, kind == ZStdFont::Italic, true);
      font.SetStyle(kind == ZStdFont::Bold, kind == ZStdFont::Italic);
      font.SetSize(kind >= ZStdFont::Large1 ? 23.25 : 11.625);  // 14 and 7 pixels wide
    }
    icon.Fill(Green);
    Clear();
  }

  void Clear() { bitmap.Fill(White); }
  /// Of the normal font.
  int CharWidth() { return static_cast<int>(std::lround(fonts[0].GetAdvance('x'))); }
  int LineHeight() const { return fonts[0].GetLineHeight(); }

  /// The bounds of all pixels of a colour; without one, of all that are not white.
  ZRect Find(std::optional<ZColor> color = std::nullopt) const {
    std::optional<ZRect> found;
    for (int y = 0; y < bitmap.GetHeight(); ++y)
      for (int x = 0; x < bitmap.GetWidth(); ++x)
        if (color ? bitmap.GetRow(y)[x] == *color : bitmap.GetRow(y)[x] != White)
          found = found ? ZRect{std::min(found->left, x), found->top, std::max(found->right, x), y} : ZRect{x, y, x, y};
    return found.value_or(ZRect());
  }

  ZBitmap bitmap, icon{10, 20};
  ZDrawer drawer{bitmap, *this, nullptr, 0, 1};

 private:
  const ZBitmap* GetIcon(ZStdIcon) override { return &icon; }
  const ZBitmap* GetBitmap(ZStdBitmap) override { return nullptr; }
  ZFont* GetFont(int font, const ZControl*, uint8_t) override { return &fonts.at(font); }
  ZColor GetColor(ZStdColor color, const ZControl*, uint8_t) override { return color == ZStdColor::Red ? Red : Black; }
  unsigned GetMetric(int metric) override {
    constexpr unsigned Spaces[] = {0, 0, 5, 4, 3, 2};
    if (static_cast<ZStyleMetric>(metric) == ZStyleMetric::AlphaEnabled) return 255;
    return metric < std::ssize(Spaces) ? Spaces[metric] : 16;
  }
  int ScaleX(int size) override { return size; }
  int ScaleY(int size) override { return size; }

  std::array<ZFont, 8> fonts;
};
