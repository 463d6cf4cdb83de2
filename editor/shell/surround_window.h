// Chooses the channels that the surround mode processes.
#pragma once

#include "gui/base/window.h"

class ZAdapterEditor;

class ZSurroundSettingsWindow : public ZWindow {
 public:
  ZSurroundSettingsWindow(ZControl& owner, ZAdapterEditor& editor);
};
