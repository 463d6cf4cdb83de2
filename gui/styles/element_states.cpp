/*
 * Builds an element from its XML item by inheritance: values on the element are the defaults of
 * each state, and a state's layout values are those of each of its pictures. Pictures are loaded
 * at their scaled size and then recoloured, and fill and outline colours are tinted by the same
 * main colours. States that the item leaves out stay empty, except for the normal one, which is
 * required.
 */
#include "gui/styles/element_states.h"

#include "gfx/bitmap_adjust.h"
#include "gui/styles/definition.h"

namespace {

// These leave the inherited value alone when the item does not give the key.

void ReadLengthX(const ZXMLItem& item, const char* key, const ZStyleDefinition& definition, int& length) {
  // Scaled only when given, because the inherited length has been scaled already: passed through
  // again at factor 2, a 10 stored as 20 would become 40.
  if (item.HasAttribute(key)) length = definition.ScaleDetailX(ReadInteger(item, key));
}

void ReadLengthY(const ZXMLItem& item, const char* key, const ZStyleDefinition& definition, int& length) {
  if (item.HasAttribute(key)) length = definition.ScaleDetailY(ReadInteger(item, key));
}

/// An empty text is like none.
template <class T>
void ReadText(const ZXMLItem& item, const char* key, T (*parse)(const ZString&), T& value) {
  const ZString* text = item.FindAttribute(key);
  if (text && !text->IsEmpty()) value = parse(*text);
}

/// A main colour whose alpha is the weight with which it tints.
ZColor GetTint(const ZElementLayout& layout, const ZStyleDefinition& definition, int index) {
  ZColor color = definition.MainColors[index];
  if (layout.TintLight) color = MakeLight(color);
  // An opaque main colour gives the weight itself, (255 + 1) * 128 >> 8 = 128, and 1023 is cut to
  // 255. A weight above 256 makes up for a translucent colour: alpha 63 with 1023 still reaches
  // 255.
  color.alpha = static_cast<uint8_t>(std::min((color.alpha + 1) * layout.ChangeColorToMain[index] >> 8, 255));
  return color;
}

ZElementImage ReadImage(const ZXMLItem& item, const ZStyleDefinition& definition, ZElementLayout layout) {
  layout.Read(item, definition);
  // Leaves room for both corners and one pixel between them: corners of 5 need at least 11. In a
  // narrower target DrawNinePatch would let the corners overlap.
  layout.MinWidth = std::max(layout.MinWidth, 2 * layout.CornerX + 1);
  layout.MinHeight = std::max(layout.MinHeight, 2 * layout.CornerY + 1);
  ZBitmap bitmap = definition.LoadStyleImage(item.GetRequiredAttribute("id"), definition.GetElementScale());

  const auto read = [&](const char* key, double missing) { return static_cast<float>(ReadReal(item, key, missing)); };
  const float contrast = read("changecontrast", 1), brightness = read("changebrightness", 0);
  if (contrast != 1 || brightness != 0)
    ChangeContrastBrightness(bitmap, static_cast<int>(contrast * 255), static_cast<int>(brightness * 255));
  const float added = read("changesaturation", 0), factor = read("multiplysaturation", 1);
  if (added != 0 || factor != 1) ChangeSaturation(bitmap, static_cast<int>(added), factor);
  // Tints build on each other, main colour 0 first, and start from the picture with contrast and
  // saturation already changed. A weight of 0 skips its colour.
  for (int i = 0; i < 4; ++i)
    if (layout.ChangeColorToMain[i])
      (layout.ColorizeWithSaturation ? ColorizeWithSaturation : Colorize)(bitmap, GetTint(layout, definition, i));
  return {layout, std::move(bitmap)};
}

ZElementState ReadState(const ZXMLItem& item, const ZStyleDefinition& definition, ZElementLayout layout,
                        const ZElementPaint& inherited) {
  ZElementState state{inherited};
  ZElementPaint& paint = state.Paint;
  paint.Read(item, definition);
  layout.Read(item, definition);
  for (const ZXMLItem& image : ZXMLItemsNamed(item, "image"))
    state.Images.push_back(ReadImage(image, definition, layout));
  // The first picture's scaled size replaces any width and height given; DrawTop later takes its
  // height from here.
  if (!state.Images.empty()) {
    paint.Width = state.Images.front().Bitmap.GetWidth();
    paint.Height = state.Images.front().Bitmap.GetHeight();
  }
  // The inherited colours are still untinted, so each state tints them once, with its own layout
  // and not that of a picture.
  paint.FillColor = layout.Tint(paint.FillColor, definition);
  paint.OutlineColor = layout.Tint(paint.OutlineColor, definition);
  return state;
}

}  // namespace

void ZElementLayout::Read(const ZXMLItem& item, const ZStyleDefinition& definition) {
  ReadLengthX(item, "minw", definition, MinWidth);
  ReadLengthY(item, "minh", definition, MinHeight);
  ReadLengthX(item, "hcorner", definition, CornerX);
  ReadLengthY(item, "vcorner", definition, CornerY);
  ReadText(item, "vfill", ParseEnum<ZBitmapFill>, EdgeFillV);
  ReadText(item, "hfill", ParseEnum<ZBitmapFill>, EdgeFillH);
  ReadText(item, "fill", ParseEnum<ZBitmapFill>, CenterFill);
  static constexpr const char* TintKeys[] = {"changecolortomain0", "changecolortomain1", "changecolortomain2",
                                             "changecolortomain3"};
  for (int i = 0; i < 4; ++i)
    ChangeColorToMain[i] = std::clamp(ReadInteger(item, TintKeys[i], ChangeColorToMain[i]), 0, 1023);
  ColorizeWithSaturation = ReadByte(item, "colorizewithsaturation", ColorizeWithSaturation) != 0;
  TintLight = ReadByte(item, "tintlight", TintLight) != 0;
}

ZColor ZElementLayout::Tint(ZColor color, const ZStyleDefinition& definition) const {
  // One pixel goes through the same functions as the pictures, so a fill and a picture of equal
  // colour and weights change alike.
  ZBitmap pixel(1, 1);
  pixel.Fill(color);
  // The :: is needed, since inside the struct the flag hides the function of the same name.
  for (int i = 0; i < 4; ++i)
    if (ChangeColorToMain[i])
      (ColorizeWithSaturation ? ::ColorizeWithSaturation : Colorize)(pixel, GetTint(*this, definition, i));
  return *pixel.GetRow(0);
}

void ZElementPaint::Read(const ZXMLItem& item, const ZStyleDefinition& definition) {
  ReadLengthX(item, "width", definition, Width);
  ReadLengthY(item, "height", definition, Height);
  MinimalSizeByCorners = ReadByte(item, "minimalsizebycorners", MinimalSizeByCorners) != 0;
  // The radius is one value for both directions and follows ResizeY.
  ReadLengthY(item, "cornersize", definition, CornerRadius);
  ReadText(item, "op", ParseEnum<ZColorOp>, Op);
  Alpha = ReadByte(item, "alpha", Alpha);
  ReadText(item, "color", ParseHexadecimal, FillColor);
  ReadText(item, "rectanglecolor", ParseHexadecimal, OutlineColor);
  ReadLengthX(item, "rectangleborderx", definition, OutlineInsetX);
  ReadLengthY(item, "rectanglebordery", definition, OutlineInsetY);
  Gradient = ReadInteger(item, "Gradient", Gradient);
}

ZElementStates::ZElementStates(const ZXMLItem& item, const ZStyleDefinition& definition) {
  ZElementLayout layout;
  ZElementPaint paint;
  layout.Read(item, definition);
  paint.Read(item, definition);
  const auto readOptional = [&](const ZString& name, std::optional<ZElementState>& state) {
    if (const ZXMLItem* found = item.FindSubItem(name)) state = ReadState(*found, definition, layout, paint);
  };
  Normal = ReadState(item.GetRequiredSubItem("normal"), definition, layout, paint);
  StateAlpha[0] = ReadByte(item, "normalalpha", 255);

  // The order gives the index in StateAlpha that GetAlpha reads: focused 1, hl 2, up to disabled
  // 6. The pairs hold references, so reading fills the members themselves.
  const std::pair<ZString, std::optional<ZElementState>&> others[] = {{"focused", Focused},
                                                                      {"hl", Highlighted},
                                                                      {"focusedhl", FocusedHighlighted},
                                                                      {"clicked", Clicked},
                                                                      {"clickedhl", ClickedHighlighted},
                                                                      {"disabled", Disabled}};
  int index = 1;
  for (const auto& [name, state] : others) {
    readOptional(name, state);
    // Read from the element, even when the state has no item of its own: "hlalpha" also works with
    // a look that falls back to Normal.
    StateAlpha[index++] = ReadByte(item, name + "alpha", 255);
  }
  // These two have no opacity of their own; GetAlpha gives them that of the clicked or disabled
  // state.
  readOptional("clickedfocused", ClickedFocused);
  readOptional("clickeddisabled", ClickedDisabled);
  ReadLengthX(item, "borderx", definition, Border.x);
  ReadLengthY(item, "bordery", definition, Border.y);
  ReadLengthX(item, "contentoffsetx", definition, ContentOffset.x);
  ReadLengthY(item, "contentoffsety", definition, ContentOffset.y);
}

ZPoint ZElementStates::GetNaturalSize() const {
  if (Normal.Images.empty()) return {Normal.Paint.Width, Normal.Paint.Height};
  if (!Normal.Paint.MinimalSizeByCorners) return Normal.Images.back().Bitmap.GetSize();
  ZPoint size;
  // The largest minimum on each axis: 11 x 7 and 5 x 9 give 11 x 9, at which every picture fits.
  for (const ZElementImage& image : Normal.Images)
    size = {std::max(size.x, image.Layout.MinWidth), std::max(size.y, image.Layout.MinHeight)};
  return size;
}

ZPoint ZElementStates::GetImageSize() const {
  return Normal.Images.empty() ? ZPoint() : Normal.Images.front().Bitmap.GetSize();
}
