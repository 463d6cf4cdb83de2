/*
 * Supplies the images that stand for a band outside the graph. Type pictures are loaded at the
 * control's scale, recoloured for dark grounds and cached; markers are drawn afresh through
 * DrawBandMarker.
 */
#include "editor/equalizer/band_pictures.h"

#include <map>
#include <string>
#include <tuple>

#include "editor/equalizer/band_marker.h"
#include "gfx/drawer.h"
#include "gui/base/control.h"
#include "gui/styles/built_in_resources.h"
#include "plugin/equalizer/band_types.h"

namespace {

class BandMarker final : public ZCustomContent {
 public:
  BandMarker(int band, uint8_t alpha) : band(band), alpha(alpha) {}

  ZPoint ComputeSize(ZDrawer& drawer) const override {
    // Must agree with the size that DrawBandMarker paints: 2 x 9 + 1 = 19 pixels at 100 %.
    const int diameter = 2 * drawer.ScaleX(BandMarkerRadius) + 1;
    return {diameter, diameter};
  }
  void Draw(ZDrawer& drawer, const ZRect& rect) const override {
    DrawBandMarker(drawer, {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}, band, alpha);
  }

 private:
  const int band;
  const uint8_t alpha;
};

}  // namespace

// Nodes of a std::map do not move, so a returned reference stays valid when other pictures are
// added. A request with another scale or colour overwrites the entry in place.
const ZBitmap& GetBandTypePicture(const FilterKindInfo& type, const ZControl& control, bool enlarged) {
  struct Picture {
    int scale = 0;
    ZColor color;
    ZBitmap bitmap;
  };
  static std::map<std::tuple<std::string_view, bool, bool>, Picture> pictures;
  // The pictures are dark. On dark grounds they take the colour of the text.
  const ZColor text = control.GetColor(ZStdColor::Text), color(text.red, text.green, text.blue);
  const bool isOnDark = IsLight(color);
  Picture& picture = pictures[{type.icon, enlarged, isOnDark}];
  // The scale is kept in thousandths, so it compares exactly: at 150 % it is 1500, or 2550 when
  // enlarged, which loads the image at 2.55. A new entry has scale 0 and is therefore loaded.
  const int scale = control.ScaleX(enlarged ? 1700 : 1000);
  if (scale == picture.scale && color == picture.color) return picture.bitmap;
  picture = {scale, color, LoadModuleImage(ZString("eq") + type.icon, scale / 1000.0)};
  // The shape is in the alpha channel, so replacing the colour alone keeps the soft edges.
  if (isOnDark)
    for (ZColor& pixel : picture.bitmap.GetPixels()) pixel = {color.red, color.green, color.blue, pixel.alpha};
  return picture.bitmap;
}

ZSharedContent BandMarkerContent(int band, uint8_t alpha) {
  return ZContentData{.custom = std::make_shared<BandMarker>(band, alpha), .border = ZPoint()};
}
