// The control for one parameter record.
#pragma once

#include "plugin/base/configuration.h"

class ZControl;
class ZEditedField;
struct ZParameterRecord;

struct ZParameterControl {
  ZControl* control = nullptr;  // null for kinds without a value
  bool needsLabel = true;       // false when the control shows the record's name itself
};

/// Makes a child of `parent` that is named after the record, has its help, and edits its value through `field`. The
/// edit of a text record starts empty and is not bound. Record and field outlive the control.
ZParameterControl CreateParameterControl(const ZParameterRecord& record, ZEditedField& field, ZControl& parent,
                                         ZEditorMode mode);
