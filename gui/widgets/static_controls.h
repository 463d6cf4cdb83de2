// Controls that show something and take no value.
#pragma once

#include "gui/base/control_content.h"
#include "gui/widgets/panel.h"

/// A label. It is as wide as its content unless `keepRatio` lets it take a share of the free width.
class ZStatic : public ZControlContent {
 public:
  ZStatic(ZControl* parent, const ZString& name, const ZSharedContent& content = {}, bool keepRatio = false);
};

/// A label that wraps its text and fills its cell. Set Plastic to make its height follow its width.
class ZStaticMultiLine : public ZStatic {
 public:
  ZStaticMultiLine(ZControl* parent, const ZString& name, const ZString& text, uint8_t textFlags);
  /// Shows the content as it is.
  ZStaticMultiLine(ZControl* parent, const ZString& name, const ZSharedContent& content = {});
};

/// A coloured rectangle, with the content on top.
class ZColorBox : public ZControlContent {
 public:
  ZColorBox(ZControl* parent, const ZString& name);
  ZColorBox(ZControl* parent, const ZString& name, const ZSharedContent& content, bool keepRatio);

  ZStdColor StyleColor = ZStdColor::Shape;
  ZColor OwnColor;  // stands in for StyleColor unless its alpha is 0
  uint8_t Opacity = 255;
  int CornerRadius = 0;
  int Inset = 0;

  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;
};

/// A label on a vertical gradient. A left press posts OnNotify; clear Transparent to show the link cursor.
class ZPanelGradient : public ZStatic {
 public:
  /// A style colour with its red, green and blue multiplied by `factor`.
  struct Shade {
    ZStdColor color;
    float factor = 1;
  };

  ZPanelGradient(ZControl* parent, const ZString& name, const ZSharedContent& content = {});

  Shade Top{ZStdColor::Light}, Bottom{ZStdColor::Dark};
  ZColor OwnTop, OwnBottom;                                       // stand in for Top and Bottom unless their alpha is 0
  std::optional<Shade> LeftEdge, RightEdge, TopEdge, BottomEdge;  // one-pixel lines

  virtual void Click() { PostNotify(); }

  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint point) override;
};

/// White text on the colour of title bars.
class ZPanelGradientBlack : public ZPanelGradient {
 public:
  ZPanelGradientBlack(ZControl* parent, const ZString& name, const ZSharedContent& content = {});
};

/// White text on dark red, for warnings.
class ZPanelGradientRed : public ZPanelGradient {
 public:
  ZPanelGradientRed(ZControl* parent, const ZString& name, const ZSharedContent& content = {});
};

/// Puts a label and then `control`, a child of `parent`, into the parent's last layout; without one, into a new grid of
/// two columns. The label is named after the control and follows its visibility and enabled state.
ZStatic& AddLabeledControl(ZControl& parent, const ZSharedContent& content, ZControl& control);
