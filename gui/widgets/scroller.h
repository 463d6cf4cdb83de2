// Areas that are larger than the room for them.
#pragma once

#include "gui/base/child_revealer.h"
#include "gui/widgets/panel.h"

class ZScrollBar;

/// Moves a container under the visible area. Put the controls into `Container`, and call Actualise when they change.
/// In a direction without a bar the scroller is as large as its content.
class ZScroller : public ZControl, public ZChildRevealer {
 public:
  enum class Bars { None, Horizontal, Vertical, Both };

  ZScroller(ZControl* parent, const ZString& name, Bars bars = Bars::Both, ZControlType type = ZControlType::Panel);

  ZScrollBar& HorizontalScrollBar;
  ZScrollBar& VerticalScrollBar;
  ZContainer& Container;

  void LoadFromXml(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void UpdatePlacement() override;
  void Actualise() override;
  void Reveal(const ZControl& inside) override;
  bool ProcessInput(const ZSystemEvent& event) override;
};

/// Shows a long content, wrapped, with a vertical scroll bar.
class ZViewer : public ZScroller {
 public:
  /// With `fit` the viewer asks for the content's area in the proportions of the screen, up to half of it each way.
  ZViewer(ZControl* parent, const ZString& name, const ZSharedContent& content, bool fit);
};
