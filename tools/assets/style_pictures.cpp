/*
 * Draws the pictures of a style and adds them to its package: icons, message pictures, cursors,
 * and the parts of knobs, trees and check marks. Most come from characters of the icon font, the
 * rest from shapes. The names are put together from a prefix and a short name, and colours come
 * from the palette, apart from the icons' colour, which the definition's root holds, and a few
 * fixed ones. Coordinates are pixels at 100 %; the two densities only decide how finely a picture
 * is stored.
 */
#include <cmath>
#include <numbers>

#include "tools/assets/canvas.h"
#include "tools/assets/package.h"
#include "tools/assets/pictures.h"

namespace {

/// The palette's colours, under their names there.
struct Colors {
  // Keeps a reference, so the palette must outlive this object.
  explicit Colors(const ZXMLItem& palette) : palette(palette) {}
  ZColor Get(const char* name) const { return ParseHexadecimal(palette.GetRequiredAttribute(name)); }

  // Must stay the first field: fields are initialised in the order of their declaration, and Get
  // reads the palette for the ones below.
  const ZXMLItem& palette;
  const ZColor ink = Get("ink"), accent = Get("accent"), outline = Get("outline");
  const ZColor mark = Get("mark"), markEdge = Get("markedge"), markInk = Get("markink");
  const ZColor knob = Get("knob"), knobEdge = Get("knobedge"), sign = Get("sign");
};

/// At this density an icon's grid of 24 falls on whole pixels, and 100 %, 150 % and 200 % divide it evenly.
constexpr int IconDensity = 6;
// For everything but the icons; a picture 36 wide is stored 144 wide.
constexpr int Density = 4;

void AddIcons(Package& style, ZFont& font, ZColor color) {
  // The font's style sheet (material-design-icons.css) names these characters.
  const std::pair<const char*, char16_t> glyphs[] = {{"left", 0xE5CB},
                                                     {"right", 0xE5CC},
                                                     {"up", 0xE5D8},
                                                     {"down", 0xE5DB},
                                                     {"add", 0xE145},
                                                     {"delete", 0xE92E},
                                                     {"moveup", 0xE5D8},
                                                     {"movedown", 0xE5DB},
                                                     {"duplicate", 0xE02E},
                                                     {"report", 0xE873},
                                                     {"list", 0xE241},
                                                     {"eye", 0xE8F4},
                                                     {"plus", 0xE145},
                                                     {"minus", 0xE15B},
                                                     {"mul", 0xE14C},
                                                     {"close", 0xE5CD},
                                                     {"maximize", 0xE3C6},
                                                     {"unmaximize", 0xE3E0},
                                                     {"minimize", 0xE15B},
                                                     {"help", 0xE8FD},
                                                     {"collapse", 0xE5D7},
                                                     {"load", 0xE2C8},
                                                     {"save", 0xE161},
                                                     {"saveas", 0xE171},
                                                     {"deletefile", 0xE92B},
                                                     {"directory", 0xE2C8},
                                                     {"directoryup", 0xE9A3},
                                                     {"cancel", 0xE5CD},
                                                     {"ok", 0xE5CA},
                                                     {"default", 0xE8BA},
                                                     {"enable", 0xE8AC},
                                                     {"pencil", 0xE3C9},
                                                     {"selector", 0xEF52},
                                                     {"eraser", 0xE14A},
                                                     {"arrow", 0xE5C8},
                                                     {"clipboardcopy", 0xE14D},
                                                     {"clipboardpaste", 0xE14F},
                                                     {"process", 0xE8B8},
                                                     {"play", 0xE037},
                                                     {"pause", 0xE034},
                                                     {"zoomin", 0xE8FF},
                                                     {"zoomout", 0xE900},
                                                     {"zoomdefault", 0xE56B},
                                                     {"checkboxoff", 0xE835},
                                                     {"checkboxon", 0xE834},
                                                     {"www", 0xE894},
                                                     {"mail", 0xE0E1},
                                                     {"checkboxgrayed", 0xE909},
                                                     {"phone", 0xE0CD}};
  // A fresh, transparent canvas for each icon.
  const auto icon = [] { return Canvas({16, 16}, IconDensity); };
  // Several names may share a character, as "up" and "moveup" do; each still gets a resource of
  // its own.
  for (const auto& [name, code] : glyphs) style.Add(ZString("icon") + name, icon().DrawIcon(font, code, {}, 16, color));
  // A division sign made of shapes. The round ends lengthen the bar by 0.7 on each side, to 3.3
  // and 12.7, and the dots lie 3.5 above and below the middle.
  style.Add("icondiv", icon()
                           .Fill(Stroke({{4, 8}, {12, 8}}, 1.4), color)
                           .Fill(Disc({8, 4.5}, 1.1), color)
                           .Fill(Disc({8, 11.5}, 1.1), color));
  // The disc and the square bullet both reach from 5 to 11; the diamond after them goes one
  // further on each side.
  style.Add("iconbullet1", icon().Fill(Disc({8, 8}, 3), color));
  style.Add("iconbullet2", icon().Fill(RoundBox({5, 5}, {11, 11}, 1), color));
  style.Add("iconbullet3", icon().Fill(Polygon({{8, 4}, {12, 8}, {8, 12}, {4, 8}}), color));
}

void AddMessagePictures(Package& style, ZFont& font, const Colors& colors) {
  // Yes and no stay green and red in any style; the other three follow the palette.
  const std::tuple<const char*, char16_t, ZColor> pictures[] = {{"yes", 0xE86C, Rgb(0x2E9E4F)},
                                                                {"no", 0xE5C9, Rgb(0xD23F31)},
                                                                {"notice", 0xE88E, colors.sign},
                                                                {"question", 0xE887, colors.sign},
                                                                {"exclamation", 0xE002, colors.accent}};
  for (const auto& [name, code, color] : pictures)
    style.Add(ZString("bitmap") + name, Canvas({36, 36}, Density).DrawIcon(font, code, {}, 36, color));
}

/// Cursors are dark with a white rim, so that they show on any ground.
void AddCursors(Package& style, ZFont& font) {
  constexpr ZColor Ink = Rgb(0x20242B), White = Rgb(0xFFFFFF);
  // Takes the hot spot in pixels at 100 %, like the drawing, and not multiplied by the density.
  // The attributes go onto the entry that Package::Add returns.
  const auto add = [&](const char* name, const Canvas& canvas, ZPoint hotSpot) {
    ZXMLItem& entry = style.Add(ZString("cursor") + name, canvas);
    entry.SetAttribute("hotx", hotSpot.x);
    entry.SetAttribute("hoty", hotSpot.y);
    entry.SetAttribute("minalpha", 1);
  };
  const auto addShapes = [&](const char* name, std::initializer_list<Shape> shapes, ZPoint hotSpot = {11, 11}) {
    Canvas canvas({24, 24}, Density);
    // All rims come before all dark parts, or a later rim would cover an earlier part. In "ibeam"
    // the rim of the upper bar reaches down to y = 5, over the stem that begins at 4.
    for (const Shape& shape : shapes) canvas.Fill(Grown(shape, 1), White);
    for (const Shape& shape : shapes) canvas.Fill(shape, Ink);
    add(name, canvas, hotSpot);
  };
  const auto addGlyph = [&](const char* name, char16_t code, ZPoint hotSpot) {
    Canvas canvas({24, 24}, Density);
    // A glyph is a mask without a distance, so Grown cannot make its rim. Nine white copies,
    // shifted by 0 to 2 each way, stand out by one pixel on all sides of the dark copy at (1, 1).
    // With a size of 21 the em squares end at 23, within the canvas of 24.
    for (const double x : {0, 1, 2})
      for (const double y : {0, 1, 2}) canvas.DrawIcon(font, code, {x, y}, 21, White);
    add(name, canvas.DrawIcon(font, code, {1, 1}, 21, Ink), hotSpot);
  };
  // From the hot spot outwards; `degrees` turn it clockwise from pointing right.
  const auto arrow = [](double degrees) {
    // The shaft begins 1 behind the centre, so that opposite arrows overlap there and leave no
    // gap. The tip at 9.5 and its rim end at 22 when the arrow points right, still on the canvas.
    std::vector<Point> corners = {{-1, -0.6}, {5, -0.6}, {5, -3.5}, {9.5, 0}, {5, 3.5}, {5, 0.6}, {-1, 0.6}};
    const double cosine = std::cos(degrees * std::numbers::pi / 180), sine = std::sin(degrees * std::numbers::pi / 180);
    // A turn about (11.5, 11.5), the middle of the default hot spot's pixel. As y grows downwards,
    // it goes clockwise: with 90 degrees the tip (9.5, 0) lands at (11.5, 21). Both coordinates
    // are computed from the old point before it is replaced.
    for (Point& p : corners) p = {11.5 + p.x * cosine - p.y * sine, 11.5 + p.x * sine + p.y * cosine};
    return Polygon(corners);
  };
  const auto box = [](double left, double top, double right, double bottom) {
    return RoundBox({left, top}, {right, bottom}, 0);
  };

  // The tip of the arrow is the hot spot.
  addShapes("arrow", {Polygon({{2, 2}, {13, 13}, {8.2, 13.2}, {10.8, 19}, {8.6, 20}, {6, 14}, {2, 17.5}})}, {2, 2});
  addShapes("cross", {box(11, 3, 12, 20), box(3, 11, 20, 12)});
  // The cross with its middle left open: the bars end at 9 and begin again at 14, and with the
  // rims three pixels stay clear around the hot spot.
  addShapes("selection", {box(11, 3, 12, 9), box(11, 14, 12, 20), box(3, 11, 9, 12), box(14, 11, 20, 12)});
  addShapes("ibeam", {box(11, 4, 12, 19), box(8, 3, 15, 4), box(8, 19, 15, 20)});
  addShapes("move", {arrow(0), arrow(90), arrow(180), arrow(270)});
  addShapes("size", {arrow(45), arrow(225)});
  addShapes("arrowud", {arrow(90), arrow(270)});
  addShapes("arrowlr", {arrow(0), arrow(180)});
  // A hand of two thick strokes for the fingers and a palm, whose corners become round by growing.
  // The upright finger starts at y = 3.5 with a half width of 1.5, so its tip is at 2, where the
  // hot spot lies.
  addShapes("link",
            {Stroke({{9.5, 3.5}, {9.5, 14}}, 3), Stroke({{4.5, 13.5}, {9.5, 19}}, 3),
             Grown(Polygon({{10, 11}, {17, 12.5}, {16, 19}, {10, 19}}), 1.8)},
            {9, 2});
  // Without shapes both loops do nothing, and the cursor stays fully transparent.
  addShapes("hollow", {}, {});
  addGlyph("wait", 0xE88B, {11, 11});
  addGlyph("no", 0xE14B, {11, 11});
  // A pen works at its point, so its hot spot lies at the lower left and not in the middle.
  addGlyph("pen", 0xE3C9, {3, 19});
  addGlyph("eraser", 0xE14A, {1, 11});
}

Canvas DrawDial(ZPoint size, double radius, ZColor fill, ZColor outline) {
  // Halving with 2.0 keeps the centre of an odd size exact: 32.5 for 65. FillOutlined returns a
  // reference to the temporary canvas; the move takes the bitmap out of it instead of copying it
  // before the temporary ends.
  return std::move(Canvas(size, Density).FillOutlined(Disc({size.x / 2.0, size.y / 2.0}, radius), fill, outline));
}

void AddElementPictures(Package& style, const Colors& colors) {
  style.Add("knob", DrawDial({46, 40}, 12.5, colors.knob, colors.knobEdge));
  style.Add("rotator", DrawDial({65, 65}, 25, colors.mark, colors.markEdge));  // its value is written on it
  style.Add("pointer", Canvas({6, 6}, Density).Fill(Disc({3, 3}, 2.1), colors.accent));

  // One canvas serves both signs. Package::Add writes the pixels out at once, so the minus is
  // stored before the second bar turns the same canvas into a plus. The order of the two calls
  // must stay.
  Canvas expander({11, 11}, Density);
  expander.FillOutlined(RoundBox({}, {11, 11}, 2), colors.mark, colors.markEdge);
  style.Add("treeminus", expander.Fill(RoundBox({3, 5}, {8, 6}, 0), colors.markInk));
  style.Add("treeplus", expander.Fill(RoundBox({5, 3}, {6, 8}, 0), colors.markInk));

  const auto mark = [] { return Canvas({14, 14}, Density); };
  // Both shapes reach from 1 to 13, so boxes and radio buttons look equally large. The states
  // share them, and the edge does not move when a mark changes.
  const Shape box = RoundBox({1, 1}, {13, 13}, 2.5), disc = Disc({7, 7}, 6);
  style.Add("checkoff", mark().FillOutlined(box, colors.mark, colors.markEdge));
  // Has no outline: the accent fills the box to its edge, and the tick is one stroke through three
  // points.
  style.Add("checkon",
            mark().Fill(box, colors.accent).Fill(Stroke({{3.9, 7.2}, {6.1, 9.4}, {10.1, 4.8}}, 1.6), colors.ink));
  // The undecided state takes the palette's "outline" as its ground, which sets it apart from the
  // empty box; a short bar replaces the tick.
  style.Add(
      "checkgrayed",
      mark().FillOutlined(box, colors.outline, colors.markEdge).Fill(RoundBox({4, 6}, {10, 8}, 0.5), colors.markInk));
  style.Add("radiooff", mark().FillOutlined(disc, colors.mark, colors.markEdge));
  style.Add("radioon", mark().Fill(disc, colors.accent).Fill(Disc({7, 7}, 2.4), colors.ink));
  style.Add("radiograyed", mark().FillOutlined(disc, colors.outline, colors.markEdge));
}

}  // namespace

// The palette comes separately, because the caller has already taken it out of the definition that
// became the index.
void AddStylePictures(Package& style, ZFont& icons, const ZXMLItem& palette) {
  const Colors colors(palette);
  // Has to be a plain hexadecimal colour by now; the caller replaces "$name" before it makes the
  // package.
  AddIcons(style, icons, ParseHexadecimal(style.GetIndex().GetRequiredAttribute("iconcolor")));
  AddMessagePictures(style, icons, colors);
  AddCursors(style, icons);
  AddElementPictures(style, colors);
}
