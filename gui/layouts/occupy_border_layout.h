// Keeps margins around the remaining area free.
#pragma once

#include "gui/layouts/layout.h"

class ZLayoutOccupyBorder : public ZLayout {
 public:
  /// In pixels; the caller scales them.
  explicit ZLayoutOccupyBorder(ZControl& owner, int left = 0, int top = 0, int right = 0, int bottom = 0)
      : ZLayout(owner), MarginLeft(left), MarginTop(top), MarginRight(right), MarginBottom(bottom) {}

  int MarginLeft, MarginTop, MarginRight, MarginBottom;

  /// Throws: this layout holds no controls.
  void PrepareControl(ZControl& control) override;
  void LoadFromXml(const ZXMLItem& item) override;
  ZRect Arrange(ZRect rect) override;

 private:
  void ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) override;
};
