// One entry of a menu.
#pragma once

#include "gui/base/control_ref.h"
#include "gui/lists/list_items.h"

class ZMenu;

/// Texts are markup: pass names from users, files and hosts through EscapeMarkup. Items made from a text have an icon
/// column, so their texts line up whether they have an icon (std::nullopt: none) or not.
class ZMenuItem : public ZListItem {
 public:
  /// Shows the content as it is, without an icon column.
  ZMenuItem(const ZSharedContent& content, int64_t id);
  ZMenuItem(const ZString& text, std::optional<ZStdIcon> icon, int64_t id);
  /// The text in bold, with the hint below it.
  ZMenuItem(const ZString& text, const ZString& hint, std::optional<ZStdIcon> icon, int64_t id);
  /// The image must outlive the item.
  ZMenuItem(const ZString& text, const ZBitmap& image, int64_t id);
  ~ZMenuItem() override;

  int64_t Id;  // the menu's Result when this item is chosen; any number but -1
  ZSharedContent Content;
  bool IsSeparator = false;
  ZEvent<ZOnNotifyParams> OnChosen;  // posted, with the item as sender, before the menu's OnHidden

  /// An item with a submenu opens it and is never chosen itself.
  ZMenu* GetSubmenu() const;
  /// Makes an empty submenu that the item owns.
  ZMenu& CreateSubmenu();
  /// A submenu that belongs to somebody else; null for none.
  void SetSubmenu(ZMenu* menu);

  /// Posts OnChosen and answers the id.
  int64_t PostClick();

  ZString GetText() const override { return Content->GetText(); }
  ZSharedContent GetContent() const override { return Content; }

 private:
  ZControlRef<ZMenu> submenu;
  std::unique_ptr<ZMenu> ownedSubmenu;
};
