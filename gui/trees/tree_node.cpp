/*
 * Links nodes to their parent and siblings, finds children by text and reads nodes from XML.
 * LinkChild sets the links and Depth, and DeleteChild closes the gap that a removed child leaves.
 */
#include "gui/trees/tree_node.h"

#include "core/base/string_compare.h"
#include "gui/base/control_content.h"
#include "gui/lists/list_items.h"
#include "gui/widgets/widget_support.h"

ZTreeNode& ZTreeNode::LinkChild(std::unique_ptr<ZTreeNode> child) {
  child->Parent = this;
  child->Depth = Depth + 1;
  // Read before the child is added, or the child would become its own Previous.
  child->Previous = children.Last();
  ZTreeNode& linked = children.Add(std::move(child));
  if (linked.Previous) linked.Previous->Next = &linked;
  return linked;
}

void ZTreeNode::DeleteChild(ZTreeNode& child) {
  // The siblings are joined first, since removal from the list destroys the child.
  if (child.Previous) child.Previous->Next = child.Next;
  if (child.Next) child.Next->Previous = child.Previous;
  children.RemoveAt(children.IndexOf(&child));
}

ZTreeNode* ZTreeNode::FindChild(const ZString& text) {
  if (text.IsEmpty()) return nullptr;
  ZTreeNode* similar = nullptr;
  // A match that differs in case is only remembered, since a later child may match exactly.
  for (const auto& child : GetChildren()) {
    const ZString childText = child->GetText();
    if (childText == text) return child.get();
    if (!similar && EqualNoCase(childText, text)) similar = child.get();
  }
  return similar;
}

// Climbs from the node towards the root, so no children are fetched.
bool ZTreeNode::Contains(const ZTreeNode* node) const {
  while (node && node != this) node = node->Parent;
  return node;
}

ZTreeControlItem::ZTreeControlItem(const ZString& text) : Content(text) {
  Content.Edit().alignment = ZAlignment::LeftCenter;
}

ZTreeControlItem* ZTreeControlItem::LoadFromXml(const ZXMLItem& item) {
  ReadContentAttributes(Content.Edit(), item);
  CheckState = ReadItemCheck(item, CheckState);
  HasCheckBox = ReadFlag(item, "hascheckbox", HasCheckBox);
  Enabled = ReadFlag(item, "enabled", Enabled);
  Open = ReadFlag(item, "open", Open);
  ZTreeControlItem* selected = ReadFlag(item, "selected", false) ? this : nullptr;
  // A child is linked before it is read, so that its own children get the right Depth. A marked
  // child replaces its parent as the answer, and a later one an earlier.
  for (const ZXMLItem& childItem : ZXMLItemsNamed(item, "item"))
    if (ZTreeControlItem* below = AddChild<ZTreeControlItem>().LoadFromXml(childItem)) selected = below;
  return selected;
}
