/*
 * Mirrors the nested "Directory" elements of a document as tree nodes. Rebuild makes a complete
 * new set of nodes, takes over the open state from the old ones, and then restores scrolling and
 * selection. The elements behind the old nodes may be gone by then, so only the steps and open
 * states of these nodes are read.
 */
#include "editor/presets/preset_tree.h"

#include <map>

#include "core/base/exception.h"

void ZPresetFolder::AddFolders(const ZPresetFolder* previous) {
  const auto keyOf = [](const ZPresetPlace::Step& step) {
    return std::tuple(step.name.ToUTF8(), step.index, step.count);
  };
  // All three parts of a step must match; otherwise the folder counts as new and takes over no
  // state.
  std::map<std::tuple<std::string, int, int>, const ZPresetFolder*> known;
  if (previous) {
    Open = previous->Open;
    for (const auto& child : previous->children) {
      const auto& folder = static_cast<const ZPresetFolder&>(*child);
      known[keyOf(folder.step)] = &folder;
    }
  }
  // The steps run parallel to the "Directory" elements, one for each in the same order. The key is
  // read before the step is moved into the node.
  std::vector<ZPresetPlace::Step> steps = ZPresetPlace::StepsIntoFolders(DirectoryItem);
  auto next = steps.begin();
  for (ZXMLItem& folder : ZXMLItemsNamed(DirectoryItem, "Directory")) {
    const auto same = known.find(keyOf(*next));
    AddChild<ZPresetFolder>(folder, std::move(*next++)).AddFolders(same == known.end() ? nullptr : same->second);
  }
}

ZPresetPlace ZPresetFolder::GetPlace() const {
  if (!Parent) return {};
  ZPresetPlace place = static_cast<const ZPresetFolder*>(Parent)->GetPlace();
  place.folders.push_back(step);
  return place;
}

ZSharedContent ZPresetFolder::GetContent() {
  if (Parent) return GetText();
  ZSharedContent content(Translate("Default"));
  content.Edit().font = ZStdFont::Italic;
  return content;
}

void ZPresetFolder::ForEach(const std::function<void(ZPresetFolder&)>& visit) {
  visit(*this);
  for (const auto& child : children) static_cast<ZPresetFolder&>(*child).ForEach(visit);
}

void ZPresetTree::Rebuild(ZXMLItem& document, ZPresetPlace folder) {
  // The row is kept as a number because SetRoot replaces the nodes.
  const int firstRow = root ? GetItemIndex(GetFirstVisibleItem()) : 0;
  auto next = std::make_unique<ZPresetFolder>(document);
  next->AddFolders(GetRoot());
  SetRoot(std::move(next));
  if (ZTreeNode* first = GetItemAtIndex(firstRow)) SetFirstVisibleItem(first);

  // Steps are dropped from the end until the place exists: for A/B/C with B deleted, A remains.
  // The empty place finds the root, which ends the loop.
  folder.preset.reset();
  while (!folder.Find(document)) folder.folders.pop_back();
  SelectFolder(folder.Get(document));
}

void ZPresetTree::SelectFolder(const ZXMLItem& item) {
  GetRoot()->ForEach([&](ZPresetFolder& node) {
    // Compares addresses, so an equal copy of the element selects nothing.
    if (&node.DirectoryItem == &item) Reveal(node, false);
  });
}
