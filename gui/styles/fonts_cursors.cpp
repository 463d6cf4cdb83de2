/*
 * Builds the fonts and cursors of a textured style from its definition. A font is loaded from the
 * first of its item's faces that is installed, else from the resource that the item's id names.
 * Its size is then scaled by the definition's resize factors, capped, and lowered until the font
 * accepts it. A cursor is a style image together with a hot spot that is scaled by the same
 * factors.
 */
#include "core/base/exception.h"
#include "gui/styles/base_tables.h"
#include "gui/styles/definition.h"

namespace {

/// A glyph of the largest size that the font library accepts would take a gigabyte, and the editor's window grows with
/// its texts.
constexpr double LargestFont = 200;

/// The first "face" of `item` that is installed; null when none is.
const ZXMLItem* LoadFirstFace(const ZXMLItem& item, ZFont& font) {
  for (const ZXMLItem& face : ZXMLItemsNamed(item, "face")) {
    const ZString name = face.GetAttribute("name");
    if (name.IsEmpty()) continue;
    try {
      // A face that can't be loaded throws here, which moves the search on to the next one.
      font.LoadSystemFont(name, ReadInteger(face, "bold") != 0, ReadInteger(face, "italic") != 0, true);
      return &face;
    } catch (const ZException&) {
      // The next face may be there.
    }
  }
  return nullptr;
}

void LoadFontResource(const ZResourceContainer& resources, const ZXMLItem& item, ZFont& font) {
  const ZString name = item.GetRequiredAttribute("id");
  const ZXMLItem* entry = resources.FindEntry(name);
  // The font is loaded straight from the stored bytes, so they must not be compressed. A missing
  // entry passes this test and is left to OpenResource.
  if (entry && entry->GetBool("compressed", false))
    throw ZException(Translate("Attempt to attach compressed resource using memory-stream."));
  font.LoadFromMemory(resources.OpenResource(name).GetBytes());
  font.SetStyle(ReadInteger(item, "bold") != 0, ReadInteger(item, "italic") != 0);
}

/// A height that the font refuses is tried again a tenth smaller.
void SetLargestAcceptedSize(ZFont& font, double height, double width) {
  // With both sizes below 1 the font keeps the size it has.
  if (height < 1 && width < 1) return;
  do {
    try {
      return font.SetSize(height, width);
    } catch (const ZException&) {
      // The width stays as it is. A height of 200 is followed by 180, then 162; once it is below 1
      // the loop ends without an error.
      height *= 0.9;
    }
  } while (height >= 1);
}

}  // namespace

ZFont LoadStyleFont(const ZStyleDefinition& definition, ZStdFont which) {
  const ZXMLItem& fonts = definition.GetRoot().GetRequiredSubItem("fonts");
  // A definition without Large4 gets Large3 at three times its size: a height of 20 there becomes
  // 60, before ResizeY.
  const bool standsIn = which == ZStdFont::Large4 && !fonts.FindSubItem(EnumText(which));
  const ZXMLItem& item = fonts.GetRequiredSubItem(EnumText(standsIn ? ZStdFont::Large3 : which));
  const double factor = standsIn ? 3 : 1;

  ZFont font;
  double height = ReadReal(item, "height", 12 * factor), width = ReadReal(item, "width", 0);
  if (const ZXMLItem* face = LoadFirstFace(item, font)) {
    // A face may have sizes of its own; the item's are the defaults.
    height = ReadReal(*face, "height", height);
    width = ReadReal(*face, "width", width);
  } else {
    LoadFontResource(definition.GetResources(), item, font);
  }
  SetLargestAcceptedSize(font, std::min(height * factor * definition.ResizeY, LargestFont),
                         std::min(width * factor * definition.ResizeX, LargestFont));
  font.SpaceBetweenChars = ReadInteger(item, "spacebetweenchars");
  return font;
}

ZCursor LoadStyleCursor(const ZStyleDefinition& definition, ZStdCursor which) {
  const ZString name = "cursor" + EnumText(which);
  const ZXMLItem* entry = definition.GetResources().FindEntry(name);
  if (!entry) definition.GetResources().OpenResource(name);  // throws the container's own message
  const auto scale = definition.ScaleAll ? definition.GetIconScale() : ZVector2DT<double>{1, 1};
  const auto readHotSpot = [&](const char* key, double factor) {
    // The cast keeps the low 16 bits, so 65537 counts as 1. The scaled value is cut, not rounded:
    // 7 at a factor of 1.5 gives 10.
    return static_cast<int>(static_cast<uint16_t>(entry->GetInteger(key, 0, INT64_MIN, INT64_MAX)) * factor);
  };
  return {definition.LoadStyleImage(name, scale),
          {readHotSpot("hotx", scale.x), readHotSpot("hoty", scale.y)},
          ReadByte(*entry, "minalpha", 50)};
}
