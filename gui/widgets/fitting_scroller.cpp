/*
 * Gives a window body the size of its contents until the screen sets a limit, and scrolls beyond
 * that. The minimal size is worked out against the room on the screen, whereas placement chooses
 * the bars by the size actually received. Both allow for the space a bar takes from the other
 * direction.
 */
#include "gui/widgets/fitting_scroller.h"

#include "gui/widgets/scroll_bar.h"

ZFittingScroller::ZFittingScroller(ZControl* parent, const ZString& name, ZPoint reserved)
    : ZScroller(parent, name, Bars::None, ZControlType::Empty), reserved(reserved) {
  LayoutsGiveMinimalSize = false;
  NoOwnHelp = true;  // the window's help tells of the controls inside
}

ZPoint ZFittingScroller::GetRoom() const {
  const ZRect screen = Window->GetWorkArea();
  return {screen.Width() - ScaleX(reserved.x), screen.Height() - ScaleY(reserved.y)};
}

ZPoint ZFittingScroller::GetBarSizes() const {
  const int gap = 2 * GetMetric(ZStyleMetric::DefLayoutSpace) + GetMetric(ZStyleMetric::ScrollerLayoutSpace);
  return {VerticalScrollBar.Size.x + gap, HorizontalScrollBar.Size.y + gap};
}

ZPoint ZFittingScroller::GetMinimalContentSize() {
  const ZPoint room = GetRoom();
  ZPoint needed = Container.MinSize;
  if (needed.y > room.y) needed.x += GetBarSizes().x;
  // Compares the width with the vertical bar already added. In a room of 1000 by 700, contents of
  // 990 by 800 with bars of 20 grow to 1010 and need both bars.
  if (needed.x > room.x) needed.y += GetBarSizes().y;
  return {std::min(needed.x, room.x), std::min(needed.y, room.y)};
}

uint8_t ZFittingScroller::GetExpandFlags() {
  return Container.GetExpandFlags();
}

void ZFittingScroller::UpdatePlacement() {
  const ZPoint needed = Container.MinSize;
  {
    const ZSuspendLayout suspended(*this);  // the scroller is being placed just now
    const ZPoint bars = GetBarSizes();      // each bar takes room that the other direction may need
    // The vertical bar is also needed when the horizontal one takes the height that was left.
    const bool vertical = needed.y > Size.y || (needed.x > Size.x && needed.y + bars.y > Size.y);
    VerticalScrollBar.SetVisible(vertical);
    HorizontalScrollBar.SetVisible(needed.x + (vertical ? bars.x : 0) > Size.x);
  }
  Container.ScrollOffset = {};
  Container.Size = Size;
  ZScroller::UpdatePlacement();
}
