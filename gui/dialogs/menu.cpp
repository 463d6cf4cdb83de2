/*
 * Shows popup menus as list boxes in windows of their own, measures and places them, and reports
 * what was chosen. A showing starts in PrepareShowing, which forgets the last outcome before it
 * measures and moves the window. Pointer and keys then lead to OpenSubmenuOf, which links menus
 * into a chain by openSubmenu and parentMenu, or to ChooseCurrent, which stores the outcome in the
 * top menu and closes the chain from there.
 */
#include "gui/dialogs/menu.h"

#include <numeric>

#include "core/xml/xml_item.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/scroll_bar.h"

namespace {

constexpr int ArrowSpacing = 12;  // around the arrow of a submenu, at 100 %
constexpr int SeparatorHeight = 9;
constexpr int TextSpacing = 4;  // after the longest text, which has as much room there as the icons have on the left

void MakePopup(ZControl& window, ZControl* owner) {
  window.SetControlType(ZControlType::Menu);  // first: the type decides what kind of native window is made
  window.TopLevel.InitializeWindow(owner, ZString());
  window.SetCaptionType(ZCaptionType::None);
  window.TopLevel.MoveToScreenCenter = false;
  window.TopLevel.AutoSaveState = false;
  window.TopLevel.CloseOnDeactivate = true;
}

// For a dividend of 0 or more and a positive divisor: 7 items in rows of 3 give (7 + 3 - 1) / 3 =
// 3.
int DivideRoundingUp(int dividend, int divisor) {
  return (dividend + divisor - 1) / divisor;
}

}  // namespace

void MoveInsideScreen(ZControl& window, ZPoint point) {
  MoveInsideArea(window, point, WindowSystem().GetWorkArea(point));
}

void MoveInsideArea(ZControl& window, ZPoint point, const ZRect& area) {
  const ZPoint size = window.GetSize();
  // Right and bottom are inclusive, hence the + 1: with an area up to 1919, a width of 200 and a
  // point at 1800, the window starts at 1720 and ends at 1919. The outer max comes last, so the
  // left and top edges win.
  window.TopLevel.SetWindowPosition({std::max(std::min(point.x, area.right - size.x + 1), area.left),
                                     std::max(std::min(point.y, area.bottom - size.y + 1), area.top)});
}

ZWindowMenu::ZWindowMenu(const ZString& name) : ZWindow(name) {
  MakePopup(*this, nullptr);
}

void ZWindowMenu::MoveToPointer(const ZControl* owner) {
  InheritStyle(owner);
  // The size must be settled before the move, which reads it to keep the window inside the work
  // area.
  TopLevel.PrepareForDisplay();
  MoveInsideScreen(*this, GetScreenCursorPosition());
}

ZMenu::ZMenu(ZControl* owner, const ZString& name) : ZListBoxT(nullptr, name) {
  MakePopup(*this, owner);
  AutoDetectMinimalSize = false;
  ShrinkToMinimalSize = true;
  TopLevel.ResizableX = TopLevel.ResizableY = false;
  TopLevel.FrameGripSize = 0;
  TopLevel.ActivateOnAnyMouse = true;
  SelectOnMove = true;
  SkipDisabledItems = true;
  SavesItemState = false;
  GetScrollBar().SetVisible(false);
  // A selection made while the menu is not shown opens nothing, because OpenSubmenuOf checks for
  // that.
  OnSelect.AddHandler(this, [this](auto&) { OpenSubmenuOf(GetCurrentIndex()); });
}

ZMenu::~ZMenu() {
  HideSubmenus();
}

ZMenuItem& ZMenu::AddCommand(const ZString& text, std::optional<ZStdIcon> icon, std::function<void()> command) {
  ZMenuItem& item = Emplace(text, icon, 0);
  // `command` must hold a function, as calling an empty one throws when the item is chosen.
  item.OnChosen.AddHandler(this, [command = std::move(command)](auto&) { command(); });
  return item;
}

void ZMenu::AddSeparator() {
  auto separator = std::make_unique<ZMenuItem>(StyledContent("<hline>", ZAlignment::LeftCenter), 0);
  // Disabled, so ChooseCurrent refuses it.
  separator->Enabled = false;
  separator->IsSeparator = true;
  AddItem(std::move(separator));
}

void ZMenu::LoadFromXml(const ZXMLItem& item) {
  ZListBoxT::LoadFromXml(item);
  for (const ZXMLItem& element : ZXMLItemsNamed(item, "item")) {
    std::optional<ZStdIcon> icon;
    if (const ZString* name = element.FindAttribute("icon")) icon = ParseEnum<ZStdIcon>(*name);
    ZMenuItem& entry = Emplace(element.GetAttribute("text"), icon, element.GetInteger("id", 0, INT64_MIN, INT64_MAX));
    // Nested "item" elements make a submenu, which loads itself the same way, to any depth.
    if (element.FindSubItem("item")) entry.CreateSubmenu().LoadFromXml(element);
  }
}

void ZMenu::LoadState(const ZXMLItem& item) {
  ZListBoxT::LoadState(item);
  for (const auto& entry : items) entry->SetCheck(ZCheckBoxState::Off);
}

int ZMenu::GetArrowColumnWidth() const {
  if (!hasSubmenus) return 0;
  const ZBitmap* arrow = GetStyle().GetIcon(ZStdIcon::Right);
  return (arrow ? arrow->GetWidth() : 0) + ScaleX(ArrowSpacing);
}

int ZMenu::GetItemHeight(int index) const {
  // Items added since the last measuring have no entry yet and get the height of the list box.
  return index < std::ssize(rowHeights) ? rowHeights[index] : ZListBoxT::GetItemHeight(index);
}

ZPoint ZMenu::GetRoomOnScreen() {
  // The monitor follows from showPoint, which therefore has to be set before anything is measured.
  const ZRect area = WindowSystem().GetWorkArea(showPoint);
  const int barWidth = GetScrollBar().IsVisible() ? GetStyle().GetDefaultControlSize(GetScrollBar()).x : 0;
  return {GetStyle().SubtractBorder(*this, false, area.Width()) - barWidth,
          GetStyle().SubtractBorder(*this, true, area.Height())};
}

// In a single column each row has its own height. What does not fit on the screen goes into further columns, and then
// all rows are as high as the highest. What does not fit there either is scrolled.
ZPoint ZMenu::GetMinimalContentSize() {
  const ZPoint room = GetRoomOnScreen();
  hasSubmenus = false;
  // Must precede GetArrowColumnWidth, which reads the flag.
  for (int i = 0; i < Count(); i++) hasSubmenus |= GetItem(i).GetSubmenu() != nullptr;
  const int extraWidth =
      GetArrowColumnWidth() + (ItemChecks ? GetCheckColumnWidth() : 0) + 2 * ScaleX(ItemInset) + ScaleX(TextSpacing);

  // Drops the height that an earlier measuring fixed, which would otherwise count as the least
  // height now.
  ResetRowHeight();
  // At least 1, because the cell height is a divisor below.
  const int leastHeight = std::max(GetRowHeight(), 1);
  ZDrawer drawer = CreateDrawer();
  ZPoint cell{extraWidth + 1, leastHeight};
  rowHeights.clear();
  for (int i = 0; i < Count(); i++) {
    int width = 0;
    const int height = GetItem(i).GetContent()->ComputeHeight(drawer, room.x - extraWidth, &width);
    rowHeights.push_back(GetItem(i).IsSeparator ? ScaleY(SeparatorHeight) : std::max(height + ScaleY(2), leastHeight));
    // Collects the widest and the highest item, the cell size for the case of several columns.
    cell = {std::max(cell.x, width + extraWidth), std::max(cell.y, rowHeights.back())};
  }
  const int wholeHeight = std::accumulate(rowHeights.begin(), rowHeights.end(), 0);
  if (GetColumnCount() == 1 && wholeHeight <= room.y) {
    FixRowHeight(0);
    Actualise();
    return {std::max(ZListBoxT::GetMinimalContentSize().x, cell.x), std::max(wholeHeight, leastHeight)};
  }
  FixRowHeight(cell.y);

  // With 30 items of height 20 and room for 500, 25 rows fit, so 2 columns are needed; they then
  // take 15 rows, a height of 300.
  const int rowsOnScreen = std::max(room.y / cell.y, 1);
  const int neededColumns = DivideRoundingUp(Count(), rowsOnScreen);
  // The present column count is a lower bound, so the columns chosen by one measuring carry over
  // to the next; the width of the screen is the upper bound.
  SetColumnCount(std::min(std::max(neededColumns, GetColumnCount()), room.x / cell.x));
  const ZPoint least = ZListBoxT::GetMinimalContentSize();
  // Whole rows: one that is cut off would scroll under the pointer.
  const int rows = std::min(DivideRoundingUp(Count(), GetColumnCount()), rowsOnScreen);
  return {std::max(least.x, GetColumnCount() * cell.x), std::min(std::max(least.y, rows * cell.y), room.y)};
}

void ZMenu::AdaptToScreen() {
  // Hidden first, so that the columns are chosen for the full width.
  GetScrollBar().SetVisible(false);
  GetMinimalContentSize();  // chooses the columns
  // If 60 items of height 20 get only 2 columns, their 30 rows need 600; with room for 500 the bar
  // appears. AdaptSize must come after this, since a visible bar leaves less width for the items.
  GetScrollBar().SetVisible(!HasRoomForAllRows());
  AdaptSize();
}

bool ZMenu::HasRoomForAllRows() {
  // Uses the columns and the row height that GetMinimalContentSize has set, so it is meaningful
  // only after a measuring.
  return DivideRoundingUp(Count(), GetColumnCount()) * GetRowHeight() <= GetRoomOnScreen().y;
}

void ZMenu::DrawItem(ZDrawer& drawer, const ZContentData& content, ZRect rect, int index) {
  const ZRect arrowRect{rect.right - GetArrowColumnWidth() + 1, rect.top, rect.right, rect.bottom};
  const ZBitmap* arrow = drawer.GetStyleIcon(ZStdIcon::Right);
  if (arrow && GetItem(index).GetSubmenu())
    drawer.AlignedBitBlt(arrowRect, *arrow, arrow->GetBounds(), 0, 255, ZColorOp::Alphablend);
  // Without submenus the arrow column is 0 wide and arrowRect.left is rect.right + 1, so the item
  // keeps its full width.
  rect.right = arrowRect.left - 1;
  ZListBoxT::DrawItem(drawer, content, rect, index);
}

ZCursorChoice ZMenu::GetCursor(ZPoint) {
  return items.IsEmpty() ? ZStdCursor::No : ZStdCursor::Link;
}

// Goes through the whole preparation of a showing: it closes submenus, moves the window and resets
// Result and ChosenItem, so read those first.
bool ZMenu::FitsOnScreen(const ZControl* owner) {
  PrepareShowing(owner, GetScreenCursorPosition());
  return HasRoomForAllRows();
}

// The order matters: the point chooses the monitor and the style determines the sizes, so both
// precede the measuring, and the move needs the final size. parentMenu and notifyTarget are
// cleared here, so callers set them afterwards.
void ZMenu::PrepareShowing(const ZControl* styleSource, ZPoint point) {
  HideSubmenus();
  Result = NoChoice;
  ChosenItem = nullptr;
  TopLevel.ModalResult = ZResult::None;
  parentMenu = nullptr;
  notifyTarget = nullptr;
  showPoint = point;
  InheritStyle(styleSource);
  AdaptToScreen();
  MoveInsideScreen(*this, point);
}

void ZMenu::OnOpening(ZControl* owner) {
  PrepareShowing(owner, GetScreenCursorPosition());
}

void ZMenu::ShowAt(ZPoint point, ZControl* owner, ZControl* target) {
  TopLevel.SetOwner(owner);
  PrepareShowing(owner, point);
  notifyTarget = target;
  TopLevel.ShowWindow();
  TopLevel.ActivateWindow();
  UpdateWindow();
}

void ZMenu::OpenSubmenuOf(int index) {
  if (!TopLevel.IsShown() || !IsVisible() || !IsValidIndex(index)) return;
  ZMenu* submenu = GetItem(index).Enabled ? GetItem(index).GetSubmenu() : nullptr;
  // Leaves an open submenu alone when the pointer moves on over its item.
  if (submenu == openSubmenu) return;
  HideSubmenus();
  // By now the old submenu is closed, so going to an item without a submenu, or to a disabled one,
  // just closes it.
  if (!submenu) return;
  openSubmenu = submenu;
  submenu->TopLevel.SetOwner(this);
  // Asks for the place at this menu's right edge, level with the item; the submenu is shifted back
  // if the screen ends there.
  submenu->PrepareShowing(this, Pos + ZPoint{GetSize().x, GetItemRect(index).top});
  submenu->parentMenu = this;
  submenu->TopLevel.ShowWindow();
  TopLevel.ActivateWindow();  // the keys stay here until Right is pressed
}

void ZMenu::HideSubmenus() {
  // The link is cleared before the submenu hides, so a nested call finds nothing left to close.
  if (ZMenu* submenu = std::exchange(openSubmenu, nullptr)) submenu->HideChain();
}

void ZMenu::HideChain() {
  // Works from the deepest submenu upwards, and each menu forgets its parent on the way.
  HideSubmenus();
  parentMenu = nullptr;
  TopLevel.HideSilently();
}

void ZMenu::OnHide() {
  HideSubmenus();
  // Posted, because this runs within the menu's input handling, and handlers may delete the menu.
  OnHidden.Post(GlobalEventProcessor, {{nullptr, this}});
}

ZMenu& ZMenu::GetTopMenu() {
  return parentMenu ? parentMenu->GetTopMenu() : *this;
}

bool ZMenu::IsInChain(const ZControl* window) {
  // Starts at the top, so that parents count as well as submenus.
  for (const ZMenu* menu = &GetTopMenu(); menu; menu = menu->openSubmenu)
    if (menu == window) return true;
  return false;
}

void ZMenu::ChooseCurrent() {
  ZMenuItem* item = GetCurrentItem();
  if (!item || !item->Enabled) return;
  if (item->GetSubmenu()) return OpenSubmenuOf(GetCurrentIndex());
  // Fetched before anything closes, because HideChain clears the parentMenu links that lead to the
  // top.
  ZMenu& top = GetTopMenu();
  top.ChosenItem = item;
  // Stored before closing: once Result differs from NoChoice, a loss of focus no longer cancels
  // the menu. An item that yields NoChoice closes with Cancel, yet ChosenItem still names it.
  top.Result = item->PostClick();
  top.CloseMenu(top.Result == NoChoice ? ZResult::Cancel : ZResult::Ok);
}

void ZMenu::Cancel() {
  Result = NoChoice;
  GetTopMenu().CloseMenu(ZResult::Cancel);
}

void ZMenu::CloseMenu(int code) {
  HideSubmenus();
  if (notifyTarget) {
    // The target has to take the menu down itself, as ZMenuBar does through SetCurrent; only the
    // submenus are hidden here.
    notifyTarget->DispatchInput({.Type = ZSystemEvent::MenuClosed, .Menu = this, .MenuCode = code});
  } else {
    TopLevel.Close(code);
    HideChain();  // a modal loop delivers the item's command before it returns
  }
}

void ZMenu::OnItemAction(const ZSystemEvent& event, int index) {
  // The pointer may come to rest on the item that was current from the start, for which no OnSelect is posted.
  if (event.Type == ZSystemEvent::MouseMove && index == GetCurrentIndex()) OpenSubmenuOf(index);
  ZListBoxT::OnItemAction(event, index);
  // The choice falls on the current item and not on `index`, so the list box handles the event
  // first.
  if (event.Type == ZSystemEvent::LeftUp) ChooseCurrent();
}

bool ZMenu::ProcessInput(const ZSystemEvent& event) {
  if (event.Type == ZSystemEvent::WindowFocus && !event.Activated) {
    // False once an outcome is set, since closing a menu takes its focus too and must not turn a
    // choice into a cancellation.
    const bool isOpen =
        TopLevel.IsShown() && IsVisible() && TopLevel.ModalResult == ZResult::None && Result == NoChoice;
    // Focus that moves to another menu of the chain, as when a submenu is entered with Right,
    // closes nothing.
    if (isOpen && TopLevel.CloseOnDeactivate && !IsInChain(event.OtherWindow)) Cancel();
    return true;
  }
  const bool isKey = event.Type == ZSystemEvent::KeyDown || event.Type == ZSystemEvent::KeyUp;
  return (isKey && ProcessMenuKey(event)) || ZListBoxT::ProcessInput(event);
}

// Answers true for the release of its keys as well, so the list box sees neither half of the
// stroke.
bool ZMenu::ProcessMenuKey(const ZSystemEvent& event) {
  const bool down = event.Type == ZSystemEvent::KeyDown;
  switch (event.KeyCode) {
    case ZKeyCode::Enter:
    case ZKeyCode::Space:
      // A repeat belongs to the key that opened the menu.
      if (down && !event.Repeat) ChooseCurrent();
      return true;
    case ZKeyCode::Escape:
      if (down) Cancel();
      return true;
    case ZKeyCode::Left:
      if (down) StepLeft(event);
      return true;
    case ZKeyCode::Right:
      if (down) StepRight(event);
      return true;
    default:
      return false;
  }
}

bool ZMenu::StepSideways(int direction) {
  // Items are numbered across the rows: with 3 columns, item 5 is in column 2, so a step to the
  // right is refused and a step to the left reaches item 4.
  const int column = GetCurrentIndex() % GetColumnCount() + direction;
  const int index = GetCurrentIndex() + direction;
  if (column < 0 || column >= GetColumnCount() || !IsValidIndex(index)) return false;
  SetSelected(index, true);
  return true;
}

void ZMenu::StepLeft(const ZSystemEvent& event) {
  if (StepSideways(-1)) return;
  if (ZMenu* parent = parentMenu) {
    // The parent is activated while both menus are still linked, so the submenu's loss of focus
    // does not count as leaving the chain. The local `parent` is needed because hiding clears
    // parentMenu.
    parent->TopLevel.ActivateWindow();
    parent->HideSubmenus();
  } else if (notifyTarget) {
    TranslateEvent(*notifyTarget, event);
  }
}

void ZMenu::StepRight(const ZSystemEvent& event) {
  if (const ZMenuItem* item = GetCurrentItem(); item && item->GetSubmenu()) {
    OpenSubmenuOf(GetCurrentIndex());
    // The submenu may be open already from hovering; either way it gets the keys only now. It is
    // null when the item is disabled.
    if (openSubmenu) openSubmenu->TopLevel.ActivateWindow();
  } else if (!StepSideways(1) && notifyTarget) {
    // At the last column the key goes on to the menu bar, which moves to its next entry.
    TranslateEvent(*notifyTarget, event);
  }
}
