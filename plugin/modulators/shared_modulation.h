#pragma once

#include "plugin/modulators/phase_sync_groups.h"
#include "plugin/modulators/pitch_analyses.h"

/// State that a plug-in's modulators share. They use it in turn, in one round for each sub-block.
struct ZSharedModulation {
  ZPhaseSyncGroups phases;
  ZPitchAnalyses pitches;

  void BeginRound() {
    phases.BeginRound();
    pitches.BeginRound();
  }
};
