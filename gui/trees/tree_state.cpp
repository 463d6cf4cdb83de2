// A tree's definition and its saved state. Nodes are stored by their texts, so a state outlives changes of the tree:
//
//     <tree open="1">
//       <selected><item id="Music"/><item id="Mixes"/></selected> <firstvisible/>
//       <item id="Music" open="1"/>
//     </tree>

#include "gui/lists/list_items.h"
#include "gui/trees/tree_control.h"
#include "gui/widgets/widget_support.h"

namespace {

// Recurses to the parent first, so the steps run from the top down: for Mixes under Music the path
// gets Music and then Mixes. The root adds nothing because it has no parent, and nodes without
// text are left out.
void AppendPath(const ZTreeNode& node, ZXMLItem& path) {
  if (!node.Parent) return;
  AppendPath(*node.Parent, path);
  if (const ZString text = node.GetText(); !text.IsEmpty()) path.AddSubItem("item").SetAttribute("id", text);
}

bool WriteItemPath(const ZTreeNode* node, ZXMLItem& item, const char* name) {
  if (!node) return false;
  // The element is added even when the path stays empty, as it does for the root. The result is
  // then false, so an empty path alone does not make a state count as written.
  ZXMLItem& path = item.AddSubItem(name);
  AppendPath(*node, path);
  return !path.GetSubItems().IsEmpty();
}

/// As far as the path exists.
ZTreeNode* FindItemByPath(ZTreeNode* node, const ZXMLItem* path) {
  if (!path) return node;
  for (const ZXMLItem& step : ZXMLItemsNamed(*path, "item")) {
    ZTreeNode* child = node->FindChild(step.GetAttribute("id"));
    // Ends at the last step that still exists: if Mixes is gone from Music, the result is Music.
    if (!child) break;
    node = child;
  }
  return node;
}

void CloseAndUncheck(ZTreeNode& node) {
  node.CheckState = ZCheckBoxState::Off;
  node.SetOpen(false);
  if (node.KnowsChildren())
    for (const auto& child : node.GetChildren()) CloseAndUncheck(*child);
}

}  // namespace

void ZTreeControlBase::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  // Only the lowest bit counts, so 2 reads as 0 and 3 as 1.
  ShowRoot = ReadInt(item, "showroot", ShowRoot) & 1;
  ItemChecks = ReadInt(item, "itemchecks", ItemChecks) & 1;
  if (item.HasAttribute("itemheight")) SetItemHeight(static_cast<int>(item.GetInteger("itemheight", 1, 1, 10000)));
  MinVisibleRows = static_cast<int>(item.GetInteger("minvisiblerows", MinVisibleRows, 0, 10000));
}

void ZTreeControl::LoadFromXml(const ZXMLItem& item) {
  ZTreeControlBase::LoadFromXml(item);
  ZTreeControlItem& top = CreateRoot();
  const ZXMLItem* nodes = item.FindSubItem("item");
  ZTreeControlItem* marked = nodes ? top.LoadFromXml(*nodes) : nullptr;
  Actualise();
  if (marked) SetSelected(marked, false);
}

bool ZTreeControlBase::SaveState(ZXMLItem& item) {
  // Drops whatever the caller left in the item but keeps its name. This has to precede the first
  // write.
  item = ZXMLItem(item.name);
  bool written = ZControl::SaveState(item);
  written |= WriteItemPath(selected, item, "selected");
  written |= WriteItemPath(GetFirstVisibleItem(), item, "firstvisible");
  if (!root) return written;
  // SaveItemState passes over the children of a closed node unless the tree has item checks, so a
  // hidden root is opened to get its children saved.
  if (!ShowRoot) root->SetOpen(true);
  // The call stands on the left of the operator because it must run even when something was
  // written before.
  return SaveItemState(*root, item) || written;
}

bool ZTreeControlBase::SaveItemState(ZTreeNode& node, ZXMLItem& item) {
  const bool checked = ItemChecks && node.CheckState != ZCheckBoxState::Off;
  if (checked) item.SetAttribute("check", true);
  if (node.Open) item.SetAttribute("open", true);
  bool written = checked || node.Open;
  if ((!node.Open && !ItemChecks) || !node.KnowsChildren()) return written;
  for (const auto& child : node.GetChildren()) {
    ZXMLItem childItem("item");
    // The child fills an item of its own, which is added only if the child or a descendant has
    // something to save. A child without text is dropped with its whole branch, since loading
    // finds nodes by text.
    if (child->GetText().IsEmpty() || !SaveItemState(*child, childItem)) continue;
    item.AddSubItem(childItem).SetAttribute("id", child->GetText());
    written = true;
  }
  return written;
}

void ZTreeControlBase::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  if (!root) return;
  selected = firstVisible = nullptr;
  // A state leaves out nodes that are closed and unchecked. Without this reset, such a node would
  // stay open if it is open now.
  CloseAndUncheck(*root);
  LoadItemState(*root, item);
  // Without a saved path this selects the root.
  SetSelected(FindItemByPath(root.get(), item.FindSubItem("selected")), true);
  ZTreeNode* first = FindItemByPath(root.get(), item.FindSubItem("firstvisible"));
  // For a hidden root, firstVisible stays null from the reset above.
  if (!IsHiddenRoot(first)) firstVisible = first;
  Actualise();
}

void ZTreeControlBase::LoadItemState(ZTreeNode& node, const ZXMLItem& item) {
  if (ItemChecks) node.CheckState = ReadItemCheck(item, ZCheckBoxState::Off);
  node.SetOpen(ReadFlag(item, "open", false));
  for (const ZXMLItem& childItem : ZXMLItemsNamed(item, "item"))
    if (ZTreeNode* child = node.FindChild(childItem.GetAttribute("id"))) LoadItemState(*child, childItem);
}
