/*
 * Draws two bitmaps with one pixel for each step of a component, the field and the strip, and
 * stretches them to the style's scale only when painting. `color` holds the components, and
 * GetAxes tells for the current mode which of them each picture varies. Mouse positions are turned
 * back from pixels into steps and end in Pick, which changes `color`, renders the other picture
 * anew and notifies. SetHSV and SetMode render both pictures and do not notify.
 */
#include "editor/colors/color_field.h"

#include "gfx/drawer.h"

namespace {

constexpr int Top = 255;  // the highest value of a component
// In steps across, the field takes 0 to 255, the left mark 264 to 271, the strip 272 to 295 and
// the right mark 296 to 304.
constexpr int FieldSize = 256, StripLeft = 272, StripWidth = 24, MarkLength = 8;

/// The components that lie along the strip and along the field's two axes.
struct Axes {
  uint8_t ZColorHSV::*strip, ZColorHSV::*x, ZColorHSV::*y;
};

Axes GetAxes(ZColorEditorField::Mode mode) {
  // The rows follow the order of Mode's enumerators, which serve as the index.
  constexpr Axes ByMode[] = {
      {&ZColorHSV::hue, &ZColorHSV::saturation, &ZColorHSV::value},
      {&ZColorHSV::saturation, &ZColorHSV::hue, &ZColorHSV::value},
      {&ZColorHSV::value, &ZColorHSV::hue, &ZColorHSV::saturation},
  };
  return ByMode[static_cast<int>(mode)];
}

// Hue 100 gives 6 * 100 = 600, which is sextant 2 with a rest of 88, and so the colour (0, 255,
// 88). The highest hue, 255, gives 1530 and still falls into the last sextant, 5.
ZColor GetPureHue(int hue) {
  const auto rising = static_cast<uint8_t>(6 * hue % 256), falling = static_cast<uint8_t>(Top - rising);
  const ZColor bySextant[] = {{Top, rising, 0},  {falling, Top, 0}, {0, Top, rising},
                              {0, falling, Top}, {rising, 0, Top},  {Top, 0, falling}};
  return bySextant[6 * hue / 256];
}

}  // namespace

ZColorEditorField::ZColorEditorField(ZControl* parent, const ZString& name)
    : ZControl(parent, name), field(FieldSize, FieldSize), strip(StripWidth, FieldSize) {
  SetControlType(ZControlType::NoBackground);
  SetHSV(color);
}

void ZColorEditorField::SetMode(Mode next) {
  mode = next;
  SetHSV(color);
}

void ZColorEditorField::SetHSV(ZColorHSV next) {
  color = next;
  RenderField();
  RenderStrip();
  Invalidate();
}

void ZColorEditorField::RenderField() {
  const Axes axes = GetAxes(mode);
  // The copy keeps the strip's component, which is the same for the whole field.
  ZColorHSV pixel = color;
  for (int row = 0; row < FieldSize; row++) {
    pixel.*axes.y = static_cast<uint8_t>(Top - row);
    for (int x = 0; x < FieldSize; x++) {
      pixel.*axes.x = static_cast<uint8_t>(x);
      field.GetRow(row)[x] = FromHSV(pixel);
    }
  }
}

void ZColorEditorField::RenderStrip() {
  ZColorHSV pixel = color;
  for (int row = 0; row < FieldSize; row++) {
    pixel.*GetAxes(mode).strip = static_cast<uint8_t>(Top - row);
    // Pure hues keep the strip readable when the current colour is grey or black, for which
    // FromHSV would give a single colour from top to bottom.
    std::fill_n(strip.GetRow(row), StripWidth, mode == Mode::Hue ? GetPureHue(pixel.hue) : FromHSV(pixel));
  }
}

// At a scale of 1.5, step 100 lies at pixel 150; at 0.8 it stays at pixel 100.
ZPoint ZColorEditorField::ToPixels(ZPoint steps) const {
  return {std::max(steps.x, ScaleX(steps.x)), std::max(steps.y, ScaleY(steps.y))};
}

ZPoint ZColorEditorField::GetMinimalContentSize() {
  return ToPixels({StripLeft + StripWidth + 2 * MarkLength, FieldSize});
}

void ZColorEditorField::Paint(ZDrawer& target) {
  ZDrawer drawer = target.At({ClientRect.left, ClientRect.top});
  const Axes axes = GetAxes(mode);
  const auto drawPicture = [&](const ZBitmap& picture, int left) {
    const ZPoint first = ToPixels({left, 0}), end = ToPixels({left + picture.GetWidth(), FieldSize});
    drawer.StretchBlt({first.x, 0, end.x - 1, end.y - 1}, picture, picture.GetBounds(), 255, ZColorOp::Alphablend);
  };
  drawPicture(field, 0);
  // The row is turned round as in RenderField, so the marker sits on the pixel that has the
  // current colour, and its contrast is taken from there.
  const ZPoint marker{color.*axes.x, Top - color.*axes.y};
  drawer.Circle(ToPixels(marker), ToPixels({4, 4}).y, GetContrastColor(field.GetRow(marker.y)[marker.x]),
                ZColorOp::Alphablend);

  drawPicture(strip, StripLeft);
  const int row = Top - color.*axes.strip;
  const auto drawMark = [&](int from, int to) {
    // The mark is as high as one scaled step: at a scale of 2, row 10 covers the pixels 20 and 21.
    const ZPoint first = ToPixels({from, row}), end = ToPixels({to + 1, row + 1});
    drawer.FillRectangle({first.x, first.y, end.x - 1, end.y - 1}, GetColor(ZStdColor::Shape), ZColorOp::Alphablend);
  };
  drawMark(StripLeft - MarkLength, StripLeft - 1);
  drawMark(StripLeft + StripWidth, StripLeft + StripWidth + MarkLength);
}

bool ZColorEditorField::ProcessInput(const ZSystemEvent& event) {
  const bool moves = event.Type == ZSystemEvent::MouseMove;
  if (!moves && event.Type != ZSystemEvent::LeftDown) return ZControl::ProcessInput(event);
  const ZPoint at = ToControl(event) - ZPoint{ClientRect.left, ClientRect.top}, size = ToPixels({FieldSize, FieldSize});
  // Undoes ToPixels: at a scale of 2 the field is 512 pixels wide, so pixel 300 is step 150. The
  // same ratio holds beyond the field, where the strip lies.
  const ZPoint steps{at.x * FieldSize / size.x, at.y * FieldSize / size.y};
  // The left mark belongs to the strip. A press in the gap before it counts as one at the field's
  // right edge.
  if (!moves) picksStrip = steps.x >= StripLeft - MarkLength;
  if (!moves || LeftPressed) Pick(steps);
  return true;
}

void ZColorEditorField::Pick(ZPoint at) {
  const Axes axes = GetAxes(mode);
  // Clamping holds a stroke that leaves the control at 0 or 255 instead of letting the byte wrap
  // round.
  const auto height = static_cast<uint8_t>(Top - std::clamp(at.y, 0, Top));
  if (picksStrip) {
    color.*axes.strip = height;
    RenderField();
  } else {
    color.*axes.x = static_cast<uint8_t>(std::clamp(at.x, 0, Top));
    color.*axes.y = height;
    RenderStrip();
  }
  Invalidate();
  PostNotify();
}
