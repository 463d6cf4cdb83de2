#pragma once

#include <memory>
#include <span>
#include <unordered_map>

#include "gfx/alpha_mask.h"
#include "gfx/system_fonts.h"

struct FT_FaceRec_;
struct FT_GlyphSlotRec_;

/// A drawn character. All in pixels.
struct ZGlyph {
  double advance = 0;  // from this character to the next
  int left = 0;        // from the pen to the mask
  int top = 0;         // from the top of the line to the mask
  ZAlphaMask mask;     // empty for blanks
};

/// A font of one size, loaded, then given its style, then its size:
///
///     font.LoadSystemFont("DejaVu Sans", true, false, true);
///     font.SetSize(12);
///
/// Before that, and when the system has no fonts, all texts have no size and are not seen. Characters are drawn when
/// they are first asked for, so measuring changes the font too. Event thread.
class ZFont {
 public:
  ZFont() = default;
  ZFont(const ZFont&) = delete;
  ZFont& operator=(const ZFont&) = delete;
  ZFont(ZFont&&) = default;
  ZFont& operator=(ZFont&&) = default;

  /// See FindSystemFont; a style that the face lacks is imitated. Throws what LoadFromFile throws, too.
  void LoadSystemFont(const ZString& faceName, bool bold, bool italic, bool acceptOtherStyles);
  /// Throws "Invalid file contents. ...", after which there is no font; the names stay.
  void LoadFromFile(const ZString& path, int face = 0);
  /// As LoadFromFile; copies the data.
  void LoadFromMemory(std::span<const uint8_t> data);
  void Unload();

  /// Slants and widens the characters as far as the face isn't italic or bold by itself. Never takes a style away.
  void SetStyle(bool bold, bool italic);
  /// Both in pixels; a width of 0 is like the height. Throws "Unable to accept required font size.", after which the
  /// font measures what it did before.
  void SetSize(double height, double width = 0);

  const ZFontDescriptor& GetDescriptor() const { return descriptor; }
  /// From the top of a line to its baseline.
  int GetAscent() const { return ascent; }
  /// From the baseline to the bottom.
  int GetDescent() const { return descent; }
  int GetLineHeight() const { return lineHeight; }
  /// Added after every character.
  int SpaceBetweenChars = 0;

  /// The character as it looks when the pen stands `quarter` quarters of a pixel (0 to 3) behind a whole one. Valid
  /// until the next change of style, size or face. A tab looks like a blank. Characters that the font lacks come from
  /// another installed one that has them; without one they look like a box. All digits are as wide as "0", so that
  /// numbers that change stand still.
  const ZGlyph& FindGlyph(char32_t character, int quarter = 0);
  /// From this character to the next, with the space between them.
  double GetAdvance(char32_t character) { return FindGlyph(character).advance + SpaceBetweenChars; }

 private:
  /// Opens a face, from the path or else from `data`.
  void Load(const char* path, int faceIndex, std::vector<uint8_t> data = {});
  void ClearGlyphCache();
  bool Has(char32_t character) const;
  /// Null when no installed font has the character.
  ZFont* FindFallback(char32_t character);
  ZGlyph RenderText(char32_t character, int quarter);
  /// Null when the face cannot give the character.
  const FT_GlyphSlotRec_* LoadGlyph(char32_t character);
  double GetOwnAdvance(const FT_GlyphSlotRec_& slot) const;

  ZFontDescriptor descriptor;
  std::shared_ptr<FT_FaceRec_> face;
  std::unordered_map<uint32_t, ZGlyph> glyphs;  // by character and quarter
  std::vector<ZFont> fallbacks;                 // those that were needed, in this font's style and size
  bool isWidened = false;                       // a bold style that the face lacks
  double height = 0, width = 0;                 // as asked for
  int ascent = 0, descent = 0, lineHeight = 0;
};
