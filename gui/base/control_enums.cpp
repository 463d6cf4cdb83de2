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
  static constexpr ZEnumNames names(ControlTypes);
  return names;
}
const ZEnumNames& NamesOf(ZCaptionType) {
  static constexpr ZEnumNames names(CaptionTypes);
  return names;
}
const ZEnumNames& NamesOf(ZModalValue) {
  static constexpr ZEnumNames names(ModalValues);
  return names;
}
const ZEnumNames& NamesOf(ZCheckBoxState) {
  static constexpr ZEnumNames names(CheckBoxStates);
  return names;
}
const ZEnumNames& NamesOf(ZHorizontalObjectLayout) {
  static constexpr ZEnumNames names(HorizontalObjectLayouts);
  return names;
}
const ZEnumNames& NamesOf(ZVerticalObjectLayout) {
  static constexpr ZEnumNames names(VerticalObjectLayouts);
  return names;
}
const ZEnumNames& NamesOf(ZLayoutCornerTarget) {
  static constexpr ZEnumNames names(LayoutCornerTargets);
  return names;
}

template <>
ZLayoutCornerTarget ParseEnum(const ZString& name) {
  const int target = NamesOf(ZLayoutCornerTarget()).Find(name);
  if (target < 0) throw ZException(Translate("Invalid target for corner layout."));
  return static_cast<ZLayoutCornerTarget>(target);
}
