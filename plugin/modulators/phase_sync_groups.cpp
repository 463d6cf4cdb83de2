#include "plugin/modulators/phase_sync_groups.h"

#include <cmath>

void ZPhaseSyncGroups::BeginRound() {
  for (Group& group : groups) {
    if (group.calls < group.leader) group.hasLeader = false;  // the leader did not take its turn
    group.phase = group.nextPhase;
    group.calls = 0;
  }
}

void ZPhaseSyncGroups::Synchronize(int index, double& phase, double& increment, int frames) {
  Group& group = groups[static_cast<size_t>(index)];
  if (group.calls == group.leader) {
    group.leader = 0;
    group.hasLeader = false;
  }
  const bool changed = std::abs(group.increment - increment) >= 1e-50;
  const auto begin = [&] {
    group.phase = phase;
    group.nextPhase = std::fmod(phase + frames * increment, 1);
  };
  if (changed && !group.hasLeader) {
    group.hasLeader = true;
    group.leader = group.calls;
    group.increment = increment;
    begin();
  } else {
    increment = group.increment;
    if (group.calls == 0)
      begin();
    else
      phase = group.phase;
  }
  group.calls++;
}
