// A table of controls at the top of the remaining area, filled row by row.
#pragma once

#include <array>

#include "gui/layouts/layout.h"

/// Columns share the free width by their controls' LayoutRatio.x; rows keep their heights unless VerticalFill is set.
class ZLayoutGrid : public ZLayout {
 public:
  static constexpr int MaxColumns = 32, MaxRows = 1000;

  /// Both counts are clamped to their ranges.
  explicit ZLayoutGrid(ZControl& owner, int columns = 1, int rows = 0);

  int ColumnSpanCount = 0;    // the period of repeating column groups, which get equal widths; 0 for none
  bool VerticalFill = false;  // rows share the free height by LayoutRatio.y

  int GetColumns() const { return columns; }
  int GetRowCount() const { return static_cast<int>(rows.size()); }
  /// Controls in columns that go away leave the layout.
  void SetColumns(int count);
  /// Controls in rows that go away are no longer placed.
  void SetRowCount(int count);

  /// Appends an empty row, in which the next control is placed.
  void AddRow();
  /// Leaves the next cell empty.
  void NextCell();
  void SkipCells(int count);
  /// Lets the control cover `span` columns. With `skip`, the covered cells of the control added last stay empty.
  void SetSpan(ZControl& control, int span, bool skip = true);

  void PrepareControl(ZControl& control) override;
  /// A row that becomes empty is removed.
  void RemoveControl(ZControl& control) override;
  void LoadFromXml(const ZXMLItem& item) override;
  void LoadControlAttributes(ZControl& control, const ZXMLItem& item) override;
  ZRect Arrange(ZRect rect) override;
  uint8_t GetExpandFlags() const override;

 private:
  class Table;  // the widths and heights of one pass
  using Row = std::array<ZControl*, MaxColumns>;

  void ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) override;
  /// Makes sure that the fill position lies in a cell.
  void ProvideCell();

  int columns;
  std::vector<Row> rows;
  int currentRow = 0, currentColumn = 0;  // the fill position
};
