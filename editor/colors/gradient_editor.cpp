/*
 * Binds five colour buttons to the elements of a gradient and draws the result as a strip. A
 * button writes into the gradient before it notifies, and presets go through StoreColors; both
 * ways end in this control's own `OnNotify`, whose first handler repaints the strip.
 */
#include "editor/colors/gradient_editor.h"

#include "core/module/module.h"
#include "core/text/formatter.h"
#include "core/values/store_fields.h"
#include "editor/colors/color_select_button.h"
#include "editor/presets/preset_buttons.h"
#include "editor/presets/preset_previews.h"
#include "gfx/color_gradient.h"
#include "gui/layouts/strip_layout.h"

ZValueToColorEditor::ZValueToColorEditor(ZControl* parent, const ZString& name, Gradient* gradient)
    : ZControl(parent, name), gradient(gradient) {
  TabStop = SaveSubControlState = false;
  OnNotify.AddHandler(this, [this](auto&) { Invalidate(); });
  Presets.Setup(ZModuleUser()->GetMakerDataPath(), Format("ZValueToColor{0}", ColorCount),
                [this](const ZStoreRecord& record) { StoreColors(record); });
  Presets.OnChange.AddHandler(this, [this](auto&) { Notify(); });

  auto& row = AddLayout<ZLayoutTop>();
  for (int i = 0; i < ColorCount; i++) {
    auto& button = row.Add<ZColorSelectButton>(ZString::FromInteger(i));
    // Binding by address lets an edit reach the gradient without any copying here.
    if (gradient) button.SetColor(&(*gradient)[i]);
    button.OnNotify.AddHandler(this, [this](auto&) { Notify(); });
  }
}

void ZValueToColorEditor::CreatePresetsButton() {
  // Without a gradient, "Add" and "Replace" would store empty presets.
  if (gradient) ::CreatePresetsButton({Presets, GetGradientPreview}, *this, {.menu = true});
}

void ZValueToColorEditor::StoreColors(const ZStoreRecord& record) {
  if (!gradient) return;
  // Presets know the colours by the keys "Color0" to "Color4", so other keys would not match those
  // already stored.
  for (int i = 0; i < ColorCount; i++) StoreKept(record, Format("Color{0}", i), (*gradient)[i]);
}

ZPoint ZValueToColorEditor::GetMinimalContentSize() {
  return {ScaleX(96), ScaleY(24)};
}

void ZValueToColorEditor::Paint(ZDrawer& drawer) {
  std::vector<ZColor> colors;
  // Without a gradient the list stays empty, and DrawGradient receives no colours.
  if (gradient) colors.assign(gradient->begin(), gradient->end());
  DrawGradient(drawer, colors, ClientRect, ClientRect.Grown(-4));
}
