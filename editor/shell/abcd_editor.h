// The pad on which users blend the settings of the slots "A" to "D".
#pragma once

#include "gui/base/window.h"
#include "plugin/shell/morph.h"

class ZShellEditor;

/// Every move of the marker is heard at once and reaches the host as automation.
class ZABCDEditor : public ZWindow {
 public:
  ZABCDEditor(ZControl& owner, ZSettingsMorph& morph);

  /// In the window's coordinates.
  ZPoint GetMarker() const;

  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  ZCursorChoice GetCursor(ZPoint point) override;

 private:
  int GetMarkerRadius() const { return ScaleY(8); }
  /// Where the marker can go.
  ZRect GetPad() const;
  bool IsOnMarker(ZPoint point) const;
  void MoveMarkerTo(ZPoint point);
  void PaintCorners(ZDrawer& drawer) const;

  ZSettingsMorph& morph;
  ZVector2DT<double> position;       // 0 to 1, from the corner of "A"
  std::optional<ZPoint> grabOffset;  // from the marker to the pointer, during a drag
};

/// Opens the pad. Cancelling restores the settings; a blend that would replace one of "A" to "D" may go to "E".
/// `onClosed` runs after that.
void ShowABCDMorphing(ZShellEditor& editor, std::function<void()> onClosed);
