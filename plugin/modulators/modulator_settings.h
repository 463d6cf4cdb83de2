#pragma once

#include "plugin/modulators/modulator.h"

/// A row of the table in modulator_settings.cpp: one setting of a modulator that hosts and files know. Whatever
/// numbers, saves, loads or resets the settings walks through the table.
struct ZModulatorSetting {
  ZParameterRecord& record;
  const char* item;  // in files: the subitem, or "" for the modulator's own,
  const char* key;   // and the attribute; null: it is stored in a way of its own
  double minimum, maximum;
  double initial;  // of a new modulator
  double missing;  // what files without the attribute mean
  int sortKey;     // hosts number the parameters by these, equal ones in the order of the table
  const char* name;
  const ZUnit* unit = nullptr;
  ZValueCurve curve = ZValueCurve::Linear;
  const char* format = "";  // without a unit
};

/// A switch that files know and hosts don't. A new modulator has it off.
struct ZModulatorSwitch {
  ZRelaxed<bool>& value;
  const char* item;
  const char* key;
  bool missing = false;
};
