// What makes a control a window: its owner, its native window, its life as a dialog, and its place on the screen.
//
// The root of a tree of controls owns one, and every control of the tree refers to it as TopLevel. Any control can be
// a root: a menu is a list.
//
//     window->TopLevel.InitializeWindow(&editor, "Settings");
//     window->TopLevel.ShowWindow();
//
// Everything here runs on the GUI thread.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/base/geometry.h"
#include "core/base/string.h"

class ZBitmap;
class ZControl;
class ZRenderer;
class ZXMLItem;

/// Bits for the edges of a window's frame.
namespace ZFrameEdge {
enum : uint8_t { Left = 1, Right = 2, Top = 4, Bottom = 8 };
}
/// What a dialog ends with. Window menus use 100 and above.
namespace ZResult {
enum : int { None, Ok, Cancel, Yes, No };
}

/// What the window system keeps for one window.
struct ZNativeWindow {
  virtual ~ZNativeWindow() = default;
};

class ZTopLevel {
 public:
  explicit ZTopLevel(ZControl& root);
  ~ZTopLevel();
  ZTopLevel(const ZTopLevel&) = delete;
  ZTopLevel& operator=(const ZTopLevel&) = delete;

  // Set-up and painting (top_level.cpp).

  std::unique_ptr<ZNativeWindow> Native;  // the window system's own
  std::unique_ptr<ZRenderer> Renderer;
  const ZBitmap* WindowShape = nullptr;  // painted in place of the style's background
  std::vector<ZControl*> DefaultButtons;
  bool PluginEditor = false;
  bool MinimalSizeComputed = false;
  bool SizesAdapted = true;     // clear it to have the first display run ExpandAdaptSizes
  bool KeepWindowSize = false;  // also in a direction in which nothing can grow
  bool FullRepaint = false;     // every paint covers the whole window
  bool F1Help = true;

  /// Makes the native window, hidden. `size` is given at 100 %. An application window has a place in the taskbar.
  void InitializeWindow(ZControl* newOwner, const ZString& title, bool application = false, ZPoint pos = {},
                        ZPoint size = {});
  /// Any control stands for its window.
  void SetOwner(ZControl* newOwner);
  ZControl* GetOwner() const { return owner; }
  /// They hide and close with this one, but are not deleted with it.
  const std::vector<ZControl*>& GetOwnedWindows() const { return ownedWindows; }
  /// Embeds the window in a host's window; 0 takes it out again.
  void AttachToNativeParent(uintptr_t parent);
  bool IsEmbedded() const { return embedded; }
  /// Reads the saved state, sizes and places all controls. Showing does it.
  void PrepareForDisplay();
  /// Nothing is laid out or painted before.
  bool IsPrepared() const { return prepared; }
  /// Until PrepareForDisplay.
  void SuspendLayout() { prepared = false; }

  // Showing, hiding, and dialogs (top_level.cpp).

  int ModalResult = 0;  // a ZResult
  bool CloseOnEscape = true;
  bool CloseOnDeactivate;  // starts as CloseOnDeactivateDefault
  /// What that closes it with. Unless it is Cancel, the click that has left the dialog also works what it hits.
  int ResultWhenLeft = ZResult::Cancel;
  bool ConfirmClose = false;
  bool ActivateOnAnyMouse = false;

  /// Leaves the owner usable. To block it, use ShowDialog (gui/base/open_dialogs.h), or one of the three below.
  void ShowWindow();
  void HideWindow();
  /// Whether it was shown and not hidden since. The display may still have it covered or minimized.
  bool IsShown() const { return shown; }
  /// For short questions. Returns the result when the window is closed. Events are delivered meanwhile, so look
  /// pointers up again afterwards. Pass GetOwner() to keep it.
  int ShowModal(ZControl* newOwner);
  /// Returns at once. The caller keeps the window, and may show it again: for menus.
  void ShowModeless(ZControl* newOwner);
  void ShowModelessAndUpdate();
  /// Returns at once, and closing the window only sets ModalResult, as in a modal loop. For ShowDialog.
  void ShowUntilResult(ZControl* newOwner);
  /// Shown modal or modeless: it blocks its owner's mouse.
  bool IsDialog() const { return dialog; }
  bool IsModeless() const { return modeless; }
  void Close(int result);
  void CloseWithOk() { Close(ZResult::Ok); }
  /// As the user with "Cancel", but no window may refuse or ask.
  void CloseWithOwnedWindows();
  void CloseIfAllowed();
  /// Writes the state file, hides the native window and tells the controls, but fires no OnHidden.
  void HideSilently();

  /// Activates the window, or the dialog that blocks it.
  void ActivateWindow();
  /// Whether it has the keyboard, by our own record.
  bool IsActive() const { return active; }
  /// Null while no control has the focus.
  ZControl* GetFocusedControl() const { return focusedControl; }
  /// The user moves the focus by keys: since Tab was pressed, no mouse button was, nor has the user turned to another
  /// program. Only then is the focus shown, and do controls take keys that mean something to hosts: see TakesHostKey.
  bool WorksByKeyboard() const { return worksByKeyboard; }
  void SetWorksByKeyboard(bool value);
  /// For keys that hosts use too: Home, End, and arrows that do more than a small step.
  bool TakesHostKey(uint8_t keys) const;
  ZControl* FindShownDialog() const;
  ZControl* FindInnermostShownDialog() const;
  ZControl* GetBlockingDialog() const;
  bool HasNoShownDialog() const { return !GetBlockingDialog(); }

  // The place on the screen (window_frame.cpp).

  bool Movable = true, ResizableX = true, ResizableY = true;
  bool DragByCaptionOnly = true;
  /// The window is placed whenever it is shown. Else it keeps the place that its maker has given it.
  bool MoveToScreenCenter = true;
  int FrameGripSize = 6;

  bool IsWindowVisible() const;
  bool IsWindowMaximized() const;
  bool IsMovable() const { return Movable && !embedded; }
  bool CanMinimize() const;
  void Minimize();
  void Maximize();
  void Restore();
  void ToggleMaximize();
  /// On the screen.
  void SetWindowRect(const ZRect& rect);
  void SetWindowPosition(ZPoint pos);
  /// Takes over the native window's position, and with `apply` its size.
  void ReadNativeRect(bool apply);
  /// In the work area of the owner's monitor.
  void CenterOnScreen();
  /// The user has moved the window, which opens here from now on.
  void KeepPlace();
  /// ZFrameEdge bits.
  uint8_t HitTestFrame(ZPoint point) const;
  void BeginResize(ZPoint point, uint8_t edges);
  void BeginMove(ZPoint point);
  /// The frame is being dragged.
  bool IsTracking() const { return tracking; }

  // The saved state (window_state.cpp).

  bool AutoSaveState = true;
  bool SaveWindowPos = true, SaveWindowSize = true;
  bool SaveStateOnAcceptOnly = false;

  ZString GetStateFilePath() const;
  void ReadStateFile();
  void WriteStateFile();

 private:
  friend class ZControl;
  friend class ZSuspendLayout;
  friend struct ZWindowSystemState;

  struct FrameDrag {
    uint8_t edges = 0;  // none for a move
    ZPoint grab;        // the pointer in the window
    ZRect start;        // the window on the screen
  };

  /// Lets go of the owned windows and the native window, without events to this one.
  void TearDown();
  void TakeEditsBack();
  /// Closes the window and those above it.
  void CancelAll();
  /// The hiding step.
  void SaveWindowState();
  void ShowAsDialog(ZControl* newOwner, bool isModeless);
  void BeginDrag(ZPoint point, uint8_t edges);
  void TrackDrag();
  void FollowPointer();
  /// Where the user has left the window, if that is on the owner's monitor, and else over the owner.
  void PlaceOnScreen();
  /// Leaves the title bar of another window in sight that stands at the same place.
  void StepAside();
  /// Of the owner's monitor or, without an owner, of the pointer's.
  ZRect GetHomeArea() const;
  /// Answers whether there is anything to save.
  bool SaveWindowRect(ZXMLItem& item) const;
  void LoadWindowRect(const ZXMLItem& item);
  /// False when the file can't be right.
  bool LoadWindowSize(const ZXMLItem& item);

  ZControl& root;
  ZControl* owner = nullptr;
  std::vector<ZControl*> ownedWindows;
  ZControl* focusedControl = nullptr;
  bool prepared = false;
  bool shown = false;
  bool active = false;
  bool worksByKeyboard = false;
  bool dialog = false, modeless = false;
  bool embedded = false;
  bool tracking = false;
  bool stateFileRead = false;
  bool placed = false;              // since it was shown
  std::optional<ZPoint> chosenPos;  // where the user has moved the window, if ever
  FrameDrag frameDrag;
};
