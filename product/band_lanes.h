#pragma once

#include <span>

#include "product/band_record.h"

/// Runs moving bands of a stereo signal side by side instead of one after the other: the same sound, in a fraction of
/// the time.
class BandLanes {
 public:
  static constexpr int Width = 8;  // bands at once

  struct Lane {
    const BandRecord* record;
    BandState* left;
    BandState* right;
  };

  /// True for the usual kind of band: one section, both channels linked, no drawn curve.
  static bool Fits(const BandRecord& record);
  /// False for so few bands or frames that it takes longer.
  static bool IsWorthwhile(int bands, int frames);
  /// The bands in their order, in place. All hear the signal itself, none a side-chain.
  static void Process(std::span<const Lane> bands, float* left, float* right, int frames) {
    GetVersions()[0](bands, left, right, frames);
  }

  using Version = void (*)(std::span<const Lane> bands, float* left, float* right, int frames);
  /// What this processor can run, the fastest first. None on old ones: nothing is worthwhile then.
  static std::span<const Version> GetVersions();
};
