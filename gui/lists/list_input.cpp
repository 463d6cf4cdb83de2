// Mouse and keys of a list box.
#include "gui/base/unsteady_hand.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/scroll_bar.h"

bool ZListBoxBase::ProcessInput(const ZSystemEvent& event) {
  // A release ends the drag even when the list has been emptied meanwhile, so this comes before
  // the test for items.
  if (event.Type == ZSystemEvent::LeftUp) EndItemDrag();
  if (event.Type == ZSystemEvent::MouseLeave) SetPointer({});
  // From here on there is at least one item, so ItemFromPoint gives a valid index for PressAt and
  // DragTo to use.
  if (items.IsEmpty()) return ZControl::ProcessInput(event);
  const ZPoint point = ToControl(event);
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      PressAt(event);
      return true;
    case ZSystemEvent::LeftDoubleClick:
      if (!itemClicked || !OnItemDoubleClick.HasHandlers()) break;  // it comes again as a press
      Post(OnItemDoubleClick);
      return true;
    case ZSystemEvent::MouseMove:
      SetPointer(point);
      // A list that follows the pointer never drags. Otherwise the pointer must first leave the
      // tolerance around the press; once an item has moved, that test is dropped, so that small
      // steps count too.
      if (SelectOnMove)
        PressAt(event);
      else if (itemPressed && ItemsMovable && (moved || !IsUnsteady(point - pressPoint)))
        DragTo(ItemFromPoint(point));
      return true;
    case ZSystemEvent::LeftUp:
      if (!ClientRect.Contains(point.x, point.y)) break;
      // OnItemAction ignores a release here in the base class, so this call only matters to an
      // override.
      if (ItemFromPoint(point) == current) OnItemAction(event, current);
      return true;
    case ZSystemEvent::MouseWheel:
      if (scrollBar.IsShowing()) {
        scrollBar.ProcessInput(event);
        if (!SelectOnMove) return true;
        // PressAt looks up the item through view.first, so the view must take over the new
        // position first.
        SetFirstVisible(scrollBar.Position);
        PressAt(event);  // another item has come under the pointer
      } else if (!SelectOnMove) {
        // Without a scroll bar the wheel moves the current item row by row. At either end the
        // target is outside the list, and OnItemAction ignores it.
        OnItemAction(event, current - GetWheelSteps(event) * GetRowStep());
      }
      return true;
    case ZSystemEvent::KeyDown:
    case ZSystemEvent::KeyUp:
      if (ProcessKey(event)) return true;
      break;
    default:
      break;
  }
  return ZControl::ProcessInput(event);
}

void ZListBoxBase::PressAt(const ZSystemEvent& event) {
  const ZPoint point = ToControl(event);
  itemClicked = false;
  if (!ClientRect.Contains(point.x, point.y)) return;
  const int index = ItemFromPoint(point);
  // Returning before itemPressed is set keeps a press on a check box from starting a drag or
  // changing the selection.
  if (event.Type == ZSystemEvent::LeftDown && IsOnCheckBox(index, point)) return ToggleCheck(index, true);
  if (!items[index].Enabled && SkipDisabledItems) return;
  itemPressed = true;
  pressPoint = point;
  itemClicked = GetItemRect(index).Contains(point.x, point.y);  // before the selection scrolls the row away
  OnItemAction(event, index);
}

// Repaints only when the pointer changes rows. With SelectOnMove no hovered row is painted, so
// there is nothing to update.
void ZListBoxBase::SetPointer(std::optional<ZPoint> point) {
  const std::optional<ZPoint> before = std::exchange(pointer, point);
  if (SelectOnMove || items.IsEmpty()) return;
  const auto getRowAt = [this](const std::optional<ZPoint>& place) {
    const ZRect row = place ? GetItemRect(ItemFromPoint(*place)) : ZRect();
    return place && row.Contains(place->x, place->y) ? row : ZRect();  // the nearest item may lie elsewhere
  };
  const ZRect left = getRowAt(before);
  if (point && left.Contains(point->x, point->y)) return;
  if (getRowAt(point) != left) Invalidate();
}

void ZListBoxBase::DragTo(int index) {
  // In a multi-selection every selected item travels this distance. With items 1 and 2 selected, 2
  // current and the pointer on 4 of 0 to 4, the distance is 2: first 2 goes to 4, then 1 goes to
  // 3.
  const int distance = index - current;
  if (distance == 0) return;
  if (MultiSelect) {
    // The leading item moves first, so that the others queue up behind it at the end of the list.
    const int direction = distance > 0 ? 1 : -1;
    int limit = distance > 0 ? Count() - 1 : 0;
    for (int from = limit; IsValidIndex(from); from -= direction) {
      if (!items[from].Selected) continue;
      const int to = distance > 0 ? std::min(from + distance, limit) : std::max(from + distance, limit);
      if (to != from) MoveItem(from, to);
      // The next selected item may come no further than right behind this one, which keeps their
      // order.
      limit = to - direction;
    }
  } else {
    MoveItem(current, index);
  }
  current = anchor = index;
  moved = true;
  ZListBoxBase::Actualise();
  EnsureVisible(current);
  Post(OnItemMove);
}

void ZListBoxBase::EndItemDrag() {
  // Both a release and CancelPress come here. Resetting moved while reading it makes OnItemsMoved
  // go out once for a drag, and not at all for a plain click.
  itemPressed = false;
  if (std::exchange(moved, false)) Post(OnItemsMoved);
}

void ZListBoxBase::CancelPress() {
  EndItemDrag();  // the order reached so far stays, so the owner must hear of it
  itemClicked = false;
  ZControl::CancelPress();
}

bool ZListBoxBase::ProcessKey(const ZSystemEvent& event) {
  const bool down = event.Type == ZSystemEvent::KeyDown;
  if (event.KeyCode == ZKeyCode::Enter) return ProcessEnter(event);
  // Releases of navigation keys are consumed too, without an action. GetKeyTarget takes a key of
  // this range that it does not name for Left or Right.
  if (event.KeyCode >= ZKeyCode::PageUp && event.KeyCode <= ZKeyCode::Down) {
    if (down) OnItemAction(event, GetKeyTarget(event.KeyCode));
    return true;
  }
  if (!down || event.KeyCode != 'A' || !event.Ctrl() || !MultiSelect) return false;
  SelectAll(true, true);
  return true;
}

bool ZListBoxBase::ProcessEnter(const ZSystemEvent& event) {
  // Enter is left to others only if it has nothing to do here. The release passes the same test,
  // so both halves of the key normally go the same way.
  if (!MultiSelect && !ShowsCheckBox(current) && !OnEnterKey.HasHandlers()) return false;
  if (event.Type == ZSystemEvent::KeyUp) return true;
  if (MultiSelect)
    SetItemSelected(current, !items[current].Selected, true);
  else if (ShowsCheckBox(current))
    ToggleCheck(current, true);
  else
    Post(OnEnterKey);
  return true;
}

int ZListBoxBase::GetKeyTarget(uint32_t keyCode) const {
  switch (keyCode) {
    case ZKeyCode::PageUp:
      return current - view.visible;
    case ZKeyCode::PageDown:
      return current + view.visible;
    case ZKeyCode::Home:
      return 0;
    case ZKeyCode::End:
      return Count() - 1;
    case ZKeyCode::Up:
      return current - GetRowStep();
    case ZKeyCode::Down:
      return current + GetRowStep();
    default:
      return GetItemBeside(keyCode == ZKeyCode::Left ? -1 : 1);
  }
}

int ZListBoxBase::GetItemBeside(int direction) const {
  // In a single column, -1 makes Left and Right do nothing.
  if (columnCount == 1) return -1;
  if (!HasMeasuredHeights()) return current + direction;
  // Measured items run down the columns, so the neighbour is not simply one index away. The
  // current rectangle is moved by one column, and the item at the height of its top is taken.
  // Beyond the outer columns the first or last visible item is the target.
  const ZRect beside = GetItemRect(current).Moved(direction * GetColumnWidth(), 0);
  if (direction < 0 && beside.left < ClientRect.left) return view.first;
  if (direction > 0 && beside.right > ClientRect.right) return view.first + view.visible - 1;
  return ItemFromPoint({(beside.left + beside.right) / 2, beside.top});
}

void ZListBoxBase::OnItemAction(const ZSystemEvent& event, int index) {
  if (event.Type == ZSystemEvent::LeftUp || !IsValidIndex(index)) return;
  if (!MultiSelect) return SetSelected(index, true);

  // Acting on the current item keeps the other flags, so a selected group can be dragged by it.
  if (index != current && !event.Ctrl()) SelectAll(false, false);
  if (event.Shift()) {
    // The anchor stays put, so a further Shift action starts from the same item: with anchor 2,
    // item 5 selects 2 to 5, and item 3 after that leaves 2 to 3.
    for (int i = std::min(index, anchor); i <= std::max(index, anchor); i++) items[i].Selected = true;
    current = index;
    Invalidate();
  } else {
    // Without Ctrl the flags have just been cleared, so toggling selects the item. Both calls stay
    // silent because OnSelect is posted once below.
    if (event.Ctrl() || index != current) SetItemSelected(index, !items[index].Selected, false);
    SetSelected(index, false);
  }
  Post(OnSelect);
}
