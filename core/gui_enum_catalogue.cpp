#include "core/gui_enum_catalogue.h"

#include <algorithm>

#include "core/exception.h"
#include "core/number_text.h"

namespace {

template <const auto& names>
constexpr ZEnumNames Table{names};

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
constexpr const char* Cursors[] = {"arrow",  "wait",      "cross", "ibeam", "link",    "no",      "pen",
                                   "eraser", "selection", "move",  "size",  "arrowud", "arrowlr", "hollow"};
constexpr const char* Fonts[] = {"normal", "bold", "italic", "small", "large1", "large2", "large3", "large4"};
constexpr const char* Colors[] = {"text", "shape", "highlight", "light", "dark", "red", "green", "blue"};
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
                                        "windowbordersizey"};
constexpr const char* ControlTypes[] = {
    "empty",       "nobackground", "window",      "panel",  "control",    "static",     "button", "captionbutton",
    "checkbox",    "tracker",      "rotator",     "knob",   "hscrollbar", "vscrollbar", "edit",   "switcher",
    "progressbar", "listbox",      "treecontrol", "tabset", "menu",       "menubar"};
constexpr const char* CaptionTypes[] = {"none", "small", "normal", "large"};
constexpr const char* ModalValues[] = {"none", "ok", "cancel", "yes", "no"};
constexpr const char* CheckBoxStates[] = {"off", "on", "grayed"};
constexpr const char* HorizontalObjectLayouts[] = {"Left", "Center", "Right"};
constexpr const char* VerticalObjectLayouts[] = {"Top", "Center", "Bottom"};
// Two places have no meaning.
constexpr const char* Alignments[] = {"center,center", "left,center", "right,center", "yyy",
                                      "center,top",    "left,top",    "right,top",    "xxx",
                                      "center,bottom", "left,bottom", "right,bottom"};
constexpr const char* LayoutCornerTargets[] = {"corner0", "corner1", "corner2", "corner3",
                                               "left",    "top",     "right",   "bottom"};
constexpr const char* BitmapFills[] = {"Stretch", "HPattern", "VPattern", "Pattern"};
constexpr const char* ColorOps[] = {"None",
                                    "Alphablend",
                                    "Modulate",
                                    "Copy",
                                    "Overlay",
                                    "Color",
                                    "Invert",
                                    "Add",
                                    "Subtract",
                                    "Lighten",
                                    "Darken",
                                    "Difference",
                                    "IncContrast",
                                    "DecContrast",
                                    "LightenByContrast",
                                    "DarkenByContrast",
                                    "AddAndOverflow"};
constexpr const char* ThreadPriorities[] = {"Idle", "Lowest", "Low", "Normal", "High", "Highest", "Critical"};

}  // namespace

const ZEnumNames& NamesOf(ZStdIcon) {
  return Table<Icons>;
}
const ZEnumNames& NamesOf(ZStdBitmap) {
  return Table<Bitmaps>;
}
const ZEnumNames& NamesOf(ZStdCursor) {
  return Table<Cursors>;
}
const ZEnumNames& NamesOf(ZStdFont) {
  return Table<Fonts>;
}
const ZEnumNames& NamesOf(ZStdColor) {
  return Table<Colors>;
}
const ZEnumNames& NamesOf(ZStyleMetric) {
  return Table<StyleMetrics>;
}
const ZEnumNames& NamesOf(ZControlType) {
  return Table<ControlTypes>;
}
const ZEnumNames& NamesOf(ZCaptionType) {
  return Table<CaptionTypes>;
}
const ZEnumNames& NamesOf(ZModalValue) {
  return Table<ModalValues>;
}
const ZEnumNames& NamesOf(ZCheckBoxState) {
  return Table<CheckBoxStates>;
}
const ZEnumNames& NamesOf(ZHorizontalObjectLayout) {
  return Table<HorizontalObjectLayouts>;
}
const ZEnumNames& NamesOf(ZVerticalObjectLayout) {
  return Table<VerticalObjectLayouts>;
}
const ZEnumNames& NamesOf(ZAlignment) {
  static constexpr ZEnumNames names(Alignments, 0, "Invalid ZAlignment identifier to parse ({0}).");
  return names;
}
const ZEnumNames& NamesOf(ZLayoutCornerTarget) {
  return Table<LayoutCornerTargets>;
}
const ZEnumNames& NamesOf(ZBitmapFill) {
  static constexpr ZEnumNames names(BitmapFills, 0, "Invalid ZBitmapFill identifier to parse ({0}).");
  return names;
}
const ZEnumNames& NamesOf(ZColorOp) {
  static constexpr ZEnumNames names(ColorOps, static_cast<int>(ZColorOp::Alphablend),
                                    "Invalid ZColorOp identifier to parse ({0}).");
  return names;
}
const ZEnumNames& NamesOf(ZThread::Priority) {
  return Table<ThreadPriorities>;
}

template <>
ZLayoutCornerTarget ParseEnum(const ZString& name) {
  const int target = NamesOf(ZLayoutCornerTarget()).Find(name);
  if (target < 0) throw ZException(Translate("Invalid target for corner layout."));
  return static_cast<ZLayoutCornerTarget>(target);
}

ZSizeText ZSizeText::Parse(const ZString& text) {
  if (text.IsEmpty()) return {};
  if (text[0] < u'0' || text[0] > u'9') return {Kind::Metric, 0, ParseEnum<ZStyleMetric>(text)};
  const auto value = std::clamp<int64_t>(StringToInteger(text), 0, 0x7FFFFFFF);
  return {text.FindChar(u'%') >= 0 ? Kind::Percents : Kind::Pixels, static_cast<int>(value)};
}
