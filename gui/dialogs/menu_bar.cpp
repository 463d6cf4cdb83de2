/*
 * Lays out, paints and operates a row of entries, one of which can be current and have its menu
 * open. Input changes the current entry through SetCurrent, which closes the old menu and, while
 * menuMode is set, opens the new one. An open menu reports its end with MenuClosed, and a choice
 * leaves the bar as a posted OnMenu event. Hit testing and painting rely on the widths that
 * MeasureItems stores.
 */
#include "gui/dialogs/menu_bar.h"

#include "gui/base/control_content.h"
#include "gui/widgets/widget_support.h"

ZMenuBar::ZMenuBar(ZControl* parent, const ZString& name) : ZControl(parent, name) {
  InitializeControlType(*this, ZControlType::MenuBar);
}

ZMenuBar::Item& ZMenuBar::AddItem(const ZSharedContent& content) {
  return entries.Add(std::make_unique<Item>(content));
}

void ZMenuBar::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  for (const ZXMLItem& element : ZXMLItemsNamed(item, "item")) {
    Item& entry = AddItem({});
    ReadContentAttributes(entry.Content.Edit(), element);
    if (element.FindSubItem("item")) entry.CreateSubmenu().LoadFromXml(element);
  }
}

int ZMenuBar::MeasureItems(int height) {
  ZDrawer drawer = CreateDrawer();
  int highest = 0;
  for (const auto& entry : entries) {
    ZPoint size = entry->Content->ComputeSize(drawer);
    // Content that can wrap is measured again for a higher bar. With a height of 0 this does not
    // apply, and the natural size stands.
    if (size.y < height && entry->Content->CanWrap())
      size = {std::max(size.x, entry->Content->ComputeWidth(drawer, height)), height};
    entry->width = size.x;
    highest = std::max(highest, size.y);
  }
  return highest;
}

ZPoint ZMenuBar::GetMinimalContentSize() {
  if (entries.IsEmpty()) return {};
  const int height = MeasureItems(0);
  // The widths must be fresh here, because GetItemRect adds them up. Its right edge is inclusive,
  // hence the + 1.
  return {GetItemRect(Count() - 1).right - ClientRect.left + 1, height};
}

void ZMenuBar::UpdatePlacement() {
  ZControl::UpdatePlacement();
  // Replaces the widths left by GetMinimalContentSize, which measures without a given height.
  MeasureItems(ClientRect.Height());
}

// Neighbours overlap: with a width of 40, margins of 10 in all and an overlap of 2, entry 0 covers
// 0 to 49 and entry 1 starts at 48. An invalid index gives the whole client area.
ZRect ZMenuBar::GetItemRect(int index) const {
  if (index < 0 || index >= Count()) return ClientRect;
  const int margins = GetMetric(ZStyleMetric::MenuBarLeftSize) + GetMetric(ZStyleMetric::MenuBarRightSize);
  int left = ClientRect.left;
  for (int i = 0; i < index; i++) left += entries[i].width + margins - GetMetric(ZStyleMetric::MenuBarOverlapSize);
  return {left, ClientRect.top, left + entries[index].width + margins - 1, ClientRect.bottom};
}

int ZMenuBar::ItemFromPoint(ZPoint point) const {
  // Where two entries overlap, the left one gets the point.
  for (int i = 0; i < Count(); i++)
    if (GetItemRect(i).Contains(point.x, point.y)) return i;
  return -1;
}

ZCursorChoice ZMenuBar::GetCursor(ZPoint point) {
  const int index = ItemFromPoint(point);
  return index >= 0 && entries[index].Enabled ? ZStdCursor::Link : ZControl::GetCursor(point);
}

void ZMenuBar::Paint(ZDrawer& drawer) {
  for (int i = 0; i < Count(); i++)
    if (i != current) PaintEntry(drawer, i);
  if (current >= 0) PaintEntry(drawer, current);  // last, over its neighbours
}

void ZMenuBar::PaintEntry(ZDrawer& drawer, int index) {
  const ZRect rect = GetItemRect(index), clip = drawer.GetClipRect();
  const uint8_t state = drawer.GetEnabled();
  drawer.SetClipRect(rect.Intersect(clip).Intersect(ClientRect));
  GetStyle().DrawMenuBarItem(*this, drawer, rect, index == current, entries[index].Enabled);
  // Affects the content only; the style has been told separately. State and clip are restored
  // below for the next entry.
  if (!entries[index].Enabled) drawer.SetEnabled(state & ~ZDrawState::Enabled);
  DrawItem(drawer, index,
           {rect.left + GetMetric(ZStyleMetric::MenuBarLeftSize), rect.top,
            rect.right - GetMetric(ZStyleMetric::MenuBarRightSize), rect.bottom});
  drawer.SetEnabled(state);
  drawer.SetClipRect(clip);
}

void ZMenuBar::DrawItem(ZDrawer& drawer, int index, const ZRect& rect) {
  entries[index].Content->Draw(drawer, rect);
}

void ZMenuBar::SetCurrent(int index) {
  if (index < 0 || index >= Count()) index = -1;
  // A menu also closes when its entry stays current but menuMode has ended, which OnMenuClosed
  // relies on.
  if (openMenu && (index != current || !menuMode)) {
    std::exchange(openMenu, nullptr)->HideChain();
    InputWhenInactive = false;
    TopLevel.ActivateWindow();
  }
  if (std::exchange(current, index) != index) {
    Invalidate();
    PostNotify();
  }
  // Runs even when the index is unchanged, so a press opens the menu of an entry that hovering had
  // already made current.
  OpenCurrentMenu();
}

void ZMenuBar::OpenCurrentMenu() {
  if (!menuMode || current < 0 || !entries[current].Enabled || (openMenu && openMenu->TopLevel.IsWindowVisible()))
    return;
  openMenu = entries[current].GetSubmenu();
  if (!openMenu) return;
  InputWhenInactive = true;  // the menu's window is the active one now, and the pointer still switches between menus
  openMenu->ShowAt(GetScreenPosition() + ZPoint{GetItemRect(current).left, GetSize().y}, this, this);
}

bool ZMenuBar::ProcessInput(const ZSystemEvent& event) {
  const auto getEntryUnderPointer = [&] {
    // The height is taken from the middle of the bar, so only the horizontal position of the
    // pointer counts.
    return ItemFromPoint({ToControl(event).x, (ClientRect.top + ClientRect.bottom) / 2});
  };
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      PressEntry(getEntryUnderPointer());
      return true;
    case ZSystemEvent::MouseMove:
      SetCurrent(getEntryUnderPointer());
      return true;
    case ZSystemEvent::MouseLeave:
      // The highlight stays while the keyboard or an open menu still uses it.
      if (!HasFocus() && !menuMode) SetCurrent(-1);
      break;
    case ZSystemEvent::KeyDown:
    case ZSystemEvent::KeyUp:
      if (ProcessKey(event)) return true;
      [[fallthrough]];
    case ZSystemEvent::FocusGained:
      if (current < 0) SetCurrent(0);
      break;
    case ZSystemEvent::FocusLost:
    case ZSystemEvent::Hidden:
      // Cleared first, so that SetCurrent closes the open menu and opens no other.
      menuMode = false;
      SetCurrent(-1);
      break;
    case ZSystemEvent::MenuClosed:
      OnMenuClosed(*event.Menu);
      return true;
    default:
      break;
  }
  return ZControl::ProcessInput(event);
}

void ZMenuBar::PressEntry(int index) {
  const bool isButton = index >= 0 && !entries[index].GetSubmenu();
  // A second press on an entry with a menu ends the mode and so closes the menu. An entry without
  // a submenu acts as a button and never starts the mode.
  menuMode = !menuMode && !isButton;
  SetCurrent(isButton ? -1 : index);
  if (!isButton || !entries[index].Enabled) return;
  entries[index].PostClick();
  PostChoice(nullptr, entries[index]);
}

bool ZMenuBar::ProcessKey(const ZSystemEvent& event) {
  if (!IsKeyStroke(event, {ZKeyCode::Enter, ZKeyCode::Left, ZKeyCode::Right})) return false;
  if (event.Type == ZSystemEvent::KeyUp) return true;
  if (event.KeyCode == ZKeyCode::Enter) {
    menuMode = true;
    OpenCurrentMenu();
  } else {
    // Stops at the ends: with 3 entries, Right at entry 2 stays there. An empty bar yields -1. An
    // open menu forwards these keys while menuMode is set, so the neighbour's menu opens at once.
    SetCurrent(std::min(std::max(current + (event.KeyCode == ZKeyCode::Left ? -1 : 1), 0), Count() - 1));
  }
  return true;
}

void ZMenuBar::OnMenuClosed(ZMenu& menu) {
  menuMode = false;
  if (menu.ChosenItem) PostChoice(&menu, *menu.ChosenItem);
  // After a choice the highlight goes; after a cancellation the entry stays current with its menu
  // closed.
  SetCurrent(menu.ChosenItem ? -1 : current);
}

// The item owns the posted job, so deleting the item withdraws the event.
void ZMenuBar::PostChoice(ZMenu* menu, ZMenuItem& item) {
  // The bar is held by reference and tested, since it may be gone when the job runs.
  GlobalEventProcessor.Post(item, [bar = ZControlRef(this), menu, &item] {
    if (bar) bar->OnMenu.Fire({{&GlobalEventProcessor, bar.Get()}, menu, &item});
  });
}
