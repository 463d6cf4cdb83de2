// The base of all controls whose face is one content record: labels, buttons, check boxes, value controls.
#pragma once

#include "gfx/content.h"
#include "gui/base/control.h"

class ZControlContent : public ZControl {
 public:
  /// Does not call OnContentChanged.
  ZControlContent(ZControl* parent, const ZString& name, const ZSharedContent& content = {})
      : ZControl(parent, name), Content(content) {}

  /// Repaints, but does not lay out again.
  void SetContent(const ZSharedContent& content);
  /// As SetContent, without repainting.
  void ReplaceContent(const ZSharedContent& content);
  /// What is shown now.
  virtual ZSharedContent GetContent() const { return Content; }
  /// The content, for changing it in place: `label.GetContentHolder().Edit().font = ZStdFont::Bold`.
  virtual ZSharedContent& GetContentHolder() { return Content; }

  void LoadFromXml(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  int ComputePlasticSize(bool vertical, int size) override;
  void PaintBackground(ZDrawer& drawer) override;
  void Paint(ZDrawer& drawer) override;

 protected:
  virtual void OnContentChanged(ZSharedContent& /*holder*/) {}

  ZSharedContent Content;
};

/// Reads "stml", "text", "icon", "bitmap", "font", "alignment", "borderx", "bordery" and "spacebetweentextandbitmap".
/// Absent attributes change nothing. Throws for malformed markup and an unknown alignment.
void ReadContentAttributes(ZContentData& content, const ZXMLItem& item);
