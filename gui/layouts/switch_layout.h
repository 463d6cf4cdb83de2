// Several controls in the same place, one of them shown. The place is as large as the largest of them needs.
#pragma once

#include "gui/layouts/layout.h"

class ZLayoutSwitch : public ZLayout {
 public:
  using ZLayout::ZLayout;

  /// Hides all other controls of the layout; null hides all. `relayout` updates the window's layout afterwards.
  void ShowOnly(ZControl* control, bool relayout);

  ZRect Arrange(ZRect rect) override;
  uint8_t GetExpandFlags() const override;

 private:
  void ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) override;
};
