// The editor's row of multiparameters: a button for each, with its slider or its switch inside.
#pragma once

#include "gui/widgets/panel.h"

class ZAdapterEditor;
class ZTargetWindows;

class ZMultiParameterRow : public ZContainer {
 public:
  ZMultiParameterRow(ZControl* parent, const ZString& name, ZAdapterEditor& editor, ZTargetWindows& windows);
};
