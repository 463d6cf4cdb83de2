// A colour swatch that opens the colour editor.
//
//     panel.Add<ZColorSelectButton>("Color", &settings.color).OnNotify.AddHandler(this, [this](auto&) { Repaint(); });
#pragma once

#include "gui/widgets/color_button.h"

/// Follows the editor while that is open and posts `OnNotify` for every change. Cancelling brings the old colour back.
class ZColorSelectButton : public ZColorButton {
 public:
  ZColorSelectButton(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& color = {});

 private:
  void ShowEditor();
  void TakeColor(ZColor color);
};
