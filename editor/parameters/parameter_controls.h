// The control for one parameter record.
#pragma once

#include "plugin/base/configuration.h"

class ZControl;
struct ZParameterRecord;

struct ZParameterControl {
  ZControl* control = nullptr;  // null for kinds without a value
  bool needsLabel = true;       // false when the control shows the record's name itself
};

/// Makes a child of `parent` that is named after the record, has its help, and edits its value in place. The edit of a
/// text record starts empty and is not bound. The record outlives the control.
ZParameterControl CreateParameterControl(ZParameterRecord& record, ZControl& parent, ZEditorMode mode);
