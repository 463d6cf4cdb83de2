#pragma once

#include <memory>

class ZStyle;

/// Makes the global ZWindows on the user's display, unless it exists: with `style`, or the default style for null, and
/// with error boxes for what handlers throw. A display that has ended is opened anew. False without one. Throws what
/// the style's Load throws. GUI thread.
bool StartGui(std::unique_ptr<ZStyle> style);
bool StartGui();
