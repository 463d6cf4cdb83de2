// The plain tables of a style: colours, sizes, icons, fonts and cursors.
#pragma once

#include <array>
#include <optional>

#include "gfx/font.h"
#include "gui/base/style.h"
#include "gui/styles/lazy.h"

class ZStyleDefinition;

/// An array with one entry for each value of an enumeration that ends with `last`.
template <class T, auto last>
struct ZEnumTable : std::array<T, static_cast<size_t>(last) + 1> {
  using Key = decltype(last);
  static constexpr int Count = static_cast<int>(last) + 1;
  T& operator[](Key key) { return this->at(static_cast<size_t>(key)); }
  const T& operator[](Key key) const { return this->at(static_cast<size_t>(key)); }
  /// Calls function(key, entry) for all, in order.
  template <class Function>
  void ForEach(Function&& function) {
    for (int i = 0; i < Count; ++i) function(static_cast<Key>(i), this->at(i));
  }
};
template <class T>
using ZControlTypeTable = ZEnumTable<T, ZControlType::MenuBar>;

/// How content is drawn on one type of control.
struct ZTypeAppearance {
  int8_t Invert = -1;  // 0: the normal colours, 1: the inverted ones; any other value: as on the parent
  uint8_t TextShadowAlpha = 100;
};

/// Moving new tables into old ones keeps the addresses of icons, bitmaps, fonts and cursors.
struct ZBaseTables {
  ZBaseTables() = default;
  /// Reads everything, or throws. With `deferred`, pictures and fonts are decoded at their first use, which is only
  /// safe for a definition that is known to be sound.
  ZBaseTables(const ZStyleDefinition& definition, bool deferred);

  std::array<ZColor, 4> MainColors{};
  ZColor IconColor;
  double ResizeX = 1, ResizeY = 1;
  ZControlTypeTable<ZPoint> DefaultControlSizes{}, MinimalControlSizes{};
  ZEnumTable<int, ZStyleMetric::ValueBorderX> Metrics{};
  ZEnumTable<ZLazy<ZBitmap>, ZStdIcon::Phone> Icons, InvertedIcons;
  ZEnumTable<ZLazy<ZBitmap>, ZStdBitmap::Exclamation> Bitmaps;
  ZEnumTable<ZLazy<ZFont>, ZStdFont::Large4> Fonts;
  ZEnumTable<ZLazy<ZCursor>, ZStdCursor::Hollow> Cursors;
  ZEnumTable<ZColor, ZStdColor::Blue> Colors{};
  /// For dark grounds, where the definition names them. The others are computed.
  ZEnumTable<std::optional<ZColor>, ZStdColor::Blue> InvertedColors{};
  std::optional<ZColor> InvertedIconColor;
  std::array<float, 4> StateAlphas{1, 1, 1, 1};  // disabled, focused, highlighted, clicked
  ZControlTypeTable<ZTypeAppearance> ContentRendering{};
};

/// One font of the definition's item "fonts".
ZFont LoadStyleFont(const ZStyleDefinition& definition, ZStdFont which);
ZCursor LoadStyleCursor(const ZStyleDefinition& definition, ZStdCursor which);
