// Builds the items of a styled-text document from its markup.
#pragma once

#include "core/base/string.h"

class ZSTMLContainer;

/// Appends to `root`. A malformed tag throws ZException; the items before it stay.
void ParseMarkup(const ZString& markup, ZSTMLContainer& root, bool singleLine);
