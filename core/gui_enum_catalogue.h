#pragma once

#include "core/enum_catalogue.h"
#include "core/thread.h"

// The enumerations of windows, styles and the system, named as the window and style definitions name them.
// They work like those of core/enum_catalogue.h.

// What a style provides.

enum class ZStdIcon {
  Left,
  Right,
  Up,
  Down,
  Add,
  Delete,
  MoveUp,
  MoveDown,
  Duplicate,
  Report,
  List,
  Eye,
  Plus,
  Minus,
  Mul,
  Div,
  Close,
  Maximize,
  Unmaximize,
  Minimize,
  Help,
  Collapse,
  Load,
  Save,
  SaveAs,
  DeleteFile,
  Directory,
  DirectoryUp,
  Cancel,
  Ok,
  Default,
  Enable,
  Pencil,
  Selector,
  Eraser,
  Arrow,
  ClipboardCopy,
  ClipboardPaste,
  Process,
  Play,
  Pause,
  ZoomIn,
  ZoomOut,
  ZoomDefault,
  Bullet1,
  Bullet2,
  Bullet3,
  CheckBoxOff,
  CheckBoxOn,
  CheckBoxGrayed,
  WWW,
  Mail,
  Phone
};
enum class ZStdBitmap { Yes, No, Notice, Question, Exclamation };
enum class ZStdCursor {
  Arrow,
  Wait,
  Cross,
  IBeam,
  Link,
  No,
  Pen,
  Eraser,
  Selection,
  Move,
  Size,
  ArrowUD,
  ArrowLR,
  Hollow
};
enum class ZStdFont { Normal, Bold, Italic, Small, Large1, Large2, Large3, Large4 };
enum class ZStdColor { Text, Shape, Highlight, Light, Dark, Red, Green, Blue };
/// Sizes in pixels.
enum class ZStyleMetric {
  DefLayoutSpace,
  ScrollerLayoutSpace,
  XSpaceInZContent,
  YSpaceInZContent,
  XBorderInZContent,
  YBorderInZContent,
  DefaultListBoxItemHeight,
  ListBoxItemCheckBoxSize,
  DefaultTreeItemHeight,
  TreeItemCheckBoxSize,
  AlphaEnabled,
  AlphaDisabled,
  TabSetLeftSize,
  TabSetRightSize,
  TabSetOverlapSize,
  MenuBarLeftSize,
  MenuBarRightSize,
  MenuBarOverlapSize,
  CheckBoxIconSize,
  MaxStdIconSizeX,
  MaxStdIconSizeY,
  MaxStdBitmapSizeX,
  MaxStdBitmapSizeY,
  HSplitterSize,
  VSplitterSize,
  WindowBorderSizeX,
  WindowBorderSizeY
};

const ZEnumNames& NamesOf(ZStdIcon);
const ZEnumNames& NamesOf(ZStdBitmap);
const ZEnumNames& NamesOf(ZStdCursor);
const ZEnumNames& NamesOf(ZStdFont);
const ZEnumNames& NamesOf(ZStdColor);
const ZEnumNames& NamesOf(ZStyleMetric);

// What definitions say of a control.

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
/// Bits: 1 left, 2 right, 4 top, 8 bottom; neither of a direction centers. Unknown names throw.
enum class ZAlignment : uint8_t {
  CenterCenter = 0,
  LeftCenter = 1,
  RightCenter = 2,
  CenterTop = 4,
  LeftTop = 5,
  RightTop = 6,
  CenterBottom = 8,
  LeftBottom = 9,
  RightBottom = 10
};
/// Where a child of a corner layout is held. Unknown and empty names throw.
enum class ZLayoutCornerTarget { Corner0, Corner1, Corner2, Corner3, Left, Top, Right, Bottom };

const ZEnumNames& NamesOf(ZControlType);
const ZEnumNames& NamesOf(ZCaptionType);
const ZEnumNames& NamesOf(ZModalValue);
const ZEnumNames& NamesOf(ZCheckBoxState);
const ZEnumNames& NamesOf(ZHorizontalObjectLayout);
const ZEnumNames& NamesOf(ZVerticalObjectLayout);
const ZEnumNames& NamesOf(ZAlignment);
const ZEnumNames& NamesOf(ZLayoutCornerTarget);

template <>
ZLayoutCornerTarget ParseEnum(const ZString& name);

// How things are drawn.

/// Unknown names throw.
enum class ZBitmapFill : uint8_t { Stretch, HPattern, VPattern, Pattern };
/// The color operation of every drawing primitive. An empty name gives Alphablend, unknown ones throw.
enum class ZColorOp {
  None,
  Alphablend,
  Modulate,
  Copy,
  Overlay,
  Color,
  Invert,
  Add,
  Subtract,
  Lighten,
  Darken,
  Difference,
  IncContrast,
  DecContrast,
  LightenByContrast,
  DarkenByContrast,
  AddAndOverflow
};

const ZEnumNames& NamesOf(ZBitmapFill);
const ZEnumNames& NamesOf(ZColorOp);

// The system.

namespace ZLocale {

/// Only their names matter: no code tells one from another.
enum class Language { Default };
enum class Country { Default };

const ZEnumNames& NamesOf(Language);
const ZEnumNames& NamesOf(Country);

}  // namespace ZLocale

const ZEnumNames& NamesOf(ZThread::Priority);

/// The width or height of an object in styled text: "120" pixels, "50%", or the name of a style metric.
struct ZSizeText {
  enum class Kind { Pixels, Percents, Metric };

  /// Empty is 0 pixels.
  static ZSizeText Parse(const ZString& text);

  Kind kind = Kind::Pixels;
  int value = 0;
  ZStyleMetric metric = ZStyleMetric::DefLayoutSpace;
};
