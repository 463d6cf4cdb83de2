#pragma once

#include "core/base/string.h"
#include "core/threads/event.h"

// What the events of several parts of the system carry. Posted records only name objects; nothing keeps these alive.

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
