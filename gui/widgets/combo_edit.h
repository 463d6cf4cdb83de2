#pragma once

#include "gui/dialogs/menu.h"
#include "gui/widgets/edit.h"

/// An edit with a menu of predefined texts, which a button and the keys Up and Down open. A choice replaces the text,
/// also of a read-only edit, and does not notify.
class ZComboEdit : public ZEdit {
 public:
  explicit ZComboEdit(ZControl* parent, const ZString& name = ZString());

  void SetItems(const ZStringList& texts);
  void ShowMenu() { menu.TopLevel.ShowModeless(this); }
  ZMenu& GetMenu() { return menu; }

  bool ProcessInput(const ZSystemEvent& event) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  void LoadFromXml(const ZXMLItem& item) override;

 private:
  ZMenu menu;
};
