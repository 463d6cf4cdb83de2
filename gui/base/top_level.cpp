// The life of a window: set-up, showing, hiding, dialogs and their owners.

#include "gui/base/top_level.h"

#include "core/base/exception.h"
#include "gfx/alpha_mask.h"
#include "gui/base/control.h"
#include "gui/base/loop_stack.h"
#include "gui/base/renderer.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/message_box.h"

namespace {

/// Closing or hiding one window may delete the others.
std::vector<ZControlRef<>> CopyOf(const std::vector<ZControl*>& windows) {
  // Each raw pointer becomes a ZControlRef, which callers test before use. The copy also keeps
  // their loops valid when SetOwner or TearDown erases entries from the real list.
  return {windows.begin(), windows.end()};
}

/// For a window that has just been hidden. Another one that the user has clicked meanwhile stays active. A click into
/// the host leaves the keyboard there, and also closes an owner that closes when the user turns away.
void ActivateOwner(const ZTopLevel& hidden) {
  ZControl* const owner = hidden.GetOwner();
  if (!owner || !owner->TopLevel.IsShown() || !owner->IsVisible() || WindowSystem().GetForegroundControl()) return;
  if (!WindowSystem().IsUserElsewhere())
    owner->TopLevel.ActivateWindow();
  else if (hidden.CloseOnDeactivate)
    owner->DispatchInput({.Type = ZSystemEvent::WindowFocus, .Activated = false});
}

}  // namespace

ZTopLevel::ZTopLevel(ZControl& root) : CloseOnDeactivate(CloseOnDeactivateDefault), root(root) {}

ZTopLevel::~ZTopLevel() = default;

void ZTopLevel::TearDown() {
  prepared = false;
  // SetOwner(nullptr) erases the entry from this list, so the front advances and the loop ends. It
  // comes before the close so that ActivateOwner finds no owner and does not activate the window
  // being torn down.
  while (!ownedWindows.empty()) {
    ZTopLevel& owned = ownedWindows.front()->TopLevel;
    owned.SetOwner(nullptr);
    owned.CloseWithOwnedWindows();
  }
  if (owner) std::erase(owner->TopLevel.ownedWindows, &root);
  if (Native) WindowSystem().DestroyWindow(root);
  Native.reset();
}

void ZTopLevel::InitializeWindow(ZControl* newOwner, const ZString& title, bool application, ZPoint pos, ZPoint size) {
  // With a null owner SetOwner below returns early, so this is then the one call that reaches
  // InheritStyle.
  root.InheritStyle(newOwner);
  Movable = ResizableX = ResizableY = true;
  root.TabStop = dialog = false;
  using enum ZControlType;
  ZControlType& type = root.controlType;
  // Only the plain types turn into a window. A root of another type, such as the list of a menu,
  // keeps its own.
  if (type == Empty || type == NoBackground || type == Control) type = ZControlType::Window;
  if (root.captionType == ZCaptionType::None) root.captionType = ZCaptionType::Large;
  root.caption = title;
  root.Pos = pos;
  // The default size {} comes out as 1 by 1 pixel, so the window is not created with an empty
  // area.
  root.Size = {std::max(root.ScaleX(size.x), 1), std::max(root.ScaleY(size.y), 1)};
  Renderer = std::make_unique<ZRenderer>(root);
  WindowSystem().CreateWindow(root, application);
  // SetOwner tells the window system about the owner only when Native exists, so it has to follow
  // CreateWindow.
  SetOwner(newOwner);
  root.RegisterDefaultButton();  // for frame drags
}

void ZTopLevel::SetOwner(ZControl* newOwner) {
  if (newOwner) newOwner = newOwner->Window;
  if (newOwner == owner) return;
  // A refused owner leaves the present one in place and reports nothing. In a circle the climb in
  // GetBlockingDialog might not end.
  if (IsAbove(newOwner, root)) return;  // owners form no circle
  if (owner) std::erase(owner->TopLevel.ownedWindows, &root);
  owner = newOwner;
  if (owner) owner->TopLevel.ownedWindows.push_back(&root);
  root.InheritStyle(owner);
  if (Native) WindowSystem().SetOwner(root);
}

void ZTopLevel::AttachToNativeParent(uintptr_t parent) {
  embedded = parent != 0;
  WindowSystem().AttachToNativeParent(root, parent);
}

void ZTopLevel::PrepareForDisplay() {
  prepared = false;
  // The flag is touched only while AutoSaveState is on, so a window that turns it on later still
  // has its file read at the next display.
  if (AutoSaveState && !std::exchange(stateFileRead, true)) ReadStateFile();
  if (root.collapsed) root.CollapsedSize = root.GetStyle().GetCollapsedSize(root);
  if (!std::exchange(SizesAdapted, true)) root.ExpandAdaptSizes();
  if (root.AutoDetectMinimalSize && !MinimalSizeComputed) {
    root.ApplyDefaultSizes();
    root.ComputeMinimalSize();
    MinimalSizeComputed = true;
    const uint8_t expands = root.GetExpandFlags();
    ResizableX = expands & ZExpand::X;
    ResizableY = expands & ZExpand::Y;
  }
  prepared = true;
  root.Reposition();
  // HideSilently clears `placed`, so each new showing places the window again, while a repeated
  // call during one showing leaves it where it is.
  if (MoveToScreenCenter && !std::exchange(placed, true)) PlaceOnScreen();
  if (ZAlphaMask shape; !WindowShape) {
    root.GetStyle().GetWindowShape(root, shape);
    if (!shape.IsEmpty()) WindowSystem().SetWindowShape(root, shape);
  }
  root.Invalidate();
  root.RefreshCursor();
}

void ZTopLevel::ShowWindow() {
  // Whoever opens a window by a key goes on with keys. An editor is opened by its host.
  if (!std::exchange(shown, true)) SetWorksByKeyboard(!embedded && WindowSystem().WasLastInputKey());
  root.visible = true;
  PrepareForDisplay();
  if (!embedded) WindowSystem().SetWindowRect(root, root.GetRectInParent());
  if (!focusedControl) root.CanTakeFocus() ? root.SetFocus() : root.PassFocus();
  WindowSystem().Show(root);
  // Windows that went down through SaveWindowState of this one still have `shown` set, and come
  // back here. Those closed or hidden by HideWindow have lost it and stay away.
  for (const auto& owned : CopyOf(ownedWindows))
    if (owned && owned->TopLevel.shown) owned->TopLevel.ShowWindow();
}

void ZTopLevel::HideWindow() {
  const ZControlRef<> self = &root;
  for (const auto& owned : CopyOf(ownedWindows)) {
    if (!owned) continue;
    // A modal loop must not run on for a window that nobody can see.
    if (owned->TopLevel.dialog && !owned->TopLevel.modeless)
      owned->TopLevel.CloseWithOwnedWindows();
    else
      owned->TopLevel.HideWindow();
  }
  // Closing the owned windows may have deleted this one or hidden it already.
  if (!self || !root.visible || !shown) return;
  // This must precede HideSilently, which clears `dialog`. The HideSilently that ShowModal calls
  // after its loop then finds the window hidden and does no second round.
  if (dialog && !modeless) WindowSystem().EndModal(root, ZResult::Cancel);
  HideSilently();
  ActivateOwner(*this);
  if (self) root.OnHide();
}

void ZTopLevel::HideSilently() {
  // SaveWindowState does nothing once `shown` is false, so the flag is cleared after it.
  SaveWindowState();
  shown = placed = false;
}

void ZTopLevel::SaveWindowState() {
  dialog = false;
  if (!root.visible || !shown) return;
  // With SaveStateOnAcceptOnly, a dialog closed with Cancel writes nothing, while Ok writes, and
  // so does None, the value of a window that has no result.
  if (AutoSaveState && (!SaveStateOnAcceptOnly || ModalResult == ZResult::None || ModalResult == ZResult::Ok))
    WriteStateFile();
  for (const auto& owned : CopyOf(ownedWindows)) {
    if (!owned) continue;
    if (owned->TopLevel.dialog && !owned->TopLevel.modeless) WindowSystem().EndModal(*owned, ZResult::Cancel);
    // The owned window becomes invisible but keeps `shown`, by which ShowWindow of the owner
    // recognises it later.
    owned->TopLevel.SaveWindowState();
  }
  root.CancelMouse();
  root.ReleaseMouseCapture();
  root.visible = active = false;
  WindowSystem().Hide(root);
  if (!PluginEditor) Renderer->ReleaseWindowBitmap();  // an editor is deleted soon, and its host waits
  root.NotifyHidden();
}

void ZTopLevel::ShowAsDialog(ZControl* newOwner, bool isModeless) {
  root.OnOpening(newOwner);
  SetOwner(newOwner);
  dialog = true;
  modeless = isModeless;
  ModalResult = ZResult::None;
  // Switched off so that a change of activation during the opening does not close the dialog. Both
  // the normal path and the catch block put it back.
  const bool closeOnDeactivate = std::exchange(CloseOnDeactivate, false);
  try {
    ShowWindow();
  } catch (...) {
    // A dialog that never appeared must not block its owner.
    dialog = shown = root.visible = false;
    CloseOnDeactivate = closeOnDeactivate;
    WindowSystem().Hide(root);
    throw;
  }
  ActivateWindow();
  CloseOnDeactivate = closeOnDeactivate;
}

int ZTopLevel::ShowModal(ZControl* newOwner) {
  const ZControlRef<> self = &root;
  ShowAsDialog(newOwner, false);
  WindowSystem().RunModalLoop(root);
  // The window may have been deleted by an event in the loop. No member may be touched then, not
  // even ModalResult.
  if (!self) return ZResult::Cancel;
  HideSilently();
  // A modal owner with a result has been told to end, and waits for this loop to return.
  if (owner && owner->visible && (!owner->TopLevel.dialog || owner->TopLevel.modeless))
    owner->TopLevel.ModalResult = ZResult::None;
  ActivateOwner(*this);
  return ModalResult;
}

void ZTopLevel::ShowModeless(ZControl* newOwner) {
  ShowAsDialog(newOwner, true);
}

void ZTopLevel::ShowModelessAndUpdate() {
  ShowModeless(owner);
  root.UpdateWindow();
}

void ZTopLevel::ShowUntilResult(ZControl* newOwner) {
  ShowModeless(newOwner);
  // From here on Close takes the EndModal branch, as for ShowModal, and no longer hides the window
  // itself.
  modeless = false;
}

void ZTopLevel::Close(int result) {
  if (dialog && !modeless) return WindowSystem().EndModal(root, result);
  // Set before HideWindow, because SaveWindowState reads the result to decide about the state
  // file. A window that is no dialog drops `result`.
  if (dialog) ModalResult = result;
  HideWindow();
}

void ZTopLevel::CloseWithOwnedWindows() {
  const ZControlRef<> self = &root;
  // Only a dialog still open without a result has edits to take back. One that has already ended
  // with Ok keeps them.
  if (dialog && shown && ModalResult == ZResult::None) TakeEditsBack();
  if (self) CancelAll();
}

void ZTopLevel::CloseIfAllowed() {
  const ZControlRef<> self = &root;
  if (root.QueryClose() && self) CancelAll();
}

// Runs QueryClose for what it does and ignores its answer. With ConfirmClose off, ZControl's own
// version returns true without a question.
void ZTopLevel::TakeEditsBack() {
  const ZControlRef<> self = &root;
  const bool asks = std::exchange(ConfirmClose, false);
  try {
    root.QueryClose();
  } catch (...) {  // the window closes all the same
  }
  if (self) ConfirmClose = asks;
}

void ZTopLevel::CancelAll() {
  const ZControlRef<> self = &root;
  // The windows above go first, each with its own owned windows, so the closing runs from the top
  // of the stack down to this one.
  for (const auto& owned : CopyOf(ownedWindows))
    if (owned) owned->TopLevel.CloseWithOwnedWindows();
  if (self) Close(ZResult::Cancel);
}

bool ZControl::QueryClose() {
  return !TopLevel.ConfirmClose ||
         ZMessageDialogWindow::ShowQuestion(Translate("Are you sure you want to close the application?"), this);
}

void ZTopLevel::ActivateWindow() {
  ZControl* const blocking = GetBlockingDialog();
  ZControl& window = blocking ? *blocking : root;
  if (window.TopLevel.Native) WindowSystem().Activate(window);
}

void ZTopLevel::SetWorksByKeyboard(bool value) {
  // The focus is drawn only while the user works by keyboard, so a change of the flag needs a
  // repaint of the focused control.
  if (std::exchange(worksByKeyboard, value) != value && focusedControl) focusedControl->Invalidate();
}

bool ZTopLevel::TakesHostKey(uint8_t keys) const {
  return worksByKeyboard && !(keys & (ZKeys::Ctrl | ZKeys::Alt));
}

ZControl* ZTopLevel::FindShownDialog() const {
  // Dialogs owned directly win over those owned by other owned windows, which the second loop
  // searches in depth.
  for (ZControl* owned : ownedWindows)
    if (owned->TopLevel.dialog && owned->IsShowing()) return owned;
  for (const ZControl* owned : ownedWindows)
    if (ZControl* found = owned->TopLevel.FindShownDialog()) return found;
  return nullptr;
}

ZControl* ZTopLevel::FindInnermostShownDialog() const {
  ZControl* innermost = nullptr;
  for (ZControl* next = FindShownDialog(); next; next = next->TopLevel.FindShownDialog()) innermost = next;
  return innermost;
}

ZControl* ZTopLevel::GetBlockingDialog() const {
  // Climbs to the nearest dialog, this window included, or else to the topmost owner, and searches
  // from there. Say a main window owns a dialog and a plain tool window, and the dialog owns a
  // question. From the main window, the tool window or the dialog the answer is the question; from
  // the question itself it is null.
  const ZTopLevel* window = this;
  while (!window->dialog && window->owner) window = &window->owner->TopLevel;
  return window->FindInnermostShownDialog();
}

bool ZTopLevel::IsWindowVisible() const {
  return Native && WindowSystem().IsVisible(root);
}
