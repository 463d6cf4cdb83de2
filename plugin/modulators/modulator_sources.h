#pragma once

#include "plugin/modulators/envelope_trigger.h"
#include "plugin/modulators/follower.h"
#include "plugin/modulators/pitch_follower.h"

/// What a modulator listens with. Apart from modulator.h, which many include.
struct ZLFO::Sources {
  explicit Sources(ZSynchronizer& lock) : follower(lock) {}

  ZModulatorFollower follower;
  ZEnvelopeTrigger trigger;
  ZPitchFollower pitch;
};
