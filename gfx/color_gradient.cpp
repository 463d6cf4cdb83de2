/*
 * Paints a dotted ground and then blends the gradient over it, one column of the target at a time.
 */
#include "gfx/color_gradient.h"

#include <algorithm>

#include "gfx/drawer.h"

void DrawGradient(ZDrawer& drawer, std::span<const ZColor> colors, const ZRect& reference, const ZRect& target) {
  drawer.FillRectangle(target, ZColor(0, 0, 0), ZColorOp::Alphablend);
  // Starting at odd coordinates ties the dots to the drawer's pixels, not to the corner of the
  // target.
  for (int y = target.top | 1; y <= target.bottom; y += 2)
    for (int x = target.left | 1; x <= target.right; x += 2) drawer.SetPixel({x, y}, ZColor(255, 255, 255));

  const int count = static_cast<int>(colors.size());
  if (count < 2 || reference.IsEmpty()) return;
  for (int x = target.left; x <= target.right; x++) {
    // With 4 colours over 100 pixels, offset 50 gives position 2, just colour 2; from offset 75 on
    // the position stays at 3.
    const double position = std::clamp(1.0 * (x - reference.left) / reference.Width() * count, 0.0, count - 1.0);
    // The last position counts as the end of the last pair, so that `index + 1` exists: 3 becomes
    // index 2 with weight 255.
    const int index = std::min(static_cast<int>(position), count - 2);
    const int weight = static_cast<int>((position - index) * 255);
    drawer.FillRectangle({x, target.top, x, target.bottom}, Mix(colors[index], colors[index + 1], weight),
                         ZColorOp::Alphablend);
  }
}
