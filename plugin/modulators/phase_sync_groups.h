#pragma once

#include <array>

/// Phase-locks the modulators of a group to its first member. Where their rates differ, they take turns in setting the
/// group's rate. Audio thread.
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
