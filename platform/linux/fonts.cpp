#include "platform/fonts.h"

#include <dlfcn.h>
#include <fontconfig/fontconfig.h>

namespace {

template <auto destroy>
struct Destroyer {
  template <class T>
  void operator()(T* object) const {
    destroy(object);
  }
};
using Pattern = std::unique_ptr<FcPattern, Destroyer<FcPatternDestroy>>;
using FontSet = std::unique_ptr<FcFontSet, Destroyer<FcFontSetDestroy>>;

/// Our own, read once: the library's shared one belongs to the host.
FcConfig* GetConfig() {
  // In a host that does not use the library it would come and go with us, and each time lose what only FcFini frees.
  // We cannot call that, since it would also free what is the host's. So the library stays once it is loaded.
  static void* const kept [[maybe_unused]] = dlopen("libfontconfig.so.1", RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
  static const std::unique_ptr<FcConfig, Destroyer<FcConfigDestroy>> config(FcInitLoadConfigAndFonts());
  return config.get();
}

/// A pattern whose results carry their English names, whatever the user's locale.
Pattern MakePattern() {
  Pattern pattern(FcPatternCreate());
  FcPatternAddString(pattern.get(), FC_NAMELANG, reinterpret_cast<const FcChar8*>("en-us"));
  return pattern;
}

std::string GetText(FcPattern* pattern, const char* object) {
  FcChar8* text = nullptr;
  const bool found = FcPatternGetString(pattern, object, 0, &text) == FcResultMatch;
  return found ? reinterpret_cast<const char*>(text) : "";
}

int GetNumber(FcPattern* pattern, const char* object) {
  int number = 0;
  FcPatternGetInteger(pattern, object, 0, &number);
  return number;
}

FontFile Describe(FcPattern* pattern) {
  FontFile font = {GetText(pattern, FC_FILE), GetText(pattern, FC_FAMILY), GetText(pattern, FC_STYLE)};
  font.italic = GetNumber(pattern, FC_SLANT) != FC_SLANT_ROMAN;
  // Some bold faces give themselves a lesser weight.
  font.bold =
      GetNumber(pattern, FC_WEIGHT) >= FC_WEIGHT_BOLD || (" " + font.style + " ").find(" Bold ") != std::string::npos;
  font.face = GetNumber(pattern, FC_INDEX);
  return font;
}

bool HasOutlines(FcPattern* pattern) {
  FcBool hasOutlines = FcFalse;
  return FcPatternGetBool(pattern, FC_OUTLINE, 0, &hasOutlines) == FcResultMatch && hasOutlines;
}

/// Asks for a family in a style, as the rules of the user's configuration see it.
void Request(FcPattern* pattern, const std::string& family, bool bold, bool italic) {
  FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
  FcPatternAddInteger(pattern, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
  FcPatternAddInteger(pattern, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
  FcPatternAddBool(pattern, FC_OUTLINE, FcTrue);
  FcConfigSubstitute(GetConfig(), pattern, FcMatchPattern);
  FcDefaultSubstitute(pattern);
}

/// All characters that the system can show: the fonts for sans-serif text in the user's language, best first, without
/// those that add no character to the ones before.
FontSet SortFallbackFonts(bool bold, bool italic) {
  const Pattern wanted(FcPatternCreate());
  Request(wanted.get(), "sans-serif", bold, italic);
  FcResult result = FcResultNoMatch;
  return FontSet(FcFontSort(GetConfig(), wanted.get(), FcTrue, nullptr, &result));
}

}  // namespace

std::vector<FontFile> InstalledFonts() {
  std::vector<FontFile> fonts;
  if (!GetConfig()) return fonts;
  const Pattern all = MakePattern();
  const std::unique_ptr<FcObjectSet, Destroyer<FcObjectSetDestroy>> wanted(
      FcObjectSetBuild(FC_FILE, FC_FAMILY, FC_STYLE, FC_SLANT, FC_WEIGHT, FC_INDEX, nullptr));
  const FontSet found(FcFontList(GetConfig(), all.get(), wanted.get()));
  if (!found) return fonts;
  for (FcPattern* pattern : std::span(found->fonts, static_cast<size_t>(found->nfont)))
    if (GetNumber(pattern, FC_INDEX) == 0) fonts.push_back(Describe(pattern));  // others: more faces, variations
  return fonts;
}

std::optional<FontFile> MatchFont(const std::string& name, bool bold, bool italic) {
  if (!GetConfig()) return std::nullopt;
  const Pattern wanted = MakePattern();
  // Left to the locale, "sans-serif" may become a face without Latin letters. "und" keeps the library from appending
  // the locale's languages, which rules of the configuration test for.
  for (const char* language : {"en", "und"})
    FcPatternAddString(wanted.get(), FC_LANG, reinterpret_cast<const FcChar8*>(language));
  Request(wanted.get(), name, bold, italic);
  FcResult result = FcResultNoMatch;
  const Pattern match(FcFontMatch(GetConfig(), wanted.get(), &result));
  return match && HasOutlines(match.get()) ? std::optional(Describe(match.get())) : std::nullopt;
}

std::optional<FontFile> FindFallbackFont(char32_t character, bool bold, bool italic) {
  if (!GetConfig()) return std::nullopt;
  static std::array<FontSet, 4> sorted;
  FontSet& fonts = sorted[2 * bold + italic];
  if (!fonts) fonts = SortFallbackFonts(bold, italic);
  if (!fonts) return std::nullopt;
  for (FcPattern* font : std::span(fonts->fonts, static_cast<size_t>(fonts->nfont))) {
    FcCharSet* characters = nullptr;
    if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) == FcResultMatch &&
        FcCharSetHasChar(characters, character) && HasOutlines(font))
      return Describe(font);
  }
  return std::nullopt;
}
