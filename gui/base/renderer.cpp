#include "gui/base/renderer.h"

#include "gfx/drawer.h"
#include "gui/base/control.h"

namespace {

/// Paints the subtree, as far as it touches `area` of the window, into a bitmap whose corner lies at `corner`.
void PaintTree(ZControl& control, const ZRect& area, ZBitmap& target, ZPoint corner) {
  const ZRect clip = area.Intersect(control.VisibleRect.Moved(control.AbsPos.x, control.AbsPos.y));
  if (!control.IsVisible() || clip.IsEmpty()) return;
  if (control.GetControlType() != ZControlType::Empty) {
    try {
      ZDrawer drawer = control.CreateDrawer(target).At(control.AbsPos - corner, control.GetSize());
      target.SetClipRect(clip.Moved(-corner.x, -corner.y));
      control.PaintBackground(drawer);
      target.SetClipRect(clip.Moved(-corner.x, -corner.y));
      if (!control.IsCollapsed()) control.Paint(drawer);
    } catch (...) {
      // An error box would cover the control, and closing it would paint the control again.
    }
  }
  for (size_t i = 0; i < control.Children.size(); i++) PaintTree(*control.Children[i], clip, target, corner);
}

void PaintArea(ZControl& window, const ZRect& area, ZBitmap& target, ZPoint corner) {
  // Backgrounds may be translucent, and must not add up from one paint to the next.
  target.SetClipRect(target.GetBounds());
  ZDrawer(target).FillRectangle(area.Moved(-corner.x, -corner.y), ZColor(0, 0, 0), ZColorOp::Copy);
  PaintTree(window, area, target, corner);
  target.SetClipRect(target.GetBounds());
}

void TellPainted(ZControl& control) {
  if (!control.IsVisible()) return;
  for (size_t i = 0; i < control.Children.size(); i++) TellPainted(*control.Children[i]);
  if (control.PaintedCallback.HasHandlers()) control.PaintedCallback.Fire(&control);
}

/// That of the window which was hidden last, for the next one of its size: memory that the system has to provide anew
/// can take longer than painting. GUI thread.
ZBitmap spareBitmap;

}  // namespace

ZRenderer::~ZRenderer() {
  if (!bitmap.IsEmpty()) spareBitmap = std::move(bitmap);
}

ZRect ZRenderer::Union(const ZRect& a, const ZRect& b) {
  if (a.IsEmpty() || b.IsEmpty()) return a.IsEmpty() ? b : a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

bool ZRenderer::InvalidateRect(const ZRect& area) {
  constexpr size_t MostAreas = 32;
  if (area.IsEmpty()) return false;
  if (std::ranges::any_of(pending, [&](const ZRect& other) { return other.Intersect(area) == area; })) return false;

  // Areas that overlap become one, so that no pixel is painted twice.
  ZRect merged = area;
  for (size_t i = 0; i < pending.size();) {
    if (pending.size() < MostAreas && pending[i].Intersect(merged).IsEmpty()) {
      i++;
      continue;
    }
    merged = Union(merged, pending[i]);
    pending.erase(pending.begin() + static_cast<ptrdiff_t>(i));
    i = 0;
  }
  pending.push_back(merged);
  return true;
}

std::vector<ZRect> ZRenderer::Paint() {
  if (painting || !window.TopLevel.IsPrepared()) return {};
  const bool resized = bitmap.GetSize() != window.GetSize();
  if (resized && spareBitmap.GetSize() == window.GetSize()) bitmap = std::exchange(spareBitmap, {});
  bitmap.Create(window.GetSize());
  std::vector<ZRect> areas = std::exchange(pending, {});
  if (resized || window.TopLevel.FullRepaint) areas = {bitmap.GetBounds()};
  for (ZRect& area : areas) area = area.Intersect(bitmap.GetBounds());
  std::erase_if(areas, [](const ZRect& area) { return area.IsEmpty(); });

  painting = true;
  for (const ZRect& area : areas) PaintArea(window, area, bitmap, {});
  painting = false;
  if (!areas.empty()) TellPainted(window);
  return areas;
}

void ZRenderer::ReleaseWindowBitmap() {
  if (painting) return;
  if (!bitmap.IsEmpty()) spareBitmap = std::move(bitmap);
  pending.clear();
}

ZBitmap ZRenderer::Capture(ZControl& control) {
  const ZPoint corner = control.AbsPos, size = control.GetSize();
  ZBitmap image(size.x, size.y);
  PaintArea(*control.Window, image.GetBounds().Moved(corner.x, corner.y), image, corner);
  for (ZColor& pixel : image.GetPixels()) pixel.alpha = 255;
  return image;
}
