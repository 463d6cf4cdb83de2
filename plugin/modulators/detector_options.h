#pragma once

#include "dsp/levels/level_follower.h"

/// The switches and modes among a follower's advanced settings, as a value that editors copy out and hand back.
struct ZDetectorOptions {
  bool TrueRMS = true;
  bool PsychoAcousticPrefiltering = false;
  bool SpectralSmoothing = false;
  bool SideChainEqEnabled = false;
  ZAttackReleaseMode AttackMode = ZAttackReleaseMode::Fast;
  ZAttackReleaseMode ReleaseMode = ZAttackReleaseMode::Fast;

  bool operator==(const ZDetectorOptions&) const = default;
};
