// How the rows of a tree are painted, and what input does to them.

#include "gui/trees/tree_control.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

int ZTreeControlBase::GetContentLeft(const ZTreeNode& node) const {
  // A shown root starts one indentation in, which leaves room for its expander; under a hidden
  // root the children, at Depth 1, take that place. At 100 % a shown root begins 18 pixels in (4 +
  // 14) and its children 32. The indentation is scaled before it is multiplied, so that DrawLines
  // meets the same columns when it goes back step by step.
  return ClientRect.left + ScaleX(Margin) + (node.Depth + ShowRoot) * ScaleX(Indent);
}

bool ZTreeControlBase::IsOnCheckBox(const ZTreeNode& node, int x) const {
  const int left = GetContentLeft(node);
  return ShowsCheckBox(node) && x >= left && x <= left + GetMetric(ZStyleMetric::TreeItemCheckBoxSize);
}

bool ZTreeControlBase::IsOnExpander(ZTreeNode& node, int x) const {
  const int right = GetContentLeft(node);
  // The whole indentation step before the content counts, not just the drawn box. Its right edge
  // also belongs to a check box, which ProcessInput tests first.
  return x >= right - ScaleX(Indent) && x <= right && node.HasChildren();
}

void ZTreeControlBase::Paint(ZDrawer& drawer) {
  const ZRect clip = drawer.GetClipRect(), area = clip.Intersect(ClientRect);
  const int height = GetRowHeight();
  int top = ClientRect.top;
  // Rows above the clip are walked but not drawn, since their heights give the place of the next.
  // A row cut off by the bottom edge is painted too.
  for (ZTreeNode* node = GetFirstVisibleItem(); node && top <= area.bottom; node = GetNextVisibleItem(*node)) {
    const ZRect band = area.Intersect({area.left, top, area.right, top + height - 1});
    if (!band.IsEmpty()) {
      // Keeps a row from painting over its neighbours. The full clip is put back after the loop.
      drawer.SetClipRect(band);
      DrawItem(drawer, {ClientRect.left + 2, top, ClientRect.right - 2, top + height - 1}, *node);
    }
    top += height;
  }
  drawer.SetClipRect(clip);
}

void ZTreeControlBase::DrawItem(ZDrawer& controlDrawer, const ZRect& row, ZTreeNode& node) {
  // The disabled state goes into a copy, so that the rows after this one start from the control's
  // own state.
  ZDrawer drawer = controlDrawer;
  if (!node.Enabled) drawer.SetEnabled(drawer.GetEnabled() & ~ZDrawState::Enabled);
  ZStyle& style = GetStyle();
  const bool current = &node == selected;
  // A disabled node can be current but is not drawn as selected.
  style.DrawListItem(*this, drawer, row,
                     {.enabled = node.Enabled, .selected = current && node.Enabled, .current = current});
  if (ShowLines) DrawLines(drawer, row, node);
  int left = GetContentLeft(node);
  if (ShowsCheckBox(node)) {
    const int size = GetMetric(ZStyleMetric::TreeItemCheckBoxSize), top = row.top + row.Height() / 2 - size / 2;
    style.DrawCheckBoxIcon(*this, drawer, node.CheckState, ZRect::FromSize({left, top}, {size, size}));
    left += size - 1 + ScaleX(CheckBoxGap);
  }
  node.GetContent()->DrawShortened(drawer, {left, row.top, row.right, row.bottom});
}

void ZTreeControlBase::DrawLines(ZDrawer& drawer, const ZRect& row, ZTreeNode& node) {
  ZStyle& style = GetStyle();
  const int left = GetContentLeft(node), middle = (row.top + row.bottom) / 2;
  // The column of this node's line, at 100 % 9 pixels left of its content (14 - 5).
  int x = left - ScaleX(Indent) + ScaleX(LineOffset);
  // Nothing lies above the first node, or below the last child, that a line could lead to.
  const int top = GetPreviousVisibleItem(node) ? row.top : middle, bottom = node.Next ? row.bottom : middle;
  // A lone node, with no row above and no sibling after it, gets no vertical line, and without
  // children no horizontal one either.
  if (top != bottom) style.DrawTreeLine(*this, drawer, {x, top}, {x, bottom});
  if (top != bottom || node.HasChildren())
    style.DrawTreeLine(*this, drawer, {x, middle}, {left - ScaleX(LineGap), middle});
  if (node.HasChildren()) {
    const int size = ScaleX(BoxSize);
    const ZRect box = ZRect{0, 0, size, size}.Moved(x - size / 2, middle - size / 2);
    style.DrawTreeExpander(*this, drawer, box, {x, middle}, node.Open);
  }
  // Each step goes one indentation to the left. An ancestor with a next sibling has a line to it
  // that runs through this row.
  for (const ZTreeNode* ancestor = node.Parent; ancestor; ancestor = ancestor->Parent) {
    x -= ScaleX(Indent);
    if (ancestor->Next) style.DrawTreeLine(*this, drawer, {x, row.top}, {x, row.bottom});
  }
}

bool ZTreeControlBase::ProcessInput(const ZSystemEvent& event) {
  if (!root) return ZControl::ProcessInput(event);
  const ZPoint point = ToControl(event);
  const bool doubleClick = event.Type == ZSystemEvent::LeftDoubleClick;
  // A double click counts as a press too, so on a check box or an expander it toggles as a single
  // click does.
  if ((event.Type == ZSystemEvent::LeftDown || doubleClick) && ClientRect.Contains(point.x, point.y)) {
    ZTreeNode* node = ItemFromY(point.y);
    // A click below the last row is consumed and leaves the selection as it is.
    if (!node) return true;
    if (IsOnCheckBox(*node, point.x)) {
      ToggleCheck(*node);
    } else if (IsOnExpander(*node, point.x)) {
      ToggleOpen(*node);
    } else {
      SetSelected(node, true);
      if (doubleClick) {
        ToggleOpen(*node);
        Post(OnItemDoubleClick);
      }
    }
    return true;
  }
  // The wheel scrolls the view while the bar is showing, else it moves the selection. A delta of 0
  // is left out there, as it would count as up.
  if (event.Type == ZSystemEvent::MouseWheel) {
    if (scrollBar.IsShowing())
      scrollBar.ProcessInput(event);
    else if (event.WheelDelta != 0)
      MoveSelection(event.WheelDelta < 0);
    return true;
  }
  using namespace ZKeyCode;
  // PageUp and PageDown need their qualifier because the tree's methods of the same names hide the
  // key codes. Events of these keys other than KeyDown are consumed without effect.
  if (!IsKeyStroke(event, {Enter, Space, ZKeyCode::PageUp, ZKeyCode::PageDown, End, Home, Up, Down}))
    return ZControl::ProcessInput(event);
  if (event.Type == ZSystemEvent::KeyDown) ProcessKey(event.KeyCode);
  return true;
}

void ZTreeControlBase::ProcessKey(uint32_t keyCode) {
  switch (keyCode) {
    case ZKeyCode::Enter:
    case ZKeyCode::Space:
      if (!selected) return;
      // On a node that shows no check box, Space opens and closes like Enter.
      return keyCode == ZKeyCode::Space && ShowsCheckBox(*selected) ? ToggleCheck(*selected) : ToggleOpen(*selected);
    case ZKeyCode::PageUp:
    case ZKeyCode::PageDown:
      return MovePage(keyCode == ZKeyCode::PageDown);
    case ZKeyCode::Home:
    case ZKeyCode::End:
      SetSelected(keyCode == ZKeyCode::Home ? GetFirstItem() : GetLastVisibleItem(), true);
      // For End this asks for the last row on top, and UpdateScroll then moves the view back until
      // it is full: with 20 rows of which 8 fit, row 12 is on top and the last at the bottom.
      return SetFirstVisibleItem(selected);
    default:
      return MoveSelection(keyCode == ZKeyCode::Down);
  }
}

void ZTreeControlBase::MoveSelection(bool down) {
  // Without a selection, or at either end of the tree, nothing moves and no event is posted.
  ZTreeNode* node = !selected ? nullptr : down ? GetNextVisibleItem(*selected) : GetPreviousVisibleItem(*selected);
  if (!node) return;
  SetSelected(node, true);
  EnsureVisible(node);
}

ZCursorChoice ZTreeControlBase::GetCursor(ZPoint point) {
  ZTreeNode* node = ItemFromY(point.y);
  // These are the tests that ProcessInput applies to a click. In an empty tree there is no row,
  // and the base class answers.
  if (node && (IsOnCheckBox(*node, point.x) || IsOnExpander(*node, point.x))) return ZStdCursor::Link;
  return ZControl::GetCursor(point);
}

void ZTreeControlBase::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(
      item, "Tree-control", nullptr,
      {"<control>Left mouse button</control> selects an item. If you click on a check-box, the item will be "
       "checked/unchecked.",
       "<control>Mouse-wheel</control>, <control>up</control> and <control>down</control> arrow keys, "
       "<control>page-up</control> and <control>page-down</control> move the selection.",
       "<control>Enter</control> opens/closes selected item.",
       "<control>Space</control> checks or unchecks selected item.",
       "<control>Home</control> key selects the topmost item, <control>End</control> selects the last one."});
}
