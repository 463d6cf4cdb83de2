// Values that choose MIDI channels and sources by name.
#pragma once

#include <memory>

#include "core/values/value.h"

/// "All", then 1 to 16.
std::unique_ptr<ZValue> MakeMIDIChannelValue(ZValueStorage<int> channel);
/// The control changes 0 to 127 with their usual names, then the sources of ZController::Source.
std::unique_ptr<ZValue> MakeMIDISourceValue(ZValueStorage<int> source);
