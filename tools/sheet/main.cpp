// Draws sheets for looking at.
//
//     sheet sheet.png                  everything that gfx/ can draw
//     sheet sheet.png widgets [200]    every widget in every state, at 100 % or at the given percentage

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/drawer.h"
#include "gfx/font.h"
#include "gfx/image_files.h"
#include "gfx/waveform.h"
#include "tools/sheet/widget_sheet.h"

namespace {

constexpr ZColor Ink(30, 40, 60), Paper(236, 238, 242), Accent(214, 88, 40), Blue(40, 110, 200, 160);

/// A frame with round corners, to be stretched.
ZBitmap DrawButton() {
  ZBitmap button(24, 24);
  ZDrawer drawer(button);
  drawer.FillRoundRectangle(button.GetBounds(), 7, ZColor(90, 130, 190), ZColorOp::Overlay);
  drawer.RoundRectangle(button.GetBounds(), 7, Ink, ZColorOp::Overlay);
  drawer.FillCircle({12, 12}, 5, ZColor(255, 230, 120), ZColorOp::Overlay);
  return button;
}

void DrawShapes(ZDrawer drawer) {
  for (int i = 0; i < 5; ++i) {
    const int x = i * 62;
    // The radius grows with the column: 0, 5, 10, 15 and 20, the last being half of the 40 pixels
    // of height, where the straight sides vanish. The circles below run from 4 to 24 and still fit
    // the 54 wide column.
    drawer.RoundRectangle({x, 0, x + 54, 40}, i * 5, Ink, ZColorOp::Alphablend);
    drawer.FillRoundRectangle({x, 48, x + 54, 88}, i * 5, Blue, ZColorOp::Alphablend);
    drawer.Circle({x + 27, 120}, 4 + i * 5, Ink, ZColorOp::Alphablend);
    drawer.FillCircle({x + 27, 176}, 4 + i * 5, Accent, ZColorOp::Alphablend);
  }
  // The points visit every second tip, so the outline crosses itself and the middle shows how the
  // fill treats a doubly enclosed area.
  const ZPoint star[] = {{360, 0}, {385, 80}, {317, 31}, {403, 31}, {335, 80}},
               arrow[] = {{320, 95}, {400, 95}, {360, 135}};
  drawer.FillPolygon(star, Blue, ZColorOp::Alphablend);
  drawer.FillPolygon(arrow, Accent, ZColorOp::Alphablend);
  drawer.FillRectangleGradient({320, 145, 400, 170}, Ink, Accent, 1, ZColorOp::Alphablend);
  drawer.FillRectangleGradient({320, 175, 400, 200}, Ink, Paper, 2, ZColorOp::Alphablend);
}

void DrawLines(ZDrawer drawer) {
  for (int i = 0; i <= 12; ++i) {
    const double angle = i * 3.14159265 / 24;
    drawer.MoveTo({0, 0});
    // The cast drops the fraction: at i = 6 the angle is 45 degrees and 106.07 becomes 106. The
    // right fan keeps the fraction, so the two can be compared.
    drawer.LineTo({int(std::cos(angle) * 150), int(std::sin(angle) * 150)}, Ink, ZColorOp::Alphablend);
    drawer.MoveToF({170, 0});
    drawer.LineToF({170 + std::cos(angle) * 150, std::sin(angle) * 150}, Ink, ZColorOp::Alphablend);
  }
  drawer.DottedLine({0, 160}, {320, 160}, Ink, Paper);
  drawer.MoveToF({0, 200});
  // Each segment starts where the last one ended, so a single MoveToF before the loop is enough.
  for (int x = 1; x < 320; ++x)
    drawer.LineToF({double(x), 200 - 30 * std::sin(x * 0.05)}, Accent, ZColorOp::Alphablend);
}

void DrawTexts(ZDrawer drawer) {
  const char* text =
      "A dynamic equalizer moves its bands with the sound. Ångström, a\u0301e\u0302o\u0308, Ω ≤ ½ ♪ — dB.";
  int y = 0;
  for (const double size : {8.0, 10.0, 12.0, 16.0, 24.0}) {
    ZFont font;
    font.LoadSystemFont("sans-serif", false, false, true);
    font.SetSize(size);
    drawer.AlignedTextOut(font, {0, y, 600, y + 40}, ZString::FromUTF8(text), ZTextFlags::SingleLine, Ink,
                          ZColorOp::Alphablend);
    y += font.GetLineHeight() + 2;
  }
  ZFont font;
  font.LoadSystemFont("sans-serif", false, false, true);
  font.SetStyle(true, true);
  font.SetSize(12);
  drawer.SetTextShadowAlpha(90);
  // Runs through the four combinations of the two lowest flag bits, one box each, 150 wide at a
  // distance of 160.
  for (int flags = 0; flags < 4; ++flags) {
    const ZRect box = {flags * 160, y + 4, flags * 160 + 150, y + 90};
    drawer.Rectangle(box, Blue, ZColorOp::Alphablend);
    drawer.AlignedTextOut(font, box, ZString::FromUTF8(text), uint8_t(flags | ZTextFlags::Middle), Ink,
                          ZColorOp::Alphablend);
  }
}

void DrawPictures(ZDrawer drawer) {
  const ZBitmap button = DrawButton();
  const ZRect all = button.GetBounds();
  drawer.BitBlt({0, 0, 23, 23}, button, {0, 0}, 255, ZColorOp::Alphablend);
  // Right and bottom edges belong to a rectangle: 40 to 135 is 96 pixels, four times the 24 of the
  // button.
  drawer.StretchBlt({40, 0, 135, 95}, button, all, 255, ZColorOp::Alphablend);
  drawer.StretchBltH({145, 0, 220, 95}, button, all, 255, ZColorOp::Alphablend);
  drawer.StretchBltV({230, 0, 305, 95}, button, all, 255, ZColorOp::Alphablend);
  drawer.PatBlt({315, 0, 390, 95}, button, all, 130, ZColorOp::Alphablend);
  for (int op = 1; op <= 16; ++op) {
    const int x = (op - 1) % 8 * 49, y = 110 + (op - 1) / 8 * 50;
    // Copy gives each operation the same fresh background. Operation 9 opens the second row: x = 8
    // % 8 * 49 = 0, y = 110 + 50 = 160.
    drawer.FillRectangleGradient({x, y, x + 44, y + 44}, Ink, ZColor(240, 200, 90), 1, ZColorOp::Copy);
    drawer.FillCircle({x + 14, y + 22}, 12, Blue, ZColorOp(op));
    drawer.StretchBlt({x + 22, y + 5, x + 44, y + 35}, button, all, 255, ZColorOp(op));
  }
}

void DrawSound(ZDrawer drawer) {
  std::vector<float> left(20000), right(left.size());
  for (size_t i = 0; i < left.size(); ++i) {
    // The slow factor is an envelope of about three half waves over the 20000 samples. It starts
    // at zero here and at full level on the right, which keeps the channels distinguishable.
    left[i] = float(std::sin(i * 0.01) * std::sin(i * 0.00047));
    right[i] = float(std::sin(i * 0.013) * std::cos(i * 0.00047));
  }
  const std::span<const float> channels[] = {left, right};
  ZBitmap image(300, 100);
  image.Fill(ZColor(255, 255, 255, 0));
  RenderAudioImage(channels, image, {.last = 19999}, Accent, ZColor(40, 110, 200));
  drawer.BitBlt({0, 0, 299, 99}, image, {0, 0}, 255, ZColorOp::Alphablend);
  // The image is used again, so the first waveform has to be wiped. Zero alpha lets the paper show
  // through around the new one.
  image.Fill(ZColor(255, 255, 255, 0));
  // A close view: 201 samples on 300 pixels, less than one per pixel, against about 67 per pixel
  // above.
  RenderAudioImage(std::span(channels).first(1), image, {.first = 15000, .last = 15200}, Accent, Ink);
  drawer.BitBlt({0, 105, 299, 204}, image, {0, 0}, 255, ZColorOp::Alphablend);
}

ZBitmap DrawGraphicsSheet() {
  ZBitmap sheet(1100, 700);
  sheet.Fill(Paper);
  ZDrawer drawer(sheet);
  // At moves the origin, so each function draws from its own zero. The shapes reach 20 + 403 = 423
  // and the lines start at 460; check such sums when a group grows.
  DrawShapes(drawer.At({20, 20}));
  DrawLines(drawer.At({460, 20}));
  DrawSound(drawer.At({790, 20}));
  DrawTexts(drawer.At({20, 250}));
  DrawPictures(drawer.At({20, 470}));
  return sheet;
}

}  // namespace

int main(int count, char** arguments) {
  // The count is tested first, so arguments[2] is read only when it exists.
  const bool widgets = (count == 3 || count == 4) && std::string_view(arguments[2]) == "widgets";
  if (count != 2 && !widgets) return std::puts("usage: sheet sheet.png [widgets [percent]]"), 1;
  try {
    // The sheet is finished before the output file is opened, so an exception while drawing never
    // gets as far as the file.
    const ZBitmap sheet =
        widgets ? DrawWidgetSheet(count == 4 ? std::atoi(arguments[3]) / 100.0 : 1) : DrawGraphicsSheet();
    ZFileReplacement file(ZString::FromUTF8(arguments[1]));
    SavePNG(sheet, file.Stream());
    // Comes last, so that an exception from SavePNG skips it.
    file.Commit();
  } catch (const ZException& exception) {
    return std::fprintf(stderr, "%s\n", exception.message.ToUTF8().c_str()), 1;
  }
}
