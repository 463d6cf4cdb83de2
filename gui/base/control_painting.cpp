#include "gui/base/control.h"
#include "gui/base/renderer.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"

void ZControl::InvalidateRectangle(const ZRect& rect) {
  if (!TopLevel.IsPrepared() || !TopLevel.Native || !IsShowing()) return;
  const ZRect area = rect.Intersect(VisibleRect);
  if (!area.IsEmpty() && TopLevel.Renderer->InvalidateRect(area.Moved(AbsPos.x, AbsPos.y)))
    WindowSystem().RequestPaint(*Window);
}

void InvalidateControls(std::span<ZControl* const> controls) {
  for (ZControl* control : controls) control->Actualise();
}

void ZControl::UpdateWindow() {
  if (TopLevel.IsPrepared() && TopLevel.Native) WindowSystem().UpdateWindow(*Window);
}

void ZControl::Refresh() {
  Invalidate();
  UpdateWindow();
}

void ZControl::SetTimer(int milliseconds) {
  TimerRunning = milliseconds > 0;
  WindowSystem().SetTimer(*this, milliseconds);
}

ZDrawer ZControl::CreateDrawer() const {
  static ZBitmap noPixels;
  return CreateDrawer(noPixels);
}

ZDrawer ZControl::CreateDrawer(ZBitmap& target) const {
  ZStyle& style = GetStyle();
  ZDrawer drawer(target, style, this, static_cast<int>(font), GetDrawState());
  if (TextShadow) drawer.SetTextShadowAlpha(style.GetTextShadowAlpha(*this));
  return drawer;
}

ZBitmap ZControl::CaptureImage() {
  return ZRenderer::Capture(*this);
}

void ZControl::PaintBackground(ZDrawer& drawer) {
  if (IsWindow() && TopLevel.WindowShape)
    drawer.BitBlt(TopLevel.WindowShape->GetBounds(), *TopLevel.WindowShape, {}, 255, ZColorOp::Copy);
  else
    GetStyle().PaintControl(*this, drawer);
}
