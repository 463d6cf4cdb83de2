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
  /// One tick. `mayFade` is false while the band still fades; what needs a fade then waits.
  Step Advance(const BandSettings& wanted, bool mayFade, const GlideTicks& ticks, BandSettings& now);
  bool IsResting() const { return isResting && news == BandChange::None; }

 private:
  static constexpr int Count = 10;

  bool Accept(const BandSettings& wanted, bool mayFade, BandSettings& now, Step& step);

  std::array<Glide, Count> glides;
  BandSettings aim;
  BandChange news = BandChange::None;  // what `wanted` has that `aim` has not
  bool isResting = true;
};
