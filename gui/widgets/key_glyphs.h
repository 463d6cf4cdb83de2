// The small pictures of the on-screen keyboard, drawn at the style's scale.
#pragma once

#include "gfx/content.h"

class ZControl;

enum class ZKeyGlyph { Keyboard, Enter, Backspace };

/// The glyph in the style's shape colour, beside a text if one is given. `owner` keeps the picture alive.
ZSharedContent MakeGlyphContent(ZControl& owner, ZKeyGlyph glyph, std::optional<ZString> text = std::nullopt);
