#pragma once

#include <functional>
#include <vector>

#include "gui/widgets/panel.h"

/// A grid of controls with separators that the user drags. Columns and rows keep their proportions when the splitter is
/// resized, and are part of the saved state.
///
///     splitter.SetGrid(2, 1);
///     splitter.SetCellControl(0, 0, &splitter.Add<ZTreeControl>("folders"));
class ZSplitter : public ZPanel {
 public:
  static constexpr int MaxCount = 1000;  // of columns, and of rows

  ZSplitter(ZControl* parent, const ZString& name, bool background = false);

  /// Keeps the cells that stay inside the grid. Controls of the other cells are no longer placed.
  void SetGrid(int columns, int rows);
  /// Puts a child, or null, into a cell. Its LayoutRatio becomes the weight of the column and the row. Throws for a
  /// cell outside the grid.
  void SetCellControl(int column, int row, ZControl* control);

  void UpdatePlacement() override;
  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override;
  void Paint(ZDrawer& drawer) override;
  bool PreviewInput(ZControl* child, const ZSystemEvent& event) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  ZCursorChoice GetCursor(ZPoint at) override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  bool HasHelp() const override { return true; }

 private:
  struct Cell {
    ZControlRef<> control;
    ZPoint emptySize;  // the minimal size while there is no control
  };
  struct Extent {
    double length = 100;  // a weight before the first placement, then pixels
    int minimum = 1;
  };
  /// The columns or the rows. Positions count from the corner of ClientRect.
  struct Axis {
    std::vector<Extent> extents;
    int thickness = 0;  // of a separator
    int dragged = -1;   // the separator after this extent is being dragged
    int grab = 0;       // from the start of that separator to the pointer

    int Count() const { return static_cast<int>(extents.size()); }
    /// Where an extent begins; the separator before it ends there.
    int Start(int index) const;
    int SeparatorStart(int index) const { return Start(index + 1) - thickness; }
    /// -1 between the separators.
    int SeparatorAt(int position) const;
    int MinimalLength() const;
    void Fit(int length);
    void Grab(int separator, int position);
    void DragTo(int position);
  };

  void UpdateMinimalExtents();
  ZPoint ToClient(ZPoint at) const { return at - ZPoint{ClientRect.left, ClientRect.top}; }
  /// The column separator in x and the row separator in y; -1 for none.
  ZPoint HitTestSeparators(ZPoint at) const;
  bool IsDragging() const { return columns.dragged >= 0 || rows.dragged >= 0; }
  void EndDrag();
  void ForEachStoredExtent(const std::function<void(const ZString& key, double& length)>& visit);

  std::vector<std::vector<Cell>> cells;  // by row, then by column
  Axis columns, rows;
  ZPoint hovered{-1, -1};  // the separators under the pointer, as HitTestSeparators tells them
};
