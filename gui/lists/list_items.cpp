/*
 * Fills list rows from a text or from XML attributes, and turns a stored number into a check state
 * for definitions and saved states alike.
 */
#include "gui/lists/list_items.h"

#include "core/xml/xml_item.h"
#include "gfx/line_breaker.h"
#include "gui/base/control_content.h"

ZListBoxItem::ZListBoxItem(const ZString& text)
    : ZListBoxItem(ZContentData{.text = text,
                                .textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine,
                                .alignment = ZAlignment::LeftCenter}) {}

void ZListBoxItem::LoadFromXml(const ZXMLItem& item) {
  ReadContentAttributes(Content.Edit(), item);
  SetCheck(ReadItemCheck(item, GetCheck()));
  HasCheckBox = item.GetBool("hascheckbox", HasCheckBox);
  Enabled = item.GetBool("enabled", Enabled);
  Selected = item.GetBool("selected", Selected);
}

ZCheckBoxState ReadItemCheck(const ZXMLItem& item, ZCheckBoxState missing) {
  using enum ZCheckBoxState;
  // Masking with 3 keeps the index within the table, also for negative numbers: 3 reads as On, and
  // 6 as Grayed like 2.
  constexpr ZCheckBoxState states[] = {Off, On, Grayed, On};
  return states[item.GetInteger("check", static_cast<int>(missing), INT64_MIN, INT64_MAX) & 3];
}
