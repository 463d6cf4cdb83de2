// Rows and columns of controls. Free space is shared by LayoutRatio; a control with ratio 0 keeps its size.
#pragma once

#include "gui/layouts/layout.h"

/// One row or column.
class ZLayoutSideBase : public ZLayout {
 public:
  /// Moves one of the layout's controls to the start of the row or column.
  void MoveToFront(ZControl& control);

  void LoadControlAttributes(ZControl& control, const ZXMLItem& item) override;

 protected:
  ZLayoutSideBase(ZControl& owner, bool vertical) : ZLayout(owner), vertical(vertical) {}

  /// Lengths along the strip.
  struct Totals {
    int fixed = 0;           // controls without a weight, and all spacing
    int plasticGrowing = 0;  // plastic controls with a weight
    int weights = 0;
  };
  /// The largest extent across the strip among the visible controls; -1 when none is visible.
  int GetThickness(SizeComputer computer) const;
  /// Also gives plastic controls the length that they need at this thickness.
  Totals Measure(int thickness, SizeComputer computer);
  /// The length at which every weighted control gets at least its size.
  int GetLength(int fixed, int weights, SizeComputer computer) const;
  void ArrangeStrip(const ZRect& strip);
  /// The union of the expand flags of the visible controls, each as far as it has a ratio.
  uint8_t CollectExpandFlags() const;

  const bool vertical;  // a column

 private:
  int GetWeight(const ZControl& control) const;
};

/// A strip along one edge of the remaining area, as thick as its thickest control.
class ZLayoutSide : public ZLayoutSideBase {
 public:
  enum class Side { Left, Top, Right, Bottom };
  ZLayoutSide(ZControl& owner, Side side);

  ZRect Arrange(ZRect rect) override;
  void ComputeMinimalSize(ZLayoutSizes& sizes) override;
  uint8_t GetExpandFlags() const override;

 private:
  void ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) override;
  /// A plastic control that is alone in the strip decides its thickness from the strip's length.
  void FitLonePlasticControl(int length);

  const bool atEnd;  // right or bottom
};

template <ZLayoutSide::Side side>
struct ZLayoutSideT : ZLayoutSide {
  explicit ZLayoutSideT(ZControl& owner) : ZLayoutSide(owner, side) {}
};
using ZLayoutLeft = ZLayoutSideT<ZLayoutSide::Side::Left>;
using ZLayoutTop = ZLayoutSideT<ZLayoutSide::Side::Top>;
using ZLayoutRight = ZLayoutSideT<ZLayoutSide::Side::Right>;
using ZLayoutBottom = ZLayoutSideT<ZLayoutSide::Side::Bottom>;

/// A row or column that fills all of the remaining area.
class ZLayoutClient : public ZLayoutSideBase {
 public:
  ZLayoutClient(ZControl& owner, bool vertical) : ZLayoutSideBase(owner, vertical) {}

  ZRect Arrange(ZRect rect) override;
  uint8_t GetExpandFlags() const override { return CollectExpandFlags(); }

 private:
  void ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) override;
};

struct ZLayoutHorizontal : ZLayoutClient {
  explicit ZLayoutHorizontal(ZControl& owner) : ZLayoutClient(owner, false) {}
};

struct ZLayoutVertical : ZLayoutClient {
  explicit ZLayoutVertical(ZControl& owner) : ZLayoutClient(owner, true) {}
};
