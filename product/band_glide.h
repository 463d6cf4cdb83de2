#pragma once

#include "product/band_record.h"
#include "product/glide.h"

/// Leads the settings of one band to those that are wanted, so that only the movement is heard. Numbers glide; what
/// can't glide, such as the type or a far jump of the frequency, needs a crossfade. A band with gain comes and goes by
/// its gain.
class BandGlide {
 public:
  struct Step {
    BandChange change = BandChange::None;
    bool jumps = false;  // the filter is another one, which must be faded in
  };

  /// Something else is wanted: the next ticks look at it.
  void Follow(BandChange change) { news = std::max(news, change); }
  /// Takes all at once: nothing is heard yet.
  void Jump(const BandSettings& wanted, BandSettings& now);
  /// Takes another filter that fades in. Low ones begin without gain, and glide on.
  void Begin(const BandSettings& wanted, BandSettings& now);
  /// One tick. `mayFade` is false while the band still fades; what needs a fade then waits.
  Step Advance(const BandSettings& wanted, bool mayFade, const GlideTicks& ticks, BandSettings& now);
  /// False when a band gets from one to the other within some milliseconds by gliding.
  static bool NeedsFade(const BandSettings& from, const BandSettings& to);
  bool IsResting() const { return moving == 0 && news == BandChange::None; }

 private:
  static constexpr int Count = 10;

  bool Accept(const BandSettings& wanted, bool mayFade, BandSettings& now, Step& step);

  /// From one filter that is heard to another that is like it. Returns what changes at once.
  BandChange GlideTo(const BandSettings& wanted, BandSettings& now);
  /// Takes over all that doesn't glide.
  void TakeForm(const BandSettings& wanted, BandSettings& now);
  /// The numbers will glide to those of `aim`.
  void Aim(const BandSettings& aim, const BandSettings& now);

  std::array<Glide, Count> glides;
  std::array<double, Count> aims{};
  unsigned moving = 0;                 // a bit for each number
  BandChange news = BandChange::None;  // what is wanted and not yet accepted
  bool hasForm = false;                // what doesn't glide stands as it was last wanted
};
