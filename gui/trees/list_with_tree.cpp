/*
 * Shows named values by category: the tree picks a category and the lists show its entries. The
 * entries stay in one vector in the order they were added; Actualise refills both lists from it
 * for the tree's selected node, and SelectValue relies on that order to find a row. ChooseMode
 * shows the splitter once the root has children, else the single list.
 */
#include "gui/trees/list_with_tree.h"

#include "core/base/exception.h"
#include "gui/widgets/splitter.h"

ZStringListBoxWithTree::ZStringListBoxWithTree(ZControl* parent, const ZString& name, const ZString& rootText)
    : ZContainer(parent, name),
      Splitter(Add<ZSplitter>("splitter")),
      Tree(Splitter.Add<ZTreeControl>("tree")),
      List(Splitter.Add<ZStringListBox>("list")),
      SingleList(Add<ZStringListBox>("listsingle")) {
  Tree.SetSelected(&Tree.CreateRoot(rootText), false);
  Tree.OnSelect.AddHandler(this, [this](auto&) { Actualise(); });
  Tree.OnItemOpen.AddHandler(this, [this](auto&) { Actualise(); });  // closing may move the selection
  Tree.MinClientSize = List.MinClientSize = {200, 200};
  SingleList.MinClientSize = {300, 200};
  Splitter.SetGrid(2, 1);
  Splitter.SetCellControl(0, 0, &Tree);
  Splitter.SetCellControl(1, 0, &List);
  ChooseMode();
}

void ZStringListBoxWithTree::AddEntry(const ZStringList& path, int64_t value) {
  if (path.IsEmpty()) return;
  ZTreeNode* category = Tree.GetRoot();
  // Empty category texts are skipped, so {"A", "", "x"} puts x under A. A path of one text lands
  // at the root.
  for (int i = 0; i < path.Count() - 1; i++) {
    if (path[i].IsEmpty()) continue;
    ZTreeNode* known = category->FindChild(path[i]);
    category = known ? known : &category->AddChild<ZTreeControlItem>(path[i]);
  }
  // The entry keeps a bare pointer to its node, so the node must stay in the tree.
  entries.push_back({category, path[path.Count() - 1], value});
  ChooseMode();  // before the sizing passes
}

void ZStringListBoxWithTree::SelectValue(int64_t value) {
  const auto entry = std::ranges::find(entries, value, &Entry::value);
  if (entry == entries.end()) throw ZException(Translate("Unknown item to set."));
  Tree.Reveal(*entry->category, false);
  Actualise();
  // The row is the number of earlier entries in the same category: with categories A, B, A the
  // third entry is row 1.
  const auto row = static_cast<int>(std::ranges::count(entries.begin(), entry, entry->category, &Entry::category));
  List.SetSelected(row, false);
  SingleList.SetSelected(row, false);
}

std::optional<int64_t> ZStringListBoxWithTree::GetSelectedValue() const {
  const ZStringListBoxItem* item = (HasCategories() ? List : SingleList).GetCurrentItem();
  if (!item) return std::nullopt;
  // The cast throws unless the type is exactly int64_t, which is what Actualise stores.
  return std::any_cast<int64_t>(item->Data);
}

void ZStringListBoxWithTree::Actualise() {
  for (ZStringListBox* list : {&List, &SingleList}) {
    const int current = list->GetCurrentIndex();
    list->RemoveAllItems();
    for (const Entry& entry : entries)
      if (entry.category == Tree.GetSelected()) list->Emplace(entry.text).Data = entry.value;
    // The row number is kept, not the entry: row 5 becomes 2 in a list of three, and -1 in an
    // empty one.
    list->SetSelected(std::min(current, list->Count() - 1), false);
  }
}

void ZStringListBoxWithTree::ChooseMode() {
  SetClientControl(HasCategories() ? static_cast<ZControl*>(&Splitter) : &SingleList);
  Splitter.SetVisible(HasCategories());
  SingleList.SetVisible(!HasCategories());
}

void ZStringListBoxWithTree::UpdatePlacement() {
  Actualise();
  ZContainer::UpdatePlacement();
}
