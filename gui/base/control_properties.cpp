// The setters of a control's visible state, and its access to the style.

#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"

namespace {

/// Where keys go matters to whoever types a text or chooses from a list, and Enter works a dialog's default button.
bool AlwaysShowsFocus(const ZControl& control) {
  switch (control.GetControlType()) {
    case ZControlType::ListBox:
    case ZControlType::TreeControl:
    case ZControlType::Menu:
      return true;
    default:
      return control.EditsText() ||
             (control.TopLevel.IsDialog() && std::ranges::count(control.TopLevel.DefaultButtons, &control) != 0);
  }
}

}  // namespace

bool ZControl::IsShowing() const {
  for (const ZControl* control = this; control; control = control->Parent)
    if (!control->visible) return false;
  const ZPoint size = GetSize();
  return size.x > 0 && size.y > 0;
}

bool ZControl::IsEnabledInTree() const {
  for (const ZControl* control = this; control; control = control->Parent) {
    if (!control->enabled) return false;
    if (control->Parent && !control->CaptionElement && !control->Parent->childrenEnabled) return false;
  }
  return true;
}

void ZControl::SetVisible(bool value) {
  if (visible == value) return;
  const bool wasShowing = IsShowing();
  visible = value;
  if (wasShowing) NotifyHidden();
  if (LinkedControl) LinkedControl->SetVisible(value);
  if (!TopLevel.IsPrepared()) return;
  if (!value && HasFocus()) PassFocus();
  if (!Parent) return Invalidate();
  if (!Parent->IsShowing()) return;
  if (PlacedByParent) return Parent->UpdateLayout();
  if (value) Reposition();  // hidden controls are not placed
  Parent->InvalidateRectangle(GetRectInParent());
}

void ZControl::SetEnabled(bool value) {
  if (enabled == value) return;
  enabled = value;
  if (!value) CancelPressesInTree();
  Invalidate();
  if (LinkedControl) LinkedControl->SetEnabled(value);
  if (!value && HasFocus()) PassFocus();
}

void ZControl::SetChildrenEnabled(bool value) {
  if (std::exchange(childrenEnabled, value) != value) UpdateLayout();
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

void ZControl::SetCollapsed(bool value) {
  if (collapsed == value) return;
  collapsed = value;
  OnCollapsedChanged();
  for (ZControl* other : GetCollapseRing()) other->collapsed = value;
  if (!TopLevel.IsPrepared()) return;
  if (ZControl* focused = TopLevel.GetFocusedControl(); value && focused && !focused->CanTakeFocus())
    focused->PassFocus();
  DispatchInput({.Type = ZSystemEvent::CollapseChanged});
  if (Parent) return Parent->UpdateLayout();
  UpdateLayout();
  ResizeNativeWindow(GetSize());
}

void ZControl::SetControlType(ZControlType type) {
  if (std::exchange(controlType, type) != type) Invalidate();
}

void ZControl::SetFont(ZStdFont value) {
  if (std::exchange(font, value) != value) Invalidate();
}

void ZControl::SetCaption(const ZString& text, ZCaptionType type) {
  captionContent.reset();
  if (caption == text && captionType == type) return;
  caption = text;
  captionType = type;
  if (IsWindow() && TopLevel.Native) WindowSystem().SetTitle(*this);
  UpdateLayout();
}

void ZControl::SetCaptionType(ZCaptionType type) {
  captionType = type;
  UpdateLayout();
}

ZSharedContent ZControl::GetCaptionContent() const {
  return captionContent ? *captionContent : ZSharedContent(caption);
}

void ZControl::SetShowHelp(uint8_t flags) {
  if (std::exchange(helpFlags, flags) != flags) UpdateLayout();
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
  TopLevel.MinimalSizeComputed = false;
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
  return *GetStyle().GetFont(font, this, GetDrawState());
}

ZColor ZControl::GetColor(ZStdColor color) const {
  return GetStyle().GetColor(color, this, GetDrawState());
}

uint8_t ZControl::GetDrawState() const {
  const bool showsFocus =
      TopLevel.GetFocusedControl() == this && (TopLevel.WorksByKeyboard() || AlwaysShowsFocus(*this));
  return (IsEnabledInTree() ? ZDrawState::Enabled : 0) | (showsFocus ? ZDrawState::Focused : 0) |
         (Hovered && ShowsPressed ? ZDrawState::Highlighted : 0) |
         (LeftPressed && ShowPressedState ? ZDrawState::Clicked : 0);
}
