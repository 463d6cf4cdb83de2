/*
 * Keeps the rows, selection and scroll position of a tree. Rows are found by walking the nodes
 * with GetNextVisibleItem, so each index or position costs a walk. After a change to the nodes
 * Actualise must run: its UpdateScroll counts the rows, corrects the top row, sets the scroll bar
 * and selects the first row if nothing is selected. The selected and the top node are held as bare
 * pointers, so they are moved or cleared before nodes are deleted.
 */
#include "gui/trees/tree_control.h"

#include "gui/layouts/strip_layout.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/widget_support.h"

namespace {

/// The row `count` rows further down; null behind the last.
ZTreeNode* Advance(ZTreeNode* node, int count) {
  for (; node && count > 0; count--) node = ZTreeControlBase::GetNextVisibleItem(*node);
  return node;
}

/// -1 when `node` is not met within `limit` steps.
int Distance(ZTreeNode* from, const ZTreeNode* node, int limit = INT_MAX) {
  for (int steps = 0; from && steps <= limit; steps++, from = Advance(from, 1))
    if (from == node) return steps;
  return -1;
}

void OpenAncestors(const ZTreeNode& node) {
  for (ZTreeNode* ancestor = node.Parent; ancestor; ancestor = ancestor->Parent) ancestor->SetOpen(true);
}

}  // namespace

ZTreeControlBase::ZTreeControlBase(ZControl* parent, const ZString& name)
    : ZControl(parent, name), scrollBar(AddLayout<ZLayoutRight>().Add<ZScrollBar>("VScrollBar")) {
  InitializeControlType(*this, ZControlType::TreeControl);
  scrollBar.EnableSaveState = false;  // the first visible node is saved by its path
  scrollBar.OnNotify.AddHandler(this, [this](auto&) { SetFirstVisibleItem(GetItemAtIndex(scrollBar.Position)); });
}

void ZTreeControlBase::SetItemHeight(int height) {
  if (std::exchange(itemHeight, height) == height) return;
  if (TopLevel.IsPrepared()) selected = firstVisible = nullptr;
  Actualise();
}

int ZTreeControlBase::GetRowHeight() const {
  // At least 1, because heights are divided by it.
  return std::max(itemHeight ? ScaleY(*itemHeight) : GetMetric(ZStyleMetric::DefaultTreeItemHeight), 1);
}

void ZTreeControlBase::SetRoot(std::unique_ptr<ZTreeNode> node) {
  // Both pointers lead into the old nodes, which die when root is assigned unless ReleaseRoot has
  // let go of them.
  selected = firstVisible = nullptr;
  ReleaseRoot();
  root = std::move(node);
  Actualise();
}

void ZTreeControlBase::RemoveNode(ZTreeNode& node, bool notify) {
  if (node.Contains(selected)) {
    // The first child of a hidden root has no row above it; then the next sibling is taken, or
    // nothing.
    ZTreeNode* above = GetPreviousVisibleItem(node);
    SetSelected(above ? above : node.Next, notify);
  }
  if (!node.Parent) return SetRoot(nullptr);
  if (node.Contains(firstVisible)) firstVisible = nullptr;
  node.Parent->DeleteChild(node);
  Actualise();
}

void ZTreeControlBase::SetOpen(ZTreeNode& node, bool open) {
  // Both pointers are moved before node.SetOpen, which may delete the children. A hidden root has
  // no row that could take the selection.
  if (!open && node.Contains(selected)) selected = IsHiddenRoot(&node) ? nullptr : &node;
  if (!open && firstVisible != &node && node.Contains(firstVisible)) firstVisible = nullptr;
  node.SetOpen(open);
}

void ZTreeControlBase::SetSelected(ZTreeNode* node, bool notify) {
  if (node == selected) return;
  InvalidateItem(std::exchange(selected, node));
  InvalidateItem(selected);
  if (notify) Post(OnSelect);
}

void ZTreeControlBase::Reveal(ZTreeNode& node, bool notify) {
  // Rows are counted through open nodes only, so the ancestors are opened first and the scrolling
  // comes last.
  OpenAncestors(node);
  SetSelected(&node, notify);
  Actualise();
  EnsureVisible(&node);
}

void ZTreeControlBase::ToggleOpen(ZTreeNode& node) {
  if (!node.HasChildren()) return;
  SetOpen(node, !node.Open);
  if (node.Open) {
    // The node comes second, so it wins when its children do not all fit. With 10 rows in view and
    // the node at row 8, 5 children scroll the view by 4 rows, while 20 children put the node on
    // top.
    EnsureVisible(node.GetChildren().Last());
    EnsureVisible(&node);
  }
  Actualise();
  Post(OnItemOpen, node);
}

void ZTreeControlBase::ToggleCheck(ZTreeNode& node) {
  if (!node.Enabled) return;
  node.CheckState = node.CheckState == ZCheckBoxState::Off ? ZCheckBoxState::On : ZCheckBoxState::Off;
  InvalidateItem(&node);
  Post(OnItemCheck, node);
}

void ZTreeControlBase::MovePage(bool down) {
  ZTreeNode* node = selected;
  if (!node) return;
  for (int row = 0; row < visibleRows; row++)
    if (ZTreeNode* next = down ? GetNextVisibleItem(*node) : GetPreviousVisibleItem(*node)) node = next;
  SetSelected(node, false);
  EnsureVisible(node);
  // Posted even when the selection could not move, unlike in MoveSelection.
  Post(OnSelect);
}

void ZTreeControlBase::Post(ZEvent<ZOnItemParams<ZTreeNode*>>& event, ZTreeNode& node) {
  // The job dies with the node, and the node with the tree.
  GlobalEventProcessor.Post(node, [this, &event, &node] { event.Fire({{&GlobalEventProcessor, this}, &node}); });
}

ZTreeNode* ZTreeControlBase::GetFirstItem() const {
  return !root || ShowRoot ? root.get() : root->GetChildren().First();
}

// The last row of the whole tree, not of the view, as the walk runs on past the bottom edge.
ZTreeNode* ZTreeControlBase::GetLastVisibleItem() const {
  ZTreeNode* last = nullptr;
  for (ZTreeNode* node = GetFirstVisibleItem(); node; node = GetNextVisibleItem(*node)) last = node;
  return last;
}

ZTreeNode* ZTreeControlBase::GetNextVisibleItem(ZTreeNode& node) {
  if (node.Open && !node.GetChildren().IsEmpty()) return node.GetChildren().First();
  // A closed or childless node leads to its next sibling, or to that of the nearest ancestor that
  // has one.
  for (const ZTreeNode* above = &node; above; above = above->Parent)
    if (above->Next) return above->Next;
  return nullptr;
}

ZTreeNode* ZTreeControlBase::GetPreviousVisibleItem(ZTreeNode& node) const {
  ZTreeNode* previous = node.Previous;
  if (!previous) return IsHiddenRoot(node.Parent) ? nullptr : node.Parent;
  while (previous->Open && !previous->GetChildren().IsEmpty()) previous = previous->GetChildren().Last();
  return previous;
}

ZTreeNode* ZTreeControlBase::GetItemAtIndex(int index) const {
  return index < 0 ? nullptr : Advance(GetFirstItem(), index);
}

int ZTreeControlBase::GetItemIndex(const ZTreeNode* node) const {
  return Distance(GetFirstItem(), node);
}

int ZTreeControlBase::GetVisibleIndex(const ZTreeNode* node) const {
  // The limit takes in the row after the last whole one, which may show in part.
  return Distance(GetFirstVisibleItem(), node, visibleRows);
}

ZTreeNode* ZTreeControlBase::ItemFromY(int y) const {
  // Above the area the answer is the top row, as Advance does not move for a negative count. Below
  // the last row it is null.
  return Advance(GetFirstVisibleItem(), (y - ClientRect.top) / GetRowHeight());
}

ZRect ZTreeControlBase::GetItemRect(const ZTreeNode* node) const {
  const int row = GetVisibleIndex(node), height = GetRowHeight();
  if (row < 0) return {};
  return {ClientRect.left, ClientRect.top + row * height, ClientRect.right, ClientRect.top + (row + 1) * height - 1};
}

void ZTreeControlBase::SetFirstVisibleItem(ZTreeNode* node) {
  if (ClientRect.Height() < 1 || !node || node == GetFirstVisibleItem() || IsHiddenRoot(node)) return;
  firstVisible = node;
  // UpdateScroll looks for the top row among the open rows. Under a closed node it would not be
  // found, and the view would jump to the start.
  OpenAncestors(*node);
  Actualise();
  Post(OnScroll);
}

void ZTreeControlBase::EnsureVisible(ZTreeNode* node) {
  if (!node || visibleRows < 1) return;
  // -1 means above the top row or under a closed node. A row below the view becomes its last whole
  // one: with 10 rows in view, row 12 puts row 3 on top.
  const int row = Distance(GetFirstVisibleItem(), node);
  if (row < 0)
    SetFirstVisibleItem(node);
  else if (row >= visibleRows)
    SetFirstVisibleItem(Advance(GetFirstVisibleItem(), row + 1 - visibleRows));
}

void ZTreeControlBase::UpdateScroll() {
  if (ClientRect.Height() < 1) return;
  // Once placed with a selection, the tree keeps its scroll position, so the user can scroll away
  // from the selected row.
  const bool showSelection = !selected || !Positioned;
  if (!selected) selected = GetFirstItem();
  visibleRows = ClientRect.Height() / GetRowHeight();
  if (visibleRows == 0) return;

  int count = 0, first = 0;
  for (ZTreeNode* node = GetFirstItem(); node; node = GetNextVisibleItem(*node), count++)
    if (node == firstVisible) first = count;
  // With 20 rows of which 8 fit, a first row of 15 becomes 12.
  first = std::min(first, std::max(count - visibleRows, 0));  // no empty rows below while others are hidden above
  firstVisible = first > 0 ? GetItemAtIndex(first) : nullptr;
  scrollBar.SetRange(0, count - 1, first, visibleRows);
  // Scrolling here calls this method again through SetFirstVisibleItem; that pass finds the
  // selection in view and ends.
  if (showSelection) EnsureVisible(selected);
}

void ZTreeControlBase::Actualise() {
  UpdateScroll();
  Invalidate();
}

void ZTreeControlBase::UpdatePlacement() {
  ZControl::UpdatePlacement();
  UpdateScroll();
}
