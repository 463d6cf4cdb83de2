// The two-dimensional colour field of the colour editor, with a strip beside it for the third component.
#pragma once

#include "gfx/bitmap.h"
#include "gui/base/control.h"

/// One pixel stands for one step of a component; it grows with the style's scale, but does not shrink. The user's
/// changes post `OnNotify`.
class ZColorEditorField : public ZControl {
 public:
  /// The component that the strip shows. The field shows the other two, in this order, to the right and upwards.
  enum class Mode { Hue, Saturation, Value };

  ZColorEditorField(ZControl* parent, const ZString& name);

  Mode GetMode() const { return mode; }
  void SetMode(Mode mode);
  ZColorHSV GetHSV() const { return color; }
  void SetHSV(ZColorHSV color);

  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint) override { return ZStdCursor::Cross; }

 private:
  void RenderField();
  void RenderStrip();
  /// The place of a step, in pixels.
  ZPoint ToPixels(ZPoint steps) const;
  /// `at` is in steps from the field's top left corner.
  void Pick(ZPoint at);

  ZColorHSV color{0, 128, 128};
  Mode mode = Mode::Hue;
  bool picksStrip = false;  // where the press was: a stroke may leave the field or the strip
  ZBitmap field, strip;
};
