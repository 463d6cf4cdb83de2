#include "platform/fonts.h"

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

/// Our own, read once: the library's shared one belongs to the host.
FcConfig* GetConfig() {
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
  return font;
}

}  // namespace

std::vector<FontFile> InstalledFonts() {
  std::vector<FontFile> fonts;
  if (!GetConfig()) return fonts;
  const Pattern all = MakePattern();
  const std::unique_ptr<FcObjectSet, Destroyer<FcObjectSetDestroy>> wanted(
      FcObjectSetBuild(FC_FILE, FC_FAMILY, FC_STYLE, FC_SLANT, FC_WEIGHT, FC_INDEX, nullptr));
  const std::unique_ptr<FcFontSet, Destroyer<FcFontSetDestroy>> found(FcFontList(GetConfig(), all.get(), wanted.get()));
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
  FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(name.c_str()));
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
  FcPatternAddInteger(wanted.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
  FcPatternAddBool(wanted.get(), FC_OUTLINE, FcTrue);
  FcConfigSubstitute(GetConfig(), wanted.get(), FcMatchPattern);
  FcDefaultSubstitute(wanted.get());
  FcResult result = FcResultNoMatch;
  const Pattern match(FcFontMatch(GetConfig(), wanted.get(), &result));
  FcBool hasOutlines = FcFalse;
  if (!match || FcPatternGetBool(match.get(), FC_OUTLINE, 0, &hasOutlines) != FcResultMatch || !hasOutlines)
    return std::nullopt;
  return Describe(match.get());
}
