#pragma once

#include <array>

/// Keeps the modulators of a group in step: the first one that runs leads the others. Audio thread.
class ZPhaseSyncGroups {
 public:
  static constexpr int Count = 4;

  /// Before the modulators run for a block.
  void BeginRound() { groups = {}; }
  /// A member's phase and its increment a frame. The first call in a round sets them for the group, which is 0 to 3;
  /// all others get them from there.
  void Synchronize(int group, double& phase, double& increment);

 private:
  struct Group {
    bool hasLeader = false;
    double phase = 0, increment = 0;
  };
  std::array<Group, Count> groups;
};
