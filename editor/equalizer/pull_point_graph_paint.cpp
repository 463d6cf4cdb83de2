/*
 * Paints the markers of the bands with their width and dynamics bars, and shows the dragged values
 * as the editor's message. Paint also records which band it has lit, which the mouse handling
 * compares to decide on a repaint. Bar lengths follow the present settings, and the conditions for
 * showing bars are those used by the hit test.
 */
#include <cmath>

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "editor/equalizer/pull_point_graph.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/equalizer/equalizer_base.h"
#include "plugin/equalizer/value_q.h"

namespace {

constexpr int DisabledWeight = 154, LitDisabledWeight = 203, HandleWeight = 221;  // 256ths of the state's alpha

/// A bar from the edge of a marker outwards, with a tick across its end. `direction` is a unit vector; `amount`, 0 to
/// 1, sets the length.
void DrawHandle(ZDrawer& drawer, ZPoint center, ZPoint direction, double amount, ZColor color) {
  // ScaleX gives whole pixels, so scaling 1000 recovers the factor with three decimals.
  const double scale = drawer.ScaleX(1000) / 1000.0;
  const int radius = drawer.ScaleX(BandMarkerRadius), width = GetLineWidth(drawer), halfTick = drawer.ScaleX(3);
  // At scale 1 the bar reaches 10 pixels past the marker for amount 0, 30 for 0.5 and 50 for 1, so
  // it stays visible at zero.
  const int end = radius + RoundHalfUp((10 + 40 * std::clamp(amount, 0.0, 1.0)) * scale);
  const auto at = [&](int along, int across) {
    return center + ZPoint{direction.x * along + std::abs(direction.y) * across,
                           direction.y * along + std::abs(direction.x) * across};
  };
  drawer.FillRectangle(RectBetween(at(radius, -width / 2), at(end - width, (width - 1) / 2)), color,
                       ZColorOp::Alphablend);
  // Starts one pixel after the bar ends, as blending the same pixels twice would make them denser.
  drawer.FillRectangle(RectBetween(at(end - width + 1, -halfTick), at(end, halfTick)), color, ZColorOp::Alphablend);
}

}  // namespace

void ZPullPointGraph::Paint(ZGraphEditor& editor, ZDrawer& drawer) {
  const int opacity = static_cast<int>(drawer.GetStateAlpha());
  litBand = FindLitBand(editor);
  // Backwards, so that the lowest index lies on top, in keeping with HitTest, which takes the
  // first enabled marker.
  for (int i = GetBandCount() - 1; i >= 0; --i) {
    const BandPoint& band = GetBand(i);
    const ZPoint center = GetCenter(editor, i);
    const bool lit = i == litBand;
    // At opacity 255 a disabled marker gets 255 * 154 >> 8 = 153, or 202 when lit.
    const int alpha = band.Enabled ? opacity : opacity * (lit ? LitDisabledWeight : DisabledWeight) >> 8;
    // A marker on the very edge of the area is shown whole, but no part of a band out of view beside the area.
    const ZRect& area = editor.GetGraphArea();
    const bool inArea = area.Contains(center.x, center.y);
    {
      // The block ends this clip before the marker sets its own, wider or narrower one.
      const ZClipScope clip(drawer, inArea ? editor.GetOverlayRect() : area);
      PaintHandles(drawer, band, center, Faded(AdaptToGround(drawer, GetBandColor(i)), alpha * HandleWeight >> 8));
    }
    const ZClipScope clip(drawer, inArea ? editor.LayoutRect : area);
    DrawBandMarker(drawer, center, i, static_cast<uint8_t>(alpha), lit);
  }
  if (drag) editor.SetMessage(GetDragText(editor));
}

void ZPullPointGraph::PaintHandles(ZDrawer& drawer, const BandPoint& band, ZPoint center, ZColor color) const {
  if (HasWidthBar(band))
    for (const int side : {-1, 1}) DrawHandle(drawer, center, {side, 0}, band.Q, color);
  if (!HasDynamicsHandle(band)) return;

  constexpr double Neutral = 0.002;
  const double depth = band.DynamicsDepth / BandPoint::GainRange;  // -1 to 1
  const bool bipolar = HandleAbove && HandleBelow;
  // With one side alone, depths of -1, 0 and 1 give 0, 0.5 and 1. With both, the sign picks the
  // side, and a depth within 0.002 of zero shows both bars.
  const double amount = bipolar ? std::abs(depth) : (depth + 1) / 2;
  if (bipolar ? depth > -Neutral : HandleAbove) DrawHandle(drawer, center, {0, -1}, amount, color);
  if (bipolar ? depth < Neutral : HandleBelow) DrawHandle(drawer, center, {0, 1}, amount, color);
}

// Needs a drag in progress, which Paint checks before the call.
ZString ZPullPointGraph::GetDragText(const ZGraphEditor& editor) const {
  const BandPoint& band = GetBand(drag->band);
  if (drag->part == Part::Width) return Translate("Q\n") + FormatQTextForType(equalizer.types, band.Type, band.Q);
  if (drag->part == Part::Dynamics) return Format(Translate("Dynamic gain\n{+0.2} dB"), band.DynamicsDepth.Get());
  return PointText ? PointText(band) : editor.FormatPoint({band.Frequency, band.Gain});
}
