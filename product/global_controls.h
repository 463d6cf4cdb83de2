#pragma once

#include "plugin/parameters/parameter_record.h"

/// The product's settings besides its bands, by their place among the effect's parameters. Hosts know them by it.
enum class GlobalControl { DryWet, InputGain, OutputGain, SoftSaturation, Smoothness, HighPass, LowPass };
constexpr int GlobalControlCount = 7;

ZParameterRecord MakeGlobalControl(GlobalControl control);
