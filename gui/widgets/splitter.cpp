/*
 * Divides the client area into columns and rows and lets the user move the separators between
 * them. Both directions use the same Axis code, which keeps a fractional length and a minimum for
 * each extent. UpdateMinimalExtents has to run before Fit or MinimalLength, as it supplies the
 * minima and the separator thickness. Fit then turns weights or old pixel lengths into lengths for
 * the present size, and Start derives from them the positions that placement, painting and hit
 * tests share. A drag moves length between two neighbours and requests a new layout.
 */
#include "gui/widgets/splitter.h"

#include "core/text/formatter.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

namespace {

// A thousand extents of this length add up to 1e9, which an int of 32 bits still holds.
constexpr double LargestExtent = 1e6;

}  // namespace

int ZSplitter::Axis::Start(int index) const {
  int start = 0;
  // Each length is cut to whole pixels before it is added. Lengths of 100.7 and 50 with a
  // thickness of 4 start at 0 and 104, and the separator between them at 100.
  for (int before = 0; before < index; ++before) start += static_cast<int>(extents[before].length) + thickness;
  return start;
}

int ZSplitter::Axis::SeparatorAt(int position) const {
  for (int index = 0; index + 1 < Count(); ++index)
    if (const int offset = position - SeparatorStart(index); offset >= 0 && offset < thickness) return index;
  return -1;
}

int ZSplitter::Axis::MinimalLength() const {
  // There is one separator fewer than extents. An empty axis would give a negative length, hence
  // the lower bound of 0.
  int length = -thickness;
  for (const Extent& extent : extents) length += extent.minimum + thickness;
  return std::max(length, 0);
}

void ZSplitter::Axis::Fit(int length) {
  const double available = std::max(length - (Count() - 1) * thickness, 0);
  double total = 0;
  for (const Extent& extent : extents) total += std::max(extent.length, 1.0);
  // Lengths that already fill the space are left alone. Otherwise they are weights: 1 and 3 in a
  // length of 304 with a separator of 4 share 300 pixels as 75 and 225.
  if (total != available)
    for (Extent& extent : extents)
      extent.length = std::max(std::min(available * extent.length / total, available), 1.0);

  // The first extents with room to spare pay for those that are too small, but only if that is enough for all.
  const auto spare = [](const Extent& extent) { return static_cast<int>(extent.length - extent.minimum); };
  int deficit = 0, surplus = 0;
  for (const Extent& extent : extents) (spare(extent) < 0 ? deficit : surplus) += std::abs(spare(extent));
  // If the surplus can't cover the deficit, the proportional lengths stay, even below their
  // minimum.
  if (deficit == 0 || surplus < deficit) return;
  for (Extent& extent : extents) {
    // Lengths of 60, 20 and 90 with minima of 30 have 30, -10 and 60 to spare. The first pays 10,
    // the second rises to its minimum and the third keeps its length: 50, 30 and 90.
    const int paid = std::min(spare(extent), deficit);
    extent.length = paid < 0 ? extent.minimum : extent.length - paid;
    deficit -= std::max(paid, 0);
  }
}

void ZSplitter::Axis::Grab(int separator, int position) {
  dragged = separator;
  if (dragged >= 0) grab = position - SeparatorStart(dragged);
}

void ZSplitter::Axis::DragTo(int position) {
  if (dragged < 0) return;
  Extent &before = extents[dragged], &after = extents[dragged + 1];
  const int sum = static_cast<int>(before.length + after.length);
  // The pair keeps its sum. With 100 and 80 from position 0, minima of 20 and a grab of 2, a
  // pointer at 172 asks for 170 but gets 160, which leaves 20. If both minima don't fit, the first
  // one wins.
  before.length = std::max(before.minimum, std::min(sum - after.minimum, position - grab - Start(dragged)));
  after.length = sum - before.length;
}

ZSplitter::ZSplitter(ZControl* parent, const ZString& name, bool background) : ZPanel(parent, name, background) {
  ShowsPressed = NoOwnHelp = true;
  SizeCoversChildren = false;  // the cells' present positions must not keep the splitter from shrinking
  InitializeControlType(*this, background ? ZControlType::Panel : ZControlType::NoBackground);
}

void ZSplitter::SetGrid(int columnCount, int rowCount) {
  // The dragged index must be gone before the extents shrink, since DragTo uses it and the next
  // one unchecked.
  EndDrag();
  columns.extents.resize(std::clamp(columnCount, 0, MaxCount));
  rows.extents.resize(std::clamp(rowCount, 0, MaxCount));
  cells.resize(rows.Count());
  for (auto& row : cells) row.resize(columns.Count());
  UpdateLayout();
}

void ZSplitter::SetCellControl(int column, int row, ZControl* control) {
  if (column < 0 || column >= columns.Count() || row < 0 || row >= rows.Count()) ThrowIndexOutOfRange();
  cells[row][column] = {control, {1, 1}};
  if (!control) return;
  control->ComputeMinimalSize();
  // The last control set in a column or row decides its weight.
  columns.extents[column].length = control->LayoutRatio.x;
  rows.extents[row].length = control->LayoutRatio.y;
}

void ZSplitter::UpdateMinimalExtents() {
  columns.thickness = GetMetric(ZStyleMetric::VSplitterSize);
  rows.thickness = GetMetric(ZStyleMetric::HSplitterSize);
  // Minima are rebuilt from 1, so they can fall again when a control gets smaller or leaves its
  // cell.
  for (Axis* axis : {&columns, &rows})
    for (Extent& extent : axis->extents) extent.minimum = 1;
  for (int row = 0; row < rows.Count(); ++row)
    for (int column = 0; column < columns.Count(); ++column) {
      const Cell& cell = cells[row][column];
      const ZPoint size = cell.control ? cell.control->MinSize : cell.emptySize;
      columns.extents[column].minimum = std::max(columns.extents[column].minimum, size.x + 1);
      rows.extents[row].minimum = std::max(rows.extents[row].minimum, size.y + 1);
    }
}

void ZSplitter::UpdatePlacement() {
  ZPanel::UpdatePlacement();
  UpdateMinimalExtents();
  columns.Fit(ClientRect.Width());
  rows.Fit(ClientRect.Height());
  for (int row = 0; row < rows.Count(); ++row)
    for (int column = 0; column < columns.Count(); ++column)
      if (ZControl* control = cells[row][column].control)
        control->PlaceInRect(
            {columns.Start(column), rows.Start(row), columns.SeparatorStart(column) - 1, rows.SeparatorStart(row) - 1});
}

ZPoint ZSplitter::GetMinimalContentSize() {
  UpdateMinimalExtents();
  return {columns.MinimalLength(), rows.MinimalLength()};
}

uint8_t ZSplitter::GetExpandFlags() {
  uint8_t flags = 0;
  for (const auto& row : cells)
    for (const Cell& cell : row) {
      if (!cell.control || !cell.control->IsVisible()) continue;
      if (cell.control->LayoutRatio.x > 0) flags |= ZExpand::X;
      if (cell.control->LayoutRatio.y > 0) flags |= ZExpand::Y;
    }
  return flags;
}

void ZSplitter::Paint(ZDrawer& drawer) {
  const auto draw = [&](const ZRect& separator, bool vertical, bool isHovered, bool isDragged) {
    // Only the separator under the pointer reacts to it.
    ZDrawer separatorDrawer = drawer;
    separatorDrawer.SetEnabled(GetDrawState() & ~(isHovered ? 0 : ZDrawState::Highlighted));
    GetStyle().DrawSplitter(*this, separatorDrawer, separator, vertical, isDragged);
  };
  const ZRect area = ClientRect;
  for (int index = 0; index + 1 < columns.Count(); ++index) {
    const int left = area.left + columns.SeparatorStart(index);
    draw({left, area.top, left + columns.thickness - 1, area.bottom}, true, index == hovered.x,
         index == columns.dragged);
  }
  for (int index = 0; index + 1 < rows.Count(); ++index) {
    const int top = area.top + rows.SeparatorStart(index);
    draw({area.left, top, area.right, top + rows.thickness - 1}, false, index == hovered.y, index == rows.dragged);
  }
}

ZPoint ZSplitter::HitTestSeparators(ZPoint at) const {
  if (!ClientRect.Contains(at.x, at.y)) return {-1, -1};
  return {columns.SeparatorAt(ToClient(at).x), rows.SeparatorAt(ToClient(at).y)};
}

bool ZSplitter::PreviewInput(ZControl* child, const ZSystemEvent& event) {
  if (event.Type == ZSystemEvent::MouseMove || event.Type == ZSystemEvent::MouseLeave) {
    const bool isOnCell = child || event.Type == ZSystemEvent::MouseLeave;
    const ZPoint hit = isOnCell ? ZPoint{-1, -1} : HitTestSeparators(ToControl(event));
    if (std::exchange(hovered, hit) != hit) Invalidate();
  }
  return ZPanel::PreviewInput(child, event);
}

bool ZSplitter::ProcessInput(const ZSystemEvent& event) {
  const ZPoint at = ToClient(ToControl(event));
  switch (event.Type) {
    case ZSystemEvent::LeftDown: {
      const ZPoint hit = HitTestSeparators(ToControl(event));
      // On a crossing both axes are grabbed; an axis that was missed gets -1 and ignores the
      // moves.
      columns.Grab(hit.x, at.x);
      rows.Grab(hit.y, at.y);
      if (IsDragging()) Invalidate();
      return true;
    }
    case ZSystemEvent::LeftUp:
      EndDrag();
      return true;
    case ZSystemEvent::MouseMove:
      if (!IsDragging()) return true;
      columns.DragTo(at.x);
      rows.DragTo(at.y);
      UpdateLayout();
      return true;
    default:
      return ZPanel::ProcessInput(event);
  }
}

void ZSplitter::EndDrag() {
  // The test has to come before the indexes are cleared.
  if (IsDragging()) Invalidate();
  columns.dragged = rows.dragged = -1;
}

void ZSplitter::CancelPress() {
  EndDrag();
  ZPanel::CancelPress();
}

ZCursorChoice ZSplitter::GetCursor(ZPoint at) {
  const ZPoint hit = IsDragging() ? ZPoint{columns.dragged, rows.dragged} : HitTestSeparators(at);
  if (hit.x >= 0) return hit.y >= 0 ? ZStdCursor::Size : ZStdCursor::ArrowLR;
  return hit.y >= 0 ? ZStdCursor::ArrowUD : ZPanel::GetCursor(at);
}

void ZSplitter::LoadFromXml(const ZXMLItem& item) {
  ZPanel::LoadFromXml(item);
  if (item.HasAttribute("background"))
    SetControlType(item.GetBool("background", false) ? ZControlType::Control : ZControlType::NoBackground);
  SetGrid(ReadInt(item, "columns", 1), ReadInt(item, "rows", 1));
  // Children fill the grid row by row: with two columns the child of index 3 goes to column 1, row
  // 1. Without columns the count is 0, so the division below isn't reached.
  const int count = std::min(static_cast<int>(Children.size()), columns.Count() * rows.Count());
  for (int index = 0; index < count; ++index)
    SetCellControl(index % columns.Count(), index / columns.Count(), Children[index]);
}

void ZSplitter::ForEachStoredExtent(const std::function<void(const ZString& key, double& length)>& visit) {
  // The keys, such as row0 and columns0, are those of saved states and have to stay the same for
  // reading them.
  for (auto [axis, pattern] : {std::pair{&rows, "row{0}"}, std::pair{&columns, "columns{0}"}})
    for (int index = 0; index < axis->Count(); ++index) visit(Format(pattern, index), axis->extents[index].length);
}

bool ZSplitter::SaveState(ZXMLItem& item) {
  ZPanel::SaveState(item);
  ForEachStoredExtent([&](const ZString& key, double length) { item.SetAttribute(key, length); });
  return true;
}

void ZSplitter::LoadState(const ZXMLItem& item) {
  ZPanel::LoadState(item);
  // A missing key keeps the present length. Loaded lengths act as weights at the next Fit, so they
  // suit another size too.
  ForEachStoredExtent(
      [&](const ZString& key, double& length) { length = item.GetDouble(key, length, 0, LargestExtent); });
}

void ZSplitter::GetUsageHelp(ZXMLItem& item) const {
  ZPanel::GetUsageHelp(item);
  WriteUsageHelp(item, "Splitter", "Splitter is typically used to subdivide an area between multiple editors. ",
                 {"<control>Drag a separator</control> to resize a row or column.",
                  "<control>Drag a crossing of two separators</control> to resize all affected rows and columns."});
}
