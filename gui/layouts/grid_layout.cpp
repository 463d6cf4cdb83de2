#include "gui/layouts/grid_layout.h"

#include <span>

#include "core/xml/xml_item.h"
#include "gui/base/style.h"
#include "gui/layouts/axis.h"

namespace {

constexpr int DefaultWeight = 100;  // of a column that has neither a width nor a weight from its controls

/// A column or a row.
struct Track {
  int size = 0;
  int weight = 0;  // 0: the size is fixed
};

int SumOf(std::span<const Track> tracks, int Track::*field) {
  int sum = 0;
  for (const Track& track : tracks) sum += track.*field;
  return sum;
}

/// The length of adjacent tracks with the gaps between them.
int GetLength(std::span<const Track> tracks, int spacing) {
  return SumOf(tracks, &Track::size) + (static_cast<int>(tracks.size()) - 1) * spacing;
}

/// Shares what the fixed tracks leave of `length` among the weighted ones.
void Distribute(std::span<Track> tracks, int length, bool keepSizes) {
  int weights = SumOf(tracks, &Track::weight);
  for (const Track& track : tracks)
    if (track.weight == 0) length -= track.size;
  for (Track& track : tracks) {
    if (track.weight == 0) continue;
    const int share = GetShare(length, track.weight, weights);
    track.size = keepSizes ? std::max(share, track.size) : share;
    length -= track.size;
    weights -= track.weight;
  }
}

/// Makes the weighted tracks as long as they are when they share the least length at which each one's share is enough.
void ShareEnough(std::span<Track> tracks) {
  const int weights = SumOf(tracks, &Track::weight);
  int shared = 0, fixed = 0;
  for (const Track& track : tracks) {
    if (track.weight == 0) {
      fixed += track.size;
      continue;
    }
    const int length = GetShare(track.size, weights, track.weight);
    shared = std::max(shared, length + (GetShare(length, track.weight, weights) < track.size));
  }
  Distribute(tracks, fixed + shared, false);
}

/// Widens the columns under a spanning control that needs `width`.
void Widen(std::span<Track> columns, int width) {
  const auto weighted = std::ranges::find_if(columns, &Track::weight);
  if (weighted == columns.end()) {
    const int missing = std::max(width - SumOf(columns, &Track::size), 0), count = static_cast<int>(columns.size());
    for (Track& column : columns) column.size += missing / count;
    columns.front().size += missing % count;
  } else if (SumOf({columns.begin(), weighted + 1}, &Track::size) < width) {
    const int weights = SumOf(columns, &Track::weight);
    for (const Track& column : columns)
      if (column.weight == 0) width -= column.size;
    for (Track& column : columns) column.size = std::max(column.size, GetShare(width, column.weight, weights));
  }
}

}  // namespace

class ZLayoutGrid::Table {
 public:
  struct Cell {
    ZControl& control;
    int row, column;
    ZPoint span;  // cut to the grid
  };

  /// Measures the rows.
  Table(const ZLayoutGrid& grid, SizeComputer computer)
      : columns(grid.columns), rows(grid.rows.size()), allPlastic(grid.rows.size(), true) {
    for (int column = 0; column < grid.columns; ++column)
      for (int row = 0; row < grid.GetRowCount(); ++row)
        if (ZControl* control = grid.rows[row][column])
          cells.push_back({*control,
                           row,
                           column,
                           {std::clamp(control->GridSpan.x, 1, grid.columns - column),
                            std::clamp(control->GridSpan.y, 1, grid.GetRowCount() - row)}});
    for (const Cell& cell : cells) {
      if (!cell.control.IsVisible() || cell.span.y > 1) continue;
      if (!cell.control.Plastic) allPlastic[cell.row] = false;
      Track& row = rows[cell.row];
      row = {std::max(row.size, computer(cell.control).y), std::max(row.weight, cell.control.LayoutRatio.y)};
    }
  }

  int GetWidth(const Cell& cell, SizeComputer computer) const {
    return cell.control.Plastic ? cell.control.ComputePlasticSizeWithBorder(true, rows[cell.row].size)
                                : computer(cell.control).x;
  }
  std::span<Track> GetColumns(const Cell& cell) { return std::span(columns).subspan(cell.column, cell.span.x); }
  std::span<Track> GetRows(const Cell& cell) { return std::span(rows).subspan(cell.row, cell.span.y); }

  /// Gives the columns their weights, and those without one their widths. Hidden controls count too, so that columns
  /// stay where they are.
  void WeighColumns(SizeComputer computer) {
    std::array<bool, MaxColumns> isNeeded{};
    std::array<int, MaxColumns> textWidths{};  // at least, of rows that hold wrapped texts alone
    for (const Cell& cell : cells) {
      Track& column = columns[cell.column];
      if (allPlastic[cell.row]) {
        if (!cell.control.Plastic || !cell.control.IsVisible()) continue;
        isNeeded[cell.column] = true;
        if (cell.span.x == 1) textWidths[cell.column] = std::max(textWidths[cell.column], cell.control.MinSize.x);
      } else if (cell.span.x > 1) {
        isNeeded[cell.column] = true;
      } else if (cell.control.Plastic || cell.control.LayoutRatio.x == 0) {
        column.size = std::max(column.size, GetWidth(cell, computer));
      } else {
        column.weight = std::max(column.weight, cell.control.LayoutRatio.x);
      }
    }
    for (size_t i = 0; i < columns.size(); ++i) {
      Track& column = columns[i];
      if (column.size > 0) column.size = std::max(column.size, textWidths[i]);
      if (column.size == 0 && column.weight == 0 && (isNeeded[i] || (i > 0 && columns[i - 1].size > 0)))
        column.weight = DefaultWeight;
    }
  }

  /// In a group of columns that is partly fixed, the weighted ones become fixed, as wide as the widest.
  void EqualizeGroups(int period) {
    const int count = static_cast<int>(columns.size());
    for (int first = 0; first < period && period < count; ++first) {
      int widest = 0;
      bool anyFixed = false;
      for (int i = first; i < count; i += period) {
        widest = std::max(widest, columns[i].size);
        anyFixed |= columns[i].weight == 0;
      }
      for (int i = first; i < count && anyFixed; i += period)
        if (columns[i].weight > 0) columns[i] = {widest, 0};
    }
  }

  /// Rows of plastic controls alone take their height from the column widths.
  void MeasurePlasticRows(int spacing) {
    for (size_t row = 0; row < rows.size(); ++row)
      if (allPlastic[row]) rows[row].size = 0;
    for (const Cell& cell : cells) {
      if (!allPlastic[cell.row] || !cell.control.IsVisible() || cell.span.y > 1) continue;
      const int height = cell.control.ComputePlasticSizeWithBorder(false, GetLength(GetColumns(cell), spacing));
      rows[cell.row].size = std::max(rows[cell.row].size, height);
    }
  }

  std::vector<Track> columns, rows;
  std::vector<bool> allPlastic;  // by row
  std::vector<Cell> cells;       // column by column
};

ZLayoutGrid::ZLayoutGrid(ZControl& owner, int columns, int rows)
    : ZLayout(owner), columns(std::clamp(columns, 1, MaxColumns)) {
  SetRowCount(rows);
}

void ZLayoutGrid::SetColumns(int count) {
  count = std::clamp(count, 1, MaxColumns);
  std::vector<ZControl*> outside;
  for (const Row& row : rows) std::copy_if(row.begin() + count, row.end(), back_inserter(outside), std::identity());
  for (ZControl* control : outside) RemoveControl(*control);
  columns = count;
  if (currentColumn >= columns) {
    currentColumn = 0;
    currentRow = std::min(currentRow + 1, GetRowCount());
  }
}

void ZLayoutGrid::SetRowCount(int count) {
  rows.resize(std::clamp(count, 0, MaxRows));
}

void ZLayoutGrid::AddRow() {
  currentRow = GetRowCount();
  currentColumn = 0;
  rows.emplace_back();
}

void ZLayoutGrid::ProvideCell() {
  if (currentRow >= GetRowCount()) AddRow();
}

void ZLayoutGrid::NextCell() {
  ProvideCell();
  if (++currentColumn < columns) return;
  currentColumn = 0;
  ++currentRow;
}

void ZLayoutGrid::SkipCells(int count) {
  for (int i = 0; i < count; ++i) NextCell();
}

void ZLayoutGrid::SetSpan(ZControl& control, int span, bool skip) {
  control.GridSpan.x = std::clamp(span, 1, MaxColumns);
  if (skip) SkipCells(control.GridSpan.x - 1);
}

void ZLayoutGrid::PrepareControl(ZControl& control) {
  AddControl(control);
  ProvideCell();
  if (ZControl* replaced = std::exchange(rows[currentRow][currentColumn], &control)) ZLayout::RemoveControl(*replaced);
  control.GridSpan = {1, 1};
  NextCell();
}

void ZLayoutGrid::RemoveControl(ZControl& control) {
  ZLayout::RemoveControl(control);
  for (auto row = rows.begin(); row != rows.end(); ++row) {
    const auto cell = std::ranges::find(*row, &control);
    if (cell == row->end()) continue;
    *cell = nullptr;
    if (std::ranges::any_of(*row, std::identity())) return;
    const int index = static_cast<int>(row - rows.begin());
    rows.erase(row);
    // The fill position must not move onto the controls of the row above.
    if (index < currentRow)
      --currentRow;
    else if (index == currentRow)
      currentColumn = 0;
    return;
  }
}

void ZLayoutGrid::LoadFromXml(const ZXMLItem& item) {
  ZLayout::LoadFromXml(item);
  SetColumns(ReadLength(item, "columns", columns));
  if (item.HasAttribute("rows")) SetRowCount(ReadLength(item, "rows", 0));
  VerticalFill = ReadLength(item, "verticalfill", VerticalFill) != 0;
  ColumnSpanCount = ReadLength(item, "columnspancount", ColumnSpanCount);
}

void ZLayoutGrid::LoadControlAttributes(ZControl& control, const ZXMLItem& item) {
  if (item.HasAttribute("hspan")) SetSpan(control, ReadLength(item, "hspan", 1));
  control.GridSpan.y = ReadLength(item, "vspan", control.GridSpan.y);
}

ZRect ZLayoutGrid::Arrange(ZRect rect) {
  const int spacing = GetSpacing();
  const SizeComputer size = [](const ZControl& control) {
    return control.GetSize() + control.LayoutBorder + control.LayoutBorder;
  };
  Table table(*this, size);
  if (VerticalFill) {
    const auto used = std::ranges::count_if(table.rows, [](const Track& row) { return row.weight || row.size > 0; });
    Distribute(table.rows, rect.Height() - (static_cast<int>(used) - 1) * spacing, false);
  }

  table.WeighColumns(size);
  for (const Table::Cell& cell : table.cells)
    if (cell.span.x > 1 && cell.control.LayoutRatio.x == 0) Widen(table.GetColumns(cell), table.GetWidth(cell, size));
  table.EqualizeGroups(ColumnSpanCount);
  Distribute(table.columns, rect.Width() - (columns - 1) * spacing, true);
  table.MeasurePlasticRows(spacing);

  std::vector<int> tops;
  for (const Track& row : table.rows) {
    tops.push_back(rect.top);
    if (row.size > 0) rect.top += row.size + spacing;
  }
  for (const Table::Cell& cell : table.cells) {
    if (table.rows[cell.row].size <= 0) continue;
    const int x = rect.left + GetLength(std::span(table.columns).first(cell.column), spacing) + spacing;
    const int y = tops[cell.row];
    cell.control.PlaceInRect(
        {x, y, x + GetLength(table.GetColumns(cell), spacing) - 1, y + GetLength(table.GetRows(cell), spacing) - 1});
  }
  return rect;
}

void ZLayoutGrid::ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) {
  const int spacing = GetSpacing();
  Table table(*this, computer);
  if (std::ranges::none_of(table.cells, [](const Table::Cell& cell) { return cell.control.IsVisible(); })) return;
  table.WeighColumns(computer);
  for (Track& column : table.columns) column.size = 0;  // only what is seen needs room
  for (const Table::Cell& cell : table.cells) {
    if (!cell.control.IsVisible() || cell.span.x > 1) continue;
    Track& column = table.columns[cell.column];
    column.size =
        std::max(column.size, table.allPlastic[cell.row] ? computer(cell.control).x : table.GetWidth(cell, computer));
  }
  for (const Table::Cell& cell : table.cells)
    if (cell.control.IsVisible() && cell.span.x > 1) Widen(table.GetColumns(cell), computer(cell.control).x);
  ShareEnough(table.columns);
  if (std::ranges::find(table.allPlastic, true) != table.allPlastic.end()) {
    // Wrapped texts are as high as the width makes them that the owner has at least.
    const std::vector<Track> needed = table.columns;
    const int least = std::max({GetLength(needed, spacing), sizes.rest.x, Owner.ScaleX(Owner.MinClientSize.x),
                                Owner.GetStyle().GetMinimalControlSize(Owner).x - sizes.sum.x});
    Distribute(table.columns, least - (columns - 1) * spacing, true);
    table.MeasurePlasticRows(spacing);
    table.columns = needed;
  }
  table.EqualizeGroups(ColumnSpanCount);
  if (VerticalFill) ShareEnough(table.rows);

  std::erase_if(table.rows, [](const Track& row) { return row.size <= 0; });
  AddStrip(sizes, false, std::max(GetLength(table.rows, spacing), 0), GetLength(table.columns, spacing));
}

uint8_t ZLayoutGrid::GetExpandFlags() const {
  uint8_t flags = 0;
  for (const Row& row : rows)
    for (ZControl* control : row)
      if (control && control->IsVisible()) flags |= GetWeightedExpandFlags(*control);
  return VerticalFill ? flags : flags & ZExpand::X;
}
