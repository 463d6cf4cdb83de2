#pragma once

#include "plugin/parameters/parameter_record.h"

/// The parameters besides those of the bands, in the order in which hosts number them.
enum class GlobalControl { DryWet, InputGain, OutputGain, SoftSaturation, Smoothness, HighPass, LowPass };
constexpr int GlobalControlCount = 7;

ZParameterRecord MakeGlobalControl(GlobalControl control);
