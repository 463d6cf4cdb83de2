#pragma once

#include "dsp/generator/signal_shapes.h"
#include "gfx/bitmap.h"
#include "gui/dialogs/menu.h"

/// The signal generator's built-in shapes with a picture of each, and two rows for presets. The Result is the index of
/// a shape or one of the commands.
class ZSignalTypeMenu : public ZMenu {
 public:
  enum Command { Presets = 100, Randomize = 101 };

  /// The pictures take the colour and scale of the owner's style.
  explicit ZSignalTypeMenu(ZControl& owner);

 private:
  std::array<ZBitmap, SignalShapeCount> icons;
};
