#pragma once

#include <array>

/// Modulators of one group run with the phase of the first one. Where their speeds differ, they take turns in
/// giving the group's. Audio thread.
class ZPhaseSyncGroups {
 public:
  static constexpr int Count = 4;

  ZPhaseSyncGroups() { BeginRound(); }

  /// Before the modulators run for a block.
  void BeginRound();
  /// A member's phase and its increment a frame, as the group wants them. `group` is 0 to 3.
  void Synchronize(int group, double& phase, double& increment, int frames);

 private:
  struct Group {
    bool hasLeader = false;  // who changed the speed last
    unsigned calls = 0;      // members so far in this round
    unsigned leader = 0;     // its place among them
    double phase = 0;
    double nextPhase = 0;
    double increment = 0;
  };
  std::array<Group, Count> groups;
};
