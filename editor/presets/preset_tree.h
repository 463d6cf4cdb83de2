// The folders of a presets document as a tree control.
#pragma once

#include "gui/trees/tree_control.h"
#include "plugin/presets/preset_document.h"

/// One folder with all below it. The document's root element is the top folder, "Default".
class ZPresetFolder : public ZTreeNode {
 public:
  /// `step` leads here from the parent.
  explicit ZPresetFolder(ZXMLItem& item, ZPresetPlace::Step step = {}) : DirectoryItem(item), step(std::move(step)) {}
  /// Adds all below. Folders that are closed in `previous`, the same folder in another tree or null, are closed here.
  void AddFolders(const ZPresetFolder* previous);

  /// Void once the document has changed; the place finds the folder again.
  ZXMLItem& DirectoryItem;
  ZPresetPlace GetPlace() const;

  ZString GetText() const override { return step.name; }
  ZSharedContent GetContent() override;
  /// Calls `visit` for this folder and all below it.
  void ForEach(const std::function<void(ZPresetFolder&)>& visit);

 private:
  const ZPresetPlace::Step step;
};

class ZPresetTree : public ZTreeControlT<ZPresetFolder> {
 public:
  using ZTreeControlT::ZTreeControlT;

  /// Builds the nodes anew; closed folders stay closed. Selects `folder`, or its nearest ancestor that still exists.
  void Rebuild(ZXMLItem& document, ZPresetPlace folder);
  /// Without an event. The item belongs to the document from which the nodes were built.
  void SelectFolder(const ZXMLItem& item);
  /// The top folder when there is no selection.
  ZPresetFolder& GetFolder() const { return GetSelected() ? *GetSelected() : *GetRoot(); }
};
