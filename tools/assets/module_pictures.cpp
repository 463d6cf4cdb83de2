/*
 * Draws the module's own pictures and puts each into the package twice. The canvases are first
 * collected with their names and entry kinds, drawn at six times their size. Then one pass stores
 * them scaled down to 100 % and uncompressed, and a second stores the full canvases, compressed,
 * under the name with "Large" added.
 */
#include <cmath>

#include "core/text/formatter.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/font.h"
#include "tools/assets/canvas.h"
#include "tools/assets/package.h"
#include "tools/assets/pictures.h"

namespace {

constexpr ZColor Ink = Rgb(0x20242B), Accent = Rgb(0xF9A002);
constexpr int Density = 6;

/// The sketch of a filter's response: `level` maps -1..1 across to -1..1 upwards.
Canvas DrawResponse(double (*level)(double)) {
  std::vector<Point> points;
  // 81 samples run from x = 3 to 23; level 1 lies at y = 3.5 and level -1 at 12.5.
  for (int i = -40; i <= 40; ++i) {
    const double y = level(i / 40.0);
    // Cuts a curve off where it leaves the bottom. The stroke joins whatever points remain, so a
    // response may drop below -1 at its ends but not in between. The band pass keeps i from -26 to
    // 26.
    if (y >= -1) points.push_back({13 + i / 4.0, 8 - 4.5 * y});
  }
  return Canvas({26, 16}, Density).Fill(Stroke(points, 1.3), Ink);
}

// 1 in the middle and just above -1 at x = 1 or -1, so DrawResponse drops none of its points.
double Bell(double x) {
  return 2 * std::exp(-9 * x * x) - 1;
}

double RollOff(double x) {
  return x < 0 ? 0.8 : 0.8 - 3.2 * x * x;
}

}  // namespace

void AddModulePictures(Package& module, ZFont& icons) {
  struct Picture {
    ZString kind, name;
    Canvas canvas;
  };
  std::vector<Picture> pictures;
  ZFont bold;
  bold.LoadSystemFont("Inter", true, false, false);

  std::vector<Point> peak;
  // The bell spans x = 5 to 27, with its top at y = 9.5 and its feet near 22.5.
  for (int i = -22; i <= 22; ++i) peak.push_back({16 + i / 2.0, 16 - 6.5 * Bell(i / 22.0)});
  pictures.push_back(
      {"resource", "logo",
       Canvas({32, 32}, Density).Fill(RoundBox({}, {32, 32}, 7), Rgb(0x262B34)).Fill(Stroke(peak, 2.6), Accent)});

  const std::pair<const char*, char16_t> switches[] = {{"Mute", 0xE04F}, {"Solo", 0xE310}, {"Bypass", 0xE8AC}};
  for (const auto& [name, code] : switches)
    for (const int on : {0, 1})
      pictures.push_back({"resourceMultiBand", Format("MultiBand{0}{1}", name, on),
                          Canvas({11, 11}, Density).DrawIcon(icons, code, {}, 11, on ? Accent : Ink)});

  // The captureless lambdas convert to plain function pointers, as DrawResponse takes them.
  // Mirrored filters negate x or the level.
  const std::pair<const char*, double (*)(double)> responses[] = {
      {"bandpass", [](double x) { return 1 - 4.5 * x * x; }},
      {"highpass", [](double x) { return RollOff(-x); }},
      {"highshelf", [](double x) { return 0.85 * std::tanh(4 * x); }},
      {"lowpass", RollOff},
      {"lowshelf", [](double x) { return -0.85 * std::tanh(4 * x); }},
      {"highslope", [](double x) { return std::max(1.5 * x - 0.55, -0.85); }},
      {"lowslope", [](double x) { return std::max(-1.5 * x - 0.55, -0.85); }},
      {"notch", [](double x) { return 0.8 - 1.8 * std::exp(-7 * std::abs(x)); }},
      {"allpass", [](double) { return 0.0; }},
      {"peak", Bell},
      {"bandshelf", [](double x) { return 1.7 / (1 + std::pow(1.8 * x, 8)) - 0.85; }}};
  for (const auto& [name, level] : responses)
    pictures.push_back({"resourceEq", ZString("Eq") + name, DrawResponse(level)});

  // Grey: the graphs give each marker its band's hue.
  for (int band = 0; band <= 10; ++band) {
    Canvas marker({19, 19}, Density);
    marker.FillOutlined(Disc({9.5, 9.5}, 9), Rgb(0xF4F4F4), Rgb(0x282828));
    // Band 0 has no number: its name is the bare "Eqeqpoint", and DrawText is skipped because it
    // reads the first character.
    const ZString number = band > 0 ? Format("{0}", band) : ZString();
    if (band > 0) marker.DrawText(bold, number, {9.5, 9.5}, 11, Rgb(0x202020));
    pictures.push_back({"resourceEq", "Eqeqpoint" + number, std::move(marker)});
  }

  for (const auto& [kind, name, canvas] : pictures) {
    // Divides without remainder, since a canvas is its size times Density.
    const ZPoint size = {canvas.Bitmap.GetWidth() / Density, canvas.Bitmap.GetHeight() / Density};
    module.Add(name, ScaleDown(canvas.Bitmap, size), false, kind);
  }
  // These entries keep the default kind "resource", whatever kind the small picture has.
  for (const auto& [kind, name, canvas] : pictures) module.Add(name + "Large", canvas);
}
