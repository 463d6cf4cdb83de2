// The body of a window that may be too large for the user's screen.
#pragma once

#include "gui/widgets/scroller.h"

/// As large as its container, without frame or bars, as long as the window then fits on the screen. Otherwise it takes
/// the room that there is, and scrolls.
class ZFittingScroller : public ZScroller {
 public:
  /// What the rest of a usual window takes.
  static constexpr ZPoint FrameAndCaption{16, 48}, FrameCaptionAndButton{16, 80};

  /// `reserved` is what the rest of the window takes, at 100 %.
  ZFittingScroller(ZControl* parent, const ZString& name, ZPoint reserved);

  /// The largest size that the screen allows.
  ZPoint GetRoom() const;

  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override;
  void UpdatePlacement() override;

 private:
  /// What a bar of each direction takes from the container.
  ZPoint GetBarSizes() const;

  const ZPoint reserved;
};
