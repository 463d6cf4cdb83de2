/*
 * Stores the first caller's phase and increment per group and overwrites later callers' values
 * with them.
 */
#include "plugin/modulators/phase_sync_groups.h"

void ZPhaseSyncGroups::Synchronize(int index, double& phase, double& increment) {
  Group& group = groups[static_cast<size_t>(index)];
  if (!group.hasLeader) group = {true, phase, increment};
  phase = group.phase;
  increment = group.increment;
}
