#pragma once

#include "gui/widgets/scroll_bar.h"

class ZButton;

/// The buttons of a zoomer; the values add up.
namespace ZZoomerButtons {
enum : uint8_t { None = 0, ZoomIn = 1, ZoomOut = 2, ZoomDefault = 4, All = 7 };
}

/// A scroll bar with zoom buttons that edits a view (position and page size) onto a continuous range. The user's
/// changes post `OnNotify`. The view always lies inside the range; arguments that are not finite are ignored.
class ZZoomer : public ZControl {
 public:
  ZZoomer(ZControl* parent, const ZString& name, ZOrientation orientation, double minimum, double maximum,
          uint8_t buttons, double minimalPageSize);
  /// For definitions: a vertical zoomer over 0 to 1. LoadFromXml adds the buttons.
  ZZoomer(ZControl* parent, const ZString& name);

  double ZoomFactor = 0.8;     // multiplies the page at each step inwards
  double LineFraction = 0.15;  // the part of the page that an arrow scrolls by
  /// Optional. Receive the ends of the view after every update.
  double* BoundStart = nullptr;
  double* BoundEnd = nullptr;
  /// Optional. Repainted by every update that notifies.
  ZControlRef<> RepaintTarget;

  double GetMinimum() const { return minimum; }
  double GetMaximum() const { return maximum; }
  double GetPosition() const { return position; }
  double GetPageSize() const { return pageSize; }
  double GetMinimalPageSize() const { return minimalPageSize; }
  ZScrollBar& GetScrollBar() const { return scrollBar; }

  void SetRange(double minimum, double maximum, double position, double pageSize, bool notify = false);
  void SetPosition(double position, bool notify = false);
  void SetPageSize(double pageSize, bool notify = false);
  void SetMinimalPageSize(double size);
  /// Makes the page this fraction of the range, around the same centre.
  void SetZoomRatio(double ratio, bool notify = false);

  /// Both keep the centre of the view.
  void ZoomIn(bool notify = true);
  void ZoomOut(bool notify = true);
  /// Both keep `coordinate` at its place in the view.
  void ZoomInAt(double coordinate, bool notify = true);
  void ZoomOutAt(double coordinate, bool notify = true);
  /// Shows the whole range.
  void ZoomDefault(bool notify = true);
  /// Both scroll as the arrows of the bar do.
  void LineStepBack(bool notify = true);
  void LineStepForward(bool notify = true);

  /// Clamps the view, and updates the scroll bar, the buttons and the bound variables.
  void UpdateScrollBar(bool notify = false);

  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  bool HasHelp() const override { return true; }

 private:
  void CreateButtons(uint8_t buttons);
  ZButton& AddButton(const ZString& name, ZStdIcon icon, void (ZZoomer::*action)(bool));
  void SetView(double position, double pageSize, bool notify);
  void FollowScrollBar(bool notify);
  void ReadRange(const ZXMLItem& item, const char* positionName);

  double minimum, maximum, minimalPageSize, position, pageSize;
  ZScrollBar& scrollBar;
  ZButton* zoomInButton = nullptr;
  ZButton* zoomOutButton = nullptr;
  ZButton* defaultButton = nullptr;
};
