// The settings of the automatic equalizer that a product may offer to its host. The product hands their values to
// FelquistCore::SetSmoothness and FelquistCore::SetAverageLength.
#pragma once

#include "plugin/parameters/parameter_record.h"

ZParameterRecord MakeSmoothnessParameter();
ZParameterRecord MakeAverageLengthParameter();
