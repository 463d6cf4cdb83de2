// What every control asks for everything that is not its own business: colours, fonts, icons, frames and backgrounds.
#pragma once

#include <functional>
#include <memory>

#include "gfx/drawer.h"
#include "gui/base/control_enums.h"

class ZCaptionButton;
class ZStream;
class ZWindows;
class ZXMLItem;
struct ZSystemEvent;

/// The picture of a mouse pointer.
struct ZCursor {
  ZBitmap image;
  ZPoint hotSpot;
  uint8_t minAlpha = 50;  // pixels with a lower alpha are transparent
  /// What the window system made of the picture. The style drops it when the picture changes.
  mutable std::shared_ptr<void> native;
};

struct ZStyleInfo {
  int major = 0, minor = 0;
  ZString name, description, author;
};

/// A control's areas, in its own coordinates.
struct ZControlRects {
  ZRect border, client;
};

/// The look of all controls. One style serves many windows, on the GUI thread.
///
///     style->ReadConfiguration(item);    // optional: style file, colours, scale
///     style->Load(owner);                // before any query
///
/// Pointers to icons, bitmaps, fonts and cursors stay valid as long as the style lives, also across Load. Sizes are in
/// pixels. `state` is how a control is drawn, in ZDrawState bits. Controls whose picture depends on their values offer
/// them through the interfaces of styled_controls.h.
class ZStyle : public ZDrawerStyle {
 public:
  /// The windows for which the style was loaded.
  ZWindows* Owner = nullptr;
  /// Where style files are looked for. Empty: the default folder.
  ZString StylesFolder;

  virtual ZStyleInfo GetInfo() const = 0;

  // Loading.

  /// Takes the definition and its pictures from a resource container. On failure the old ones stay.
  virtual void LoadResources(ZStream& source) = 0;
  virtual void SaveResources(ZStream& target) = 0;
  virtual ZString GetStylesFolder() const = 0;
  /// Takes the user's choices over. They take effect at the next Load.
  virtual void ReadConfiguration(const ZXMLItem&) {}
  virtual void WriteConfiguration(ZXMLItem&) {}
  /// Builds all tables from the definition. When it throws, the style looks as it did before.
  virtual void Load(ZWindows* owner) { Owner = owner; }
  /// Opens the style's settings over `owner`; see ShowDialog. `onClosed` learns whether the style was changed.
  virtual void ShowConfigurationWindow(ZControl& /*owner*/, const std::function<void(bool changed)>& /*onClosed*/) {}

  // Tables. GetIcon, GetBitmap and GetColor(color, control, state) are those of ZDrawerStyle.

  using ZDrawerStyle::GetFont;
  ZFont* GetFont(ZStdFont font, const ZControl* control = nullptr, uint8_t state = 1) {
    return GetFont(static_cast<int>(font), control, state);
  }
  virtual const ZCursor* GetCursor(ZStdCursor cursor) = 0;
  using ZDrawerStyle::GetMetric;
  int GetMetric(ZStyleMetric metric) { return static_cast<int>(GetMetric(static_cast<int>(metric))); }
  virtual uint8_t GetTextShadowAlpha(const ZControl&) const { return 255; }
  int ScaleX(int size) override { return size; }
  int ScaleY(int size) override { return size; }

  // Frames and captions.

  /// Moves the top of `rect` below the control's caption, if it has one.
  virtual ZRect AdjustRectForCaption(const ZControl& control, ZRect rect) const = 0;
  /// `size` plus, or minus, the frame on both sides.
  virtual int AddBorder(const ZControl& control, bool vertical, int size) const = 0;
  virtual int SubtractBorder(const ZControl& control, bool vertical, int size) const = 0;
  /// The areas for the control's present size.
  virtual ZControlRects UpdateControlRects(const ZControl& control) const = 0;
  /// `point` is in the control's coordinates.
  virtual bool HitTest(const ZControl& control, ZPoint point) const = 0;
  /// Whether the point lies in the caption or, without one, in the top frame.
  virtual bool IsOnCaption(const ZControl& control, ZPoint point) const = 0;
  /// The least area inside the frame. Negative when the frame alone is larger than the type's minimum.
  virtual ZPoint GetMinimalControlSize(const ZControl& control) const = 0;
  /// The size of a new control of this type, frame included.
  virtual ZPoint GetDefaultControlSize(const ZControl& control) const = 0;
  /// A width of 0 means that the control keeps its own.
  virtual ZPoint GetCollapsedSize(const ZControl& control) const = 0;
  /// The size of a control whose client area has this size.
  virtual ZPoint GetOuterSize(const ZControl& control, ZPoint clientSize, bool inner) const = 0;
  /// An empty mask means a rectangular window.
  virtual void GetWindowShape(const ZControl& /*window*/, ZAlphaMask& /*mask*/) {}

  // The life of a control.

  /// Called whenever the control is placed: sets its InvertedContent, and builds or updates its caption bar.
  virtual void PrepareControl(ZControl& control) = 0;
  /// Removes the caption bar and its buttons. Called before the control's children or caption buttons are deleted.
  virtual void ReleaseControl(ZControl& control) = 0;
  /// The button that shows a caption button, or null before the caption bar was built.
  virtual ZControl* GetCaptionButtonControl(const ZCaptionButton& button) const = 0;
  /// Sees input before the control does. True: the input is used up.
  virtual bool PreviewInput(ZControl& control, const ZSystemEvent& event) = 0;

  // Painting, in the control's coordinates.

  /// Background, frame, caption, and the moving parts of sliders, knobs and scroll bars.
  virtual void PaintControl(ZControl& control, ZDrawer& drawer) = 0;
  /// Moves the content of a pressed button.
  virtual ZRect OffsetContentRect(ZControl& control, ZRect rect) const = 0;
  /// The check box of a list or tree item.
  virtual void DrawCheckBoxIcon(const ZControl& control, ZDrawer& drawer, ZCheckBoxState state, const ZRect& rect) = 0;
  struct ItemState {
    bool enabled = true;
    bool selected = false;
    bool current = false;  // carries the cursor
  };
  /// The ground of an item of a list, tree or menu.
  virtual void DrawListItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, ItemState item) = 0;
  virtual void DrawTreeExpander(const ZControl& control, ZDrawer& drawer, const ZRect& box, ZPoint cross,
                                bool expanded) = 0;
  virtual void DrawTreeLine(const ZControl& control, ZDrawer& drawer, ZPoint from, ZPoint to) = 0;
  virtual void DrawTabItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool selected) = 0;
  virtual void DrawMenuBarItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool selected,
                               bool enabled) = 0;
  /// `vertical`: the bar stands between two columns.
  virtual void DrawSplitter(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool vertical,
                            bool pressed) = 0;

  // Trackers and scroll bars, whose geometry only the style knows.

  /// The normalized position under `x`, in the tracker's coordinates. Finite, but not clamped to 0..1.
  virtual double GetTrackerValueAt(const ZControl& tracker, int x) const = 0;
  /// Where the tracker shows its value as text. Empty when it has no such box.
  virtual ZRect GetTrackerValueButtonRect(const ZControl& tracker) const = 0;
  /// Takes a press or a release of the left button, or a move while it is held.
  virtual void ProcessScrollBarInput(ZControl& bar, const ZSystemEvent& event) = 0;
  /// `point` is in the bar's coordinates.
  virtual ZStdCursor GetScrollBarCursor(const ZControl& bar, ZPoint point) const = 0;
};

/// A textured style that has not been loaded yet. Without a configuration it loads the built-in look.
std::unique_ptr<ZStyle> CreateDefaultStyle();
