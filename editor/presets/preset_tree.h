// The folders of a presets document as a tree control.
#pragma once

#include "gui/trees/tree_control.h"
#include "plugin/presets/preset_document.h"

/// One folder with all below it. The document's root element is the top folder, "Default".
class ZPresetFolder : public ZTreeNode {
 public:
  explicit ZPresetFolder(ZXMLItem& item);

  /// Void once the document has changed; the place finds the folder again.
  ZXMLItem& DirectoryItem;
  const ZPresetPlace Place;

  ZString GetText() const override { return Place.folders.empty() ? ZString() : Place.folders.back().name; }
  ZSharedContent GetContent() override;
  /// Calls `visit` for this folder and all below it.
  void ForEach(const std::function<void(ZPresetFolder&)>& visit);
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
