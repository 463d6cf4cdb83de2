#pragma once

#include "plugin/modulators/envelope_trigger.h"
#include "plugin/modulators/follower.h"
#include "plugin/modulators/pitch_follower.h"

/// A modulator's signal analysers. Kept out of modulator.h, which is widely included.
struct ZLFO::Sources {
  explicit Sources(ZSynchronizer& lock) : follower(lock) {}

  ZModulatorFollower follower;
  ZEnvelopeTrigger trigger;
  ZPitchFollower pitch;
};
