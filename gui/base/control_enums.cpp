#include "gui/base/control_enums.h"

#include "core/base/exception.h"

namespace {

constexpr const char* ControlTypes[] = {
    "empty",       "nobackground", "window",      "panel",  "control",    "static",     "button", "captionbutton",
    "checkbox",    "tracker",      "rotator",     "knob",   "hscrollbar", "vscrollbar", "edit",   "switcher",
    "progressbar", "listbox",      "treecontrol", "tabset", "menu",       "menubar"};
constexpr const char* CaptionTypes[] = {"none", "small", "normal", "large"};
constexpr const char* ModalValues[] = {"none", "ok", "cancel", "yes", "no"};
constexpr const char* CheckBoxStates[] = {"off", "on", "grayed"};
constexpr const char* HorizontalObjectLayouts[] = {"Left", "Center", "Right"};
constexpr const char* VerticalObjectLayouts[] = {"Top", "Center", "Bottom"};
constexpr const char* LayoutCornerTargets[] = {"corner0", "corner1", "corner2", "corner3",
                                               "left",    "top",     "right",   "bottom"};

}  // namespace

const ZEnumNames& NamesOf(ZControlType) {
  return EnumTable<ControlTypes>;
}
const ZEnumNames& NamesOf(ZCaptionType) {
  return EnumTable<CaptionTypes>;
}
const ZEnumNames& NamesOf(ZModalValue) {
  return EnumTable<ModalValues>;
}
const ZEnumNames& NamesOf(ZCheckBoxState) {
  return EnumTable<CheckBoxStates>;
}
const ZEnumNames& NamesOf(ZHorizontalObjectLayout) {
  return EnumTable<HorizontalObjectLayouts>;
}
const ZEnumNames& NamesOf(ZVerticalObjectLayout) {
  return EnumTable<VerticalObjectLayouts>;
}
const ZEnumNames& NamesOf(ZLayoutCornerTarget) {
  return EnumTable<LayoutCornerTargets>;
}

template <>
ZLayoutCornerTarget ParseEnum(const ZString& name) {
  const int target = NamesOf(ZLayoutCornerTarget()).Find(name);
  if (target < 0) throw ZException(Translate("Invalid target for corner layout."));
  return static_cast<ZLayoutCornerTarget>(target);
}
