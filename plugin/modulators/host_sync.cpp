/*
 * Turns the host's tempo and song position into a phase and a step per frame: UpdateRate derives
 * the rate from the chosen note, and ComputeSyncPhase applies it.
 */
#include "plugin/modulators/host_sync.h"

#include <cmath>

void ZAudioPluginHostSync::UpdateRate() {
  constexpr double typeFactors[] = {1, 1.5, 4.0 / 3, 1.25};
  const int type = typeRecord->Index();
  rate = std::ldexp(type >= 0 && type < std::ssize(typeFactors) ? typeFactors[type] : 1,
                    lengthRecord->Index() - WholeNote);
}

void ZAudioPluginHostSync::ComputeSyncPhase(double tempo, double position, double sampleRate, double& phase,
                                            double& increment) const {
  if (!enabled || !(tempo >= 0)) return;
  // At tempo 120, 48000 frames a second and rate 4 this is 120 / 11520000 * 4, one cycle in 24000
  // frames.
  increment = tempo / (sampleRate * 240) * rate;
  if (std::isnan(position)) return;
  const double cycles = phaseRecord->Current() + position * rate * 0.25;
  phase = cycles - std::floor(cycles);
}
