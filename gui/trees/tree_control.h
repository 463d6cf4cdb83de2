// Trees: one row for each node whose ancestors are open, with connecting lines, expanders and optional check boxes.
//
//     auto& tree = panel.Add<ZTreeControl>("groups");
//     tree.CreateRoot("All").AddChild<ZTreeControlItem>("Band 1");
//     tree.Actualise();
//     tree.OnSelect.AddHandler(this, [&](auto&) { Show(tree.GetSelected()); });
//
// A tree of anything else is a ZTreeControlT over a subclass of ZTreeNode. All events are posted. The order of the rows
// is not stored: every query walks the nodes, so they may fetch their children as late as that.
#pragma once

#include "gui/base/control.h"
#include "gui/trees/tree_node.h"

class ZScrollBar;

/// Everything of a tree that does not depend on the type of its nodes.
class ZTreeControlBase : public ZControl {
 public:
  ZEvent<ZOnNotifyParams> OnSelect;
  ZEvent<ZOnNotifyParams> OnScroll;  // the first visible node changed
  ZEvent<ZOnItemParams<ZTreeNode*>> OnItemCheck;
  ZEvent<ZOnItemParams<ZTreeNode*>> OnItemOpen;  // opened or closed
  ZEvent<ZOnNotifyParams> OnItemDoubleClick;     // on the selected node; it opens or closes as well

  // Settings. Call Actualise after changing them in a tree that is shown.

  bool ShowRoot = true;
  bool ShowLines = true;
  bool ItemChecks = false;
  bool OwnsItems = true;  // off: SetRoot and the destructor leave the old root to the caller
  int MinVisibleRows = 2;
  int Margin = 4, Indent = 14, LineOffset = 5, LineGap = 4, BoxSize = 9, CheckBoxGap = 4;  // at 100 %

  /// At 100 %. At first the style's default.
  void SetItemHeight(int height);
  /// In pixels.
  int GetRowHeight() const;

  // Nodes and selection (tree_control.cpp).

  ~ZTreeControlBase() override { ReleaseRoot(); }

  /// Deletes the old nodes, if the tree owns them.
  void SetRoot(std::unique_ptr<ZTreeNode> node);
  /// Deletes a node with all below it. A selection there moves to the row above.
  void RemoveNode(ZTreeNode& node, bool notify);
  /// Opens or closes without events or scrolling. A selection that would be hidden moves to the node.
  void SetOpen(ZTreeNode& node, bool open);
  void SetSelected(ZTreeNode* node, bool notify);
  /// Opens the node's ancestors, scrolls to it and selects it.
  void Reveal(ZTreeNode& node, bool notify);
  void ToggleOpen(ZTreeNode& node);
  void ToggleCheck(ZTreeNode& node);
  void PageUp() { MovePage(false); }
  void PageDown() { MovePage(true); }

  // Rows. These answer null or -1 when there is none.

  ZTreeNode* GetFirstItem() const;
  ZTreeNode* GetFirstVisibleItem() const { return firstVisible ? firstVisible : GetFirstItem(); }
  ZTreeNode* GetLastVisibleItem() const;
  static ZTreeNode* GetNextVisibleItem(ZTreeNode& node);
  ZTreeNode* GetPreviousVisibleItem(ZTreeNode& node) const;
  ZTreeNode* GetItemAtIndex(int index) const;
  int GetItemIndex(const ZTreeNode* node) const;
  /// Counted from the top row of the view.
  int GetVisibleIndex(const ZTreeNode* node) const;
  ZTreeNode* ItemFromY(int y) const;
  /// Empty outside the view.
  ZRect GetItemRect(const ZTreeNode* node) const;
  void InvalidateItem(const ZTreeNode* node) { InvalidateRectangle(GetItemRect(node)); }
  /// Opens the node's ancestors too.
  void SetFirstVisibleItem(ZTreeNode* node);
  void EnsureVisible(ZTreeNode* node);

  void Actualise() override;
  void UpdatePlacement() override;
  ZPoint GetMinimalContentSize() override { return {0, MinVisibleRows * GetRowHeight()}; }
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint point) override;
  bool HasHelp() const override { return true; }
  void GetUsageHelp(ZXMLItem& item) const override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;

 protected:
  ZTreeControlBase(ZControl* parent, const ZString& name);

  virtual void DrawItem(ZDrawer& drawer, const ZRect& row, ZTreeNode& node);
  /// The open and checked nodes of a subtree. True when it wrote something.
  virtual bool SaveItemState(ZTreeNode& node, ZXMLItem& item);
  virtual void LoadItemState(ZTreeNode& node, const ZXMLItem& item);

  std::unique_ptr<ZTreeNode> root;
  ZTreeNode* selected = nullptr;

 private:
  bool IsHiddenRoot(const ZTreeNode* node) const { return !ShowRoot && node == root.get(); }
  bool ShowsCheckBox(const ZTreeNode& node) const { return ItemChecks && node.HasCheckBox; }
  /// Where the node's check box or content begins. Its expander lies in the indentation before that.
  int GetContentLeft(const ZTreeNode& node) const;
  bool IsOnCheckBox(const ZTreeNode& node, int x) const;
  bool IsOnExpander(ZTreeNode& node, int x) const;
  void DrawLines(ZDrawer& drawer, const ZRect& row, ZTreeNode& node);
  void ReleaseRoot() {
    if (!OwnsItems) static_cast<void>(root.release());
  }
  void UpdateScroll();
  void MovePage(bool down);
  void MoveSelection(bool down);
  void ProcessKey(uint32_t keyCode);
  void Post(ZEvent<ZOnNotifyParams>& event) { event.Post(GlobalEventProcessor, {{nullptr, this}}); }
  void Post(ZEvent<ZOnItemParams<ZTreeNode*>>& event, ZTreeNode& node);

  ZScrollBar& scrollBar;
  ZTreeNode* firstVisible = nullptr;  // null: the first item
  int visibleRows = 1;                // that fit whole
  std::optional<int> itemHeight;      // none: the style's default
};

/// A tree whose nodes are all of one subclass of ZTreeNode.
template <class Node>
class ZTreeControlT : public ZTreeControlBase {
 public:
  explicit ZTreeControlT(ZControl* parent, const ZString& name = ZString()) : ZTreeControlBase(parent, name) {}

  /// Replaces all nodes by the root Node(arguments...).
  template <class... Arguments>
  Node& CreateRoot(Arguments&&... arguments) {
    SetRoot(std::make_unique<Node>(std::forward<Arguments>(arguments)...));
    return *GetRoot();
  }
  Node* GetRoot() const { return static_cast<Node*>(root.get()); }
  Node* GetSelected() const { return static_cast<Node*>(selected); }
};

/// The tree of GUI definitions, which reads its nodes from XML.
class ZTreeControl : public ZTreeControlT<ZTreeControlItem> {
 public:
  using ZTreeControlT::ZTreeControlT;

  void LoadFromXml(const ZXMLItem& item) override;
};
