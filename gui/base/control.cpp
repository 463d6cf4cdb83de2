/*
 * Builds and takes down the control tree. A control enters its parent's list on construction, and
 * its destructor removes it from there after deleting its own children, so every pointer the
 * parent holds to it is cleared in Forget. Deletion can set off further deletions, which is why
 * loops here work on references that expire.
 */
#include "gui/base/control.h"

#include "gui/base/caption_button.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/renderer.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/layouts/layout.h"

// ownTopLevel is declared first and so exists before TopLevel is bound to it.
ZControl::ZControl(ZControl* parent, const ZString& name)
    : ownTopLevel(parent ? nullptr : std::make_unique<ZTopLevel>(*this)),
      Name(name),
      Parent(parent),
      Window(parent ? parent->Window : this),
      TopLevel(parent ? parent->TopLevel : *ownTopLevel) {
  static int64_t unnamedControls = 0;
  // The copy in numberName lets HasOwnName tell a number from a given name.
  if (Name.IsEmpty()) Name = numberName = ZString::FromInteger(unnamedControls++);
  if (Parent) Parent->Children.push_back(this);
}

// The subclass is gone already, and with it whatever the children were bound to: nothing here may send them an event.
ZControl::~ZControl() {
  // Closes the ring around this control: of A, B, C, deleting A makes C point to B.
  if (const auto ring = GetCollapseRing(); !ring.empty() && ring.back()->CollapseNext == this)
    ring.back()->CollapseNext = CollapseNext;
  lifeToken.reset();
  DetachEvents();
  ZOpenDialogs::DeleteOf(*this);
  if (TimerRunning) SetTimer(0);
  if (IsWindow()) {
    TopLevel.TearDown();
  } else if (IsShowing()) {
    Parent->InvalidateRectangle(GetRectInParent());
  }
  // Only after IsShowing was asked above. From here on the children don't count as showing, so
  // their destructors repaint nothing.
  visible = false;
  if (OwnerLayout) OwnerLayout->OnControlDestroyed(*this);
  DeleteChildren();
  DeleteOwnedObjects();
  if (Parent) Parent->Forget(*this);
}

void ZControl::Forget(ZControl& child) {
  std::erase(Children, &child);
  std::erase(TopLevel.DefaultButtons, &child);
  if (ClientControl == &child) ClientControl = nullptr;
  if (MouseChild == &child) MouseChild = nullptr;
  if (CaptureChild == &child) ReleaseMouseCapture();
  if (TopLevel.GetFocusedControl() == &child) {
    TopLevel.focusedControl = nullptr;
    // A focused control deeper down was deleted before its ancestors and has cleared this path
    // already.
    for (ZControl* control = this; control; control = control->Parent) control->FocusChild = nullptr;
  }
}

bool ZControl::DeleteChildren(int first) {
  const ZControlRef<> focused = TopLevel.GetFocusedControl();
  const bool hadFocus = focused;
  ClientControl = nullptr;
  ClearLayouts();
  // Placed is cleared with the release, so DeleteOwnedObjects doesn't release a second time.
  if (first <= 0 && std::exchange(Placed, false)) GetStyle().ReleaseControl(*this);

  // A child's destructor may delete its siblings.
  const auto from = Children.begin() + std::clamp<ptrdiff_t>(first, 0, std::ssize(Children));
  // The copy stays valid while Children shrinks, and siblings already deleted read as null.
  // KeepOnDeleteChildren counts only when first is above 0.
  for (const ZControlRef<>& child : std::vector<ZControlRef<>>(from, Children.end()))
    if (child && (first <= 0 || !child->KeepOnDeleteChildren)) delete child.Get();
  ScrollOffset = {};
  return hadFocus && !focused;
}

void ZControl::DeleteOwnedObjects() {
  if (!CaptionButtons.empty() && std::exchange(Placed, false)) GetStyle().ReleaseControl(*this);
  CaptionButtons.clear();
  while (!ownedObjects.empty()) ownedObjects.pop_back();  // later ones may refer to earlier ones
}

ZControl* ZControl::FindControl(const ZString& name) const {
  for (ZControl* child : Children) {
    if (child->Name == name) return child;
    if (ZControl* found = child->FindControl(name)) return found;
  }
  return nullptr;
}

void ZControl::Notify() {
  OnNotify.Fire(this);
}

void ZControl::PostNotify() {
  OnNotify.Post(GlobalEventProcessor, {{nullptr, this}});
}

void ZControl::OnHide() {
  OnHidden.Fire(this);
}
