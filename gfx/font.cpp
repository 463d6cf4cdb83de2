/*
 * Opens font faces with FreeType and turns characters into coverage masks when they are first
 * asked for. Loading leaves all metrics at 0 until SetSize reads them from the face, so a size
 * must follow each load. FindGlyph looks in the cache and otherwise calls RenderText, which may
 * pass the character to a fallback font that has it. Changes of face, style or size empty the
 * cache and the fallbacks, as both depend on all three.
 */
#include "gfx/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>

#include "core/io/path_text.h"
#include "gfx/damaged_file.h"

namespace {

/// One for all fonts, for as long as there are any.
std::shared_ptr<FT_LibraryRec_> GetLibrary() {
  // A weak pointer, so that the library closes with the last face that holds it and is opened anew
  // for the next.
  static std::weak_ptr<FT_LibraryRec_> shared;
  std::shared_ptr<FT_LibraryRec_> library = shared.lock();
  if (library) return library;
  FT_Library created = nullptr;
  if (FT_Init_FreeType(&created) != 0) throw ZException(Translate("Out of memory."));
  library.reset(created, FT_Done_FreeType);
  shared = library;
  return library;
}

/// Fonts of fixed sizes have characters of one bit or in colours.
ZAlphaMask ReadCoverage(const FT_Bitmap& bitmap) {
  ZAlphaMask mask(static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows));
  if (mask.IsEmpty()) return mask;
  for (int y = 0; y < mask.GetHeight(); ++y) {
    // Rows lie `pitch` bytes apart, which can differ from the width.
    const uint8_t* from = bitmap.buffer + ptrdiff_t{y} * bitmap.pitch;
    uint8_t* to = mask.GetRow(y);
    for (int x = 0; x < mask.GetWidth(); ++x) {
      if (bitmap.pixel_mode == FT_PIXEL_MODE_GRAY) to[x] = from[x];
      // Eight pixels a byte, the leftmost in the highest bit: x = 10 tests 0x20 in byte 1.
      if (bitmap.pixel_mode == FT_PIXEL_MODE_MONO) to[x] = from[x / 8] & (0x80 >> x % 8) ? 255 : 0;
      // The fourth byte is alpha; the colours are dropped.
      if (bitmap.pixel_mode == FT_PIXEL_MODE_BGRA) to[x] = from[4 * x + 3];
    }
  }
  return mask;
}

}  // namespace

void ZFont::LoadSystemFont(const ZString& faceName, bool bold, bool italic, bool acceptOtherStyles) {
  const ZFontDescriptor found = FindSystemFont(faceName, bold, italic, acceptOtherStyles);
  if (found.fileName.IsEmpty()) {
    Unload();
    descriptor = found;
    // Without a face SetSize returns early, so these zeros stay and lines have no height.
    ascent = descent = lineHeight = 0;
  } else {
    LoadFromFile(found.fileName, found.face);
  }
  SetStyle(bold, italic);
}

void ZFont::LoadFromFile(const ZString& path, int faceIndex) {
  Unload();
  Load(PathToSystem(path).c_str(), faceIndex);
  // Set after Load, which may throw; the old name then stays.
  descriptor.fileName = path;
}

void ZFont::LoadFromMemory(std::span<const uint8_t> source) {
  Unload();
  Load(nullptr, 0, {source.begin(), source.end()});
}

void ZFont::Load(const char* path, int faceIndex, std::vector<uint8_t> data) {
  std::shared_ptr<FT_LibraryRec_> library = GetLibrary();
  FT_Face opened = nullptr;
  // A memory face goes on reading from `data`. Moving the vector into the deleter below keeps its
  // buffer in place, so this pointer stays valid.
  const FT_Error error =
      path ? FT_New_Face(library.get(), path, faceIndex, &opened)
           : FT_New_Memory_Face(library.get(), data.data(), static_cast<FT_Long>(data.size()), faceIndex, &opened);
  if (error == FT_Err_Unknown_File_Format) ThrowInvalidFile("Unknown font file format.");
  if (error != 0) ThrowInvalidFile("Invalid font file format.");
  // The face needs its library and its data to the end.
  face.reset(opened, [library, data = std::move(data)](FT_Face closing) { FT_Done_Face(closing); });
  descriptor.faceName = MakeFaceName(ZString::FromUTF8(opened->family_name ? opened->family_name : ""),
                                     ZString::FromUTF8(opened->style_name ? opened->style_name : ""));
  descriptor.italic = opened->style_flags & FT_STYLE_FLAG_ITALIC;
  descriptor.bold = opened->style_flags & FT_STYLE_FLAG_BOLD;
  descriptor.face = faceIndex;
  ascent = descent = lineHeight = 0;
}

// Ends the references that FindGlyph gave out.
void ZFont::ClearGlyphCache() {
  glyphs.clear();
  fallbacks.clear();
}

void ZFont::Unload() {
  ClearGlyphCache();
  face.reset();
  isWidened = false;
}

void ZFont::SetStyle(bool bold, bool italic) {
  ClearGlyphCache();
  // Compares with what the descriptor already has: a bold face asked for bold and italic is just
  // slanted.
  const bool slant = italic && !descriptor.italic, widen = bold && !descriptor.bold;
  if (!slant && !widen) return;
  descriptor.italic |= italic;
  descriptor.bold |= bold;
  isWidened |= widen;
  // In 16.16 fixed point: 0x14000 widens by 1.25, and 0x4000 moves a point 8 pixels above the
  // baseline 2 to the right.
  FT_Matrix matrix = {isWidened ? 0x14000 : 0x10000, slant ? 0x4000 : 0, 0, 0x10000};
  if (face) FT_Set_Transform(face.get(), &matrix, nullptr);
}

void ZFont::SetSize(double newHeight, double newWidth) {
  ClearGlyphCache();
  if (!face) return;
  constexpr double Largest = 0x7FFF;  // of what the font library can say in its units
  // Stays for sizes out of range, NaN, or a height and width of opposite signs. Positive sizes go
  // in as 64ths, 12.5 as 800; negative ones are cut to whole pixels, -12.7 to 12.
  FT_Error error = FT_Err_Invalid_Pixel_Size;
  if (std::abs(newHeight) <= Largest && std::abs(newWidth) <= Largest) {
    if (newHeight >= 0 && newWidth >= 0)
      error = FT_Set_Char_Size(face.get(), static_cast<FT_F26Dot6>(newWidth * 64),
                               static_cast<FT_F26Dot6>(newHeight * 64), 0, 0);
    else if (newHeight <= 0 && newWidth <= 0)
      error = FT_Set_Pixel_Sizes(face.get(), static_cast<FT_UInt>(-newWidth), static_cast<FT_UInt>(-newHeight));
  }
  if (error != 0 || face->size->metrics.height <= 0)
    throw ZException(Translate("Unable to accept required font size."));
  // FindFallback gives these to the fonts it loads.
  height = newHeight;
  width = newWidth;
  const FT_Size_Metrics& metrics = face->size->metrics;
  ascent = static_cast<int>(metrics.ascender / 64);
  descent = static_cast<int>(-(metrics.descender / 64));
  // At least ascent and descent together: 12 and 4 with a height of 15 give 16.
  lineHeight = std::max(ascent + descent, static_cast<int>(metrics.height / 64));
}

const ZGlyph& ZFont::FindGlyph(char32_t character, int quarter) {
  if (character == '\t') character = ' ';
  // Four keys a character: 'A', 65, has 260 to 263. The largest code point still fits in 32 bits.
  const uint32_t key = character * 4 + quarter;
  const auto found = glyphs.find(key);
  // References into an unordered_map survive later insertions, so a caller may hold one glyph
  // while asking for another. Empty glyphs are kept, too.
  return found != glyphs.end() ? found->second : glyphs.emplace(key, RenderText(character, quarter)).first->second;
}

bool ZFont::Has(char32_t character) const {
  // Index 0 is the face's sign for a missing character.
  return face && FT_Get_Char_Index(face.get(), character) != 0;
}

ZFont* ZFont::FindFallback(char32_t character) {
  // Symbol fonts have signs of their own in the place of these control characters.
  if (character >= 0x7F && character < 0xA0) return nullptr;
  const ZFontDescriptor found = FindSystemFontWith(character, descriptor.bold, descriptor.italic);
  if (found.fileName.IsEmpty()) return nullptr;
  auto font = std::find_if(fallbacks.begin(), fallbacks.end(), [&](const ZFont& loaded) {
    return loaded.descriptor.fileName == found.fileName && loaded.descriptor.face == found.face;
  });
  if (font == fallbacks.end()) {
    try {
      // Joins the list when it is complete. SetSize may throw here as well, for a font that
      // doesn't come in this size.
      ZFont loaded;
      loaded.LoadFromFile(found.fileName, found.face);
      loaded.SetStyle(descriptor.bold, descriptor.italic);
      loaded.SetSize(height, width);
      font = fallbacks.insert(font, std::move(loaded));
    } catch (const ZException&) {
      return nullptr;  // it was removed or replaced meanwhile
    }
  }
  // Checked so that the fallback's RenderText finds the character itself and doesn't search
  // further. The pointer lasts until the next insertion.
  return font->Has(character) ? &*font : nullptr;
}

// Letters are hinted in height alone: fitted to whole pixels in width, too, they would stand unevenly.
const FT_GlyphSlotRec* ZFont::LoadGlyph(char32_t character) {
  if (FT_Load_Char(face.get(), character, FT_LOAD_TARGET_LIGHT | FT_LOAD_FORCE_AUTOHINT) != 0) return nullptr;
  return face->glyph;
}

double ZFont::GetOwnAdvance(const FT_GlyphSlotRec& slot) const {
  // Fonts of fixed sizes have whole widths only.
  if (slot.format != FT_GLYPH_FORMAT_OUTLINE) return slot.advance.x / 64.0;
  // The linear advance leaves out hinting and the transform, so the widening is applied here: 8
  // pixels become 10.
  return slot.linearHoriAdvance / 65536.0 * (isWidened ? 1.25 : 1);
}

ZGlyph ZFont::RenderText(char32_t character, int quarter) {
  if (!face) return {};
  if (!Has(character)) {
    if (ZFont* fallback = FindFallback(character)) {
      ZGlyph glyph = fallback->RenderText(character, quarter);
      // The fallback measured from its own ascent. With 12 here and 14 there, the glyph moves up
      // by 2.
      glyph.top += ascent - fallback->ascent;  // on the same baseline
      return glyph;
    }
    if (Has(U'□')) character = U'□';  // what fonts have for this themselves may be a black block
  }
  double advance = 0;
  // Measured first, because the face has a single slot and loading the character overwrites "0".
  if (const FT_GlyphSlotRec* zero = character > '0' && character <= '9' ? LoadGlyph('0') : nullptr)
    advance = GetOwnAdvance(*zero);
  if (!LoadGlyph(character)) return {};
  FT_GlyphSlotRec& slot = *face->glyph;
  const double ownAdvance = GetOwnAdvance(slot);
  if (advance == 0) advance = ownAdvance;
  if (slot.format == FT_GLYPH_FORMAT_OUTLINE) {
    // Centres a digit in the width of "0": 6 pixels in 7 shift by 0.5, and quarter 1 makes it
    // 0.75, or 48 units. Bitmaps can't be shifted this way.
    const double shift = quarter / 4.0 + (advance - ownAdvance) / 2;
    FT_Outline_Translate(&slot.outline, std::lround(shift * 64), 0);
  }
  if (FT_Render_Glyph(&slot, FT_RENDER_MODE_NORMAL) != 0) return {};
  // The mask is copied, as the slot is reused by the next load. `bitmap_top` counts up from the
  // baseline: ascent 12 and 9 give a top of 3.
  return {advance, slot.bitmap_left, ascent - slot.bitmap_top, ReadCoverage(slot.bitmap)};
}
