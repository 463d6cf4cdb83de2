// Definition, saved state and usage help of a list box. The state names items by their texts.
#include "core/xml/xml_item.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

// Attributes that are missing leave the settings as they are.
void ZListBoxBase::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  MultiSelect = item.GetBool("multiselect", MultiSelect);
  SelectOnMove = item.GetBool("selectonmove", SelectOnMove);
  ItemChecks = item.GetBool("itemchecks", ItemChecks);
  ItemsMovable = item.GetBool("itemmovable", ItemsMovable);
  // Only set if present, because 0 would switch to measured heights and any value replaces the
  // style's default.
  if (item.HasAttribute("itemheight")) SetItemHeight(ReadInt(item, "itemheight", 0));
  SetColumnCount(ReadInt(item, "columncount", columnCount));
  SetColumnWidth(ReadInt(item, "columnwidth", wantedColumnWidth));
  SetComputeColumnCount(item.GetBool("computecolumncount", computeColumnCount));
  MinVisibleRows = std::clamp(ReadInt(item, "minvisiblerows", MinVisibleRows), 0, 1000);
  SetSelected(ReadInt(item, "selected", -1), false);
}

void ZListBox::LoadFromXml(const ZXMLItem& item) {
  ZListBoxT::LoadFromXml(item);
  for (const ZXMLItem& element : ZXMLItemsNamed(item, "item")) {
    auto row = std::make_unique<ZListBoxItem>();
    row->LoadFromXml(element);
    AddItem(std::move(row));
  }
  // The base class reads this attribute before the rows of the definition exist, so an index that
  // refers to them only takes effect here.
  SetSelected(ReadInt(item, "selected", -1), false);
}

// The result tells whether anything was written, by the base class or here. The list's own
// "selected" is the text of the current item, while that of an entry is a flag.
bool ZListBoxBase::SaveState(ZXMLItem& item) {
  bool written = ZControl::SaveState(item);
  if (!SavesItemState) return written;
  if (const ZString text = GetCurrentItemText(); !text.IsEmpty()) {
    item.SetAttribute("selected", text);
    written = true;
  }
  for (const auto& row : items) {
    const bool checked = ItemChecks && row->GetCheck() != ZCheckBoxState::Off;
    const bool selected = MultiSelect && row->Selected;
    // Rows without a check or selection need no entry, since LoadState clears all rows first. A
    // row without text could not be found again.
    if ((!checked && !selected) || row->GetText().IsEmpty()) continue;
    ZXMLItem& entry = item.AddSubItem("item");
    entry.SetAttribute("id", row->GetText());
    if (checked) entry.SetAttribute("check", static_cast<int>(row->GetCheck()));
    if (selected) entry.SetAttribute("selected", true);
    written = true;
  }
  return written;
}

void ZListBoxBase::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  if (!SavesItemState) return;
  // Clears what the state does not mention, or checks made before loading would survive.
  for (const auto& row : items) {
    row->Selected = false;
    row->SetCheck(ZCheckBoxState::Off);
  }
  Invalidate();
  // If the saved text is missing or no longer found, the index is -1 and the current item stays.
  SetSelected(FindItemByText(item.GetAttribute("selected")), true);
  for (const ZXMLItem& entry : ZXMLItemsNamed(item, "item")) {
    // Rows are found by text, not by position, so the state survives reordering. Rows with the
    // same text cannot be told apart: their entries all lead to the same row.
    const int index = FindItemByText(entry.GetAttribute("id"));
    if (index < 0) continue;
    // An entry written only for its selection has no check and reads as Off. Rows that show no
    // check box now are left at Off, whatever was saved.
    if (ShowsCheckBox(index)) SetItemCheck(index, ReadItemCheck(entry, ZCheckBoxState::Off), true);
    SetItemSelected(index, entry.GetBool("selected", false), true);
  }
}

void ZListBoxBase::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(
      item, MultiSelect ? "Multi-selection listbox" : "Listbox", nullptr,
      {"<control>Left mouse button</control> selects an item. If you click on a check-box, the item will be "
       "checked/unchecked.",
       ItemsMovable ? "<control>Left mouse button drag</control> changes the order of items by moving selected item(s)."
                    : nullptr,
       "<control>Mouse-wheel</control> scrolls the view.",
       "<control>Arrow keys</control>, <control>page-up</control> and <control>page-down</control> move the selection.",
       "<control>Enter</control> checks or unchecks selected item(s).",
       "<control>Home</control> key selects the first item, <control>End</control> selects the last one.",
       MultiSelect ? "<control>Click with Ctrl</control> switches items selection state." : nullptr,
       MultiSelect ? "<control>Click with Shift</control> selects all items from the clicked one to the selected one."
                   : nullptr});
}
