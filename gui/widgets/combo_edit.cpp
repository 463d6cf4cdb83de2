/*
 * Adds to an edit a button and a menu whose entries each put their own text into the edit, with
 * the entries coming from SetItems or from XML.
 */
#include "gui/widgets/combo_edit.h"

#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

ZComboEdit::ZComboEdit(ZControl* parent, const ZString& name) : ZEdit(parent, name) {
  auto& button = AddLayout<ZLayoutRight>().Add<ZButton>("Menu", ZStdIcon::Down);
  button.SetControlType(ZControlType::NoBackground);
  button.UseParentHelp = true;
  button.OnClicked.AddHandler(this, [this](auto&) { ShowMenu(); });
}

void ZComboEdit::SetItems(const ZStringList& texts) {
  menu.RemoveAllItems();
  // The handler holds its own copy of the text, because the list may be gone when an entry is
  // chosen.
  for (const ZString& text : texts)
    menu.Emplace(text, 0).OnChosen.AddHandler(this, [this, text](auto&) { SetText(text); });
}

bool ZComboEdit::ProcessInput(const ZSystemEvent& event) {
  if (!IsKeyStroke(event, {ZKeyCode::Up, ZKeyCode::Down})) return ZEdit::ProcessInput(event);
  if (event.Type == ZSystemEvent::KeyDown) ShowMenu();
  // The release is consumed as well, so the base edit sees neither half of the stroke.
  return true;
}

void ZComboEdit::LoadFromXml(const ZXMLItem& item) {
  ZEdit::LoadFromXml(item);
  ZStringList texts;
  // Entries directly under the item come first, then those inside "items". Finding none still
  // replaces the menu, with an empty one.
  for (const ZXMLItem* list : {&item, static_cast<const ZXMLItem*>(item.FindSubItem("items"))})
    if (list)
      for (const ZXMLItem& entry : ZXMLItemsNamed(*list, "item")) texts.Add(entry.GetRequiredAttribute("text"));
  SetItems(texts);
}

void ZComboEdit::GetUsageHelp(ZXMLItem& item) const {
  ZEdit::GetUsageHelp(item);
  WriteUsageHelp(item, "Combo-edit",
                 "Combo-edit control is editable like normal editor, however you can use button located on the right "
                 "side to show a menu containing predefined values ",
                 {"<control>Up or Down key</control> or a click on the button shows the menu."});
}
