// The base class of all controls and windows.
//
// A window is a control without a parent (gui/base/top_level.h). A parent owns its children and places them with
// layouts; the window's style gives them sizes and looks. A change marks a rectangle, and the event loop paints it
// later.
//
//     auto& panel = window.Add<ZContainer>("panel");
//     window.SetClientControl(&panel);
//     auto& row = panel.AddLayout<ZLayoutTop>();
//     auto& ok = panel.Add<ZButton>("ok", ...);
//     row.PrepareControl(ok);
//
// Rectangles are inclusive, and in the control's own coordinates unless said otherwise. Input events carry window
// coordinates. Everything here runs on the GUI thread.
#pragma once

#include <climits>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "core/threads/event_params.h"
#include "gfx/content.h"
#include "gui/base/control_enums.h"
#include "gui/base/control_ref.h"
#include "gui/base/keyboard_event.h"
#include "gui/base/system_event.h"
#include "gui/base/top_level.h"

class ZBitmap;
class ZCaptionButton;
struct ZCursor;
class ZDrawer;
class ZFont;
class ZLayout;
class ZStyle;
class ZXMLItem;

/// Bits of the state in which a control is drawn.
namespace ZDrawState {
enum : uint8_t { Enabled = 1, Focused = 2, Highlighted = 4, Clicked = 8 };
}
/// Bits for the directions in which a control may grow.
namespace ZExpand {
enum : uint8_t { X = 1, Y = 2, Both = 3 };
}
/// Bits for the standard buttons that a caption may show.
namespace ZCaptionFlags {
enum : uint8_t { Close = 1, Maximize = 2, Minimize = 4, Help = 8, All = 15 };
}
/// What a style keeps for one control.
struct ZStyleData {
  virtual ~ZStyleData() = default;
};

/// One of the style's cursors, or a control's own.
struct ZCursorChoice {
  ZCursorChoice(ZStdCursor standard = ZStdCursor::Arrow) : standard(standard) {}
  ZCursorChoice(const ZCursor* own) : own(own) {}
  ZStdCursor standard = ZStdCursor::Arrow;
  const ZCursor* own = nullptr;
};

class ZControl : public ZEventTarget {
  const std::unique_ptr<ZTopLevel> ownTopLevel;  // of a window; null for others

 public:
  /// The parent owns the new control; null makes a window. Without a name it gets a number, and no saved state.
  explicit ZControl(ZControl* parent, const ZString& name = ZString());
  /// Deletes the children. A window that is still shown vanishes without events and without saving its state.
  ~ZControl() override;
  ZControl(const ZControl&) = delete;
  ZControl& operator=(const ZControl&) = delete;

  // The tree (control.cpp).

  ZString Name;
  ZControl* const Parent;
  ZControl* const Window;           // the root of the tree
  ZTopLevel& TopLevel;              // what makes the root a window
  std::vector<ZControl*> Children;  // owned; in the order of creation, which is that of painting and of the Tab key
  bool KeepOnDeleteChildren = false;

  /// Makes a child: T(this, arguments...).
  template <class T, class... Arguments>
  T& Add(Arguments&&... arguments) {
    return *new T(this, std::forward<Arguments>(arguments)...);
  }
  /// Keeps an object alive until the control and its children are gone.
  template <class T>
  T& AdoptObject(std::unique_ptr<T> object) {
    T& adopted = *object;
    ownedObjects.emplace_back(std::move(object));
    return adopted;
  }
  /// Deletes all layouts, and the children from an index on. True when the focused control was among them.
  bool DeleteChildren(int first = 0);
  /// Deletes the caption buttons and all adopted objects.
  void DeleteOwnedObjects();
  bool IsWindow() const { return !Parent; }
  /// The first descendant of that name in depth-first order; null without one.
  ZControl* FindControl(const ZString& name) const;
  /// Expires with the control. For ZControlRef.
  std::weak_ptr<const void> GetLifeToken() const { return lifeToken; }

  // Events. Those of the mouse are posted, so their handlers run after the input; they carry window coordinates.

  ZEvent<ZOnClickParams> OnClick, OnRightClick, OnMiddleClick, OnPress;
  ZEvent<ZOnClickParams> OnDoubleClick, OnRightDoubleClick, OnMiddleDoubleClick;
  ZEvent<ZOnNotifyParams> OnNotify;            // the user changed what the control edits
  ZCallback<ZOnNotifyParams> NotifyCallback;   // for subclasses to fire
  ZEvent<ZOnNotifyParams> OnHidden;            // a window that is not modal was hidden
  ZCallback<ZOnNotifyParams> PaintedCallback;  // after every paint of the window in which the control is showing
  ZOnKeyboardShortcut OnKeyboardShortcut;      // kind 1 comes before the focused control, kind 0 after it

  virtual void Notify();
  virtual void PostNotify();

  // Properties (control_properties.cpp).

  bool Collapsable = false;
  ZControlRef<> LinkedControl;  // is shown, hidden, enabled and disabled with this one: a label
  ZControlRef<> CollapseNext;   // a ring of controls that collapse together
  std::vector<std::unique_ptr<ZCaptionButton>> CaptionButtons;  // from left to right
  bool CaptionElement = false;                                  // the control is part of its parent's caption

  /// The control's own flag; see IsShowing.
  bool IsVisible() const { return visible; }
  void SetVisible(bool value);
  /// The control's own flag; see IsEnabledInTree.
  bool IsEnabled() const { return enabled; }
  void SetEnabled(bool value);
  /// False disables all children but the caption's: a panel with a switch.
  bool AreChildrenEnabled() const { return childrenEnabled; }
  void SetChildrenEnabled(bool value);
  bool IsCollapsed() const { return collapsed; }
  void SetCollapsed(bool value);
  void ToggleCollapsed() { SetCollapsed(!collapsed); }
  ZControlType GetControlType() const { return controlType; }
  /// Empty never paints: who overrides Paint needs NoBackground or more.
  void SetControlType(ZControlType type);
  /// Button or NoBackground.
  void SetButtonLook(bool button) { SetControlType(button ? ZControlType::Button : ZControlType::NoBackground); }
  ZStdFont GetStandardFont() const { return font; }
  void SetFont(ZStdFont value);
  const ZString& GetCaption() const { return caption; }
  void SetCaption(const ZString& text, ZCaptionType type = ZCaptionType::Normal);
  ZCaptionType GetCaptionType() const { return captionType; }
  void SetCaptionType(ZCaptionType type);
  /// Shown in place of the caption's text, until the next SetCaption.
  void SetCaptionContent(const ZSharedContent& content) { captionContent = content; }
  ZSharedContent GetCaptionContent() const;
  /// ZCaptionFlags bits: the standard buttons that the caption may show.
  uint8_t GetHelpFlags() const { return helpFlags; }
  void SetShowHelp(uint8_t flags);
  /// Makes a caption button: T(arguments...).
  template <class T = ZCaptionButton, class... Arguments>
  T& AddCaptionButton(Arguments&&... arguments) {
    CaptionButtons.push_back(std::make_unique<T>(std::forward<Arguments>(arguments)...));
    return static_cast<T&>(*CaptionButtons.back());
  }
  /// The control and all its ancestors are visible, and it has an area.
  bool IsShowing() const;
  bool IsEnabledInTree() const;

  // The style (control_properties.cpp).

  ZStyle* Style = nullptr;  // of a window; null for the default style
  std::unique_ptr<ZStyleData> StyleData;
  bool FrameBorder = false;      // the frame has the size of a window's
  bool InvertedContent = false;  // set by the style on dark grounds
  bool InvertedBackground = false;
  bool TextShadow = true;

  ZStyle& GetStyle() const;
  void SetStyle(ZStyle* style);
  void InheritStyle(const ZControl* other);
  /// Sizes and places everything anew, after the style has changed.
  void ReapplyStyle();
  /// Has the style drop what it keeps for this control and its descendants.
  void ReleaseStyleData();
  int ScaleX(int size) const;
  int ScaleY(int size) const;
  int GetMetric(ZStyleMetric metric) const;
  ZFont& GetFont() const;
  virtual ZColor GetColor(ZStdColor color) const;
  /// ZDrawState bits.
  virtual uint8_t GetDrawState() const;

  // Geometry (control_geometry.cpp). Layouts write Pos and Size; placement computes AbsPos and the rectangles.

  ZPoint Pos;  // in the parent; of a window, on the screen
  ZPoint Size;
  ZPoint MinSize;
  ZPoint MaxSize{INT_MAX, INT_MAX};
  ZPoint MinClientSize;  // at 100 %: the sizing passes scale it
  ZPoint CollapsedSize;
  ZPoint ScrollOffset;
  ZPoint AbsPos;      // in the window
  ZRect BorderRect;   // where the content goes: inside the frame and outside what layouts took
  ZRect ClientRect;   // what frame, caption and layouts leave
  ZRect LayoutRect;   // what frame and caption leave
  ZRect VisibleRect;  // what the ancestors don't clip away

  std::vector<std::unique_ptr<ZLayout>> Layouts;  // each takes its part of what the ones before left
  ZControl* ClientControl = nullptr;              // the child that gets the rest
  ZLayout* OwnerLayout = nullptr;                 // the parent's layout that places this control
  ZPoint LayoutRatio{100, 100};                   // share of the free space; 0 is a fixed size
  ZPoint LayoutBorder;
  ZAlignment LayoutPlacement = ZAlignment::LeftCenter;  // of a fixed size in its cell
  int LayoutSpace = 0;                                  // after the control, in a row or column
  ZPoint GridSpan{1, 1};
  bool LayoutSaveRatio = false;
  bool PlacedByParent = false;  // by a layout, or as the client control
  bool NoScrollOffset = false;
  bool Overlay = false;  // placed freely, also over the parent's frame and caption
  bool Placed = false;
  bool Positioned = false;

  /// Appends a layout: T(*this, arguments...).
  template <class T, class... Arguments>
  T& AddLayout(Arguments&&... arguments) {
    Layouts.push_back(std::make_unique<T>(*this, std::forward<Arguments>(arguments)...));
    return static_cast<T&>(*Layouts.back());
  }
  void MoveLastLayoutTo(int index);
  void ClearLayouts();
  void SetClientControl(ZControl* child);

  /// Size, or CollapsedSize while collapsed.
  ZPoint GetSize() const;
  ZRect GetRectInParent() const;
  ZPoint GetScreenPosition() const;
  /// From window coordinates to the control's own.
  ZPoint ToControl(ZPoint inWindow) const { return inWindow - AbsPos; }
  ZPoint ToControl(const ZSystemEvent& event) const { return event.Pos() - AbsPos; }
  /// Of the monitor on which the control lies.
  ZRect GetWorkArea() const;
  /// These three take window coordinates. Of children that overlap, the first is found.
  bool StyleHitTest(ZPoint point) const;
  ZControl* FindChildAt(ZPoint point) const;
  ZControl* FindDeepestChildAt(ZPoint point);

  /// At least MinSize. Leaves a native window as it is.
  virtual void SetSize(ZPoint size);
  /// Exactly this size, for a native window too.
  void Resize(ZPoint size);
  /// Places the subtree anew and repaints it. Nothing before the window is prepared.
  void UpdateLayout();
  /// The same without repainting.
  void Reposition();
  /// Computes this control's rectangles and places its children.
  virtual void UpdatePlacement();
  void UpdateStyleRects();
  void UpdateAbsolutePosition();
  /// Takes a cell of the parent, by LayoutRatio, LayoutBorder and LayoutPlacement.
  void PlaceInRect(const ZRect& cell);

  // The sizing passes (control_sizing.cpp).

  bool AutoDetectMinimalSize = true;
  bool FixedMinimalSize = false;
  bool UseDefaultSize = true;  // the passes may set Size
  bool ShrinkToMinimalSize = false;
  bool RatioFromMinimalSize = false;
  bool LayoutsGiveMinimalSize = true;
  bool SizeCoversChildren = true;  // those that no layout places
  bool AdaptsSize = true;          // ExpandAdaptSizes calls AdaptSize
  bool Plastic = false;            // height and width depend on each other, as with wrapped text
  bool PlasticAdaptSize = false;   // the passes search for a shape like the screen's, times PlasticRatio
  float PlasticRatio = 1;

  /// What the content needs at least, without the frame. This is the one to override.
  virtual ZPoint GetMinimalContentSize() { return {}; }
  /// What the content would like; only AdaptSize asks.
  virtual ZPoint GetContentSize() { return GetMinimalContentSize(); }
  /// What becomes MinSize when the contents need this. A window may be held smaller than that.
  virtual ZPoint LimitMinimalSize(ZPoint needed) { return needed; }
  /// ZExpand bits.
  virtual uint8_t GetExpandFlags();
  /// The content's height for a width, or with `vertical` its width for a height. Throws unless overridden.
  virtual int ComputePlasticSize(bool vertical, int size);
  /// The same for sizes that include the frame.
  int ComputePlasticSizeWithBorder(bool vertical, int size);
  /// Gives laid-out controls of the subtree the style's default size.
  void ApplyDefaultSizes();
  /// Computes MinSize for the subtree, children first, and enlarges what is smaller.
  void ComputeMinimalSize();
  /// Grows to what the content would like.
  virtual void AdaptSize();
  void ExpandAdaptSizes();

  // Painting (control_painting.cpp).

  /// Shows the model anew. Subclasses read it again here.
  virtual void Actualise() { Invalidate(); }
  void Invalidate() { InvalidateRectangle(VisibleRect); }
  void InvalidateRectangle(const ZRect& rect);
  /// Paints what is pending in the window now.
  void UpdateWindow();
  /// Repaints now. The control's timer calls it.
  virtual void Refresh();
  /// Calls Refresh at this period; 0 stops. A timer ends with its control.
  void SetTimer(int milliseconds);
  bool TimerRunning = false;
  /// Knows the style, font and state of this control and has no pixels: for measuring text.
  ZDrawer CreateDrawer() const;
  /// The same for painting into a bitmap.
  ZDrawer CreateDrawer(ZBitmap& target) const;
  /// The control as it looks in its window, opaque.
  ZBitmap CaptureImage();
  /// The drawer is clipped to the area that needs painting. It may be called several times for one picture.
  virtual void PaintBackground(ZDrawer& drawer);
  virtual void Paint(ZDrawer& drawer) {}

  // Input (input_routing.cpp, default_input.cpp, focus.cpp). Functions that take an event answer whether they used it.

  bool TabStop = true;        // can have the keyboard focus
  bool Focusable = true;      // false: no keyboard focus, and the mouse goes to the parent
  bool Clickable = false;     // shows the link cursor and posts OnPress
  bool Transparent = false;   // no repainting on input; the parent chooses the cursor
  bool ShowsPressed = false;  // repaints on hover and press
  bool ShowPressedState = true;
  bool NoCapture = false;
  /// The mouse reaches the control also while its window is inactive, and a press leaves it so. In a window: moves and
  /// the wheel reach all its controls.
  bool InputWhenInactive = false;
  bool AcceptFiles = false;
  bool Hovered = false;
  bool LeftPressed = false, RightPressed = false,
       MiddlePressed = false;        // still set while ProcessInput sees the release
  ZControl* FocusChild = nullptr;    // the child on the way to the focused control
  ZControl* MouseChild = nullptr;    // ... to the hovered one
  ZControl* CaptureChild = nullptr;  // ... to the one that holds the mouse capture

  /// Routes an event from here down to the control that it is meant for.
  bool DispatchInput(const ZSystemEvent& event);
  /// Dispatches an event of this control to a control of another window.
  bool TranslateEvent(ZControl& target, ZSystemEvent event) const;
  /// The control's own handling. The base moves the focus with Tab and the arrows, and closes with Escape.
  virtual bool ProcessInput(const ZSystemEvent& event);
  /// Sees an event on its way to `child`, which may be null.
  virtual bool PreviewInput(ZControl* child, const ZSystemEvent& event);
  /// Whether the keys that the control receives make up a text, for which accents and input methods compose them.
  virtual bool EditsText() const { return false; }
  /// Whether arrows act on the control once it was clicked, although they mean something to hosts.
  virtual bool StepsByArrows() const { return false; }
  /// For the window's DefaultButtons: input that no control used. Windows start frame drags here.
  virtual bool ProcessUnhandledInput(const ZSystemEvent& event);
  /// Posts the handlers of a key-down; for a key-up, only tells whether there are any.
  bool ProcessShortcut(ZOnKeyboardShortcut& shortcuts, const ZSystemEvent& event, bool preview);
  /// No release will follow: the capture or the focus is lost, or the control was hidden or disabled. Overrides end
  /// their press, drag or repeat without acting, and call the base. Also called when nothing is pressed.
  virtual void CancelPress();
  /// Files were dropped on a control with AcceptFiles. The base asks the parent.
  virtual bool OnDropFiles(const std::vector<ZString>& paths);
  /// Of a window: the control under the pointer that takes files, or its nearest ancestor that does; null without one.
  ZControl* FindDropTarget();
  /// Of a window: offers the files to that control.
  bool DropFiles(const std::vector<ZString>& paths);

  void SetFocus();
  /// True for the ancestors of the focused control too.
  bool HasFocus() const;
  bool CanTakeFocus() const;
  void PassFocus();
  void PassFocusBack();
  ZControl* FindNextFocusControl();
  ZControl* FindPreviousFocusControl();
  void RegisterDefaultButton() { TopLevel.DefaultButtons.push_back(this); }

  void SetMouseCapture();
  void ReleaseMouseCapture();
  bool HasMouseCapture() const { return Parent && Parent->CaptureChild == this && !CaptureChild; }
  virtual void OnMouseEnter();
  /// The mouse capture was taken away.
  virtual void OnMouseLeave();
  /// The pointer has left.
  virtual void CancelMouse();

  /// For a point in the control's coordinates.
  virtual ZCursorChoice GetCursor(ZPoint point);
  void UpdateCursor(ZPoint point);
  void RefreshCursor();
  /// In window coordinates.
  ZPoint GetCursorPosition() const;
  /// Moves the pointer to a point of the control. False in tablet mode, and when the display refuses.
  bool SetCursorPosition(ZPoint point);
  static ZPoint GetScreenCursorPosition();
  /// ZKeys bits, as they are now.
  static uint8_t GetModifierKeys();

  // Help.

  ZString Help;
  bool UseParentHelp = false;
  bool InParentHelp = true;
  bool HasUsageHelp = true;
  bool NoOwnHelp = false;

  void SetHelp(const ZString& text) { Help = text; }
  virtual bool HasHelp() const { return false; }
  /// Sets "info"; controls add "controlname", "control" and a subitem "controlitem" for each line of usage.
  virtual void GetUsageHelp(ZXMLItem& item) const;
  virtual void ShowContextHelp(int mode, ZControl& control);

  // Definitions and saved state (control_xml.cpp, window_state.cpp).

  bool EnableSaveState = true;
  bool SaveSubControlState = true;

  virtual void LoadFromXml(const ZXMLItem& item);
  /// True when the item is worth keeping.
  virtual bool SaveState(ZXMLItem& item);
  virtual void LoadState(const ZXMLItem& item);

  // For subclasses that are windows.

  /// Whether the user may close the window without accepting. One whose edits take effect at once takes them back.
  virtual bool QueryClose();

 protected:
  /// May change the rectangles that the style computed.
  virtual void AdjustRects(ZRect& border, ZRect& client) {}
  /// The window has resized its native window.
  virtual void OnSizeChanged(ZPoint oldSize, ZPoint newSize) {}
  virtual void OnCollapsedChanged() {}
  /// The window is about to be shown modal or modeless.
  virtual void OnOpening(ZControl* owner) {}
  virtual void OnHide();

 private:
  friend class ZTopLevel;

  void Forget(ZControl& child);
  bool HasOwnName() const { return !Name.IsEmpty() && Name != numberName; }
  /// The other controls of the ring.
  std::vector<ZControl*> GetCollapseRing() const;
  void ResizeNativeWindow(ZPoint oldSize);
  bool& PressedFlag(const ZSystemEvent& event);
  void NotifyHidden();
  void CancelPressesInTree();
  void UpdateHelpButton();
  void ArrangeClientArea();
  ZPoint GetOriginInParent() const;
  ZPoint ComputeNeededSize(bool minimal);
  ZPoint NegotiatePlasticSize(ZPoint room);
  ZPoint SearchPlasticSize(ZPoint least);
  bool DispatchKey(const ZSystemEvent& event);
  bool DispatchMouse(const ZSystemEvent& event);
  bool HandleInput(const ZSystemEvent& event);
  bool HandleUnusedInput(const ZSystemEvent& event);
  void ProcessMousePress(const ZSystemEvent& event);
  void ProcessMouseRelease(const ZSystemEvent& event, bool used);
  void UpdateHover(ZControl* child);
  void RefreshHover(ZPoint point);
  void SetMouseChild(ZControl* child);

  bool visible = true;
  bool enabled = true;
  bool childrenEnabled = true;
  bool collapsed = false;
  ZControlType controlType = ZControlType::Control;
  ZStdFont font = ZStdFont::Normal;
  ZString caption;
  ZCaptionType captionType = ZCaptionType::None;
  uint8_t helpFlags = ZCaptionFlags::All;
  std::optional<ZSharedContent> captionContent;
  std::vector<std::shared_ptr<void>> ownedObjects;
  std::shared_ptr<const void> lifeToken = std::make_shared<char>();
  ZString numberName;  // the name that the control got for want of one
};

void SetControlsEnabled(std::span<ZControl* const> controls, bool enabled);
/// Calls Actualise on each.
void InvalidateControls(std::span<ZControl* const> controls);

/// While it lives, changes in the window are neither laid out nor painted. Call UpdateLayout afterwards.
class ZSuspendLayout {
 public:
  explicit ZSuspendLayout(ZControl& control)
      : window(control.TopLevel), prepared(std::exchange(window.prepared, false)) {}
  ~ZSuspendLayout() { window.prepared = prepared; }
  ZSuspendLayout(const ZSuspendLayout&) = delete;
  ZSuspendLayout& operator=(const ZSuspendLayout&) = delete;

 private:
  ZTopLevel& window;
  bool prepared;
};
