#pragma once

#include "plugin/modulators/phase_sync_groups.h"
#include "plugin/modulators/pitch_analyses.h"

/// What the modulators of a plug-in have in common. They take part in turns, a round for each piece of a block.
struct ZSharedModulation {
  ZPhaseSyncGroups phases;
  ZPitchAnalyses pitches;

  void BeginRound() {
    phases.BeginRound();
    pitches.BeginRound();
  }
};
