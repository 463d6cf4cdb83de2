#pragma once

#include <memory>
#include <span>

#include "product/band_record.h"

/// Runs moving bands of a stereo signal side by side instead of one after the other: the same sound, in a fraction of
/// the time.
///
///     lanes.Start(bands);
///     lanes.Continue(left, right, 32);            // in place; the last samples are still on their way
///     lanes.Continue(left + 32, right + 32, 32);  // these push them out, and leave their own last ones behind
///     lanes.Finish();
class BandLanes {
 public:
  static constexpr int Width = 8;   // bands at once
  static constexpr int Stages = 4;  // samples of one band that are worked on at once

  struct Lane {
    const BandRecord* record;
    BandState* left;
    BandState* right;

    bool operator==(const Lane&) const = default;
  };

  /// The fastest version that this processor can run; tests also try the others.
  explicit BandLanes(int version = 0);
  ~BandLanes();
  /// None on old processors: nothing is worthwhile then.
  static int GetVersionCount();

  /// True for the usual kind of band: one section, both channels linked, no drawn curve.
  static bool Fits(const BandRecord& record);
  /// False for so few bands or frames that it takes longer.
  static bool IsWorthwhile(int bands, int frames);
  /// The samples that so many bands have on the way.
  static constexpr int GetLag(int bands) { return Stages * bands - 1; }

  /// The bands in their order. All hear the signal itself, none a side-chain. Their states are here until Finish.
  void Start(std::span<const Lane> bands);
  bool IsRunning() const { return !GetBands().empty(); }
  std::span<const Lane> GetBands() const;

  /// True when these samples may come next: they lie behind the last ones, and are enough to push those out.
  bool CanContinue(const float* left, const float* right, int frames) const;
  /// A record that was built or moved since the last call counts from the first of these samples on.
  void Continue(float* left, float* right, int frames);
  /// What is on the way arrives, in memory too. Nothing when it isn't running.
  void Finish();

 private:
  struct Pipeline;
  std::unique_ptr<Pipeline> pipeline;
};
