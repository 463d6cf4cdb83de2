#pragma once

#include "dsp/generator/signal_generator.h"

/// The results of a synthesis other than the harmonics.
struct ZHarmonicsSynthesis {
  ZString message;  // the outcome of the sample's analysis, for the user
  /// One period of the sample, stretched to the length of a generator's; null when its pitch was not found.
  std::shared_ptr<const ZSignalGeneratorSettings::Period> samplePeriod;
};

/// Regenerates all magnitudes and phases: randomized from the settings, and mixed with the sample's harmonics if it has
/// a pitch. Deterministic for the same seed, settings and sample. Any thread but the audio thread.
ZHarmonicsSynthesis SynthesizeHarmonics(ZSignalGeneratorSettings::HarmonicsSettings& harmonics);
