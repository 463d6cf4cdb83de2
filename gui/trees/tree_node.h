// The nodes of tree controls.
#pragma once

#include <any>

#include "core/base/list.h"
#include "core/threads/event.h"
#include "gfx/content.h"
#include "gui/base/control_enums.h"

class ZXMLItem;

/// What a tree knows of a node. A subclass gives the text, and may fill the children only when they are asked for.
/// Events that are posted about a node are withdrawn when it is deleted.
class ZTreeNode : public ZEventTarget {
 public:
  ZTreeNode* Parent = nullptr;
  ZTreeNode* Next = nullptr;  // sibling
  ZTreeNode* Previous = nullptr;
  int Depth = 0;  // 0 for the root

  ZCheckBoxState CheckState = ZCheckBoxState::Off;
  bool Enabled = true;
  bool Open = true;
  bool HasCheckBox = true;  // shown in trees with ItemChecks only

  /// Identifies the node among its siblings.
  virtual ZString GetText() const = 0;
  /// Asked at every paint. By default the text, on one line.
  virtual ZSharedContent GetContent() { return GetText(); }
  virtual const ZList<ZTreeNode>& GetChildren() { return children; }
  /// False while GetChildren would have to fetch them.
  virtual bool KnowsChildren() const { return true; }
  virtual bool HasChildren() { return !children.IsEmpty(); }
  /// A node that fetches its children may delete them when it closes.
  virtual void SetOpen(bool open) { Open = open; }

  /// Appends the child T(arguments...). Call the tree's Actualise after the last change.
  template <class T, class... Arguments>
  T& AddChild(Arguments&&... arguments) {
    return static_cast<T&>(LinkChild(std::make_unique<T>(std::forward<Arguments>(arguments)...)));
  }
  /// An exact match, or else the first that differs only in case. Null without one, and for an empty text.
  ZTreeNode* FindChild(const ZString& text);
  /// Whether `node` is this one or lies below it. False for null.
  bool Contains(const ZTreeNode* node) const;

 protected:
  ZList<ZTreeNode> children;

 private:
  friend class ZTreeControlBase;
  ZTreeNode& LinkChild(std::unique_ptr<ZTreeNode> child);
  void DeleteChild(ZTreeNode& child);
};

/// A node that shows any content: text, icon or styled text.
class ZTreeControlItem : public ZTreeNode {
 public:
  /// The text on one line, at the left.
  explicit ZTreeControlItem(const ZString& text = {});

  ZSharedContent Content;
  std::any Data;  // for the tree's owner

  ZString GetText() const override { return Content->GetText(); }
  ZSharedContent GetContent() override { return Content; }
  /// Reads the node and its nested "item" elements. Answers the last one that is marked "selected", or null.
  ZTreeControlItem* LoadFromXml(const ZXMLItem& item);
};
