// Scroll bars in a textured style: an arrow zone at each end, and between them the track with its locator.

#include <cmath>

#include "gui/base/control.h"
#include "gui/base/styled_controls.h"
#include "gui/base/unsteady_hand.h"
#include "gui/styles/textured_style.h"

namespace {

bool IsHorizontal(const ZControl& bar) {
  return bar.GetControlType() == ZControlType::HScrollBar;
}

// Reduces a point or a size to the bar's long axis, so that the code below serves both directions.
int Along(const ZControl& bar, ZPoint point) {
  return IsHorizontal(bar) ? point.x : point.y;
}

// Both ends count: 0 to 9 gives 10. Computed as double because the difference of two ints may not
// fit an int. The result is 0 or less when Maximum lies below Minimum.
double CountPositions(const ZStyledScrollBar& bar) {
  return static_cast<double>(bar.Maximum) - bar.Minimum + 1;
}

// Converting a double outside the range of int is undefined, hence the clamp. It doesn't hold the
// position between Minimum and Maximum.
void MoveTo(ZStyledScrollBar& bar, double position) {
  bar.SetPosition(static_cast<int>(std::clamp<double>(position, INT_MIN, INT_MAX)), true);
}

void MoveBy(ZStyledScrollBar& bar, double distance) {
  MoveTo(bar, bar.Position + distance);
}

// Stores the locator's ends, in pixels from the bar's beginning, for painting, input and the
// cursor. With a length of 120, arrows of 10, a range of 0 to 99, position 20 and page 10, the
// track is 100 pixels, and the locator goes from 30 to 40.
void UpdateScrollBarLocator(ZStyledScrollBar& bar, int length, const ZElementScrollBar& element) {
  const double count = CountPositions(bar), track = std::max(length - 2 * element.ArrowSize, 0);
  const auto place = [&](double position) { return std::clamp((position - bar.Minimum) / count, 0.0, 1.0) * track; };
  // Without any positions the locator fills the track, and there is no division by zero.
  double start = count > 0 ? place(bar.Position) : 0;
  double end = count > 0 ? place(static_cast<double>(bar.Position) + bar.Page) : track;
  // A locator that is too short grows around its middle, but stays within the track. In the
  // example above, a LocatorLength of 21 gives a span of 20 and a locator from 25 to 45.
  if (element.LocatorLength > end - start + 1) {
    const double span = std::min<double>(element.LocatorLength - 1, track);
    start = std::clamp((start + end - span) / 2, 0.0, track - span);
    end = start + span;
  }
  bar.LocatorStart = element.ArrowSize + static_cast<int>(std::floor(start + 0.5));
  bar.LocatorEnd = element.ArrowSize + static_cast<int>(std::floor(end + 0.5));
}

}  // namespace

const ZElementScrollBar& ZTexturedStyle::GetScrollBarElement(const ZControl& bar) const {
  return IsHorizontal(bar) ? elements.HScrollBar : elements.VScrollBar;
}

void ZTexturedStyle::DrawScrollBar(ZControl& control, ZDrawer& drawer, const ZRect& rect, uint8_t state) const {
  const ZElementScrollBar& element = GetScrollBarElement(control);
  element.Image.Draw(drawer, rect, state);
  auto* bar = dynamic_cast<ZStyledScrollBar*>(&control);
  if (!bar) return;
  // GetScrollBarCursor relies on the ends stored here and in ProcessScrollBarInput.
  UpdateScrollBarLocator(*bar, Along(control, control.GetSize()), element);
  const ZRect locator = IsHorizontal(control) ? ZRect{bar->LocatorStart, 0, bar->LocatorEnd, rect.bottom}
                                              : ZRect{0, bar->LocatorStart, rect.right, bar->LocatorEnd};
  element.Locator.Draw(drawer, locator, state);
}

void ZTexturedStyle::ProcessScrollBarInput(ZControl& control, const ZSystemEvent& event) {
  auto* found = dynamic_cast<ZStyledScrollBar*>(&control);
  if (!found) return;
  ZStyledScrollBar& bar = *found;
  const ZElementScrollBar& element = GetScrollBarElement(control);
  const int arrow = element.ArrowSize, length = Along(control, control.GetSize());
  // A drag may leave the bar, so the pointer is held inside it. The outer max makes it 0 even for
  // a bar without length.
  const int pointer = std::max(std::min(Along(control, control.ToControl(event)), length - 1), 0);
  UpdateScrollBarLocator(bar, length, element);  // the position may have changed since the last paint

  if (!bar.Dragging) {
    // The pointer of an unsteady click moves by a pixel or two, which must not scroll again.
    if (event.Type == ZSystemEvent::MouseMove && std::abs(pointer - bar.SteppedAt) <= UnsteadyHand) return;
    bar.SteppedAt = pointer;
    if (pointer < arrow) return MoveBy(bar, -static_cast<double>(bar.LineStep));
    if (pointer > length - arrow) return MoveBy(bar, bar.LineStep);
    if (pointer < bar.LocatorStart || pointer > bar.LocatorEnd) {
      // A click scrolls by one page. If its release counted too, the user would miss every other page.
      if (event.Type != ZSystemEvent::LeftUp) MoveBy(bar, (pointer < bar.LocatorStart ? -1.0 : 1.0) * bar.Page);
      // Off the locator the event ends here, so a drag can start only on the locator.
      return;
    }
  }
  if (event.Type == ZSystemEvent::LeftDown) {
    bar.Dragging = true;
    // Remembers which pixel of the locator was grabbed, so that it doesn't jump to the pointer
    // when the drag begins.
    bar.DragOffset = pointer - bar.LocatorStart;
  } else if (event.Type == ZSystemEvent::LeftUp) {
    bar.Dragging = false;
    bar.DragOffset = -1;
  } else if (event.Type == ZSystemEvent::MouseMove && bar.Dragging) {
    const int track = length - 2 * arrow;
    // The inverse of the placing in UpdateScrollBarLocator. In its first example, a locator
    // grabbed at 35 has an offset of 5; with the pointer at 55, the distance is 100 * (55 - 5 -
    // 10) / 100 = 40 positions.
    const double distance = track > 0 ? CountPositions(bar) * (pointer - bar.DragOffset - arrow) / track : 0;
    MoveTo(bar, bar.Minimum + std::trunc(distance));
  }
}

ZStdCursor ZTexturedStyle::GetScrollBarCursor(const ZControl& control, ZPoint point) const {
  const auto* bar = dynamic_cast<const ZStyledScrollBar*>(&control);
  if (!bar) return ZStdCursor::Arrow;
  // Comes first, since during a drag the pointer may be anywhere.
  if (bar->Dragging) return ZStdCursor::Move;
  const int arrow = GetScrollBarElement(control).ArrowSize, pointer = Along(control, point);
  if (pointer < arrow || pointer > Along(control, control.GetSize()) - arrow) return ZStdCursor::Link;
  return pointer < bar->LocatorStart || pointer > bar->LocatorEnd ? ZStdCursor::Arrow : ZStdCursor::Move;
}
