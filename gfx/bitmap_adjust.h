// Changes of whole pictures, made when a style is loaded. Alphas stay as they are but where said.
#pragma once

#include "gfx/bitmap.h"

/// Stretches the picture, without loss, to at least 1 x 1 pixels. An empty one stays empty.
void Resize(ZBitmap& bitmap, ZPoint size);
/// As Resize, but each new pixel is the mean of all that it covers: for pictures that are kept much larger than shown.
ZBitmap ScaleDown(const ZBitmap& bitmap, ZPoint size);
/// Both in steps of 1/255: a contrast of 255 and a brightness of 0 change nothing. Only within the clip rectangle.
void ChangeContrastBrightness(ZBitmap& bitmap, int contrast, int brightness);
/// Gives all pixels the colour's hue, as far as its alpha says.
void Colorize(ZBitmap& bitmap, ZColor color);
/// The hue and the saturation.
void ColorizeWithSaturation(ZBitmap& bitmap, ZColor color);
/// A colour of the same hue at full brightness, pale enough to be read on dark grounds.
ZColor MakeLight(ZColor color);
/// Multiplies the saturation (0 to 255), then adds to it.
void ChangeSaturation(ZBitmap& bitmap, int add, float factor);
/// Mixes each pixel, alpha included, with the mean of its four neighbours. The outermost pixels stay. `amount`: 0 to 1.
void Soften(ZBitmap& bitmap, float amount);
