// Where a control stands. Placement runs from the top down: each control computes its own rectangles, has its layouts
// give the children their Pos and Size, and clips itself against its parent.

#include "gui/base/caption_button.h"
#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/layouts/layout.h"

namespace {

struct Extent {
  int start, length;
};

/// Along one axis of a cell from `first` to `last`. `alignment`: 1 at the start, 2 at the end, else centered.
Extent PlaceInCell(int first, int last, int length, int border, bool fill, int alignment) {
  if (fill) return {first + border, last - first + 1 - 2 * border};
  if (alignment & 1) return {first + border, length};
  if (alignment & 2) return {last - border - length, length};
  return {first + (last - first - length + 1) / 2, length};
}

}  // namespace

ZPoint ZControl::GetSize() const {
  if (!collapsed) return Size;
  return {CollapsedSize.x ? CollapsedSize.x : Size.x, CollapsedSize.y ? CollapsedSize.y : Size.y};
}

ZPoint ZControl::GetOriginInParent() const {
  if (!Parent || Overlay) return Pos;
  if (PlacedByParent) return NoScrollOffset ? Pos : Pos + ScrollOffset;
  return Pos + ScrollOffset + ZPoint{Parent->ClientRect.left, Parent->ClientRect.top};
}

ZRect ZControl::GetRectInParent() const {
  return ZRect::FromSize(GetOriginInParent(), GetSize());
}

ZPoint ZControl::GetScreenPosition() const {
  if (!TopLevel.Native) return Window->Pos + AbsPos;
  const ZRect window = WindowSystem().GetWindowRect(*Window);
  return ZPoint{window.left, window.top} + AbsPos;
}

ZRect ZControl::GetWorkArea() const {
  // A window that is still being sized will open on its owner's monitor or, without an owner, on the pointer's.
  if (!TopLevel.IsWindowVisible()) return TopLevel.GetHomeArea();
  const ZPoint corner = GetScreenPosition(), size = GetSize();
  return WindowSystem().GetWorkArea(corner + ZPoint{(size.x - 1) / 2, (size.y - 1) / 2});
}

bool ZControl::StyleHitTest(ZPoint point) const {
  return GetStyle().HitTest(*this, ToControl(point));
}

ZControl* ZControl::FindChildAt(ZPoint point) const {
  for (ZControl* child : Children)
    if (child->visible && child->StyleHitTest(point)) return child;
  return nullptr;
}

ZControl* ZControl::FindDeepestChildAt(ZPoint point) {
  ZControl* child = FindChildAt(point);
  return child ? child->FindDeepestChildAt(point) : this;
}

void ZControl::MoveLastLayoutTo(int index) {
  if (Layouts.empty()) return;
  const auto place = Layouts.begin() + std::clamp<ptrdiff_t>(index, 0, std::ssize(Layouts) - 1);
  std::rotate(place, Layouts.end() - 1, Layouts.end());
}

void ZControl::ClearLayouts() {
  Layouts.clear();
}

void ZControl::SetClientControl(ZControl* child) {
  ClientControl = child;
  if (child) child->PlacedByParent = true;
}

void ZControl::SetSize(ZPoint size) {
  if (size == Size) return;
  if (!collapsed) Size = {std::max(size.x, MinSize.x), std::max(size.y, MinSize.y)};
  UpdateLayout();
}

void ZControl::Resize(ZPoint size) {
  if (size == Size) return;
  const ZPoint oldSize = std::exchange(Size, size);
  if (!Parent) {
    UpdateLayout();
    return ResizeNativeWindow(oldSize);
  }
  if (PlacedByParent) return Parent->UpdateLayout();
  Invalidate();  // the area that it leaves
  UpdateLayout();
}

void ZControl::ResizeNativeWindow(ZPoint oldSize) {
  if (!TopLevel.Native) return;
  SetSize({std::max(Size.x, MinSize.x), std::max(Size.y, MinSize.y)});
  WindowSystem().SetWindowRect(*this, GetRectInParent());
  OnSizeChanged(oldSize, GetSize());
}

void ZControl::UpdateLayout() {
  if (!TopLevel.IsPrepared()) return;
  if (!Parent) return TopLevel.PrepareForDisplay();
  if (!visible) return;
  Invalidate();
  Reposition();
  Invalidate();
}

void ZControl::Reposition() {
  if (!TopLevel.IsPrepared()) return;
  UpdatePlacement();
  for (size_t i = 0; i < Children.size(); i++)  // placing a child may add others
    if (Children[i]->visible) Children[i]->Reposition();
  Positioned = true;
}

void ZControl::UpdatePlacement() {
  if (captionType != ZCaptionType::None && (helpFlags & ZCaptionFlags::Help) && !UseParentHelp) UpdateHelpButton();
  GetStyle().PrepareControl(*this);
  Placed = true;
  ArrangeClientArea();

  const ZRect rect = GetRectInParent();
  ZRect clip = rect;
  if (Parent) {
    clip = clip.Intersect(Parent->VisibleRect);
    if (!Overlay) clip = clip.Intersect(PlacedByParent ? Parent->LayoutRect : Parent->ClientRect);
  }
  VisibleRect = clip.Moved(-rect.left, -rect.top);
}

void ZControl::UpdateHelpButton() {
  if (!Help.IsEmpty() || HasHelp()) return;
  if (!NoOwnHelp) {
    for (const auto& button : CaptionButtons)
      if (!button->Help.IsEmpty()) return;
    for (const ZControl* child : Children)
      if (child->visible && (!child->Help.IsEmpty() || child->NoOwnHelp)) return;
  }
  helpFlags &= ~ZCaptionFlags::Help;
}

void ZControl::UpdateStyleRects() {
  const ZControlRects rects = GetStyle().UpdateControlRects(*this);
  BorderRect = rects.border;
  ClientRect = rects.client;
  AdjustRects(BorderRect, ClientRect);
  LayoutRect = ClientRect;
}

void ZControl::UpdateAbsolutePosition() {
  AbsPos = Parent ? Parent->AbsPos + GetOriginInParent() : ZPoint();
}

void ZControl::ArrangeClientArea() {
  UpdateStyleRects();
  UpdateAbsolutePosition();
  for (ZControl* child : Children)
    if (child->collapsed) child->CollapsedSize = GetStyle().GetCollapsedSize(*child);
  ZRect rest = ClientRect;
  for (const auto& layout : Layouts) rest = layout->Arrange(rest);
  ClientRect = rest;
  BorderRect = BorderRect.Intersect(ClientRect);
  if (ClientControl) ClientControl->PlaceInRect(ClientRect);
}

void ZControl::PlaceInRect(const ZRect& cell) {
  const ZPoint size = GetSize();
  const int alignment = static_cast<int>(LayoutPlacement);
  const Extent x = PlaceInCell(cell.left, cell.right, size.x, LayoutBorder.x, LayoutRatio.x || Plastic, alignment);
  const Extent y = PlaceInCell(cell.top, cell.bottom, size.y, LayoutBorder.y, LayoutRatio.y || Plastic, alignment >> 2);
  Pos = {x.start, y.start};
  Size.x = x.length;
  if (!collapsed) Size.y = y.length;
  UpdateAbsolutePosition();
}
