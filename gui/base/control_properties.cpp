// The setters of a control's visible state, and its access to the style.

#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"

bool ZControl::IsShowing() const {
  for (const ZControl* control = this; control; control = control->Parent)
    if (!control->Visible) return false;
  const ZPoint size = GetSize();
  return size.x > 0 && size.y > 0;
}

bool ZControl::IsEnabledInTree() const {
  for (const ZControl* control = this; control; control = control->Parent) {
    if (!control->Enabled) return false;
    if (control->Parent && !control->CaptionElement && !control->Parent->ChildrenEnabled) return false;
  }
  return true;
}

void ZControl::SetVisible(bool visible) {
  if (Visible == visible) return;
  const bool wasShowing = IsShowing();
  Visible = visible;
  if (wasShowing) NotifyHidden();
  if (LinkedControl) LinkedControl->SetVisible(visible);
  if (!Window->Prepared) return;
  if (!visible && HasFocus()) PassFocus();
  if (!Parent) return Invalidate();
  if (!Parent->IsShowing()) return;
  if (PlacedByParent) return Parent->UpdateLayout();
  if (visible) Reposition();  // hidden controls are not placed
  Parent->InvalidateRectangle(GetRectInParent());
}

void ZControl::SetEnabled(bool enabled) {
  if (Enabled == enabled) return;
  Enabled = enabled;
  if (!enabled) CancelPressesInTree();
  Invalidate();
  if (LinkedControl) LinkedControl->SetEnabled(enabled);
  if (!enabled && HasFocus()) PassFocus();
}

void ZControl::SetChildrenEnabled(bool enabled) {
  if (std::exchange(ChildrenEnabled, enabled) != enabled) UpdateLayout();
}

void SetControlsEnabled(std::span<ZControl* const> controls, bool enabled) {
  for (ZControl* control : controls) control->SetEnabled(enabled);
}

std::vector<ZControl*> ZControl::GetCollapseRing() const {
  std::vector<ZControl*> others;
  for (ZControl* next = CollapseNext; next && next != this && std::ranges::count(others, next) == 0;
       next = next->CollapseNext)
    others.push_back(next);
  return others;
}

void ZControl::SetCollapsed(bool collapsed) {
  if (Collapsed == collapsed) return;
  Collapsed = collapsed;
  OnCollapsedChanged();
  for (ZControl* other : GetCollapseRing()) other->Collapsed = collapsed;
  if (!Window->Prepared) return;
  if (ZControl* focused = Window->FocusedControl; collapsed && focused && !focused->CanTakeFocus())
    focused->PassFocus();
  DispatchInput({.Type = ZSystemEvent::CollapseChanged});
  if (Parent) return Parent->UpdateLayout();
  UpdateLayout();
  ResizeNativeWindow(GetSize());
}

void ZControl::SetControlType(ZControlType type) {
  if (std::exchange(ControlType, type) != type) Invalidate();
}

void ZControl::SetFont(ZStdFont font) {
  if (std::exchange(Font, font) != font) Invalidate();
}

void ZControl::SetCaption(const ZString& text, ZCaptionType type) {
  captionContent.reset();
  if (Caption == text && CaptionType == type) return;
  Caption = text;
  CaptionType = type;
  if (Native) WindowSystem().SetTitle(*this);
  UpdateLayout();
}

void ZControl::SetCaptionType(ZCaptionType type) {
  CaptionType = type;
  UpdateLayout();
}

ZSharedContent ZControl::GetCaptionContent() const {
  return captionContent ? *captionContent : ZSharedContent(Caption);
}

void ZControl::SetShowHelp(uint8_t flags) {
  if (std::exchange(HelpFlags, flags) != flags) UpdateLayout();
}

ZStyle& ZControl::GetStyle() const {
  return Window->Style ? *Window->Style : DefaultStyle();
}

void ZControl::SetStyle(ZStyle* style) {
  if ((style ? style : &DefaultStyle()) == &GetStyle()) return;
  Window->ReleaseStyleData();
  Window->Style = style;
  Window->ReapplyStyle();
}

void ZControl::InheritStyle(const ZControl* other) {
  if (other) SetStyle(other->Window->Style);
}

void ZControl::ReapplyStyle() {
  MinimalSizeComputed = false;
  UpdateLayout();
}

void ZControl::ReleaseStyleData() {
  if (std::exchange(Placed, false)) GetStyle().ReleaseControl(*this);
  for (ZControl* child : Children) child->ReleaseStyleData();
}

int ZControl::ScaleX(int size) const {
  return GetStyle().ScaleX(size);
}

int ZControl::ScaleY(int size) const {
  return GetStyle().ScaleY(size);
}

int ZControl::GetMetric(ZStyleMetric metric) const {
  return GetStyle().GetMetric(metric);
}

ZFont& ZControl::GetFont() const {
  return *GetStyle().GetFont(Font, this, GetDrawState());
}

ZColor ZControl::GetColor(ZStdColor color) const {
  return GetStyle().GetColor(color, this, GetDrawState());
}

uint8_t ZControl::GetDrawState() const {
  return (IsEnabledInTree() ? ZDrawState::Enabled : 0) | (Window->FocusedControl == this ? ZDrawState::Focused : 0) |
         (Hovered && ShowsPressed ? ZDrawState::Highlighted : 0) |
         (LeftPressed && ShowPressedState ? ZDrawState::Clicked : 0);
}
