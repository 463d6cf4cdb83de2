#pragma once

/// A linear attack and a logarithmic release, the usual laws of ZDynamicsProcessorFollower, for a stretch of samples at
/// once. It costs the same however often the two take turns, but serves only while the level moves slowly.
class ZStretchFollower {
 public:
  static constexpr int Length = 32;

  /// Follows nothing.
  ZStretchFollower() = default;
  /// The parts of a distance that one sample takes. With `widest`, tests take the way of processors whose vectors hold
  /// only 4 or 8 values.
  ZStretchFollower(double attack, double release, int widest = 16);

  /// False when the attack or the release is too fast.
  bool IsUsable() const { return rounds > 0; }
  /// Replaces Length amplitudes by the level after each, and moves `level` on; all are above 0. False when the level
  /// goes too far: then nothing has changed.
  [[nodiscard]] bool Follow(float* amplitudes, double& level) const;

 private:
  template <class V>
  bool FollowIn(float* amplitudes, double& level) const;

  float attack = 0, release = 0;
  int rounds = 0;
  int width = 4;
};
