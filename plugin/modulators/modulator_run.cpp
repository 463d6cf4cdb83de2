#include "plugin/audio_plugin.h"
#include "plugin/modulators/modulator.h"
#include "plugin/parameter_adapters.h"

void ZLFO::InitProcessing(double sampleRate, int maximumBlock) {
  wasEnabled = false;
}

void ZLFO::ProcessBlock(const ZEffectHostData& time, const float* const* inputs, int frames, int channels,
                        ZPhaseSyncGroups& groups) {
  SyncHostParameterCopies();
  if (AutomationR && !AutomationW) DriveParameters(2 * AutomatedValue.value - 1);
}
