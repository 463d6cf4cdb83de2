/*
 * Finds a font file for a face name and a style, or for a character that needs a fallback. Generic
 * names and characters are left to the platform's matching; other names are looked up in a list of
 * the installed fonts. That list is sorted and searched with the same comparison of names, which
 * the binary search relies on. Whatever the source, Describe turns the platform's record into a
 * descriptor.
 */
#include "gfx/system_fonts.h"

#include <algorithm>

#include "core/base/exception.h"
#include "core/base/list.h"
#include "core/base/string_compare.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "platform/fonts.h"

namespace {

template <size_t count>
bool IsOneOf(const ZString& text, const char* const (&words)[count]) {
  return std::any_of(std::begin(words), std::end(words), [&](const char* word) { return EqualNoCase(text, word); });
}

ZFontDescriptor Describe(const FontFile& font) {
  return {PathFromSystem(font.path), MakeFaceName(ZString::FromUTF8(font.family), ZString::FromUTF8(font.style)),
          font.italic, font.bold, font.face};
}

/// Without spaces: one release of a font calls its face "Semi Bold", the next one "SemiBold".
int CompareFaceNames(ZString a, ZString b) {
  // The names are taken by value, so the callers keep their spaces.
  a.ReplaceChar(' ', "");
  b.ReplaceChar(' ', "");
  return CompareNoCase(a, b);
}

}  // namespace

// Words that the bold and italic flags express, or that mean plain, add nothing: family "Demo"
// stays "Demo" with "Bold Italic" or an empty style. One other word keeps the whole style, so
// "Light Italic" gives "Demo Light Italic".
ZString MakeFaceName(const ZString& family, const ZString& style) {
  static constexpr const char* Plain[] = {"regular", "normal", "book", "roman", "bold", "italic", "oblique"};
  ZStringList words;
  style.Split(' ', words);
  const bool addsNothing = std::all_of(words.begin(), words.end(),
                                       [](const ZString& word) { return word.IsEmpty() || IsOneOf(word, Plain); });
  return addsNothing ? family : family + " " + style;
}

void SortFontDescriptors(std::vector<ZFontDescriptor>& fonts) {
  std::stable_sort(fonts.begin(), fonts.end(), [](const ZFontDescriptor& a, const ZFontDescriptor& b) {
    const int order = CompareFaceNames(a.faceName, b.faceName);
    // Within a face the plain font (0) comes first, then bold or italic (1), then both (2).
    // FindFont relies on this.
    return order ? order < 0 : a.italic + a.bold < b.italic + b.bold;
  });
}

ZFontDescriptor FindFont(std::span<const ZFontDescriptor> sorted, const ZString& faceName, bool bold, bool italic,
                         bool acceptOtherStyles) {
  const auto isBefore = [](const ZString& a, const ZString& b) { return CompareFaceNames(a, b) < 0; };
  // Compares names alone, so the range holds all styles of the face.
  const auto [first, last] = std::ranges::equal_range(sorted, faceName, isBefore, &ZFontDescriptor::faceName);
  if (first == last) throw ZException(Format(Translate("Font {0} was not found in the system."), faceName));
  const auto exact = std::find_if(
      first, last, [=](const ZFontDescriptor& font) { return font.bold == bold && font.italic == italic; });
  if (exact != last) return *exact;
  // The first of the range is the one with the fewest styles, thanks to the sorting.
  if (acceptOtherStyles) return *first;
  throw ZException(Format(Translate("Font {0} was not found in the system with correct styles."), faceName));
}

ZFontDescriptor FindSystemFont(const ZString& faceName, bool bold, bool italic, bool acceptOtherStyles) {
  if (IsOneOf(faceName, {"sans-serif", "serif", "monospace"})) {
    const auto font = MatchFont(faceName.ToLower().ToUTF8(), bold, italic);
    // No match gives an empty descriptor here, whereas an installed name that is not found throws.
    return font ? Describe(*font) : ZFontDescriptor();
  }
  // Built at the first call that gets here and kept until the program ends, so fonts installed
  // later are not found.
  static const std::vector<ZFontDescriptor> installed = [] {
    std::vector<ZFontDescriptor> fonts;
    for (const FontFile& font : InstalledFonts()) fonts.push_back(Describe(font));
    SortFontDescriptors(fonts);
    return fonts;
  }();
  return FindFont(installed, faceName, bold, italic, acceptOtherStyles);
}

ZFontDescriptor FindSystemFontWith(char32_t character, bool bold, bool italic) {
  const auto font = FindFallbackFont(character, bold, italic);
  return font ? Describe(*font) : ZFontDescriptor();
}
