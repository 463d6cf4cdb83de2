#pragma once

#include "dsp/generator/signal_generator.h"

// How a generator's settings become a period and back. All of it allocates; any thread but the audio thread.

/// The settings are within their ranges. Every value is finite.
void RenderSignal(const ZSignalGeneratorSettings& settings,
                  std::span<float, ZSignalGeneratorSettings::PeriodSize> period);

/// Finds the period's harmonics. Their number stays.
void AnalyzeHarmonics(ZSignalGeneratorSettings::HarmonicsSettings& harmonics,
                      std::span<const float, ZSignalGeneratorSettings::PeriodSize> period);
