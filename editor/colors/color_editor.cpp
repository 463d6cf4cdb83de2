/*
 * Keeps one colour in step in three forms: the storage `color`, the RGB copy `rgba` and the
 * components in `hsv`. The sliders write into the last two through pointers. Palette, RGB sliders,
 * paste and presets go through EditColor, which derives `hsv` from the RGB value; the colour field
 * and the HSV sliders go through EditHSV, which derives RGB from `hsv`. Both refresh all the
 * displays and notify, while text typed as hexadecimal updates everything except the text itself.
 */
#include "editor/colors/color_editor.h"

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/module/module.h"
#include "core/values/value_number.h"
#include "editor/colors/color_field.h"
#include "editor/colors/color_select_button.h"
#include "editor/presets/preset_buttons.h"
#include "editor/presets/preset_previews.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/widget_support.h"
#include "gui/xml/control_loader.h"

namespace {

constexpr const char* ClipboardType = "TarnwellColor";

constexpr ZColor Palette[] = {
    {128, 128, 128}, {255, 0, 0},     {255, 255, 0}, {0, 255, 0},  {0, 255, 255}, {0, 0, 255},
    {255, 0, 255},   {255, 255, 255}, {0, 0, 0},     {128, 0, 0},  {128, 128, 0}, {0, 128, 0},
    {0, 128, 128},   {0, 0, 128},     {128, 0, 128}, {64, 64, 64},
};

/// Colours are copied from elsewhere as "#FF8800" or "0xFF8800", often with blanks.
ZString WithoutPrefix(ZString text) {
  // Blanks go first, so that a leading one cannot hide the prefix: " 0XFF 88 00" becomes
  // "0XFF8800" and then "FF8800".
  text.ReplaceChar(' ', "");
  if (text.Mid(0, 1) == "#") return text.Mid(1);
  return text.Mid(0, 2).ToLower() == "0x" ? text.Mid(2) : text;
}

/// Tells when the user has finished typing.
class ZHexEdit final : public ZEdit {
 public:
  ZHexEdit(ZControl* parent, const ZString& name, std::function<void()> onFocusLost)
      : ZEdit(parent, name), onFocusLost(std::move(onFocusLost)) {}

  bool ProcessInput(const ZSystemEvent& event) override {
    // This runs before the base class handles the event, so the editor's callback only posts the
    // rewriting of the text for later.
    if (event.Type == ZSystemEvent::FocusLost) onFocusLost();
    return ZEdit::ProcessInput(event);
  }

 private:
  const std::function<void()> onFocusLost;
};

}  // namespace

ZColorEditor::ZColorEditor(ZControl* parent, const ZString& name, const ZValueStorage<ZColor>& initial)
    : ZPanel(parent, name) {
  SetShowHelp(GetHelpFlags() & ~ZCaptionFlags::Help);
  SaveSubControlState = false;
  AddCaptionButtons();
  AddPalette();
  // The field must exist before AddSliders, which asks it for its mode to tick the matching check
  // box.
  field = &AddLayout<ZLayoutLeft>().Add<ZColorEditorField>("field");
  field->OnNotify.AddHandler(this, [this](auto&) {
    // EditHSV hands the same components back to the field. That does not loop, since SetHSV never
    // posts `OnNotify`.
    hsv = field->GetHSV();
    EditHSV();
  });
  AddSliders();

  hexEdit = &Add<ZHexEdit>("hex", [this] { GlobalEventProcessor.Post(*this, [this] { ShowHexText(); }); });
  hexEdit->MinClientSize.x = 150;
  AddLabeledControl(*this, Translate("Hex"), *hexEdit);
  hexEdit->OnNotify.AddHandler(this, [this](auto&) {
    // The text stays as it is typed until the edit loses the focus.
    Decompose(ParseHexadecimal(WithoutPrefix(hexEdit->GetText())));
    ShowComponents();
    PostNotify();
  });
  // This comes last because it refreshes the field, the sliders and the text, whose pointers are
  // null until they have been added.
  SetColor(initial);
}

void ZColorEditor::AddCaptionButtons() {
  AddCaptionButton("copy", ZStdIcon::ClipboardCopy).OnClick.AddHandler(this, [this](auto&) { Copy(); });
  AddCaptionButton("paste", ZStdIcon::ClipboardPaste).OnClick.AddHandler(this, [this](auto&) { Paste(); });
  Presets.Setup(ZModuleUser()->GetMakerDataPath(), "zcolor", [this](const ZStoreRecord& record) {
    if (record.saving)
      record.item.SetAttribute("value", ToHexadecimal(GetEditedColor()));
    else
      EditColor(ParseHexadecimal(record.item.GetAttribute("value")));
  });
  CreateRandomButton(Presets, *this);
  CreatePresetsButton({Presets, GetColorPreview}, *this);
}

void ZColorEditor::AddPalette() {
  auto& grid = AddLayout<ZLayoutGrid>(8);
  for (const ZColor entry : Palette)
    grid.Add<ZColorButton>(ZString(), entry).OnClicked.AddHandler(this, [this, entry](auto&) { EditColor(entry); });
}

void ZColorEditor::AddSliders() {
  using Component = std::pair<const char*, uint8_t*>;
  // The members are bound by address, so a slider has already written its byte into `rgba` when
  // its handler passes the whole colour on.
  auto& grid = AddLayout<ZLayoutGrid>(2);
  for (const auto& [name, component] :
       {Component{"Red", &rgba.red}, {"Green", &rgba.green}, {"Blue", &rgba.blue}, {"Alpha", &rgba.alpha}}) {
    grid.Add<ZStatic>(ZString(name) + "label", Translate(name));
    AddSlider(name, component).OnNotify.AddHandler(this, [this](auto&) { EditColor(rgba); });
  }

  int index = 0;
  for (const auto& [name, component] :
       {Component{"Hue", &hsv.hue}, {"Saturation", &hsv.saturation}, {"Value", &hsv.value}}) {
    // The list above must keep the order of Mode's enumerators, because the running index is cast
    // to a mode: 0 is Hue, 1 Saturation and 2 Value.
    const auto mode = static_cast<ZColorEditorField::Mode>(index++);
    auto& box = grid.Add<ZCheckBox>(ZString(name) + "label", Translate(name), mode == field->GetMode());
    box.LayoutRatio.x = 0;
    box.OnNotify.AddHandler(this, [this, mode](auto&) { field->SetMode(mode); });
    modes.Add(box);
    AddSlider(name, component).OnNotify.AddHandler(this, [this](auto&) { EditHSV(); });
  }
}

// The slider goes into the layout added last, so AddSliders must not add another one before its
// grid is full. The range of 0 to 255 keeps the number within the byte behind `component`.
ZTracker& ZColorEditor::AddSlider(const char* name, uint8_t* component) {
  auto value = std::make_unique<ZValueNumber<int>>(component, 0, 255);
  value->defaultValue = 128;
  auto& slider = Layouts.back()->Add<ZTracker>(name, std::move(value));
  slider.MinClientSize.x = 64;
  slider.LayoutRatio.y = 0;
  slider.UseParentHelp = true;
  sliders.push_back(&slider);
  return slider;
}

void ZColorEditor::SetColor(const ZValueStorage<ZColor>& next) {
  // Assign comes before Decompose, which writes through `color` and must reach the new storage
  // rather than the former one.
  color.Assign(next);
  Decompose(color.Get());
  ShowComponents();
  ShowHexText();
}

// For example, pure blue turned to black changes only `hsv.value`, to 0. Raising the value slider
// afterwards therefore brings back blue and not a grey.
void ZColorEditor::Decompose(ZColor next) {
  color.Set(rgba = next);
  const ZColorHSV exact = ToHSV(next);
  hsv.value = exact.value;
  if (exact.value != 0) hsv.saturation = exact.saturation;
  if (exact.saturation != 0) hsv.hue = exact.hue;
}

void ZColorEditor::EditColor(ZColor next) {
  SetColor(next);
  PostNotify();
}

void ZColorEditor::EditHSV() {
  // HSV has no alpha, so it is carried over from `rgba`.
  color.Set(rgba = FromHSV(hsv, rgba.alpha));
  ShowComponents();
  ShowHexText();
  PostNotify();
}

void ZColorEditor::ShowComponents() {
  // The sliders read their bytes through pointers, so a repaint is enough to show new values.
  InvalidateControls(sliders);
  field->SetHSV(hsv);
  Invalidate();
}

void ZColorEditor::ShowHexText() {
  hexEdit->SetText(ToHexadecimal(GetEditedColor()));
}

// A clipboard that refuses the colour or holds none is not worth a message.

void ZColorEditor::Copy() try {
  ZXMLItem item("ZColor");
  item.text = ToHexadecimal(GetEditedColor());
  item.CopyToClipboard(RegisterClipboardType(ClipboardType));
} catch (const ZException&) {
}

void ZColorEditor::Paste() try {
  ZXMLItem item;
  // If this throws, EditColor is not reached: the colour stays and no notification goes out.
  item.PasteFromClipboard(RegisterClipboardType(ClipboardType));
  EditColor(ParseHexadecimal(item.text));
} catch (const ZException&) {
}

void ZColorEditor::ReadColor(const ZXMLItem& item) {
  // Without the attribute the colour stays as it is. SetColor is used rather than EditColor
  // because loading is not an edit by the user and must not notify.
  if (const ZString* text = item.FindAttribute("color")) SetColor(ParseHexadecimal(*text));
}

void ZColorEditor::LoadFromXml(const ZXMLItem& item) {
  ZPanel::LoadFromXml(item);
  ReadColor(item);
}

bool ZColorEditor::SaveState(ZXMLItem& item) {
  ZPanel::SaveState(item);
  item.SetAttribute("color", ToHexadecimal(GetEditedColor()));
  return true;
}

void ZColorEditor::LoadState(const ZXMLItem& item) {
  ZPanel::LoadState(item);
  // The constructor turns SaveSubControlState off, which makes the single attribute written by
  // SaveState the source of the colour. With the flag on, that attribute is ignored here.
  if (!SaveSubControlState) ReadColor(item);
}

ZPoint ZColorEditor::GetMinimalContentSize() {
  return {ScaleX(32), ScaleY(32)};
}

void ZColorEditor::Paint(ZDrawer& drawer) {
  // Blending lets the ground show through a colour whose alpha is below 255.
  drawer.FillRectangle(GetStyle().OffsetContentRect(*this, ClientRect), GetEditedColor(), ZColorOp::Alphablend);
}

void RegisterColorElements() {
  // An editor made this way starts with an empty name and the constructor's default, white, until
  // LoadFromXml finds a "color" attribute.
  RegisterControlElement("coloreditor",
                         [](ZControl& parent) -> ZControl& { return parent.Add<ZColorEditor>(ZString()); });
  RegisterControlElement("colorselectbutton",
                         [](ZControl& parent) -> ZControl& { return parent.Add<ZColorSelectButton>(ZString()); });
}
