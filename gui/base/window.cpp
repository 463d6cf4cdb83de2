// The life of a window: set-up, showing, hiding, dialogs and their owners.

#include "gui/base/window.h"

#include "core/base/exception.h"
#include "gfx/alpha_mask.h"
#include "gui/base/loop_stack.h"
#include "gui/base/renderer.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/message_box.h"

namespace {

/// Closing or hiding one window may delete the others.
std::vector<ZControlRef<>> OwnedWindowsOf(const ZControl& window) {
  // A copied list survives changes to OwnedWindows during a loop. A reference tests as null once
  // its window is gone, so callers check each one before use.
  return {window.OwnedWindows.begin(), window.OwnedWindows.end()};
}

/// For a window that has just been hidden. Another one that the user has clicked meanwhile stays active.
void ActivateOwner(const ZControl& hidden) {
  ZControl* const owner = hidden.Owner;
  if (owner && owner->Shown && owner->Visible && !WindowSystem().GetForegroundControl()) owner->ActivateWindow();
}

}  // namespace

void ZControl::InitializeWindow(ZControl* owner, const ZString& title, bool application, ZPoint pos, ZPoint size) {
  InheritStyle(owner);
  Movable = ResizableX = ResizableY = true;
  TabStop = Dialog = false;
  using enum ZControlType;
  // A type that already says more, such as that of a menu, is kept.
  if (ControlType == Empty || ControlType == NoBackground || ControlType == Control) ControlType = ZControlType::Window;
  if (CaptionType == ZCaptionType::None) CaptionType = ZCaptionType::Large;
  Caption = title;
  Pos = pos;
  // The size is scaled here, while the position is used as given. A size of 0 becomes 1.
  Size = {std::max(ScaleX(size.x), 1), std::max(ScaleY(size.y), 1)};
  Renderer = std::make_unique<ZRenderer>(*this);
  WindowSystem().CreateWindow(*this, application);
  // Comes after CreateWindow, since SetOwner tells the window system about the owner only if
  // Native is set.
  SetOwner(owner);
  RegisterDefaultButton();  // for frame drags
}

// Any control will do as the owner, since its window is taken; null detaches. If the change would
// make a circle, the old owner stays and the caller is not told.
void ZControl::SetOwner(ZControl* owner) {
  if (owner) owner = owner->Window;
  if (owner == Owner) return;
  if (IsAbove(owner, *this)) return;  // owners form no circle
  // Owner and the owner's OwnedWindows mirror each other and must change together, or the window
  // would be shown, hidden and closed along with the wrong one.
  if (Owner) std::erase(Owner->OwnedWindows, this);
  Owner = owner;
  if (Owner) Owner->OwnedWindows.push_back(this);
  InheritStyle(Owner);
  if (Native) WindowSystem().SetOwner(*this);
}

void ZControl::AttachToNativeParent(uintptr_t parent) {
  Embedded = parent != 0;
  WindowSystem().AttachToNativeParent(*this, parent);
}

// Runs at each showing, but the state file, the adapted sizes and the minimal size are dealt with
// once, each behind its own flag. Prepared stays false until the sizes are worked out.
void ZControl::PrepareForDisplay() {
  Prepared = false;
  bool restored = false;
  // StateFileRead is set only if AutoSaveState is on, so a window that turns it on later still
  // reads its file at the next showing.
  if (AutoSaveState && !std::exchange(StateFileRead, true)) {
    ReadStateFile();
    restored = StateRestored;
  }
  if (Collapsed) CollapsedSize = GetStyle().GetCollapsedSize(*this);
  if (!std::exchange(SizesAdapted, true)) ExpandAdaptSizes();
  if (AutoDetectMinimalSize && !MinimalSizeComputed) {
    ApplyDefaultSizes();
    ComputeMinimalSize();
    MinimalSizeComputed = true;
    // Replaces what InitializeWindow set: the window can be resized only in the directions in
    // which its content expands.
    const uint8_t expands = GetExpandFlags();
    ResizableX = expands & ZExpand::X;
    ResizableY = expands & ZExpand::Y;
  }
  Prepared = true;
  Reposition();
  // The exchange comes first, so a restored state uses up the request to center as well.
  if (std::exchange(MoveToScreenCenter, false) && !restored) CenterOnScreen();
  if (ZAlphaMask shape; !WindowShape) {
    GetStyle().GetWindowShape(*this, shape);
    if (!shape.IsEmpty()) WindowSystem().SetWindowShape(*this, shape);
  }
  Invalidate();
  RefreshCursor();
}

void ZControl::ShowWindow() {
  Shown = Visible = true;
  PrepareForDisplay();
  if (!Embedded) WindowSystem().SetWindowRect(*this, GetRectInParent());
  if (!FocusedControl) CanTakeFocus() ? SetFocus() : PassFocus();
  WindowSystem().Show(*this);
  // Brings back owned windows that SaveWindowState hid, as it clears Visible but leaves Shown.
  // Those hidden by HideWindow have lost Shown and stay away.
  for (const auto& owned : OwnedWindowsOf(*this))
    if (owned && owned->Shown) owned->ShowWindow();
}

void ZControl::HideWindow() {
  const ZControlRef<> self = this;
  for (const auto& owned : OwnedWindowsOf(*this)) {
    if (!owned) continue;
    // A modal loop must not run on for a window that nobody can see.
    if (owned->Dialog && !owned->Modeless)
      owned->CloseWithOwnedWindows();
    else
      owned->HideWindow();
  }
  // Closing the owned windows may have deleted this one, so self is tested before any member.
  if (!self || !Visible || !Shown) return;
  // Must precede SaveWindowState, which clears Dialog. Shown in turn is cleared after it, because
  // it returns early for a window that is not shown.
  if (Dialog && !Modeless) WindowSystem().EndModal(*this, ZResult::Cancel);
  SaveWindowState();
  Shown = false;
  ActivateOwner(*this);
  if (self) OnHide();
}

// Does more than save: it also ends the mouse capture, hides the native window and goes through
// the owned windows. Shown is left to the caller.
void ZControl::SaveWindowState() {
  Dialog = false;
  if (!Visible || !Shown) return;
  // With SaveStateOnAcceptOnly, a cancelled dialog leaves its file as it was. A result of None
  // counts as accepted.
  if (AutoSaveState && (!SaveStateOnAcceptOnly || ModalResult == ZResult::None || ModalResult == ZResult::Ok))
    WriteStateFile();
  for (const auto& owned : OwnedWindowsOf(*this)) {
    if (!owned) continue;
    if (owned->Dialog && !owned->Modeless) WindowSystem().EndModal(*owned, ZResult::Cancel);
    owned->SaveWindowState();
  }
  CancelMouse();
  ReleaseMouseCapture();
  Visible = Active = false;
  WindowSystem().Hide(*this);
  if (!PluginEditor) Renderer->ReleaseWindowBitmap();  // an editor is deleted soon, and its host waits
  NotifyHidden();
}

void ZControl::ShowAsDialog(ZControl* owner, bool modeless) {
  SetOwner(owner);
  Dialog = true;
  Modeless = modeless;
  ModalResult = ZResult::None;
  // Switched off while the window is shown and activated, so that a change of focus on the way
  // does not close it. Both ways out put it back.
  const bool closeOnDeactivate = std::exchange(CloseOnDeactivate, false);
  try {
    ShowWindow();
  } catch (...) {
    // A dialog that never appeared must not block its owner.
    Dialog = Shown = Visible = false;
    CloseOnDeactivate = closeOnDeactivate;
    WindowSystem().Hide(*this);
    throw;
  }
  ActivateWindow();
  CloseOnDeactivate = closeOnDeactivate;
}

int ZControl::ShowModal(ZControl* owner) {
  const ZControlRef<> self = this;
  ShowAsDialog(owner, false);
  WindowSystem().RunModalLoop(*this);
  // The window may have been deleted during the loop. Then no member may be touched, and the
  // caller gets Cancel.
  if (!self) return ZResult::Cancel;
  SaveWindowState();
  Shown = false;
  // A modal owner with a result has been told to end, and waits for this loop to return.
  if (Owner && Owner->Visible && (!Owner->Dialog || Owner->Modeless)) Owner->ModalResult = ZResult::None;
  ActivateOwner(*this);
  return ModalResult;
}

void ZControl::ShowModeless(ZControl* owner) {
  ShowAsDialog(owner, true);
}

void ZControl::ShowModelessAndUpdate() {
  ShowModeless(Owner);
  UpdateWindow();
}

// For a modal dialog this only ends the loop; ShowModal hides the window once RunModalLoop has
// returned. Other windows are hidden here.
void ZControl::Close(int result) {
  if (!IsWindow()) return Window->Close(result);
  if (Dialog && !Modeless) return WindowSystem().EndModal(*this, result);
  // Set before HideWindow, because SaveWindowState looks at the result to decide whether to write
  // the state file.
  if (Dialog) ModalResult = result;
  HideWindow();
}

// Works from the innermost owned windows outwards, so that an owner closes after what belongs to
// it.
void ZControl::CloseWithOwnedWindows() {
  const ZControlRef<> window = Window;
  for (const auto& owned : OwnedWindowsOf(*window))
    if (owned) owned->CloseWithOwnedWindows();
  if (window) window->Close(ZResult::Cancel);
}

void ZControl::CloseIfAllowed() {
  const ZControlRef<> window = Window;
  // The question may stay open for long, and the window may be gone when it is answered, hence the
  // second test.
  if (window->QueryClose() && window) window->CloseWithOwnedWindows();
}

bool ZControl::QueryClose() {
  return !ConfirmClose ||
         ZMessageDialogWindow::ShowQuestion(Translate("Are you sure you want to close the application?"), this);
}

// Activating a blocked window brings up the dialog that blocks it instead.
void ZControl::ActivateWindow() {
  ZControl* dialog = GetBlockingDialog();
  ZControl& window = dialog ? *dialog : *Window;
  if (window.Native) WindowSystem().Activate(window);
}

// Looks at the directly owned windows first, then below them, so a dialog of a plain tool window
// is found too.
ZControl* ZControl::FindShownDialog() const {
  for (ZControl* owned : Window->OwnedWindows)
    if (owned->Dialog && owned->IsShowing()) return owned;
  for (const ZControl* owned : Window->OwnedWindows)
    if (ZControl* dialog = owned->FindShownDialog()) return dialog;
  return nullptr;
}

ZControl* ZControl::FindInnermostShownDialog() const {
  ZControl* innermost = nullptr;
  for (ZControl* dialog = FindShownDialog(); dialog; dialog = dialog->FindShownDialog()) innermost = dialog;
  return innermost;
}

// Climbs to the nearest dialog or the topmost owner and takes the innermost dialog below. If a
// main window owns a tool window and a dialog, the tool window climbs to the main window and finds
// the dialog; the dialog itself stays put and finds null. Modeless dialogs count as well.
ZControl* ZControl::GetBlockingDialog() const {
  const ZControl* window = Window;
  while (!window->Dialog && window->Owner) window = window->Owner;
  return window->FindInnermostShownDialog();
}

bool ZControl::IsWindowVisible() const {
  return Window->Native && WindowSystem().IsVisible(*Window);
}
