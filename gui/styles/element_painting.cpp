/*
 * Draws an element in a given drawing state. The state bits select a look and, separately, an
 * opacity; the look then paints its picture first and its fill and outline on top. Stretched
 * pictures go through a nine-patch that copies the corners and hands edges and centre to
 * DrawImagePart. Rectangles include their last pixel, which is why sizes turn into coordinates
 * with a - 1.
 */
#include "core/base/exception.h"
#include "gfx/clip_scope.h"
#include "gfx/shaded_fill.h"
#include "gfx/span_ops.h"
#include "gui/base/control.h"
#include "gui/styles/element_states.h"

namespace {

// The order of Images matters. With minimal widths 50 and 11, a target 30 wide gets the second
// picture; in the reverse order the larger one would never be reached if the heights fit. Null
// means that only fill and outline are drawn.
const ZElementImage* FindImage(const ZElementState& state, const ZRect& rect) {
  for (const ZElementImage& image : state.Images)
    if (image.Layout.MinWidth <= rect.Width() && image.Layout.MinHeight <= rect.Height()) return &image;
  return nullptr;
}

void DrawShape(ZDrawer& drawer, const ZRect& rect, const ZElementPaint& paint, uint8_t alpha, int gradient) {
  if (rect.IsEmpty()) return;
  // Round corners win over a gradient: such a shape is filled with one flat colour.
  const bool round = paint.CornerRadius >= 1;
  if (paint.FillColor.alpha != 0) {
    const ZColor fill = Faded(paint.FillColor, alpha);
    if (round)
      drawer.FillRoundRectangle(rect, paint.CornerRadius, fill, paint.Op);
    else if (gradient != 0)
      FillShaded(drawer, rect, fill, static_cast<uint8_t>(gradient), paint.Op);
    else
      drawer.FillRectangle(rect, fill, paint.Op);
  }
  if (paint.OutlineColor.alpha == 0) return;
  const ZColor outline = Faded(paint.OutlineColor, alpha);
  if (round)
    drawer.RoundRectangle(rect, paint.CornerRadius, outline, paint.Op);
  else
    drawer.Rectangle(rect, outline, paint.Op);
}

/// One axis of a nine-patch: the first corner, the middle and the last corner, each as {first, last} pixel.
std::array<std::pair<int, int>, 3> CutInThree(int first, int last, int corner) {
  // With corner 3, the pixels 0 to 9 become 0-2, 3-6 and 7-9. With corner 0 the outer ranges end
  // before they start, such as 0 to -1, and the caller skips them as empty.
  return {{{first, first + corner - 1}, {first + corner, last - corner}, {last - corner + 1, last}}};
}

}  // namespace

void DrawImagePart(ZDrawer& drawer, const ZRect& to, const ZBitmap& image, const ZRect& part, ZBitmapFill fill,
                   uint8_t alpha, ZColorOp op) {
  if (image.IsEmpty()) return;
  switch (fill) {
    case ZBitmapFill::Stretch:
      return drawer.StretchBlt(to, image, part, alpha, op);
    // The letters cross: HPattern calls StretchBltV and VPattern calls StretchBltH, so pairing
    // them by name would swap the two fills.
    case ZBitmapFill::HPattern:
      return drawer.StretchBltV(to, image, part, alpha, op);
    case ZBitmapFill::VPattern:
      return drawer.StretchBltH(to, image, part, alpha, op);
    case ZBitmapFill::Pattern:
      return drawer.PatBlt(to, image, part, alpha, op);
  }
  throw ZException("Invalid bitmap layout flags specified for processing.");
}

void DrawNinePatch(ZDrawer& drawer, const ZRect& to, const ZBitmap& image, const ZElementLayout& layout, uint8_t alpha,
                   ZColorOp op) {
  if (image.GetSize() == ZPoint{to.Width(), to.Height()}) return drawer.BitBlt(to, image, {}, alpha, op);
  const auto toColumns = CutInThree(to.left, to.right, layout.CornerX);
  const auto toRows = CutInThree(to.top, to.bottom, layout.CornerY);
  // The same corner sizes cut the picture and the target, so corner cells match pixel for pixel
  // and can be copied unscaled.
  const auto columns = CutInThree(0, image.GetWidth() - 1, layout.CornerX);
  const auto rows = CutInThree(0, image.GetHeight() - 1, layout.CornerY);
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 3; ++x) {
      const ZRect target = {toColumns[x].first, toRows[y].first, toColumns[x].second, toRows[y].second};
      const ZRect part = {columns[x].first, rows[y].first, columns[x].second, rows[y].second};
      if (target.IsEmpty()) continue;
      if (x != 1 && y != 1) {
        drawer.BitBlt(target, image, {part.left, part.top}, alpha, op);
      } else {
        // Cells of the top and bottom rows take EdgeFillH, those left and right of the centre
        // EdgeFillV.
        const ZBitmapFill fill = y != 1 ? layout.EdgeFillH : x != 1 ? layout.EdgeFillV : layout.CenterFill;
        DrawImagePart(drawer, target, image, part, fill, alpha, op);
      }
    }
  }
}

void ZElementState::Draw(ZDrawer& drawer, ZRect rect, uint8_t alpha) const {
  if (const ZElementImage* image = FindImage(*this, rect))
    DrawNinePatch(drawer, rect, image->Bitmap, image->Layout, static_cast<uint8_t>(GetWeight(Paint.Alpha, alpha)),
                  Paint.Op);
  // Only the shape is inset, as the picture has been drawn by now: an inset of 2 turns 0 to 9 into
  // 2 to 7.
  rect = {rect.left + Paint.OutlineInsetX, rect.top + Paint.OutlineInsetY, rect.right - Paint.OutlineInsetX,
          rect.bottom - Paint.OutlineInsetY};
  DrawShape(drawer, rect, Paint, alpha, Paint.Gradient);
}

void ZElementState::DrawFitted(ZDrawer& drawer, const ZRect& rect, uint8_t flags, uint8_t alpha) const {
  if (const ZElementImage* image = FindImage(*this, rect))
    drawer.AlignedBitBlt(rect, image->Bitmap, image->Bitmap.GetBounds(), flags,
                         static_cast<uint8_t>(GetWeight(Paint.Alpha, alpha)), Paint.Op);
  DrawShape(drawer, rect, Paint, alpha, 0);
}

const ZElementState& ZElementStates::Choose(uint8_t state) const {
  const bool highlighted = state & ZDrawState::Highlighted, clicked = state & ZDrawState::Clicked;
  if (!(state & ZDrawState::Enabled)) {
    if (clicked && ClickedDisabled) return *ClickedDisabled;
    return Disabled ? *Disabled : Normal;
  }
  // A missing clicked look does not end the search: the focused looks, Highlighted and Normal are
  // tried next.
  if (clicked) {
    if (highlighted && ClickedHighlighted) return *ClickedHighlighted;
    if ((state & ZDrawState::Focused) && ClickedFocused) return *ClickedFocused;
    if (Clicked) return *Clicked;
  }
  if (state & ZDrawState::Focused) {
    if (highlighted && FocusedHighlighted) return *FocusedHighlighted;
    if (Focused) return *Focused;
  }
  return highlighted && Highlighted ? *Highlighted : Normal;
}

// Indices follow the order in which the constructor fills StateAlpha. The opacity belongs to the
// state bits, not to the look that Choose falls back to: an element that is only clicked and has
// no clicked look is drawn as Normal, but with StateAlpha[4].
uint8_t ZElementStates::GetAlpha(uint8_t state) const {
  const bool highlighted = state & ZDrawState::Highlighted;
  if (!(state & ZDrawState::Enabled)) return StateAlpha[6];
  if (state & ZDrawState::Clicked) return StateAlpha[highlighted ? 5 : 4];
  if (state & ZDrawState::Focused) return StateAlpha[highlighted ? 3 : 1];
  return StateAlpha[highlighted ? 2 : 0];
}

std::optional<ZColor> ZElementStates::GetFill(uint8_t state) const {
  const ZElementState& chosen = Choose(state);
  return chosen.Images.empty() ? std::optional(chosen.Paint.FillColor) : std::nullopt;
}

void ZElementStates::Draw(ZDrawer& drawer, const ZRect& rect, uint8_t state) const {
  Choose(state).Draw(drawer, rect, GetAlpha(state));
}

void ZElementStates::DrawFitted(ZDrawer& drawer, const ZRect& rect, uint8_t flags, uint8_t state) const {
  Choose(state).DrawFitted(drawer, rect, flags, GetAlpha(state));
}

void ZElementStates::DrawTop(ZDrawer& drawer, const ZRect& rect, uint8_t state, int heightLimit) const {
  const ZElementState& chosen = Choose(state);
  // A height of 200 with a limit of 24 gives 24 rows without pictures and 200 with them; the clip
  // then cuts off what passes the rectangle.
  const int height = chosen.Images.empty() ? std::min(chosen.Paint.Height, heightLimit) : chosen.Paint.Height;
  const ZClipScope clip(drawer, rect);
  chosen.Draw(drawer, {rect.left, rect.top, rect.right, rect.top + height - 1}, GetAlpha(state));
}
