#pragma once

#include "dsp/generator/signal_generator.h"

/// What comes of a synthesis besides the harmonics.
struct ZHarmonicsSynthesis {
  ZString message;  // what came of the sample
  /// One period of the sample, stretched to the length of a generator's; null when its pitch was not found.
  std::shared_ptr<const ZSignalGeneratorSettings::Period> samplePeriod;
};

/// Makes all magnitudes and phases anew: by chance from the settings, mixed with the harmonics of the sample where it
/// has a pitch. The same seed, settings and sample always give the same harmonics. Any thread but the audio thread.
ZHarmonicsSynthesis SynthesizeHarmonics(ZSignalGeneratorSettings::HarmonicsSettings& harmonics);
