// The tree of a styled-text document: containers stack items, rows hold cells, and cells are containers again.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "gfx/content.h"
#include "gui/base/control_enums.h"
#include "gui/styledtext/size_text.h"

class ZSTML;
class ZSTMLTableCell;

/// Keeps sums and products of lengths far from overflow, whatever numbers the markup holds.
constexpr int LimitLength(int64_t length) {
  return static_cast<int>(std::clamp<int64_t>(length, -ZStyledText::Unlimited, ZStyledText::Unlimited));
}

/// What one measuring or drawing call works with.
struct ZSTMLContext {
  ZSTMLContext(const ZSTML& document, ZDrawer& drawer, int font, ZColor color = {});

  /// The pixels of a size that is not a percentage.
  int GetPixels(const ZSizeText& size, bool vertical) const;

  const ZSTML& document;
  ZDrawer& drawer;
  const int font;      // of runs without one of their own
  const ZColor color;  // likewise
  /// Natural widths of autosize cells. Without this cache, nested tables take exponential time.
  std::unordered_map<const ZSTMLTableCell*, int> naturalWidths;
};

class ZSTMLItem {
 public:
  virtual ~ZSTMLItem() = default;

  /// Returns the height that the item takes of `available`, and keeps it for drawing.
  int Layout(ZSTMLContext& context, ZPoint available) { return height = ComputeHeight(context, available); }
  int GetHeight() const { return height; }
  /// The width really used and the height, when `width` is available.
  virtual ZPoint Measure(ZSTMLContext& context, int width) const = 0;
  virtual int GetMinWidth(ZSTMLContext& context) const = 0;
  /// With one line in each paragraph.
  virtual int GetMinHeight(ZSTMLContext& context) const = 0;
  virtual bool CanWrap() const { return false; }
  /// Follows Layout. `selected`: the item lies on a reverse-video background.
  virtual void Draw(ZSTMLContext& context, ZRect rect, bool selected) const = 0;

  // The background: the first of these that is set counts.
  bool inverted = false;
  uint8_t fillAlpha = 0;  // of the style's text colour
  ZColor fillColor;

 protected:
  virtual int ComputeHeight(ZSTMLContext& context, ZPoint available) = 0;

 private:
  int height = 0;
};

/// Items one below the other.
class ZSTMLContainer : public ZSTMLItem {
 public:
  template <class Item>
  Item& Add() {
    return static_cast<Item&>(*items.emplace_back(std::make_unique<Item>()));
  }

  ZPoint Measure(ZSTMLContext& context, int width) const override;
  int GetMinWidth(ZSTMLContext& context) const override;
  int GetMinHeight(ZSTMLContext& context) const override;
  bool CanWrap() const override;
  void Draw(ZSTMLContext& context, ZRect rect, bool selected) const override;

 protected:
  int ComputeHeight(ZSTMLContext& context, ZPoint available) override;

 private:
  std::vector<std::unique_ptr<ZSTMLItem>> items;
};

/// The border lines and the padding of a row or a cell.
struct ZSTMLFrame {
  int16_t padding = 0;
  int16_t border = 0;
  uint8_t borderAlpha = 255;

  int GetInset() const { return padding + border; }
};

class ZSTMLTableCell final : public ZSTMLContainer {
 public:
  ZPoint Measure(ZSTMLContext& context, int available) const override;
  int GetMinWidth(ZSTMLContext& context) const override;
  int GetMinHeight(ZSTMLContext& context) const override;
  void Draw(ZSTMLContext& context, ZRect rect, bool selected) const override;

  ZSizeText width{ZSizeText::Kind::Percents};  // 0 %: an equal share of what the other percentages leave
  bool autosize = false;                       // as wide as its content, whatever `width` says
  ZSTMLFrame frame{.padding = 2};
  ZVerticalObjectLayout alignment = ZVerticalObjectLayout::Top;

 private:
  int ComputeHeight(ZSTMLContext& context, ZPoint available) override;
};

class ZSTMLTableRow final : public ZSTMLItem {
 public:
  ZSTMLTableCell& AddCell() { return *cells.emplace_back(std::make_unique<ZSTMLTableCell>()); }
  ZSTMLTableCell* GetLastCell() const { return cells.empty() ? nullptr : cells.back().get(); }

  ZPoint Measure(ZSTMLContext& context, int width) const override;
  int GetMinWidth(ZSTMLContext& context) const override;
  int GetMinHeight(ZSTMLContext& context) const override;
  bool CanWrap() const override;
  void Draw(ZSTMLContext& context, ZRect rect, bool selected) const override;

  ZSizeText requestedHeight;
  ZSTMLFrame frame;
  int16_t cellSpacing = 0;

 private:
  struct Column {
    ZSTMLTableCell& cell;
    std::optional<int> percent;  // of the width that the other cells leave
    int width = 0;
  };
  /// The cells' widths in a row of `width` pixels.
  std::vector<Column> AssignWidths(ZSTMLContext& context, int width) const;
  /// In pixels; nothing for a height that follows from the cells or the space.
  std::optional<int> GetFixedHeight(const ZSTMLContext& context) const;
  /// The width that no cell gets: gaps and frame.
  int GetOverhead() const;
  int ComputeHeight(ZSTMLContext& context, ZPoint available) override;

  std::vector<std::unique_ptr<ZSTMLTableCell>> cells;
};
