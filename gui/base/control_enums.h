// What window and style definitions say of a control.
#pragma once

#include "core/values/enum_catalogue.h"

/// How the style draws a control.
enum class ZControlType {
  Empty,
  NoBackground,
  Window,
  Panel,
  Control,
  Static,
  Button,
  CaptionButton,
  CheckBox,
  Tracker,
  Rotator,
  Knob,
  HScrollBar,
  VScrollBar,
  Edit,
  Switcher,
  ProgressBar,
  ListBox,
  TreeControl,
  TabSet,
  Menu,
  MenuBar
};
enum class ZCaptionType { None, Small, Normal, Large };
/// What a button closes its window with.
enum class ZModalValue { None, Ok, Cancel, Yes, No };
enum class ZCheckBoxState { Off, On, Grayed };
enum class ZHorizontalObjectLayout { Left, Center, Right };
enum class ZVerticalObjectLayout { Top, Center, Bottom };
/// Where a child of a corner layout is held. Unknown and empty names throw.
enum class ZLayoutCornerTarget { Corner0, Corner1, Corner2, Corner3, Left, Top, Right, Bottom };

const ZEnumNames& NamesOf(ZControlType);
const ZEnumNames& NamesOf(ZCaptionType);
const ZEnumNames& NamesOf(ZModalValue);
const ZEnumNames& NamesOf(ZCheckBoxState);
const ZEnumNames& NamesOf(ZHorizontalObjectLayout);
const ZEnumNames& NamesOf(ZVerticalObjectLayout);
const ZEnumNames& NamesOf(ZLayoutCornerTarget);

template <>
ZLayoutCornerTarget ParseEnum(const ZString& name);
