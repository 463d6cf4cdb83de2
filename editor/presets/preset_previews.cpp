/*
 * Paints small bitmaps from the attributes of presets, and tells which curve presets match an
 * envelope's ranges. Colours, gradients and styles need only the preset itself. The curve picture
 * and the filter also copy the shared envelope at each call, so they follow its current ranges.
 * Every picture leaves through ToContent, which ties the bitmap's lifetime to the content that
 * shows it.
 */
#include "editor/presets/preset_previews.h"

#include <array>
#include <cmath>

#include "core/text/formatter.h"
#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/envelopes/envelope_xml.h"
#include "dsp/envelopes/shared_envelope.h"
#include "gfx/color_gradient.h"
#include "gfx/drawer.h"
#include "gui/base/control.h"

namespace {

ZBitmap MakeBitmap(const ZControl& control, int width, int height) {
  return ZBitmap(control.ScaleX(width), control.ScaleY(height));
}

ZSharedContent ToContent(ZBitmap bitmap, std::optional<ZPoint> border = std::nullopt) {
  // The image is only a raw pointer; the attachment shares ownership and keeps the bitmap alive as
  // long as the content.
  const auto owned = std::make_shared<ZBitmap>(std::move(bitmap));
  return ZContentData{.image = owned.get(), .border = border, .attachment = owned};
}

/// Presets keep twelve significant digits of a range.
bool HasRangeEnd(const ZXMLItem& preset, const char* key, double expected) {
  // The tolerance is relative: 2e-7 for an end at 20000, but none for an end at 0, which must
  // match exactly. A preset without the attribute gets the expected value and passes.
  return std::abs(preset.GetDouble(key, expected, -HUGE_VAL, HUGE_VAL) - expected) <= 1e-11 * std::abs(expected);
}

ZEnvelope CopyOf(const SharedEnvelope& shared) {
  ZEnvelope envelope;
  shared.CopyTo(envelope);
  return envelope;
}

ZBitmap DrawEnvelope(const ZEnvelope& envelope, const ZControl& control) {
  ZBitmap bitmap = MakeBitmap(control, 48, 48);
  ZDrawer drawer = control.CreateDrawer(bitmap);
  const ZColor frame = control.GetColor(ZStdColor::Blue);
  // The frame's colour with alpha 0 leaves the ground transparent; the overlay then tints it with
  // an eighth of the alpha, 32 for 255.
  bitmap.Fill({frame.red, frame.green, frame.blue, 0});
  drawer.Rectangle(bitmap.GetBounds(), ZColor(frame.red, frame.green, frame.blue, (frame.alpha + 1) / 8),
                   ZColorOp::Overlay);

  // Leaves a pixel free at the left and right. In a bitmap 48 wide, x runs from 1 to 46, and (x -
  // 1) / 45 takes the curve exactly from MinX to MaxX.
  const int right = bitmap.GetWidth() - 2, bottom = bitmap.GetHeight() - 2;
  const double height = envelope.MaxY - envelope.MinY;
  ZEnvelopeComputer computer(envelope);
  std::vector<ZVector2DT<double>> points;
  for (int x = 1; x <= right; x++) {
    const double value =
        computer.GetValueAt(std::lerp(envelope.MinX, envelope.MaxX, (x - 1.0) / std::max(right - 1, 1)));
    // MinY lands on `bottom` and MaxY on 0, as y grows downwards. A range without height would
    // divide by zero and is drawn at half height instead.
    const double level = height > 0 ? std::clamp((value - envelope.MinY) / height, 0.0, 1.0) : 0.5;
    points.push_back({static_cast<double>(x), bottom - level * bottom});
  }
  drawer.StrokeCurve(points, control.ScaleX(1), drawer.GetStyleColor(ZStdColor::Shape), ZColorOp::Overlay);
  return bitmap;
}

}  // namespace

ZSharedContent GetColorPreview(const ZXMLItem& preset, const ZControl& control) {
  ZBitmap bitmap = MakeBitmap(control, 48, 24);
  bitmap.Fill(ParseHexadecimal(preset.GetAttribute("value")));
  return ToContent(std::move(bitmap));
}

ZSharedContent GetGradientPreview(const ZXMLItem& preset, const ZControl& control) {
  std::array<ZColor, 5> colors;
  for (int i = 0; i < std::ssize(colors); i++) {
    const ZString* const text = preset.FindAttribute(Format("Color{0}", i));
    // A missing colour gets a hue that falls with the index: 0.8 for Color0, 0.6 for Color1, 0 for
    // Color4.
    colors[i] = text ? ParseHexadecimal(*text) : FromHSV((4 - i) / 5.0, 1.0, 0.5);
  }
  ZBitmap bitmap = MakeBitmap(control, 200, 24);
  ZDrawer drawer(bitmap);
  DrawGradient(drawer, colors, bitmap.GetBounds(), bitmap.GetBounds());
  for (ZColor& pixel : bitmap.GetPixels()) pixel.alpha = 255;  // the pattern stands for the transparency
  return ToContent(std::move(bitmap), ZPoint{1, 1});
}

ZSharedContent CreateStylePresetImage(const ZXMLItem& preset, const ZControl& control) {
  constexpr int Count = 4;
  const int width = control.ScaleX(24);
  ZBitmap bitmap(Count * width, control.ScaleY(24));
  ZDrawer drawer(bitmap);
  // The right and bottom edges are inclusive, hence the -1: at a width of 24 the second swatch
  // covers 24 to 47.
  for (int i = 0; i < Count; i++)
    drawer.FillRectangle({i * width, 0, (i + 1) * width - 1, bitmap.GetHeight() - 1},
                         ParseHexadecimal(preset.GetAttribute(Format("value{0}", i))), ZColorOp::Copy);
  return ToContent(std::move(bitmap));
}

ZPresetPreview MakeEnvelopePreview(const SharedEnvelope& shared) {
  return [&shared](const ZXMLItem& preset, const ZControl& control) {
    ZEnvelope envelope = CopyOf(shared);
    // The preset is const and StoreEnvelope takes an item it could change, so it works on a copy,
    // as it does for the envelope.
    ZXMLItem settings = preset;
    StoreEnvelope(envelope, {false, settings});
    return ToContent(DrawEnvelope(envelope, control));
  };
}

ZPresetFilter MakeEnvelopeFilter(const SharedEnvelope& shared) {
  return [&shared](const ZXMLItem& preset) {
    const ZEnvelope envelope = CopyOf(shared);
    return HasRangeEnd(preset, "minx", envelope.MinX) && HasRangeEnd(preset, "maxx", envelope.MaxX) &&
           HasRangeEnd(preset, "miny", envelope.MinY) && HasRangeEnd(preset, "maxy", envelope.MaxY);
  };
}
