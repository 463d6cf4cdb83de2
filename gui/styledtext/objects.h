// What styled text shows besides text: images, lines, rectangles and indicator bars.
#pragma once

#include "gui/styledtext/items.h"

/// An item with a natural size, which aligns itself in the cell that it is given.
class ZSTMLObject : public ZSTMLItem {
 public:
  virtual ZPoint GetNaturalSize(ZSTMLContext&) const { return {1, 1}; }

  ZPoint Measure(ZSTMLContext& context, int) const final;
  int GetMinWidth(ZSTMLContext& context) const final { return GetNaturalSize(context).x; }
  int GetMinHeight(ZSTMLContext& context) const final { return GetNaturalSize(context).y; }
  void Draw(ZSTMLContext& context, ZRect cell, bool selected) const final;

  ZSizeText requestedWidth, requestedHeight;  // never less than the natural size
  ZHorizontalObjectLayout horizontal = ZHorizontalObjectLayout::Left;
  ZVerticalObjectLayout vertical = ZVerticalObjectLayout::Center;

 private:
  int ComputeHeight(ZSTMLContext& context, ZPoint) final { return Measure(context, 0).y; }
  virtual void DrawContent(ZSTMLContext& context, ZRect rect, bool selected) const = 0;
};

class ZSTMLImage final : public ZSTMLObject {
 public:
  ZPoint GetNaturalSize(ZSTMLContext& context) const override;

  std::variant<std::monostate, int, ZStdIcon, ZStdBitmap> source;  // int: a key of ZSTML::RegisterObject

 private:
  const ZBitmap* FindBitmap(ZSTMLContext& context) const;
  void DrawContent(ZSTMLContext& context, ZRect rect, bool selected) const override;
};

class ZSTMLLine final : public ZSTMLObject {
 public:
  ZSTMLLine() { requestedWidth = {ZSizeText::Kind::Percents, 100}; }
  ZPoint GetNaturalSize(ZSTMLContext&) const override { return {2 * margin.x + 1, thickness + 2 * margin.y}; }

  int thickness = 1;
  ZStdColor color = ZStdColor::Shape;
  uint8_t alpha = 200;
  ZPoint margin{6, 6};

 private:
  void DrawContent(ZSTMLContext& context, ZRect rect, bool selected) const override;
};

class ZSTMLRectangle final : public ZSTMLObject {
 public:
  ZColor color{255, 0, 0}, borderColor;

 private:
  void DrawContent(ZSTMLContext& context, ZRect rect, bool selected) const override;
};

/// A bar from `middle` to `value`.
class ZSTMLIndicator final : public ZSTMLObject {
 public:
  ZColor color{255, 0, 0}, borderColor{0, 0, 0};
  double value = 0, minimum = 0, maximum = 1, middle = 0;

 private:
  void DrawContent(ZSTMLContext& context, ZRect rect, bool selected) const override;
};
