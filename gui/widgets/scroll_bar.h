#pragma once

#include "gui/base/control.h"
#include "gui/base/styled_controls.h"

enum class ZOrientation { Horizontal = 1, Vertical = 2 };

/// Keeps a position in a range of whole numbers and shows the visible part of the range as a thumb. The user's changes
/// post `OnNotify`. The style paints the bar and turns mouse presses and drags into positions.
///
/// Read the fields Minimum, Maximum (included), Position (the first visible unit) and Page; change them through the
/// functions below. LineStep, the step of an arrow or a key, may be assigned.
class ZScrollBar : public ZControl, public ZStyledScrollBar {
 public:
  ZScrollBar(ZControl* parent, const ZString& name, ZOrientation orientation = ZOrientation::Vertical, int minimum = 0,
             int maximum = 100, int position = 0, int page = 10, int lineStep = 1);

  int WheelSteps = 3;  // line steps of a notch

  bool IsHorizontal() const { return GetControlType() == ZControlType::HScrollBar; }
  void SetOrientation(ZOrientation orientation);

  /// Clamps page and position, and disables the bar when the page covers the range. With `notify` it always notifies.
  void SetRange(int minimum, int maximum, int position, int page, bool notify = false);
  /// Clamps. An unchanged position does not notify.
  void SetPosition(int position, bool notify = false) override { MoveTo(position, notify); }
  /// Shows a full thumb and disables the bar.
  void Deactivate(bool notify = false);

  void LineBack(bool notify = false) { MoveTo(int64_t{Position} - LineStep, notify); }
  void LineForward(bool notify = false) { MoveTo(int64_t{Position} + LineStep, notify); }
  void PageBack(bool notify = false) { MoveTo(int64_t{Position} - Page, notify); }
  void PageForward(bool notify = false) { MoveTo(int64_t{Position} + Page, notify); }
  void GoToStart(bool notify = false) { MoveTo(Minimum, notify); }
  void GoToEnd(bool notify = false) { MoveTo(Maximum, notify); }

  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  ZCursorChoice GetCursor(ZPoint point) override;

 private:
  void MoveTo(int64_t position, bool notify);
  void ProcessWheel(int delta);
  void ProcessKey(uint32_t key);
};
