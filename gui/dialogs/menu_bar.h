// A strip of entries that open menus or act as buttons.
//
//     ZMenu& file = bar.AddItem("File").CreateSubmenu();
//     file.Emplace("Save", ZStdIcon::Save, 1);
//     bar.OnMenu.AddHandler(this, [](ZOnMenuParams& choice) { ... });
#pragma once

#include "gui/dialogs/menu.h"

/// OnNotify is posted when the current entry changes.
class ZMenuBar : public ZControl {
 public:
  /// As the item of OnMenu, an entry is seen as a menu item with the id 0.
  class Item : public ZMenuItem {
   public:
    explicit Item(const ZSharedContent& content) : ZMenuItem(content, 0) {}

   private:
    friend class ZMenuBar;
    int width = 0;  // of the content
  };

  explicit ZMenuBar(ZControl* parent, const ZString& name = ZString());

  /// Posted when an item of a menu was chosen, or an entry without a menu was clicked.
  ZEvent<ZOnMenuParams> OnMenu;

  /// Appends an entry that acts as a button until it is given a submenu. Call UpdateLayout in a bar that is shown.
  Item& AddItem(const ZSharedContent& content);
  int Count() const { return entries.Count(); }
  /// The highlighted entry; -1 for none.
  int GetCurrent() const { return current; }
  /// In menu mode, also opens the entry's menu.
  void SetCurrent(int index);
  /// Neighbours overlap by as much as the style says.
  ZRect GetItemRect(int index) const;
  /// -1 beside the entries.
  int ItemFromPoint(ZPoint point) const;

  ZPoint GetMinimalContentSize() override;
  void UpdatePlacement() override;
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint point) override;
  void LoadFromXml(const ZXMLItem& item) override;

 protected:
  /// The drawer is in the entry's state.
  virtual void DrawItem(ZDrawer& drawer, int index, const ZRect& rect);

 private:
  /// Stores the widths for a bar of this height, and answers the height of the highest entry.
  int MeasureItems(int height);
  void PaintEntry(ZDrawer& drawer, int index);
  void OpenCurrentMenu();
  void PressEntry(int index);
  bool ProcessKey(const ZSystemEvent& event);
  void OnMenuClosed(ZMenu& menu);
  void PostChoice(ZMenu* menu, ZMenuItem& item);

  ZList<Item> entries;
  int current = -1;
  bool menuMode = false;  // the current entry shows its menu
  ZControlRef<ZMenu> openMenu;
};
