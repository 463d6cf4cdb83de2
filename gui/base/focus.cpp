// The keyboard focus. The Tab key visits the controls of a window depth first, in the order of their creation.

#include "gui/base/child_revealer.h"
#include "gui/base/control.h"

namespace {

void AppendTree(ZControl& control, std::vector<ZControl*>& order) {
  order.push_back(&control);
  for (ZControl* child : control.Children) AppendTree(*child, order);
}

/// The nearest other control that can take the focus; the order wraps around.
ZControl* FindFocusControl(ZControl& from, bool forward) {
  std::vector<ZControl*> order;
  AppendTree(*from.Window, order);
  if (!forward) std::ranges::reverse(order);
  // Brings `from` to the front, so that the search after it covers all others once and wraps
  // around. From C in A B C D, it tries D, A, B forward and B, A, D backward.
  std::ranges::rotate(order, std::ranges::find(order, &from));
  const auto found = std::find_if(order.begin() + 1, order.end(), [](ZControl* next) { return next->CanTakeFocus(); });
  return found == order.end() ? nullptr : *found;
}

/// A collapsed control shows only its caption.
bool IsFoldedAway(const ZControl& control) {
  // Checks every ancestor, as a collapsed one further out hides the control too. Caption elements
  // of the collapsed control stay reachable.
  for (const ZControl* child = &control; child->Parent; child = child->Parent)
    if (child->Parent->IsCollapsed() && !child->CaptionElement) return true;
  return false;
}

void MoveFocus(ZControl* next) {
  if (!next) return;
  const ZControlRef<> focused = next;
  next->SetFocus();
  // The focus handlers may have destroyed the control or moved the focus on; then there is nothing
  // to reveal.
  if (!focused || next->TopLevel.GetFocusedControl() != next) return;
  for (ZControl* outer = next->Parent; outer; outer = outer->Parent)
    if (auto* revealer = dynamic_cast<ZChildRevealer*>(outer)) revealer->Reveal(*next);
}

}  // namespace

bool ZControl::CanTakeFocus() const {
  // Before the window is shown nothing is showing yet, so that condition is waived and a control
  // can receive the focus in advance.
  return TabStop && Focusable && IsEnabledInTree() && !IsFoldedAway(*this) && (IsShowing() || !TopLevel.IsShown());
}

// True for the focused control and for each of its ancestors.
bool ZControl::HasFocus() const {
  for (const ZControl* control = TopLevel.GetFocusedControl(); control; control = control->Parent)
    if (control == this) return true;
  return false;
}

void ZControl::SetFocus() {
  const ZControlRef<> self = this;
  if (IsWindow() && !TopLevel.IsActive()) TopLevel.ActivateWindow();
  if (!self || TopLevel.GetFocusedControl() == this || !CanTakeFocus()) return;
  // The new control is entered before any event goes out, so handlers already see it as the
  // focused one.
  ZControl* old = std::exchange(TopLevel.focusedControl, this);
  // Clears the old chain from the window down before the next line builds the new one upwards.
  // Otherwise a branch that lost the focus would keep its FocusChild.
  for (ZControl* control = Window; control;) control = std::exchange(control->FocusChild, nullptr);
  for (ZControl* child = this; child->Parent; child = child->Parent) child->Parent->FocusChild = child;
  if (old) old->DispatchInput({.Type = ZSystemEvent::FocusLost});
  // The handler of FocusLost may have destroyed this control.
  if (self) DispatchInput({.Type = ZSystemEvent::FocusGained});
}

ZControl* ZControl::FindNextFocusControl() {
  return FindFocusControl(*this, true);
}

ZControl* ZControl::FindPreviousFocusControl() {
  return FindFocusControl(*this, false);
}

void ZControl::PassFocus() {
  MoveFocus(FindNextFocusControl());
}

void ZControl::PassFocusBack() {
  MoveFocus(FindPreviousFocusControl());
}
