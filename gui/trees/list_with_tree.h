#pragma once

#include "gui/lists/list_box.h"
#include "gui/trees/tree_control.h"
#include "gui/widgets/panel.h"

class ZSplitter;

/// A chooser for many named values: a tree of categories, and beside it the entries of the selected one. While no entry
/// has a category it is one plain list.
class ZStringListBoxWithTree : public ZContainer {
 public:
  ZStringListBoxWithTree(ZControl* parent, const ZString& name, const ZString& rootText);

  ZSplitter& Splitter;
  ZTreeControl& Tree;
  ZStringListBox& List;
  ZStringListBox& SingleList;  // in place of the three above

  /// The last text of `path` names the entry, those before it its category from the top down. Categories that differ
  /// only in case are one. Nothing is shown before Actualise or the next placement.
  void AddEntry(const ZStringList& path, int64_t value);
  /// Selects the first entry with that value. Throws "Unknown item to set." without one.
  void SelectValue(int64_t value);
  /// Nothing when the selected category has no entries.
  std::optional<int64_t> GetSelectedValue() const;

  void Actualise() override;
  void UpdatePlacement() override;

 private:
  struct Entry {
    ZTreeNode* category;
    ZString text;
    int64_t value;
  };

  bool HasCategories() const { return Tree.GetRoot()->HasChildren(); }
  void ChooseMode();

  std::vector<Entry> entries;
};
