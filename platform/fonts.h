#pragma once

#include <optional>
#include <string>
#include <vector>

// The fonts installed on the system. One thread at a time.

struct FontFile {
  std::string path, family, style;  // UTF-8; "Condensed Bold"
  bool italic = false, bold = false;
};

/// The first face of every font file that the system knows, in no order. No font file is opened.
std::vector<FontFile> InstalledFonts();

/// What the system shows for "sans-serif", "serif" or "monospace", in any size. Nothing when it has no such fonts at
/// all.
std::optional<FontFile> MatchFont(const std::string& name, bool bold, bool italic);
