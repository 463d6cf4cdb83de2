// Reads back what controls show, for the inspection of an editor.
#pragma once

#include "core/base/string.h"

class ZControl;
class ZSharedContent;

/// The text, or the markup of a styled text.
ZString GetShownText(const ZSharedContent& content);
/// The content of a label, button or value control, the text of an edit unless it is masked, or else the caption.
ZString GetShownText(const ZControl& control);
