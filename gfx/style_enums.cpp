/*
 * Holds the words by which style definitions name icons, bitmaps, cursors, fonts, colours and
 * metrics, and hands them out by enum. The arrays carry no numbers: a word belongs to the
 * enumerator at the same position, so each array has to follow the order of its enum. EnumTable
 * makes the ZEnumNames from an array, and the overloads of NamesOf tie each enum to its own table.
 */
#include "gfx/style_enums.h"

namespace {

// Goes with ZStdIcon: "left" is 0, "checkboxoff" 47 and "phone" 52. A word added or removed here
// without its enumerator shifts the names behind it by one.
constexpr const char* Icons[] = {
    "left",          "right",          "up",        "down",        "add",     "delete",
    "moveup",        "movedown",       "duplicate", "report",      "list",    "eye",
    "plus",          "minus",          "mul",       "div",         "close",   "maximize",
    "unmaximize",    "minimize",       "help",      "collapse",    "load",    "save",
    "saveas",        "deletefile",     "directory", "directoryup", "cancel",  "ok",
    "default",       "enable",         "pencil",    "selector",    "eraser",  "arrow",
    "clipboardcopy", "clipboardpaste", "process",   "play",        "pause",   "zoomin",
    "zoomout",       "zoomdefault",    "bullet1",   "bullet2",     "bullet3", "checkboxoff",
    "checkboxon",    "checkboxgrayed", "www",       "mail",        "phone"};
constexpr const char* Bitmaps[] = {"yes", "no", "notice", "question", "exclamation"};
// Words recur between the tables: "arrow" and "eraser" are icons as well, and "no" is also a
// bitmap. A word therefore has a meaning only together with its enum.
constexpr const char* Cursors[] = {"arrow",  "wait",      "cross", "ibeam", "link",    "no",      "pen",
                                   "eraser", "selection", "move",  "size",  "arrowud", "arrowlr", "hollow"};
constexpr const char* Fonts[] = {"normal", "bold", "italic", "small", "large1", "large2", "large3", "large4"};
constexpr const char* Colors[] = {"text", "shape", "highlight", "light", "dark", "red", "green", "blue"};
// Horizontal and vertical sizes are entries of their own, such as "windowbordersizex" at 25 and
// "windowbordersizey" at 26, so a pair takes two positions here and in ZStyleMetric.
constexpr const char* StyleMetrics[] = {"deflayoutspace",
                                        "scrollerlayoutspace",
                                        "xspaceinzcontent",
                                        "yspaceinzcontent",
                                        "xborderinzcontent",
                                        "yborderinzcontent",
                                        "defaultlistboxitemheight",
                                        "listboxitemcheckboxsize",
                                        "defaulttreeitemheight",
                                        "treeitemcheckboxsize",
                                        "alphaenabled",
                                        "alphadisabled",
                                        "tabsetleftsize",
                                        "tabsetrightsize",
                                        "tabsetoverlapsize",
                                        "menubarleftsize",
                                        "menubarrightsize",
                                        "menubaroverlapsize",
                                        "checkboxiconsize",
                                        "maxstdiconsizex",
                                        "maxstdiconsizey",
                                        "maxstdbitmapsizex",
                                        "maxstdbitmapsizey",
                                        "hsplittersize",
                                        "vsplittersize",
                                        "windowbordersizex",
                                        "windowbordersizey",
                                        "valueborderx"};

}  // namespace

// The parameter has no name because only its type counts: it picks the overload. The array itself
// is the template argument, which takes an object with static storage, as those above have.
const ZEnumNames& NamesOf(ZStdIcon) {
  return EnumTable<Icons>;
}
const ZEnumNames& NamesOf(ZStdBitmap) {
  return EnumTable<Bitmaps>;
}
const ZEnumNames& NamesOf(ZStdCursor) {
  return EnumTable<Cursors>;
}
const ZEnumNames& NamesOf(ZStdFont) {
  return EnumTable<Fonts>;
}
const ZEnumNames& NamesOf(ZStdColor) {
  return EnumTable<Colors>;
}
const ZEnumNames& NamesOf(ZStyleMetric) {
  return EnumTable<StyleMetrics>;
}
