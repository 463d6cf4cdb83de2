#pragma once

/// A SIMD fast path for the usual laws of ZDynamicsProcessorFollower, linear attack and logarithmic release, that
/// follows a run of samples at once. Its cost does not depend on how often attack and release alternate, but it is
/// valid only while the level changes slowly.
class ZStretchFollower {
 public:
  /// Of the stretches. The longer ones are the faster for each sample.
  static constexpr int Length = 32, ShortLength = 16;

  /// An unusable follower: IsUsable is false.
  ZStretchFollower() = default;
  /// `attack` and `release` are the fractions of the distance covered per sample. Tests use `widest` to force the SIMD
  /// width of older CPUs, 4 or 8.
  ZStretchFollower(double attack, double release, int widest = 16);

  /// False when the attack or the release is too fast.
  bool IsUsable() const { return rounds > 0; }
  /// Replaces the amplitudes by the level after each, and advances `level`; all must be above 0. Returns false, and
  /// changes nothing, when the level moves too far.
  template <int length = Length>
  [[nodiscard]] bool Follow(float* amplitudes, double& level) const;

 private:
  template <int length, class V>
  bool FollowIn(float* amplitudes, double& level) const;

  float attack = 0, release = 0;
  int rounds = 0;
  int width = 4;
};
