#pragma once

#include "dsp/generator/signal_generator.h"

// Renders a generator's wavetable from its settings, and analyses it back. Allocates: not for the audio thread.

/// The settings are within their ranges. Every value is finite.
void RenderSignal(const ZSignalGeneratorSettings& settings,
                  std::span<float, ZSignalGeneratorSettings::PeriodSize> period);

/// Finds the period's harmonics. Their number stays.
void AnalyzeHarmonics(ZSignalGeneratorSettings::HarmonicsSettings& harmonics,
                      std::span<const float, ZSignalGeneratorSettings::PeriodSize> period);
