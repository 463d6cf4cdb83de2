/*
 * Fills the plain tables of a style from its XML definition, all within one constructor call.
 * Sizes, metrics and colours are read at once, while pictures, fonts and cursors become lazy
 * values that are decoded either on the spot or at first use. The helpers write straight into the
 * tables they are given, and their order matters: ReadMetrics adjusts check box sizes that
 * ReadControlSizes has stored.
 */
#include "gui/styles/base_tables.h"

#include "gui/styles/definition.h"
#include "gui/styles/element_states.h"

namespace {

// Without `deferred` the value is fetched here, so a failure to decode reaches whoever builds the
// tables and not the first user of the picture or font.
template <class T>
ZLazy<T> Make(bool deferred, std::function<T()> make) {
  ZLazy<T> value(std::move(make));
  if (!deferred) value.Get();
  return value;
}

void ReadControlSizes(const ZStyleDefinition& definition, ZBaseTables& tables) {
  const ZXMLItem& defaults = definition.GetRoot().GetRequiredSubItem("defaultcontrolsizes");
  const ZXMLItem& minimums = definition.GetRoot().GetRequiredSubItem("minimalcontrolsizes");
  // The fallbacks cross over: each item's plain "x" and "y" serve the other one. Existing styles rely on that.
  const auto read = [&](const ZString& type, const char* axis) {
    // With no attributes at all both results are 12. With only the default item's plain "x" at 20,
    // the minimum becomes 20 and the default max(20, 12) = 20.
    const int minimum = ReadInteger(minimums, type + axis, ReadInteger(defaults, axis, 12));
    // The maximum applies only to the fallback: a default stated for the type is taken as it
    // stands, even below the minimum.
    return std::pair(minimum, ReadInteger(defaults, type + axis, std::max(minimum, ReadInteger(minimums, axis, 12))));
  };
  tables.DefaultControlSizes.ForEach([&](ZControlType type, ZPoint& size) {
    // Types up to and including Window keep the entries that the tables were initialised with.
    if (type <= ZControlType::Window) return;
    const auto [minimalWidth, width] = read(EnumText(type), "x");
    const auto [minimalHeight, height] = read(EnumText(type), "y");
    size = {definition.ScaleX(width), definition.ScaleY(height)};
    tables.MinimalControlSizes[type] = {definition.ScaleDetailX(minimalWidth), definition.ScaleDetailY(minimalHeight)};
  });
}

// The alpha metrics are opacities, not lengths, and stay unscaled. A metric without a case of its
// own is scaled as a horizontal detail, so a new vertical one has to be listed here.
int ScaleMetric(const ZStyleDefinition& definition, ZStyleMetric metric, int value) {
  using enum ZStyleMetric;
  switch (metric) {
    case AlphaEnabled:
    case AlphaDisabled:
      return value;
    case VSplitterSize:
    case XSpaceInZContent:
    case XBorderInZContent:
    case WindowBorderSizeX:
    case MaxStdIconSizeX:
    case MaxStdBitmapSizeX:
      return definition.ScaleX(value);
    case DefaultListBoxItemHeight:
    case DefaultTreeItemHeight:
    case HSplitterSize:
    case MaxStdIconSizeY:
    case MaxStdBitmapSizeY:
      return definition.ScaleY(value);
    case YSpaceInZContent:
    case YBorderInZContent:
    case WindowBorderSizeY:
    case ListBoxItemCheckBoxSize:
    case TreeItemCheckBoxSize:
      return definition.ScaleDetailY(value);
    default:
      return definition.ScaleDetailX(value);
  }
}

void ReadMetrics(const ZStyleDefinition& definition, ZBaseTables& tables) {
  tables.Metrics.ForEach([&](ZStyleMetric metric, int& value) {
    value = ScaleMetric(definition, metric, ReadInteger(definition.GetRoot(), EnumText(metric)));
  });
  // A check box must have room for its icon: a width of 10 with an icon size of 13 becomes 13.
  // Heights are only kept from being negative.
  for (auto* sizes : {&tables.DefaultControlSizes, &tables.MinimalControlSizes}) {
    ZPoint& size = (*sizes)[ZControlType::CheckBox];
    size = {std::max(size.x, tables.Metrics[ZStyleMetric::CheckBoxIconSize]), std::max(size.y, 0)};
  }
}

/// Icons or bitmaps: the resources whose names are `prefix` and the name of a value of the enumeration.
template <class Table>
void ReadPictures(const ZStyleDefinition& definition, const char* prefix, bool invert, bool deferred, Table& table) {
  table.ForEach([&](auto which, ZLazy<ZBitmap>& picture) {
    // Captured by copy, so the function holds its own ZStyleDefinition and no reference to the
    // caller's. Of `prefix` it holds just the pointer, which must stay valid until the decoding,
    // as a literal does.
    picture = Make<ZBitmap>(deferred, [=] {
      ZBitmap image = definition.LoadStyleImage(prefix + EnumText(which), definition.GetIconScale());
      if (invert)
        for (ZColor& pixel : image.GetPixels()) pixel = Inverted(pixel);
      return image;
    });
  });
}

/// As the subitem with the colour's name says, if there is one.
ZColor Tint(ZColor color, ZStdColor which, const ZXMLItem& colors, const ZStyleDefinition& definition) {
  const ZXMLItem* const item = colors.FindSubItem(EnumText(which));
  if (!item) return color;
  ZElementLayout tint;
  tint.Read(*item, definition);
  return tint.Tint(color, definition);
}

void ReadColors(const ZStyleDefinition& definition, ZBaseTables& tables) {
  const ZXMLItem none;
  const ZXMLItem* found = definition.GetRoot().FindSubItem("colors");
  // Both arms are const lvalues, so nothing is copied, and `none` has to live as long as this
  // reference.
  const ZXMLItem& colors = found ? *found : none;
  tables.Colors.ForEach([&](ZStdColor which, ZColor& color) {
    color = Tint(ParseHexadecimal(colors.GetRequiredAttribute(EnumText(which))), which, colors, definition);
  });
  int index = 0;
  // The keys stand in the order of StateAlphas. A missing one gives 1, which leaves that state at
  // full strength.
  for (const char* key : {"disabledalpha", "focusedalpha", "highlightedalpha", "clickedalpha"})
    tables.StateAlphas[index++] = static_cast<float>(ReadReal(colors, key, 1));
}

// A colour that the item does not name stays empty, which is how a reader of the table knows that
// it must be computed.
void ReadInvertedColors(const ZStyleDefinition& definition, ZBaseTables& tables) {
  const ZXMLItem* colors = definition.GetRoot().FindSubItem("invertedcolors");
  if (!colors) return;
  tables.InvertedColors.ForEach([&](ZStdColor which, std::optional<ZColor>& color) {
    if (const ZString* text = colors->FindAttribute(EnumText(which)))
      color = Tint(ParseHexadecimal(*text), which, *colors, definition);
  });
  // Without "icon" both InvertedIconColor and InvertedIcons stay as they were initialised.
  if (!colors->HasAttribute("icon")) return;
  const ZColor color = ReadColor(*colors, "icon", {});
  tables.InvertedIconColor = color;
  // Always deferred: each of these resources has been decoded as a plain icon already, so this cannot fail.
  const ZStyleDefinition again = definition.CountAnew();
  tables.InvertedIcons.ForEach([&](ZStdIcon which, ZLazy<ZBitmap>& icon) {
    icon = ZLazy<ZBitmap>([=] {
      ZBitmap image = again.LoadStyleImage("icon" + EnumText(which), again.GetIconScale());
      // Only the alpha of the decoded pixel survives: with pure red as the colour, a half
      // transparent grey pixel becomes half transparent red.
      for (ZColor& pixel : image.GetPixels()) pixel = ZColor(color.red, color.green, color.blue, pixel.alpha);
      return image;
    });
  });
}

}  // namespace

ZBaseTables::ZBaseTables(const ZStyleDefinition& definition, bool deferred)
    : MainColors(definition.MainColors), ResizeX(definition.ResizeX), ResizeY(definition.ResizeY) {
  const ZXMLItem& root = definition.GetRoot();
  IconColor = ParseHexadecimal(root.GetRequiredAttribute("iconcolor"));
  ReadControlSizes(definition, *this);
  ReadMetrics(definition, *this);
  ReadPictures(definition, "icon", ReadInteger(root, "inverticons") != 0, deferred, Icons);
  ReadPictures(definition, "bitmap", ReadInteger(root, "invertbitmaps") != 0, deferred, Bitmaps);
  Fonts.ForEach([&](ZStdFont which, ZLazy<ZFont>& font) {
    font = Make<ZFont>(deferred, [=] { return LoadStyleFont(definition, which); });
  });
  Cursors.ForEach([&](ZStdCursor which, ZLazy<ZCursor>& cursor) {
    cursor = Make<ZCursor>(deferred, [=] { return LoadStyleCursor(definition, which); });
  });
  ReadColors(definition, *this);
  ReadInvertedColors(definition, *this);
  if (const ZXMLItem* rendering = root.FindSubItem("contentrendering")) {
    ContentRendering.ForEach([&](ZControlType type, ZTypeAppearance& appearance) {
      // A type without an item keeps -1 and 100. The cast turns a byte of 255 back into -1.
      if (const ZXMLItem* item = rendering->FindSubItem(EnumText(type)))
        appearance = {static_cast<int8_t>(ReadByte(*item, "invert", -1)), ReadByte(*item, "textshadowalpha", 100)};
    });
  }
}
