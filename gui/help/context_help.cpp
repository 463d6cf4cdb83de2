#include "gui/base/control.h"

void ZControl::ShowContextHelp(int mode, ZControl& control) {
  if (!IsWindow()) Window->ShowContextHelp(mode, control);
}
