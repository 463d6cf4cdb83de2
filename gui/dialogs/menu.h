// Popup menus. A menu is a list box in a window of its own, and opens at the pointer.
//
// Modal:
//
//     ZMenu menu;
//     menu.Emplace("Disable", ZStdIcon::CheckBoxOn, 0);
//     if (menu.TopLevel.ShowModal(this) == ZResult::Ok) Apply(menu.Result);
//
// Modeless: keep the menu in a member, and read Result in a handler of OnHidden or give each item its command.
//
//     menu = std::make_unique<ZMenu>();
//     menu->AddCommand("Copy", ZStdIcon::ClipboardCopy, [this] { Copy(); }).Enabled = hasSelection;
//     menu->AddSeparator();
//     menu->Emplace("Recent", std::nullopt, 0).CreateSubmenu().Emplace(EscapeMarkup(name), std::nullopt, 7);
//     menu->TopLevel.ShowModeless(this);
//
// OnHidden and the commands are posted: they find the menu closed, and may open windows or delete the menu.
#pragma once

#include "gui/base/window.h"
#include "gui/dialogs/menu_item.h"
#include "gui/lists/list_box.h"

class ZMenu : public ZListBoxT<ZMenuItem> {
 public:
  static constexpr int64_t NoChoice = -1;

  explicit ZMenu(ZControl* owner = nullptr, const ZString& name = ZString());
  ~ZMenu() override;

  /// The outcome of the last showing; that of a submenu is stored in the top menu. ShowModal answers ZResult::Ok when
  /// an item with another id than NoChoice was chosen, else ZResult::Cancel, and fires no OnHidden.
  int64_t Result = NoChoice;
  ZMenuItem* ChosenItem = nullptr;

  /// Appends an item with the id 0 that runs `command` when it is chosen.
  ZMenuItem& AddCommand(const ZString& text, std::optional<ZStdIcon> icon, std::function<void()> command);
  void AddSeparator();

  /// For a menu bar: opens at a point of the screen. `target` gets the keys Left and Right, and gets MenuClosed in
  /// place of the menu hiding itself.
  void ShowAt(ZPoint point, ZControl* owner, ZControl* target);
  /// Whether all items will be seen when the menu opens at the pointer.
  bool FitsOnScreen(const ZControl* owner);
  /// Chooses the current item, or opens its submenu.
  void ChooseCurrent();
  /// Closes the whole chain of menus without a choice.
  void Cancel();
  /// Hides this menu and its open submenus, without events.
  void HideChain();
  ZMenu* GetOpenSubmenu() const { return openSubmenu; }

  ZPoint GetMinimalContentSize() override;
  int GetItemHeight(int index) const override;
  void AdaptSize() override { ComputeMinimalSize(); }
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint point) override;
  void LoadFromXml(const ZXMLItem& item) override;
  /// Menus save nothing of their items; loading unchecks them.
  void LoadState(const ZXMLItem& item) override;

 protected:
  void DrawItem(ZDrawer& drawer, const ZContentData& content, ZRect rect, int index) override;
  void OnItemAction(const ZSystemEvent& event, int index) override;
  /// Moves to the pointer.
  void OnOpening(ZControl* owner) override;
  void OnHide() override;

 private:
  /// Forgets the last showing, measures for the monitor of `point` and moves there.
  void PrepareShowing(const ZControl* styleSource, ZPoint point);
  ZMenu& GetTopMenu();
  bool IsInChain(const ZControl* window);
  void CloseMenu(int code);
  void HideSubmenus();
  void OpenSubmenuOf(int index);
  bool ProcessMenuKey(const ZSystemEvent& event);
  /// To the item in the next column. False when there is none.
  bool StepSideways(int direction);
  void StepLeft(const ZSystemEvent& event);
  void StepRight(const ZSystemEvent& event);
  int GetArrowColumnWidth() const;
  /// For the items, beside the scroll bar if that is visible.
  ZPoint GetRoomOnScreen();
  bool HasRoomForAllRows();
  /// Takes the size of the items, with a scroll bar if the screen has no room for all.
  void AdaptToScreen();

  ZControlRef<ZMenu> openSubmenu, parentMenu;
  ZControlRef<> notifyTarget;
  ZPoint showPoint;  // on the screen; chooses the monitor
  bool hasSubmenus = false;
  std::vector<int> rowHeights;  // as measured for the last showing
};

/// A window with any controls in it that looks, is placed and closes like a menu.
///
///     ZWindowMenu menu("Menu");
///     ...    // buttons with the modal values 100, 101, ...
///     menu.MoveToPointer(this);
///     const int chosen = menu.TopLevel.ShowModal(this) - 100;
class ZWindowMenu : public ZWindow {
 public:
  explicit ZWindowMenu(const ZString& name = ZString());

  /// Takes the owner's style and its own minimal size, and moves to the pointer.
  void MoveToPointer(const ZControl* owner);
};

/// Moves a window's top left corner to a point of the screen, or as near as the work area there allows.
void MoveInsideScreen(ZControl& window, ZPoint point);
/// The same within a given area. A window that is too large starts at the area's top left.
void MoveInsideArea(ZControl& window, ZPoint point, const ZRect& area);
