// A frame around the remaining area: four strips and four corner controls. Scrollers place their bars with it.
#pragma once

#include <array>

#include "gui/base/control_enums.h"
#include "gui/layouts/strip_layout.h"

class ZLayoutCorner : public ZLayout {
 public:
  explicit ZLayoutCorner(ZControl& owner) : ZLayout(owner) {}

  /// Appends a child of the owner to a strip, or puts it into a corner in place of the control there.
  /// Corners 0 to 3: top left, top right, bottom left, bottom right.
  void Place(ZControl& control, ZLayoutCornerTarget target);

  /// Does nothing: a control needs a target. Use Place.
  void PrepareControl(ZControl&) override {}
  void RemoveControl(ZControl& control) override;
  /// Throws without a valid "target".
  void LoadControlAttributes(ZControl& control, const ZXMLItem& item) override;
  ZRect Arrange(ZRect rect) override;
  uint8_t GetExpandFlags() const override;

 private:
  struct Frame {
    int left, top, right, bottom;  // thicknesses
    ZPoint length;                 // what the strips need along the edges
  };
  Frame MeasureFrame();
  void ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) override;

  ZLayoutVertical leftStrip{Owner}, rightStrip{Owner};
  ZLayoutHorizontal topStrip{Owner}, bottomStrip{Owner};
  std::array<ZControl*, 4> corners{};
};
