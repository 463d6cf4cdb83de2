#pragma once

#include <memory>
#include <optional>
#include <span>

#include "product/band_record.h"

/// Runs up to eight dynamic bands of a stereo signal in SIMD lanes, as a software pipeline. The output equals that of
/// running them in series, with no added latency, in a fraction of the time.
///
///     lanes.Start(bands);
///     lanes.Continue(left, right, 32);            // in place; the last samples are still in the pipeline
///     lanes.Continue(left + 32, right + 32, 32);  // these push them out, and leave their own last ones behind
///     lanes.Finish();
class BandLanes {
 public:
  static constexpr int Width = 8;   // bands at once
  static constexpr int Stages = 4;  // pipeline stages of a band: detect, follow, design, filter

  struct Lane {
    BandRecord* record;
    BandState* left;
    BandState* right;

    bool operator==(const Lane&) const = default;
  };

  /// Version 0 is the widest SIMD instruction set that the CPU supports; tests also try the others.
  explicit BandLanes(int version = 0);
  ~BandLanes();
  /// 0 on CPUs without AVX2, where IsWorthwhile is always false.
  static int GetVersionCount();

  /// True for the usual kind of band: one biquad, linked channels, no gain curve.
  static bool Fits(const BandRecord& record);
  /// False when there are so few bands or frames that the scalar path is faster.
  static bool IsWorthwhile(int bands, int frames);
  /// The depth of the pipeline, in samples.
  static constexpr int GetLag(int bands) { return Stages * bands - 1; }

  /// The bands in signal order; none may use the side-chain. The pipeline holds their states until Finish.
  void Start(std::span<const Lane> bands);
  bool IsRunning() const { return !GetBands().empty(); }
  std::span<const Lane> GetBands() const;

  /// True when the samples follow the previous ones in memory, and the records have changed at most once since as many
  /// samples as the pipeline is deep.
  bool CanContinue(const float* left, const float* right, int frames) const;
  /// Changes of a record since the last call take effect at the first of these samples.
  void Continue(float* left, float* right, int frames);
  /// Drains the pipeline into the buffers and writes the states back. Does nothing when it isn't running.
  void Finish();

  struct Levels {
    float lowest, highest;
  };
  /// Watches the level that this band's follower gives, whenever the band is among those that run; null for none.
  void Watch(const BandRecord* record);
  /// The watched levels since the last call. Nothing when the band hasn't run here.
  std::optional<Levels> TakeLevels();

 private:
  struct Pipeline;
  std::unique_ptr<Pipeline> pipeline;
};
