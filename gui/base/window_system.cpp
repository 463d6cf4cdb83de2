/*
 * Turns what controls ask of their windows into calls on the native display and its windows.
 * CreateWindow hangs a ZWindowDescriptor on the control and lists the window; later requests find
 * the descriptor there, and DestroyWindow takes both away again. Focus, capture, timers and the
 * record of the last hidden window are kept in ZWindowSystemState, which the handling of native
 * events shares. Calls that send events can run handlers that destroy or hide the very window, so
 * the order of steps in Activate and Hide matters. Painting is mostly just requested here;
 * UpdateWindow and CaptureWindowImage do it at once.
 */
#include "gui/base/window_system.h"

#include "core/base/exception.h"
#include "core/module/module.h"
#include "gfx/alpha_mask.h"
#include "gui/base/renderer.h"
#include "gui/base/style.h"
#include "gui/base/window_procedure.h"
#include "gui/base/windows.h"

namespace {

constexpr int ShapeThreshold = 100;

ZWindowDescriptor* DescriptorOf(const ZControl& window) {
  return ZWindowDescriptor::Of(window);
}

/// The limits always admit `size`, which for a collapsed window is below its minimum.
void SetLimits(ZWindowDescriptor& descriptor, ZPoint size) {
  const ZControl& window = descriptor.window;
  // A side that can't be resized, and any side of a collapsed window, gets `now` as both limits.
  // Otherwise the range is stretched to take `now` in: limits of 200 to 800 with a size of 150
  // become 150 to 800.
  const auto range = [&](bool resizable, int least, int most, int now) {
    return resizable && !window.IsCollapsed() ? std::pair(std::min(least, now), std::max(most, now))
                                              : std::pair(now, now);
  };
  const auto x = range(window.TopLevel.ResizableX, window.MinSize.x, window.MaxSize.x, size.x);
  const auto y = range(window.TopLevel.ResizableY, window.MinSize.y, window.MaxSize.y, size.y);
  descriptor.native->SetLimits({x.first, y.first}, {x.second, y.second});
}

NativeWindow::Kind GetKind(const ZWindowDescriptor& descriptor) {
  if (descriptor.window.GetControlType() == ZControlType::Menu) return NativeWindow::Kind::Popup;
  return descriptor.application ? NativeWindow::Kind::Application : NativeWindow::Kind::Tool;
}

// Goes up the chain of owners to the nearest one that is shown, passing over hidden ones and those
// without a native window. Null when there is none.
NativeWindow* FindNativeOwner(const ZControl& window) {
  for (const ZControl* owner = window.TopLevel.GetOwner(); owner; owner = owner->TopLevel.GetOwner())
    if (const auto* descriptor = DescriptorOf(*owner); descriptor && descriptor->shown) return descriptor->native.get();
  return nullptr;
}

}  // namespace

ZWindowSystem::ZWindowSystem(ZWindows& windows, std::unique_ptr<NativeDisplay> display)
    : state(std::make_unique<ZWindowSystemState>(windows, std::move(display))) {}

// DestroyWindow takes the window off the list, which is what ends the loop. The descriptors refer
// to the state, so they have to go before it does.
ZWindowSystem::~ZWindowSystem() {
  while (!state->windows.Windows.empty()) DestroyWindow(*state->windows.Windows.back());
}

NativeDisplay& ZWindowSystem::GetDisplay() {
  return *state->display;
}

bool ZWindowSystem::KeepDisplayOpen() {
  if (GetDisplay().IsOpen()) return true;
  // The old display's remaining events are delivered before it is replaced. If Reopen fails, the
  // ended display stays in use, and the next call tries again.
  while (GetDisplay().DispatchOne()) {  // tells the windows
  }
  std::unique_ptr<NativeDisplay> opened = GetDisplay().Reopen();
  if (!opened) return false;
  state->Use(std::move(opened));
  // Pointers belong to the display that they were made for.
  for (int cursor = 0; cursor < NamesOf(ZStdCursor()).Count(); cursor++)
    state->windows.DefaultStyle->GetCursor(static_cast<ZStdCursor>(cursor))->native.reset();
  return true;
}

void ZWindowSystem::SetInputHandling(bool mouse, bool keyboard) {
  state->mouseInput = mouse;
  state->keyboardInput = keyboard;
}

void ZWindowSystem::CreateWindow(ZControl& window, bool application) {
  // A second call for the same control thus replaces its descriptor and doesn't list the window
  // twice.
  DestroyWindow(window);
  window.TopLevel.Native = std::make_unique<ZWindowDescriptor>(*state, window, application);
  state->windows.Windows.push_back(&window);
  SetTitle(window);
}

void ZWindowSystem::DestroyWindow(ZControl& window) {
  // The records of focus and capture let go of the window first, while its descriptor still
  // exists.
  state->Forget(window);
  std::erase(state->windows.Windows, &window);
  window.TopLevel.Native.reset();
}

void ZWindowSystem::SetOwner(ZControl& window) {
  if (auto* descriptor = DescriptorOf(window)) descriptor->native->SetOwner(FindNativeOwner(window));
}

void ZWindowSystem::AttachToNativeParent(ZControl& window, uintptr_t parent) {
  if (auto* descriptor = DescriptorOf(window)) descriptor->native->SetParent(parent);
}

uintptr_t ZWindowSystem::GetNativeHandle(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  return descriptor ? descriptor->native->GetHandle() : 0;
}

void ZWindowSystem::SetTitle(ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor) return;
  // The desktop lists windows by their titles, also those without a title bar.
  const bool isListed = !window.TopLevel.PluginEditor && window.GetControlType() != ZControlType::Menu;
  // An untitled window goes by the product's name, except for menus and plug-in editors, whose
  // title stays empty.
  const ZString title = isListed && window.GetCaption().IsEmpty() ? ZModule::ProductName : window.GetCaption();
  descriptor->native->SetTitle(title.ToUTF8());
}

void ZWindowSystem::SetWindowRect(ZControl& window, const ZRect& rect) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor) return;
  // The limits go first: those of a window of fixed size still equal its old size, and could hold
  // the new one back.
  SetLimits(*descriptor, {rect.Width(), rect.Height()});
  descriptor->native->SetBox(ToBox(rect));
  descriptor->paintRequested = true;
}

ZRect ZWindowSystem::GetWindowRect(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  return ToRect(descriptor ? descriptor->native->GetBox()
                           : NativeBox{window.Pos.x, window.Pos.y, window.Size.x, window.Size.y});
}

void ZWindowSystem::SetWindowShape(ZControl& window, const ZAlphaMask& mask) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor) return;
  std::vector<NativeBox> runs;
  for (int y = 0; y < mask.GetHeight(); y++) {
    for (int x = 0; x < mask.GetWidth(); x++) {
      if (mask.GetRow(y)[x] < ShapeThreshold) continue;
      // Joins neighbours in a row into one box: 0, 120, 255, 40, 100 gives a run of 2 at x = 1 and
      // a run of 1 at x = 4. Without the test of y, a run that ends before x = 3 would swallow a
      // pixel at x = 3 in the next row.
      if (!runs.empty() && runs.back().y == y && runs.back().x + runs.back().width == x)
        runs.back().width++;
      else
        runs.push_back({x, y, 1, 1});
    }
  }
  descriptor->native->SetShape(runs);
}

ZRect ZWindowSystem::GetWorkArea(ZPoint point) {
  const NativePoint native{point.x, point.y};
  return ToRect(GetDisplay().GetWorkArea(&native));
}

ZRect ZWindowSystem::GetWorkArea() {
  return ToRect(GetDisplay().GetWorkArea(nullptr));
}

ZPoint ZWindowSystem::GetScreenSize() {
  const NativePoint size = GetDisplay().GetScreenSize();
  return {size.x, size.y};
}

void ZWindowSystem::Maximize(ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  // A window that is already maximized is left alone, or restoredRect would be overwritten with
  // the maximized rect.
  if (!descriptor || std::exchange(descriptor->maximized, true)) return;
  const ZRect rect = descriptor->restoredRect = GetWindowRect(window);
  // The centre decides which monitor a window across two of them goes to. The call goes through
  // TopLevel because SetWindowRect here leaves Pos and Size to its caller.
  window.TopLevel.SetWindowRect(GetWorkArea({(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}));
}

void ZWindowSystem::Restore(ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor) return;
  const bool wasMaximized = std::exchange(descriptor->maximized, false);
  if (descriptor->native->IsMinimized())
    descriptor->native->Restore();
  else if (wasMaximized && !descriptor->restoredRect.IsEmpty())
    window.TopLevel.SetWindowRect(descriptor->restoredRect);
}

void ZWindowSystem::Minimize(ZControl& window) {
  if (auto* descriptor = DescriptorOf(window)) descriptor->native->Minimize();
}

bool ZWindowSystem::IsMaximized(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  return descriptor && descriptor->maximized;
}

bool ZWindowSystem::IsMinimized(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  return descriptor && descriptor->native->IsMinimized();
}

void ZWindowSystem::Show(ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor) return;
  descriptor->shown = true;
  descriptor->shownAt = GetDisplay().Now();
  SetWindowRect(window, window.GetRectInParent());
  // Looked up again at each showing, as FindNativeOwner passes over hidden owners and one may have
  // been shown since.
  SetOwner(window);
  descriptor->UpdateFileDrops();
  descriptor->native->Show(GetKind(*descriptor), !state->userIsElsewhere);
}

void ZWindowSystem::Hide(ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  // `shown` is cleared before anything else, so a nested call from a handler returns here.
  if (!descriptor || !std::exchange(descriptor->shown, false)) return;
  if (descriptor->inModalLoop) EndModal(window, ZResult::Cancel);
  // Taken before the native window is hidden. The input number stays 0 when no input is being
  // handled, as when a timer hides the window.
  state->lastHidden = {GetWindowRect(window), state->presentInput};
  descriptor->native->Hide();
  state->windows.IgnoreMouseUntil = GetDisplay().Now() + ZWindows::IgnoreMouseMilliseconds;
  descriptor->Gone();
}

bool ZWindowSystem::IsVisible(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  return descriptor && descriptor->shown;
}

bool ZWindowSystem::CanBeSeen(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  return descriptor && descriptor->native->CanBeSeen();
}

void ZWindowSystem::Activate(ZControl& window) {
  // BreakCapture and SetActive send events, and their handlers may destroy this window or activate
  // another. So the reference is tested after each, and the focus is taken only if the window is
  // still the active one.
  const ZControlRef<> alive = &window;
  if (!IsVisible(window)) return;
  state->userIsElsewhere = false;
  state->BreakCapture();
  if (!alive) return;
  state->SetActive(&window);
  if (alive && state->active == &window) DescriptorOf(window)->native->TakeFocus();
}

ZControl* ZWindowSystem::GetForegroundControl() {
  return state->active;
}

bool ZWindowSystem::IsUserElsewhere() const {
  return state->userIsElsewhere;
}

bool ZWindowSystem::WasLastInputKey() const {
  return state->lastInputWasKey;
}

void ZWindowSystem::NoteKeyFromHost() {
  state->lastInputWasKey = true;
}

void ZWindowSystem::RequestPaint(ZControl& window) {
  if (auto* descriptor = DescriptorOf(window)) descriptor->paintRequested = true;
}

void ZWindowSystem::UpdateWindow(ZControl& window) {
  if (auto* descriptor = DescriptorOf(window); descriptor && descriptor->WantsPaint()) descriptor->PaintWindow();
}

ZBitmap ZWindowSystem::CaptureWindowImage(ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor || !window.TopLevel.Renderer) return {};
  // Unlike UpdateWindow, this paints without asking WantsPaint, which is false for a window that
  // can't be seen.
  window.Invalidate();
  descriptor->PaintWindow();
  ZBitmap image = window.TopLevel.Renderer->GetBitmap();
  for (ZColor& pixel : image.GetPixels()) pixel.alpha = 255;
  return image;
}

void ZWindowSystem::DrawDragFrame(const ZRect& rect) {
  // Four frames, each one pixel further in, make a thick border: for 10, 10, 50, 50 the innermost
  // is 13, 13, 47, 47.
  for (int i = 0; i < 4; i++)
    GetDisplay().InvertFrame(ToBox({rect.left + i, rect.top + i, rect.right - i, rect.bottom - i}));
}

void ZWindowSystem::SetTimer(ZControl& control, int milliseconds) {
  if (milliseconds <= 0) {
    state->timers.erase(&control);
    return;
  }
  // A control may end without stopping its timer. The next tick then finds `alive` null and drops
  // the entry; `key` serves only to find it and is never dereferenced.
  state->timers[&control].Every(milliseconds, [this, key = &control, alive = ZControlRef<>(&control)] {
    if (alive)
      alive->Refresh();
    else
      state->timers.erase(key);
  });
}

void ZWindowSystem::SetMouseCapture(ZControl& window, bool capture) {
  // Capturing again changes nothing, and a release by a window that doesn't have the capture can't
  // end another's drag.
  if (capture && state->captured != &window) {
    state->BreakCapture();
    state->SetCaptured(&window);
  } else if (!capture && state->captured == &window) {
    state->SetCaptured(nullptr);
  }
}

const ZControl* ZWindowSystem::GetMouseCapture() {
  return state->captured;
}

void ZWindowSystem::BreakMouseCapture() {
  state->BreakCapture();
}

void ZWindowSystem::SetCursor(ZControl& window, const ZCursor& cursor) {
  auto* descriptor = DescriptorOf(window);
  if (!descriptor) return;
  // The native cursor is made at first use and kept in the ZCursor for later calls.
  // KeepDisplayOpen clears those of the standard cursors, so they are made anew here for the new
  // display. When making one fails, `native` stays null and the next call tries again.
  if (!cursor.native) {
    const ZBitmap& image = cursor.image;
    std::shared_ptr<NativeCursor> made =
        GetDisplay().NewCursor({image.GetPixels().data(), image.GetWidth(), image.GetHeight()},
                               {cursor.hotSpot.x, cursor.hotSpot.y}, cursor.minAlpha);
    if (!made) throw ZException(Translate("Could not create system cursor."));
    cursor.native = std::move(made);
  }
  descriptor->native->SetCursor(*static_cast<NativeCursor*>(cursor.native.get()));
}

int ZWindowSystem::GetCursorOverride() {
  return state->windows.CursorOverride;
}

ZPoint ZWindowSystem::GetScreenCursorPosition() {
  const NativePoint pointer = GetDisplay().GetPointer();
  return {pointer.x, pointer.y};
}

ZPoint ZWindowSystem::GetCursorPosition(const ZControl& window) {
  auto* descriptor = DescriptorOf(window);
  // Without a native window to ask, the control's stored position stands in for the window's.
  if (!descriptor) return GetScreenCursorPosition() - window.Pos;
  const NativePoint pointer = descriptor->native->GetPointer();
  return {pointer.x, pointer.y};
}

bool ZWindowSystem::SetCursorPosition(ZControl& window, ZPoint point) {
  const ZRect rect = GetWindowRect(window);
  // For a window at 300, 200 the point 10, 5 is 310, 205 on the screen.
  return GetDisplay().MovePointer({rect.left + point.x, rect.top + point.y});
}

uint8_t ZWindowSystem::GetKeyState() {
  return GetDisplay().GetKeys();
}

void SetCursorOverride(int cursor) {
  ZWindows::Get()->CursorOverride = cursor;
  // Only the active window is refreshed at once; with none active, just the stored value changes.
  if (ZControl* window = WindowSystem().GetForegroundControl()) window->RefreshCursor();
}
