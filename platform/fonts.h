#pragma once

#include <optional>
#include <string>
#include <vector>

// The fonts installed on the system. One thread at a time.

struct FontFile {
  std::string path, family, style;  // UTF-8; "Condensed Bold"
  bool italic = false, bold = false;
  int face = 0;  // which face of the file, as FreeType numbers them
};

/// The first face of every font file that the system knows, in no order. No font file is opened.
std::vector<FontFile> InstalledFonts();

/// What the system shows for "sans-serif", "serif" or "monospace", in any size. Nothing when it has no such fonts at
/// all.
std::optional<FontFile> MatchFont(const std::string& name, bool bold, bool italic);

/// The font, in any size, from which a sans-serif text takes a character that its own font lacks. Nothing when no font
/// has it. The first call takes some milliseconds, others next to nothing.
std::optional<FontFile> FindFallbackFont(char32_t character, bool bold, bool italic);
