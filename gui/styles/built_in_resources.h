// The pictures that the library brings along. tools/assets makes them when the library is built.
#pragma once

#include <span>

#include "gfx/bitmap.h"

class ZResourceContainer;

/// The image of a resource container: the built-in style as "zstyle", and the module's pictures.
std::span<const uint8_t> GetBuiltInPackage();
/// The same, opened. Any thread.
const ZResourceContainer& GetBuiltInResources();

/// A picture of the module, such as "eqpeak" or "eqeqpoint3", sharp at any scale. `scale` is the style's factor:
/// `style.ScaleX(1000) / 1000.0`. Each call decodes the picture. Throws "Cannot find requested resource ({0}).".
ZBitmap LoadModuleImage(const ZString& name, double scale = 1);
