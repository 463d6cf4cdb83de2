// What a style provides, named as style definitions name it.
#pragma once

#include "core/values/enum_catalogue.h"

// Without explicit numbers the enumerators count up from 0, and that number is the position of the
// word in the table behind NamesOf. A new one needs its word at the same position there; added at
// the end, it leaves the other numbers as they are.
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
// Being scoped, the enums can share enumerators: Arrow and Eraser are also in ZStdIcon, and No is
// in ZStdBitmap.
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
// A value is one entry of the list, not a set of flags: Bold and Large1 cannot be combined.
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
  WindowBorderSizeY,
  ValueBorderX  // a slider's number stands this far from the right edge; 0: in the middle
};

// Any value of the enum will do as the argument, for instance ZStdIcon{}, since it serves only to
// choose the overload.
const ZEnumNames& NamesOf(ZStdIcon);
const ZEnumNames& NamesOf(ZStdBitmap);
const ZEnumNames& NamesOf(ZStdCursor);
const ZEnumNames& NamesOf(ZStdFont);
const ZEnumNames& NamesOf(ZStdColor);
const ZEnumNames& NamesOf(ZStyleMetric);
