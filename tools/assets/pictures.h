// All pictures of the library. `icons` is the font Material Icons.
#pragma once

class Package;
class ZFont;
class ZXMLItem;

/// Icons, message pictures, cursors, knobs and check marks of a style, in the colours of its palette. Icons have the
/// definition's "iconcolor".
void AddStylePictures(Package& style, ZFont& icons, const ZXMLItem& palette);
/// The logo, the filter types and the band markers: each in its size at 100 %, and as "NAMELarge".
void AddModulePictures(Package& module, ZFont& icons);
