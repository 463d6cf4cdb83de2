/*
 * Keeps a scroll position inside its range and turns keys, wheel and mouse into moves. The steps,
 * keys and wheel go through MoveTo, which clamps, repaints and posts the notification; mouse
 * events go to the style. Sums are done in 64 bits, so that ranges near the limits of int do not
 * overflow.
 */
#include "gui/widgets/scroll_bar.h"

#include "core/base/rounding.h"
#include "gui/widgets/widget_support.h"

ZScrollBar::ZScrollBar(ZControl* parent, const ZString& name, ZOrientation orientation, int minimum, int maximum,
                       int position, int page, int lineStep)
    : ZControl(parent, name) {
  Minimum = minimum;
  Maximum = maximum;
  Page = page;
  LineStep = lineStep;
  TabStop = false;
  UseParentHelp = ShowsPressed = NoScrollOffset = true;
  LayoutPlacement = ZAlignment::CenterCenter;
  SetOrientation(orientation);
  // Last, because the clamping reads the range and the page set above.
  MoveTo(position, false);
}

void ZScrollBar::SetOrientation(ZOrientation orientation) {
  const bool horizontal = orientation == ZOrientation::Horizontal;
  LayoutRatio = horizontal ? ZPoint{100, 0} : ZPoint{0, 100};
  InitializeControlType(*this, horizontal ? ZControlType::HScrollBar : ZControlType::VScrollBar);
  Invalidate();
}

void ZScrollBar::SetRange(int minimum, int maximum, int position, int page, bool notify) {
  Minimum = minimum;
  Maximum = maximum;
  // At most the number of units, at least 0: in 0 to 99 a page of 150 becomes 100, and an empty
  // range gives 0.
  Page = static_cast<int>(std::max<int64_t>(std::min<int64_t>(page, int64_t{maximum} - minimum + 1), 0));
  // Silent, so that `notify` posts once below, even if the position did not change.
  MoveTo(position, false);
  SetEnabled(int64_t{Minimum} + Page <= Maximum);
  Invalidate();
  if (notify) PostNotify();
}

void ZScrollBar::Deactivate(bool notify) {
  SetRange(0, 99, 0, 100, notify);
  SetEnabled(false);
}

void ZScrollBar::MoveTo(int64_t position, bool notify) {
  // The last position that still fills the page: 0 to 99 with a page of 10 gives 90, which is
  // where GoToEnd lands.
  const int64_t last = std::min<int64_t>(int64_t{Maximum} - Page + 1, INT_MAX);
  // The minimum is applied last and wins when the page is larger than the range; std::clamp would
  // not allow such crossed bounds.
  const int clamped = static_cast<int>(std::max<int64_t>(std::min(position, last), Minimum));
  if (std::exchange(Position, clamped) == clamped) return;
  Invalidate();
  if (notify) PostNotify();
}

bool ZScrollBar::ProcessInput(const ZSystemEvent& event) {
  using namespace ZKeyCode;
  if (IsKeyStroke(event, {PageUp, PageDown, End, Home, Left, Up, Right, Down})) {
    // The release of these keys is consumed too, but moves nothing.
    if (event.Type == ZSystemEvent::KeyDown) ProcessKey(event.KeyCode);
    return true;
  }
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
    case ZSystemEvent::LeftUp:
    case ZSystemEvent::MouseMove:
      // Moves and releases concern the bar only after a press that began on it.
      if (event.Type != ZSystemEvent::LeftDown && !LeftPressed) break;
      GetStyle().ProcessScrollBarInput(*this, event);
      return true;
    case ZSystemEvent::MouseWheel:
      ProcessWheel(event.WheelDelta);
      return true;
    default:
      break;
  }
  return ZControl::ProcessInput(event);
}

void ZScrollBar::ProcessWheel(int delta) {
  // A delta smaller than 120 counts as a whole notch, a larger one in proportion: 30 gives 1 and
  // 180 gives 1.5, which with 3 line steps of 1 rounds to 5.
  const double notches = delta >= 120 || delta <= -120 ? delta / 120.0 : (delta > 0) - (delta < 0);
  const int64_t distance = RoundHalfUp(notches * LineStep * WheelSteps);
  MoveTo(Position + (IsHorizontal() ? distance : -distance), true);
}

void ZScrollBar::ProcessKey(uint32_t key) {
  switch (key) {
    case ZKeyCode::PageUp:
      return PageBack(true);
    case ZKeyCode::PageDown:
      return PageForward(true);
    case ZKeyCode::Home:
      return GoToStart(true);
    case ZKeyCode::End:
      return GoToEnd(true);
    case ZKeyCode::Up:
    case ZKeyCode::Right:
      return LineBack(true);
    case ZKeyCode::Down:
    case ZKeyCode::Left:
      return LineForward(true);
  }
}

void ZScrollBar::CancelPress() {
  Dragging = false;
  DragOffset = -1;
  ZControl::CancelPress();
}

ZCursorChoice ZScrollBar::GetCursor(ZPoint point) {
  return GetStyle().GetScrollBarCursor(*this, point);
}

void ZScrollBar::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  SetOrientation(ReadFlag(item, "vertical", true) ? ZOrientation::Vertical : ZOrientation::Horizontal);
  Minimum = ReadInt(item, "mmin", Minimum);
  Maximum = ReadInt(item, "mmax", Maximum);
  Page = ReadInt(item, "pagesize", Page);
  LineStep = ReadInt(item, "increase", LineStep);
  Position = ReadInt(item, "position", Position);
}

bool ZScrollBar::SaveState(ZXMLItem& item) {
  ZControl::SaveState(item);
  item.SetAttribute("mmin", Minimum);
  item.SetAttribute("mmax", Maximum);
  // LoadState reads this same name, whereas LoadFromXml takes "position".
  item.SetAttribute("pos", Position);
  item.SetAttribute("pagesize", Page);
  return true;
}

void ZScrollBar::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  // Through SetRange, so that a stored position is clamped and the bar enabled or disabled to
  // match.
  SetRange(ReadInt(item, "mmin", Minimum), ReadInt(item, "mmax", Maximum), ReadInt(item, "pos", Position),
           ReadInt(item, "pagesize", Page));
}
