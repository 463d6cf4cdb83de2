#include "editor/presets/preset_tree.h"

#include <set>

#include "core/base/exception.h"

ZPresetFolder::ZPresetFolder(ZXMLItem& item) : DirectoryItem(item), Place(ZPresetPlace::Of(item)) {
  Depth = static_cast<int>(Place.folders.size());
  for (ZXMLItem& folder : ZXMLItemsNamed(item, "Directory")) AddChild<ZPresetFolder>(folder);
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
  std::set<const ZXMLItem*> closed;
  const int firstRow = root ? GetItemIndex(GetFirstVisibleItem()) : 0;
  if (root)
    GetRoot()->ForEach([&](ZPresetFolder& node) {
      if (!node.Open) closed.insert(node.Place.Find(document));
    });
  CreateRoot(document).ForEach([&](ZPresetFolder& node) { node.Open = !closed.contains(&node.DirectoryItem); });
  Actualise();
  if (ZTreeNode* first = GetItemAtIndex(firstRow)) SetFirstVisibleItem(first);

  folder.preset.reset();
  while (!folder.Find(document)) folder.folders.pop_back();
  SelectFolder(folder.Get(document));
}

void ZPresetTree::SelectFolder(const ZXMLItem& item) {
  GetRoot()->ForEach([&](ZPresetFolder& node) {
    if (&node.DirectoryItem == &item) Reveal(node, false);
  });
}
