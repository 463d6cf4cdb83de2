#pragma once

#include <span>
#include <vector>

#include "core/base/string.h"

/// One font file: where it is and how styles call it.
struct ZFontDescriptor {
  ZString fileName;
  ZString faceName;  // the family, and what sets this face apart in it: "DejaVu Sans", "DejaVu Sans Condensed"
  bool italic = false, bold = false;
  int face = 0;  // which face of the file
};

/// A style name that only says how upright and how heavy the face is adds nothing to the family: "Book", "Bold Italic".
ZString MakeFaceName(const ZString& family, const ZString& style);

/// By name, without regard to case and spaces; of one name the plain faces come first.
void SortFontDescriptors(std::vector<ZFontDescriptor>& fonts);

/// The font of a sorted list that has this name and style. With `acceptOtherStyles` any style of the name will do, the
/// plainest first. Throws "Font {0} was not found in the system." or "... with correct styles.".
ZFontDescriptor FindFont(std::span<const ZFontDescriptor> sorted, const ZString& faceName, bool bold, bool italic,
                         bool acceptOtherStyles);

/// The same among the installed fonts, which are listed once. "sans-serif", "serif" and "monospace" are always found:
/// on a system without fonts as an empty descriptor. Event thread.
ZFontDescriptor FindSystemFont(const ZString& faceName, bool bold, bool italic, bool acceptOtherStyles);

/// An installed font that has the character, whatever its name; an empty descriptor when there is none. Event thread.
ZFontDescriptor FindSystemFontWith(char32_t character, bool bold, bool italic);
