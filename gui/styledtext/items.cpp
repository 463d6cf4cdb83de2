/*
 * Measures, lays out and draws the tree of containers, rows and cells. Measure and the minimum
 * sizes answer questions without changing items, while Layout passes the available space down and
 * stores a height in each item it reaches, which Draw then uses. Rows don't store column widths:
 * AssignWidths derives them again for each pass, helped by the natural widths cached in the
 * context. Lengths are clamped along the way, so extreme numbers in the markup don't overflow the
 * sums.
 */
#include "gui/styledtext/items.h"

#include "gfx/drawer.h"
#include "gui/styledtext/background.h"

namespace {

using Kind = ZSizeText::Kind;

/// The row width at which a cell that gets `percent` of it is `cellWidth` wide.
int GetRowWidthFor(int cellWidth, int percent) {
  // Rounds up so that the share computed back from the row is wide enough: 31 pixels at 40 % need
  // 78, of which 40 % is 31, while 77 would give 30. The test for zero also avoids a division by
  // zero.
  return percent > 0 ? LimitLength((int64_t{cellWidth} * 100 + percent - 1) / percent) : 0;
}

}  // namespace

// Font -1 becomes font 0, and a colour with zero alpha counts as not given.
ZSTMLContext::ZSTMLContext(const ZSTML& document, ZDrawer& drawer, int font, ZColor color)
    : document(document),
      drawer(drawer),
      font(font == -1 ? 0 : font),
      color(color.alpha != 0 ? color : drawer.GetStyleColor(ZStdColor::Text)) {}

int ZSTMLContext::GetPixels(const ZSizeText& size, bool vertical) const {
  if (size.kind == Kind::Metric) return LimitLength(drawer.GetStyleMetric(static_cast<int>(size.metric)));
  constexpr int Largest = 0x7FFF;
  // Capped before scaling, so that the scaled value starts from a moderate number.
  const int value = std::min(size.value, Largest);
  return vertical ? drawer.ScaleY(value) : drawer.ScaleX(value);
}

int ZSTMLContainer::ComputeHeight(ZSTMLContext& context, ZPoint available) {
  int sum = 0;
  // Each item is offered what the ones above it left: of 200 pixels, after an item of 50, a row
  // with a height of 50 % gets 75.
  for (auto& item : items)
    sum = LimitLength(sum + item->Layout(context, {available.x, LimitLength(available.y - sum)}));
  // The container reports no more than it was offered, but its items keep their own heights.
  return std::min(available.y, sum);
}

ZPoint ZSTMLContainer::Measure(ZSTMLContext& context, int width) const {
  ZPoint total;
  for (auto& item : items) {
    const ZPoint size = item->Measure(context, width);
    total = {std::max(total.x, size.x), LimitLength(total.y + size.y)};
  }
  return total;
}

int ZSTMLContainer::GetMinWidth(ZSTMLContext& context) const {
  int width = 0;
  for (auto& item : items) width = std::max(width, item->GetMinWidth(context));
  return width;
}

int ZSTMLContainer::GetMinHeight(ZSTMLContext& context) const {
  int height = 0;
  for (auto& item : items) height = LimitLength(height + item->GetMinHeight(context));
  return height;
}

bool ZSTMLContainer::CanWrap() const {
  return std::ranges::any_of(items, [](auto& item) { return item->CanWrap(); });
}

void ZSTMLContainer::Draw(ZSTMLContext& context, ZRect rect, bool selected) const {
  int y = rect.top;
  for (auto& item : items) {
    // Rectangles include their last pixel: an item of height 5 at y 10 ends at 14.
    item->Draw(context, {rect.left, y, rect.right, y + item->GetHeight() - 1}, selected);
    y = LimitLength(y + item->GetHeight());
  }
}

int ZSTMLTableCell::ComputeHeight(ZSTMLContext& context, ZPoint available) {
  const int edges = 2 * frame.GetInset();
  // The content is laid out inside the frame, and the frame is added back, so the stored height is
  // that of the whole cell.
  return ZSTMLContainer::ComputeHeight(context, {available.x - edges, available.y - edges}) + edges;
}

ZPoint ZSTMLTableCell::Measure(ZSTMLContext& context, int available) const {
  const int edges = 2 * frame.GetInset();
  return ZSTMLContainer::Measure(context, available - edges) + ZPoint{edges, edges};
}

int ZSTMLTableCell::GetMinWidth(ZSTMLContext& context) const {
  // A percentage has no pixel value without a row width, so here it sets no lower bound.
  const int fixed = width.kind == Kind::Percents ? 0 : context.GetPixels(width, false);
  return std::max(ZSTMLContainer::GetMinWidth(context), fixed) + 2 * frame.GetInset();
}

int ZSTMLTableCell::GetMinHeight(ZSTMLContext& context) const {
  return ZSTMLContainer::GetMinHeight(context) + 2 * frame.GetInset();
}

void ZSTMLTableCell::Draw(ZSTMLContext& context, ZRect rect, bool selected) const {
  selected = DrawSTMLBackground(*this, context.drawer, rect, selected, frame);
  rect = rect.Grown(-frame.GetInset());
  // The row hands over its full inner height, which may exceed the height of this cell's content;
  // the difference is what the alignment distributes. With rows 10 to 49 and a content height of
  // 10, centring starts at 25 and bottom alignment at 40. The maximum keeps content that is too
  // tall from starting above the frame.
  const int contentHeight = GetHeight() - 2 * frame.GetInset();
  if (alignment == ZVerticalObjectLayout::Center)
    rect.top = std::max(rect.top, (rect.top + rect.bottom) / 2 - (contentHeight - 1) / 2);
  else if (alignment == ZVerticalObjectLayout::Bottom)
    rect.top = std::max(rect.top, rect.bottom - (contentHeight - 1));
  ZSTMLContainer::Draw(context, rect, selected);
}

int ZSTMLTableRow::GetOverhead() const {
  // Three cells with a spacing of 4 and an inset of 2 cost 12 pixels. The maximum keeps a row
  // without cells from counting a negative gap.
  return LimitLength(cellSpacing * std::max<int64_t>(std::ssize(cells) - 1, 0) + 2 * frame.GetInset());
}

// Works in two passes, because percentages apply to what the other columns leave. The first takes
// the overhead and the pixel and autosize columns off the width; the second shares out the rest.
// With 200 pixels left and cells of 50 %, 0 % and 0 %, the unspecified ones get 25 % each, so the
// widths are 100, 50 and 50.
std::vector<ZSTMLTableRow::Column> ZSTMLTableRow::AssignWidths(ZSTMLContext& context, int width) const {
  std::vector<Column> columns;
  int free = width - GetOverhead(), percentsLeft = 100, unspecified = 0;
  for (auto& cell : cells) {
    Column& column = columns.emplace_back(Column{*cell, std::nullopt});
    const int edges = 2 * cell->frame.GetInset();
    if (cell->autosize) {
      // Measuring a cell measures the rows nested in it, which come back here for their own cells;
      // the entry lasts as long as the context.
      auto known = context.naturalWidths.find(cell.get());
      if (known == context.naturalWidths.end())
        known = context.naturalWidths.emplace(cell.get(), cell->Measure(context, ZStyledText::Unlimited).x).first;
      column.width = LimitLength(known->second + edges);
    } else if (cell->width.kind != Kind::Percents) {
      column.width = context.GetPixels(cell->width, false) + edges;
    } else {
      column.percent = LimitLength(cell->width.value);
      percentsLeft = LimitLength(percentsLeft - *column.percent);
      unspecified += column.percent == 0;
    }
    free = LimitLength(free - column.width);
  }
  for (Column& column : columns) {
    if (!column.percent) continue;
    if (column.percent == 0) {
      // Dividing by the number of cells still waiting passes the rounding remainder on: three
      // cells share 100 % as 33, 33 and 34.
      column.percent = percentsLeft / unspecified--;
      percentsLeft -= *column.percent;
    }
    column.width = LimitLength(int64_t{*column.percent} * free / 100);
  }
  return columns;
}

int ZSTMLTableRow::ComputeHeight(ZSTMLContext& context, ZPoint available) {
  const int edges = 2 * frame.GetInset();
  int tallest = 0;
  for (const Column& column : AssignWidths(context, available.x))
    tallest = std::max(tallest, column.cell.Layout(context, {column.width, available.y - edges}));
  // Without a requested height the tallest cell decides. A requested one can make the row taller,
  // but not shorter than its cells.
  if (!requestedHeight.IsSet()) return tallest + edges;
  const int requested = requestedHeight.kind == Kind::Percents
                            ? LimitLength(int64_t{requestedHeight.value} * available.y / 100)
                            : std::min(available.y, context.GetPixels(requestedHeight, true));
  return std::max(tallest + edges, requested);
}

ZPoint ZSTMLTableRow::Measure(ZSTMLContext& context, int width) const {
  int64_t fixed = GetOverhead();
  // Percentage columns depend on one common width, so the largest demand counts instead of the
  // sum: 30 pixels at 25 % ask for 120 and 80 at 50 % for 160, which makes 160. Pixel and autosize
  // columns are added to that.
  int shared = 0, tallest = 0;
  for (const Column& column : AssignWidths(context, width)) {
    const ZPoint size = column.cell.Measure(context, column.width);
    tallest = std::max(tallest, size.y);
    if (column.percent)
      shared = std::max(shared, GetRowWidthFor(size.x, *column.percent));
    else
      fixed += column.width;
  }
  const int height = tallest + 2 * frame.GetInset();
  if (const std::optional<int> requested = GetFixedHeight(context))
    return {GetMinWidth(context), std::max(height, *requested)};
  return {LimitLength(fixed + shared), height};
}

std::optional<int> ZSTMLTableRow::GetFixedHeight(const ZSTMLContext& context) const {
  // A percentage needs the available height, which ComputeHeight knows and the measuring methods
  // don't.
  if (!requestedHeight.IsSet() || requestedHeight.kind == Kind::Percents) return std::nullopt;
  return context.GetPixels(requestedHeight, true);
}

int ZSTMLTableRow::GetMinHeight(ZSTMLContext& context) const {
  if (const std::optional<int> requested = GetFixedHeight(context)) return *requested;
  int tallest = 0;
  for (auto& cell : cells) tallest = std::max(tallest, cell->GetMinHeight(context));
  return tallest + 2 * frame.GetInset();
}

int ZSTMLTableRow::GetMinWidth(ZSTMLContext& context) const {
  int64_t fixed = GetOverhead();
  int shared = 0;
  // Width 0 will do, since the widths of pixel and autosize columns don't depend on it and those
  // of percentage columns are not read here.
  for (const Column& column : AssignWidths(context, 0)) {
    if (column.percent)
      shared = std::max(shared, GetRowWidthFor(column.cell.GetMinWidth(context), *column.percent));
    else
      fixed += column.width;
  }
  return LimitLength(fixed + shared);
}

bool ZSTMLTableRow::CanWrap() const {
  return std::ranges::any_of(cells, [](auto& cell) { return cell->CanWrap(); });
}

void ZSTMLTableRow::Draw(ZSTMLContext& context, ZRect rect, bool selected) const {
  // The cells start from the state that the row's background leaves, and each cell may change it
  // again for its content.
  selected = DrawSTMLBackground(*this, context.drawer, rect, selected, frame);
  const ZRect inner = rect.Grown(-frame.GetInset());
  int x = inner.left;
  // Takes the outer width, because GetOverhead already subtracts the frame. It has to be the width
  // that Layout was given, or the stored heights would belong to other columns.
  for (const Column& column : AssignWidths(context, rect.Width())) {
    column.cell.Draw(context, {x, inner.top, x + column.width - 1, inner.bottom}, selected);
    x = LimitLength(x + column.width + cellSpacing);
  }
}
