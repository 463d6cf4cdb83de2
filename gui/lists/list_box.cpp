// The items of a list box, with their selection and checks.
#include "gui/lists/list_box.h"

#include "core/base/string_compare.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/widget_support.h"

namespace {

constexpr int MaximumColumns = 4096;
constexpr int MaximumItemHeight = 1 << 16;

}  // namespace

ZListBoxBase::ZListBoxBase(ZControl* parent, const ZString& name)
    : ZControl(parent, name), scrollBar(AddLayout<ZLayoutRight>().Add<ZScrollBar>("VScrollBar")) {
  InitializeControlType(*this, ZControlType::ListBox);
  ShowPressedState = false;
  scrollBar.OnNotify.AddHandler(this, [this](auto&) { SetFirstVisible(scrollBar.Position); });
}

void ZListBoxBase::SetItemHeight(int height) {
  itemHeight = std::clamp(height, 0, MaximumItemHeight);
  ResetRowHeight();
  // The qualified name runs this class's version even if a derived class overrides it.
  ZListBoxBase::Actualise();
}

void ZListBoxBase::SetColumnCount(int count) {
  // The count lasts only while `computeColumnCount` is off; otherwise Actualise replaces it at
  // once.
  columnCount = std::clamp(count, 1, MaximumColumns);
  ZListBoxBase::Actualise();
}

void ZListBoxBase::SetColumnWidth(int width) {
  // Actualise divides by this width, so it must not be 0.
  wantedColumnWidth = std::max(width, 1);
  ZListBoxBase::Actualise();
}

void ZListBoxBase::SetComputeColumnCount(bool compute) {
  computeColumnCount = compute;
  ZListBoxBase::Actualise();
}

// An exact match wins over an earlier one that differs in case: with the items "ok" and "OK", the
// text "OK" gives 1 and "Ok" gives 0. Empty text gives -1.
int ZListBoxBase::FindItemByText(const ZString& text) const {
  int similar = -1;
  for (int i = 0; i < Count() && !text.IsEmpty(); i++) {
    const ZString itemText = items[i].GetText();
    if (itemText == text) return i;
    if (similar < 0 && EqualNoCase(itemText, text)) similar = i;
  }
  return similar;
}

ZString ZListBoxBase::GetCurrentItemText() const {
  return IsValidIndex(current) ? items[current].GetText() : ZString();
}

void ZListBoxBase::RemoveItem(const ZListItem* item) {
  const int index = IndexOf(item);
  if (index < 0) return;
  items.RemoveAt(index);
  ZListBoxBase::Actualise();
}

void ZListBoxBase::RemoveAllItems() {
  items.Clear();
  ZListBoxBase::Actualise();
}

void ZListBoxBase::MoveItem(int from, int to) {
  // Take runs before Insert, so `to` is the item's final index: moving 0 to 2 turns A B C into B C
  // A. `current` and `anchor` keep their indexes and do not follow the item.
  items.Insert(to, items.Take(from));
}

// Brings the indexes, columns and rows back in line after items or settings have changed. Disabled
// items are skipped forwards, and the clamping below catches an index that ran past the end.
void ZListBoxBase::Actualise() {
  while (SkipDisabledItems && current < Count() && !items[current].Enabled) current++;
  // An empty list gives 0 as well, so `current` can be 0 without an item behind it; hence the
  // IsValidIndex test before `items[current]` is used below.
  const int last = std::max(Count() - 1, 0);
  current = std::min(current, last);
  anchor = std::min(anchor, last);
  // A width of 250 holds 2 columns of 100; a width of 50 would hold 0, which is raised to 1.
  if (computeColumnCount) columnCount = std::clamp(ClientRect.Width() / wantedColumnWidth, 1, MaximumColumns);
  UpdateVisibleRows();
  // Keeps a multiple selection from being empty while there is a current item.
  if (MultiSelect && IsValidIndex(current) && GetFirstSelectedIndex() < 0) items[current].Selected = true;
  Invalidate();
}

void ZListBoxBase::SetSelected(int index, bool notify) {
  // Selecting the current item again leaves `anchor` alone and posts no event. The Selected flags
  // are not touched here; SetItemSelected changes those.
  if (!IsValidIndex(index) || index == current) return;
  InvalidateItem(current);
  current = anchor = index;
  InvalidateItem(current);
  EnsureVisible(current);
  if (notify) Post(OnSelect);
}

void ZListBoxBase::SetItemSelected(int index, bool selected, bool notify) {
  if (!MultiSelect || !IsValidIndex(index) || items[index].Selected == selected) return;
  items[index].Selected = selected;
  InvalidateItem(index);
  if (notify) Post(OnSelect);
}

void ZListBoxBase::SelectAll(bool selected, bool notify) {
  if (!MultiSelect) return;
  // Disabled items are included, unlike in SetCheckOfSelected, and a single event covers the whole
  // change.
  for (const auto& item : items) item->Selected = selected;
  if (notify) Post(OnSelect);
  Invalidate();
}

int ZListBoxBase::GetFirstSelectedIndex() const {
  for (int i = 0; i < Count(); i++)
    if (items[i].Selected) return i;
  return -1;
}

// Does not look at Enabled; SetCheckOfSelected and ToggleCheck test it before they call this.
void ZListBoxBase::SetItemCheck(int index, ZCheckBoxState state, bool notify) {
  if (!IsValidIndex(index) || items[index].GetCheck() == state) return;
  ZListItem& item = items[index];
  item.SetCheck(state);
  InvalidateItem(index);
  // The item owns the posted job, so deleting the item withdraws the event.
  if (notify) GlobalEventProcessor.Post(item, [this, &item] { FireCheck(item); });
}

void ZListBoxBase::SetCheckOfSelected(ZCheckBoxState state, bool notify) {
  for (int i = 0; MultiSelect && i < Count(); i++)
    if (items[i].Selected && items[i].Enabled) SetItemCheck(i, state, notify);
}

void ZListBoxBase::ToggleCheck(int index, bool notify) {
  if (!IsValidIndex(index)) return;
  const ZListItem& item = items[index];
  // A state other than Off turns to Off. In a multiple selection, a selected item passes its new
  // state to the enabled selected items, so a mix of On and Off becomes uniform.
  const auto state = item.GetCheck() == ZCheckBoxState::Off ? ZCheckBoxState::On : ZCheckBoxState::Off;
  if (MultiSelect && item.Selected)
    SetCheckOfSelected(state, notify);
  else if (item.Enabled)
    SetItemCheck(index, state, notify);
}
