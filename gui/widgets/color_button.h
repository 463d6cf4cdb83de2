#pragma once

#include "gui/widgets/button.h"

/// A button that shows a colour swatch instead of a caption.
class ZColorButton : public ZButton {
 public:
  ZColorButton(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& color = {});

  /// The colour shown. (GetColor is the style's colour, as for every control.)
  ZColor GetSwatchColor() const { return color.Get(); }
  /// Binds or sets the colour (ZValueStorage::Assign). Does not notify.
  void SetColor(const ZValueStorage<ZColor>& color);

  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;

 private:
  void ReadColor(const ZXMLItem& item);

  ZValueStorage<ZColor> color;
};
