// Collects what the help window says about a control.
#pragma once

#include "core/base/string.h"

class ZControl;

struct ZHelpText {
  ZControl& subject;  // the control, or the ancestor to which it leaves its help
  ZString markup;     // empty when there is no help
};

/// The control's own help, that of its caption buttons and children, and how its kind of control is used.
ZHelpText CollectHelp(ZControl& control);
