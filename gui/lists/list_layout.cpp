// Placing, scrolling and painting the items of a list box.
//
// With a fixed row height the items run across the columns first, and all geometry is arithmetic. With measured heights
// they run down each column first, and only the visible ones are measured.
#include "gfx/span_ops.h"
#include "gui/base/style.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/scroll_bar.h"

namespace {

constexpr uint8_t HoveredRowAlpha = 28;

}  // namespace

// A fixed height wins and is taken as it is; the item height is scaled, and the style's default
// comes last. The lower limit of 1 matters because callers divide by the result. They must rule
// out measured heights first, for which it is 0.
int ZListBoxBase::GetRowHeight() const {
  if (HasMeasuredHeights()) return 0;
  if (fixedRowHeight) return *fixedRowHeight;
  return std::max(itemHeight ? ScaleY(*itemHeight) : GetMetric(ZStyleMetric::DefaultListBoxItemHeight), 1);
}

int ZListBoxBase::GetColumnWidth() const {
  // At least 1, since ItemFromPoint divides by the width. A list 310 wide with 3 columns gives 103
  // each, or 100 if the count is computed and 100 is wanted.
  const int share = std::max(ClientRect.Width() / columnCount, 1);
  return computeColumnCount ? std::min(wantedColumnWidth, share) : share;
}

int ZListBoxBase::GetCheckColumnWidth() const {
  return GetMetric(ZStyleMetric::ListBoxItemCheckBoxSize) + 2 * ScaleX(CheckBoxMargin);
}

// Nothing is cached: each call creates a drawer and measures the content again, so it should be
// asked for visible items only.
int ZListBoxBase::GetItemHeight(int index) const {
  const int width = ClientRect.Width() - (ShowsCheckBox(index) ? GetCheckColumnWidth() : 0);
  const ZSharedContent content = items[index].GetContent();
  ZDrawer drawer = CreateDrawer();
  const int height = width > 0 ? content->ComputeHeight(drawer, width) : content->ComputeMaximalHeight(drawer);
  // Lines of text stand as far apart as in other lists.
  return std::max({height, GetMetric(ZStyleMetric::DefaultListBoxItemHeight), 1});
}

ZPoint ZListBoxBase::GetMinimalContentSize() {
  // With measured heights the row height is 0, so MinVisibleRows demands no height. A computed
  // column count asks for the width of one column only.
  return {GetCheckColumnWidth() * (computeColumnCount ? 1 : columnCount), MinVisibleRows * GetRowHeight()};
}

void ZListBoxBase::UpdatePlacement() {
  ZControl::UpdatePlacement();
  ZListBoxBase::Actualise();
}

// Element i belongs to item first + i. With two columns from top 0 to bottom 99 and items 40 high,
// the third would end at 119 and opens the second column. The fifth ends at 119 in the last
// column, so it is added as the cut-off item and ends the loop.
std::vector<ZRect> ZListBoxBase::PlaceMeasuredItems(int first) const {
  std::vector<ZRect> rects;
  const int width = GetColumnWidth();
  int column = 0, y = ClientRect.top;
  for (int index = first; index < Count(); index++) {
    const int height = GetItemHeight(index);
    // Only the last column shows an item cut off.
    for (; column < columnCount - 1 && y + height - 1 > ClientRect.bottom; column++) y = ClientRect.top;
    const int x = ClientRect.left + column * width;
    rects.push_back(ZRect::FromSize({x, y}, {width, height}));
    if (rects.back().bottom > ClientRect.bottom) break;
    y += height;
  }
  return rects;
}

// Needs at least one item, because rects.back() is read; UpdateVisibleRows handles the empty list
// before.
ZListBoxBase::View ZListBoxBase::FitMeasuredItems() const {
  const auto viewFrom = [this](int first) {
    const std::vector<ZRect> rects = PlaceMeasuredItems(first);
    const int visible = static_cast<int>(rects.size());
    return View{first, visible, visible - (rects.back().bottom > ClientRect.bottom)};
  };
  // Items may have been removed since, so the old start is limited to the last one. With one
  // column of 100 and five items 40 high, a start at 4 goes back to 3, where two items fit; from 2
  // the last would be cut off.
  View fitted = viewFrom(std::min(view.first, Count() - 1));
  // When the end of the list is in view, scroll back until the view is full.
  while (fitted.first > 0 && fitted.page == fitted.visible) {
    const View earlier = viewFrom(fitted.first - 1);
    if (earlier.page < earlier.visible) break;
    fitted = earlier;
  }
  // An item taller than the list still counts as a page, so that scrolling moves on.
  fitted.page = std::max(fitted.page, 1);
  return fitted;
}

void ZListBoxBase::UpdateVisibleRows() {
  if (items.IsEmpty()) {
    view = {0, 0, 0};
    scrollBar.SetRange(0, 0, 0, 1);
    return;
  }
  if (HasMeasuredHeights()) {
    view = FitMeasuredItems();
  } else {
    // A list lower than one row still has a page of one row. At height 105 with rows of 20 and 2
    // columns, the page is 10 items and 12 are visible. The visible count is not limited to the
    // items that exist, so its users check the index.
    const int height = std::max(ClientRect.Height(), GetRowHeight());
    view.page = height / GetRowHeight() * columnCount;
    view.visible = view.page + (height % GetRowHeight() != 0 ? columnCount : 0);
  }
  const int step = GetRowStep();
  // With several columns the range is rounded up to whole rows: 7 items in 3 columns count as 9.
  scrollBar.SetRange(0, step > 1 ? (Count() + step - 1) / step * step : Count() - 1, view.first, view.page);
  scrollBar.LineStep = step;
  // The position is read back from the scroll bar and rounded down, so view.first is the start of
  // a row.
  view.first = scrollBar.Position / step * step;
}

void ZListBoxBase::SetFirstVisible(int index) {
  if (items.IsEmpty()) return;
  const int step = GetRowStep();
  // The last row may be incomplete: 10 items in 3 columns with a page of 6 give 12 - 6 = 6, so
  // index 8 scrolls to 6. A list shorter than a page stays at 0.
  const int lastPageStart = (Count() + step - 1) / step * step - view.page;
  index = std::max(std::min(index / step * step, lastPageStart), 0);
  if (index == view.first) return;
  view.first = index;
  Invalidate();
  UpdateVisibleRows();
  Post(OnScroll);
}

void ZListBoxBase::EnsureVisible(int index) {
  if (items.IsEmpty()) return;
  index = std::clamp(index, 0, Count() - 1);
  if (index < view.first) return SetFirstVisible(index);
  // Rounding to a row start can fall short. With 11 items, 3 columns and a page of 6, index 10
  // asks for 5 and gets 3, which shows 3 to 8; the loop below then goes on to 6. It also ends when
  // the view cannot move any further.
  if (index >= view.first + view.page) SetFirstVisible(index - view.page + 1);
  // With measured heights, the page changes with the items on it.
  for (int before = -1; index >= view.first + view.page && view.first != before;) {
    before = view.first;
    SetFirstVisible(before + GetRowStep());
  }
}

ZRect ZListBoxBase::GetItemRect(int index) const {
  const int place = index - view.first;
  if (!IsValidIndex(index) || place < 0 || place >= view.visible) return {};
  if (HasMeasuredHeights()) {
    // Each call measures the visible items again, so a loop over rows should use
    // PlaceMeasuredItems once, as Paint does.
    const std::vector<ZRect> rects = PlaceMeasuredItems(view.first);
    return place < std::ssize(rects) ? rects[place] : ZRect();
  }
  const int width = GetColumnWidth(), height = GetRowHeight();
  // Place 7 in 3 columns is column 1 of row 2.
  return ZRect::FromSize({ClientRect.left + place % columnCount * width, ClientRect.top + place / columnCount * height},
                         {width, height});
}

ZRect ZListBoxBase::GetCheckBoxRectIn(const ZRect& itemRect) const {
  // The empty rectangle of a hidden item stays empty, so its check box cannot be hit.
  if (itemRect.IsEmpty()) return itemRect;
  const int size = GetMetric(ZStyleMetric::ListBoxItemCheckBoxSize);
  return ZRect::FromSize({itemRect.left + ScaleX(CheckBoxMargin), itemRect.top + itemRect.Height() / 2 - size / 2},
                         {size, size});
}

bool ZListBoxBase::IsOnCheckBox(int index, ZPoint point) const {
  return IsValidIndex(index) && ShowsCheckBox(index) && GetCheckBoxRect(index).Contains(point.x, point.y);
}

int ZListBoxBase::ItemFromPoint(ZPoint point) const {
  if (items.IsEmpty()) return -1;
  const int column = std::clamp((point.x - ClientRect.left) / GetColumnWidth(), 0, columnCount - 1);
  // Points above or below the view lead to items outside it, which lets a drag past the edge
  // scroll. With first 6, 3 columns and rows of 20, a point 45 below the top in column 1 gives 6 +
  // 2 * 3 + 1 = 13.
  const int index = HasMeasuredHeights()
                        ? MeasuredItemFromPoint(column, point.y)
                        : view.first + (point.y - ClientRect.top) / GetRowHeight() * columnCount + column;
  return std::clamp(index, 0, Count() - 1);
}

int ZListBoxBase::MeasuredItemFromPoint(int column, int y) const {
  if (y < ClientRect.top) return view.first + (y - ClientRect.top) / GetItemHeight(view.first);
  if (y > ClientRect.bottom) return view.first + view.visible + (y - ClientRect.bottom) / GetItemHeight(view.first);
  const int left = ClientRect.left + column * GetColumnWidth();
  int index = view.first;
  for (const ZRect& rect : PlaceMeasuredItems(view.first)) {
    // Stops at the item of this column that reaches down to y. On the ground below a column's last
    // item, it stops at the first item of the next column instead, so callers that need a real hit
    // also test the rectangle.
    if (rect.left > left || (rect.left == left && rect.bottom >= y)) break;
    index++;
  }
  return index;
}

ZCursorChoice ZListBoxBase::GetCursor(ZPoint point) {
  const int index = ItemFromPoint(point);
  if (!IsOnCheckBox(index, point)) return ZControl::GetCursor(point);
  return items[index].Enabled ? ZStdCursor::Link : ZStdCursor::No;
}

void ZListBoxBase::Paint(ZDrawer& drawer) {
  const ZRect clip = drawer.GetClipRect();
  const auto paint = [&](int index, const ZRect& rect) {
    const ZRect shown = rect.Intersect(ClientRect).Intersect(clip);
    if (shown.IsEmpty()) return;
    // Each row is clipped to its visible part, so long content cannot run into its neighbours. The
    // clip is restored after the last row.
    drawer.SetClipRect(shown);
    PaintItem(drawer, rect, index);
  };
  int index = view.first;
  if (HasMeasuredHeights())
    for (const ZRect& rect : PlaceMeasuredItems(view.first)) paint(index++, rect);
  else
    for (; index < std::min(view.first + view.visible, Count()); index++) paint(index, GetItemRect(index));
  drawer.SetClipRect(clip);
}

void ZListBoxBase::PaintItem(ZDrawer& drawer, const ZRect& rect, int index) {
  const ZListItem& item = items[index];
  const bool isCurrent = index == current;
  const uint8_t before = drawer.GetEnabled();
  // A disabled item is drawn disabled in an enabled list, but an enabled item does not override a
  // disabled list.
  drawer.SetEnabled(item.Enabled ? GetDrawState() : GetDrawState() & ~ZDrawState::Enabled);
  if (pointer && !SelectOnMove && item.Enabled && rect.Contains(pointer->x, pointer->y))
    drawer.FillRectangle(rect, Faded(drawer.GetStyleColor(ZStdColor::Shape), HoveredRowAlpha), ZColorOp::Alphablend);
  GetStyle().DrawListItem(
      *this, drawer, rect,
      {.enabled = item.Enabled, .selected = MultiSelect ? item.Selected : isCurrent, .current = isCurrent});
  ZRect contentRect = rect;
  if (ShowsCheckBox(index)) {
    const ZRect box = GetCheckBoxRectIn(rect);
    GetStyle().DrawCheckBoxIcon(*this, drawer, item.GetCheck(), box);
    // Leaves out the same width that GetItemHeight subtracts for the check box.
    contentRect.left = box.right + ScaleX(CheckBoxMargin);
  }
  DrawItem(drawer, *item.GetContent(), contentRect, index);
  drawer.SetEnabled(before);
}

void ZListBoxBase::DrawItem(ZDrawer& drawer, const ZContentData& content, ZRect rect, int) {
  rect.left += ScaleX(ItemInset);
  rect.right -= ScaleX(ItemInset);
  content.DrawShortened(drawer, rect);
}
