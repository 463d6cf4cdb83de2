#pragma once

#include "core/base/string.h"
#include "core/threads/event.h"

// Parameter records shared by many events. Posted records hold raw pointers and do not keep their objects alive.

class ZControl;
class ZMenu;
class ZMenuItem;

struct ZOnClickParams : ZEventParams {
  int x = 0, y = 0;
};

struct ZOnStringParams : ZEventParams {
  ZString text;
};

struct ZOnMenuParams : ZEventParams {
  ZMenu* menu = nullptr;  // the one that was open, null for an item of the menu bar itself
  ZMenuItem* item = nullptr;
};

struct ZOnPluginParameterChangeParams : ZEventParams {
  ZControl* control = nullptr;  // whose value changed
  int parameterIndex = 0;
};
