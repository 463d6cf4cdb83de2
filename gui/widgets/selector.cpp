/*
 * Shows a row or column of equal cells and turns a press, an arrow key or an outside value into
 * one selected index. User input ends in SetValueReference, which stores the index, hands it to
 * the value if there is one, repaints and can post the notification. Actualise goes the other way
 * and fetches the index from the value. Reads go through GetSelected, so a number that no longer
 * fits the items is clamped before it is used.
 */
#include "gui/widgets/selector.h"

#include "gui/base/style.h"
#include "gui/widgets/widget_support.h"

ZSelector::ZSelector(ZControl* parent, const ZString& name, ZValueHolder value) : ZControl(parent, name) {
  SetControlType(ZControlType::NoBackground);
  ShowsPressed = true;
  SetValue(std::move(value));
}

void ZSelector::SetValue(ZValueHolder next) {
  value.Assign(std::move(next));
  items.clear();
  // The old index would point into the new items.
  hovered = -1;
  if (value) {
    for (int step = 0; step < value->GetStepCount(); ++step) AddItem(value->GetStepText(step));
    selected.Set(GetCurrentStep(*value));
  }
  UpdateLayout();
}

void ZSelector::AddItem(const ZSharedContent& content) {
  items.emplace_back(content).Edit().alignment = ZAlignment::CenterCenter;
}

int ZSelector::GetSelected() const {
  return ClampIndex(selected.Get(), GetItemCount());
}

void ZSelector::SetValueReference(const ZValueStorage<int>& index, bool notify) {
  if (!selected.Assign(index)) return;
  // Without items the number stays as given and is clamped on reading. With three items a 7 is
  // stored as 2 before the value sees it.
  if (!items.empty()) {
    selected.Assign(GetSelected());
    if (value) value->SetStepOf(GetSelected());
  }
  Invalidate();
  if (notify) PostNotify();
}

void ZSelector::Actualise() {
  Invalidate();
  if (value) selected.Set(GetCurrentStep(*value));
}

void ZSelector::UpdatePlacement() {
  Actualise();
  ZControl::UpdatePlacement();
}

ZRect ZSelector::GetItemRect(int index) const {
  const int count = GetItemCount();
  if (index < 0 || index >= count) return {};
  // The pixels that are left over go to the last cells, one each.
  const int length = std::max(Vertical ? BorderRect.Height() : BorderRect.Width(), 0);
  // Eleven pixels for three cells give a base of 3 with 2 left over: the starts are 0, 3 and 7,
  // the end is 11, so the cells take 3, 4 and 4. The check above keeps a count of 0 out of the
  // division.
  const auto start = [&](int i) { return i * (length / count) + std::max(i - (count - length % count), 0); };
  const ZRect& area = BorderRect;
  if (Vertical) return {area.left, area.top + start(index), area.right, area.top + start(index + 1) - 1};
  return {area.left + start(index), area.top, area.left + start(index + 1) - 1, area.bottom};
}

int ZSelector::GetItemAt(ZPoint at) const {
  for (int index = 0; index < GetItemCount(); ++index)
    if (GetItemRect(index).Contains(at.x, at.y)) return index;
  return -1;
}

ZPoint ZSelector::GetMinimalContentSize() {
  ZDrawer drawer = CreateDrawer();
  // The largest item sets the size of all cells: widths of 30 and 50 make cells of 52 and a strip
  // of 104.
  ZPoint cell{2, 2};
  for (const ZSharedContent& item : items) {
    const ZPoint size = item->ComputeSize(drawer);
    cell = {std::max(cell.x, size.x + 2), std::max(cell.y, size.y + 2)};
  }
  (Vertical ? cell.y : cell.x) *= GetItemCount();
  return cell;
}

void ZSelector::Paint(ZDrawer& drawer) {
  for (int index = 0; index < GetItemCount(); ++index) {
    const ZRect cell = GetItemRect(index);
    // Only the cell under the pointer reacts to it.
    ZDrawer cellDrawer = drawer;
    cellDrawer.SetEnabled(GetDrawState() & ~(index == hovered ? 0 : ZDrawState::Highlighted | ZDrawState::Clicked));
    GetStyle().DrawTabItem(*this, cellDrawer, cell, index == GetSelected());
    items[index]->Draw(cellDrawer, cell);
  }
}

void ZSelector::SetHovered(int index) {
  if (std::exchange(hovered, index) != index) Invalidate();
}

bool ZSelector::ProcessInput(const ZSystemEvent& event) {
  if (event.Type == ZSystemEvent::LeftDown || event.Type == ZSystemEvent::MouseMove) {
    // A press looks up the cell again instead of relying on an earlier move.
    SetHovered(GetItemAt(ToControl(event)));
    if (event.Type == ZSystemEvent::LeftDown && hovered >= 0) SetValueReference(hovered, true);
  } else if (event.Type == ZSystemEvent::MouseLeave) {
    SetHovered(-1);
  } else if (IsKeyStroke(event, {ZKeyCode::Left, ZKeyCode::Right})) {
    if (!TopLevel.TakesHostKey(event.Keys)) return false;
    if (const auto index = GetNeighbourByKey(event, GetSelected(), GetItemCount())) SetValueReference(*index, true);
  } else {
    return ZControl::ProcessInput(event);
  }
  return true;
}

bool ZSelector::SaveState(ZXMLItem& item) {
  ZControl::SaveState(item);
  item.SetAttribute("selected", GetSelected());
  return true;
}

void ZSelector::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  // A missing attribute keeps the current selection. No notification is posted.
  if (!items.empty()) SetValueReference(ClampIndex(ReadInt(item, "selected", GetSelected()), GetItemCount()));
}
