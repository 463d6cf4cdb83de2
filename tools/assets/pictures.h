// All pictures of the library. `icons` is the font Material Icons.
#pragma once

class Package;
class ZFont;

/// Icons, message pictures, cursors, knobs and check marks of the built-in style.
void AddStylePictures(Package& style, ZFont& icons);
/// The logo, the filter types and the band markers: each in its size at 100 %, and as "NAMELarge".
void AddModulePictures(Package& module, ZFont& icons);
