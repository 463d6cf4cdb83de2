// The round value controls. Both are turned by dragging up and down.
#pragma once

#include "gui/widgets/dragged_value.h"

/// A knob of fixed size that shows only the value.
class ZRotator : public ZDraggedValue {
 public:
  ZRotator(ZControl* parent, const ZString& name, ZValueHolder value = {});

  void GetUsageHelp(ZXMLItem& item) const override;
};

/// A knob with a label above the value to its right. A click on the texts opens the text entry.
class ZKnob : public ZDraggedValue {
 public:
  ZKnob(ZControl* parent, const ZString& name, ZValueHolder value = {});

  const ZSharedContent& GetLabel() const { return label; }
  void SetLabel(const ZSharedContent& label);

  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override { return ZExpand::X; }
  void Paint(ZDrawer& drawer) override;
  void GetUsageHelp(ZXMLItem& item) const override;

 protected:
  bool IsOnValueText(ZPoint at) const override;

 private:
  // The value stands out, since one knows a knob's label by its place.
  ZContentData GetShownLabel() const;
  ZContentData GetShownValue() const;

  ZSharedContent label;
};
