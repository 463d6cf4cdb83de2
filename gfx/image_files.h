#pragma once

#include "gfx/bitmap.h"

class ZAlphaMask;
class ZResourceContainer;
class ZStream;
class ZString;

// Pictures and masks in streams, read from the current position on. All forms of a format give 32-bit pixels. Damaged
// data, and pictures of more than 16 million pixels, throw the message of their format. Event thread.

/// Throws "Error loading a PNG file.". Reads the stream to its end.
ZBitmap LoadPNG(ZStream& stream);
/// Writes all or throws.
void SavePNG(const ZBitmap& bitmap, ZStream& stream);

/// Throws "Invalid file contents. ..." or, when the data ends too early, "Could not read required data from stream.". A
/// width or height of 0 gives an empty bitmap.
ZBitmap ReadTGA(ZStream& stream);
/// A TGA picture that a container keeps. Throws what OpenResource throws, too.
ZBitmap ReadResourceImage(const ZResourceContainer& resources, const ZString& name);

/// The system's own format of monochrome icons and cursors. Throws as ReadTGA.
ZAlphaMask ReadAlphaMask(ZStream& stream);
/// The colour, with alphas as far as the mask covers.
ZBitmap AlphaMaskToBitmap(const ZAlphaMask& mask, ZColor color);
