/*
 * Computes a band's marker as a small bitmap and blends it onto the target. The band's index gives
 * a hue; from it come a light face, a dark ink for rim and digit, and the colour of the band's
 * handles. Nothing is kept between calls.
 */
#include "editor/equalizer/band_marker.h"

#include <cmath>

#include "gfx/drawer.h"
#include "gfx/font.h"

namespace {

// Hues repeat after eight bands, and odd bands are half as bright. Band 8 is even and gets hue 0
// again, so it looks like band 0. The index must not be negative.
ZColorHSV GetBandHSV(int band) {
  static constexpr uint8_t Hues[] = {0, 31, 63, 95, 127, 159, 191, 223};
  return {Hues[band % std::size(Hues)], 100, static_cast<uint8_t>(band % 2 == 0 ? 120 : 60)};
}

/// A light disc with a dark rim.
ZBitmap MakeDisc(int radius, double rimWidth, ZColor face, ZColor rim) {
  ZBitmap disc(2 * radius + 1, 2 * radius + 1);
  for (int y = -radius; y <= radius; ++y) {
    for (int x = -radius; x <= radius; ++x) {
      // Depth below the edge gives both the soft outline and the blend from rim to face. With
      // radius 9, the pixel at (9, 0) has depth 0.8 and alpha 204; the corner (9, 9) has a
      // negative depth and is transparent.
      const double depth = radius + 0.8 - std::sqrt(x * x + y * y);
      const double inside = std::clamp(depth - rimWidth, 0.0, 1.0);
      const auto mix = [&](int outer, int inner) { return static_cast<uint8_t>(outer + (inner - outer) * inside); };
      disc.GetRow(y + radius)[x + radius] = {mix(rim.red, face.red), mix(rim.green, face.green),
                                             mix(rim.blue, face.blue),
                                             static_cast<uint8_t>(255 * std::clamp(depth, 0.0, 1.0))};
    }
  }
  return disc;
}

}  // namespace

ZColor GetBandColor(int band) {
  return FromHSV(GetBandHSV(band));
}

// The marker is computed for each paint, not scaled from a picture, so it is sharp at every size.
void DrawBandMarker(ZDrawer& drawer, ZPoint center, int band, uint8_t alpha, bool lit) {
  const int radius = drawer.ScaleX(BandMarkerRadius);
  const ZRect place{center.x - radius, center.y - radius, center.x + radius, center.y + radius};
  if (place.Intersect(drawer.GetClipRect()).IsEmpty()) return;

  ZColorHSV face = GetBandHSV(band), ink = face;
  face.value = 245;
  if (lit) face.saturation = 150;
  ink.value = 45;
  ZBitmap marker = MakeDisc(radius, radius / 7.0, FromHSV(face), FromHSV(ink));
  // Digits run from 1 to 9 and start again: band 8 shows 9, band 9 shows 1.
  if (ZFont* font = drawer.GetStyleFont(static_cast<int>(ZStdFont::Bold))) {
    // Centred by its ink: a line of text would leave room for descenders.
    const ZAlphaMask& digit = font->FindGlyph(static_cast<char16_t>(u'1' + band % 9)).mask;
    const ZPoint corner{radius - digit.GetWidth() / 2, radius - digit.GetHeight() / 2};
    ZDrawer(marker).AlphaMask(ZRect::FromSize(corner, digit.GetSize()), digit, {0, 0}, FromHSV(ink),
                              ZColorOp::Alphablend);
  }
  drawer.BitBlt(place, marker, {0, 0}, alpha, ZColorOp::Alphablend);
}
