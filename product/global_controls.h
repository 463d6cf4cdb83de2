#pragma once

#include "plugin/parameters/parameter_record.h"

/// The parameters besides those of the bands, in the order in which hosts number them.
enum class GlobalControl { DryWet, InputGain, OutputGain, SoftSaturation, Smoothness, HighPass, LowPass };
constexpr int GlobalControlCount = static_cast<int>(GlobalControl::LowPass) + 1;

ZParameterRecord MakeGlobalControl(GlobalControl control);
