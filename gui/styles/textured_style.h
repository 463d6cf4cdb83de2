#pragma once

#include "core/base/list.h"
#include "gui/styles/base_style.h"
#include "gui/styles/elements.h"

/// The style that paints every control from the elements of a definition. A definition is a file "NAME.zrf" in the
/// styles folder, or the built-in one.
class ZTexturedStyle : public ZBaseStyle {
 public:
  static constexpr char BuiltInStyleName[] = "Default (light)";

  /// The style in use: a file's name without its extension, or BuiltInStyleName. Empty before a style was chosen or
  /// loaded.
  const ZString& GetStyleName() const { return styleName; }
  /// The built-in style, then the files of the styles folder, sorted. The style in use is always there.
  ZStringList GetAvailableStyles() const;

  ZStyleInfo GetInfo() const override;
  ZString GetStylesFolder() const override;
  /// Also opens the style named by "Style". Without such a file: the style in use if that is its name, then "Default",
  /// else the folder's first, else the built-in.
  void ReadConfiguration(const ZXMLItem& configuration) override;
  void WriteConfiguration(ZXMLItem& configuration) override;
  void Load(ZWindows* owner) override;
  /// ReadConfiguration and Load. A style that cannot be loaded gives way to the built-in one, with the same colours and
  /// scale. Returns the reason then, else an empty text.
  ZString LoadOrFallBack(const ZXMLItem& configuration, ZWindows* owner);

  int GetCaptionHeight(ZControlType type, ZCaptionType caption, bool windowFrame) const override;
  ZPoint GetFrameSize(ZControlType type, bool inner) const override;
  ZControlRects UpdateControlRects(const ZControl& control) const override;
  ZPoint GetCollapsedSize(const ZControl& control) const override;
  ZRect OffsetContentRect(ZControl& control, ZRect rect) const override;
  double GetTrackerValueAt(const ZControl& tracker, int x) const override;
  ZRect GetTrackerValueButtonRect(const ZControl& tracker) const override;

  // caption.cpp
  ZPoint GetMinimalControlSize(const ZControl& control) const override;
  void PrepareControl(ZControl& control) override;
  void ReleaseControl(ZControl& control) override;
  ZControl* GetCaptionButtonControl(const ZCaptionButton& button) const override;

  // scroll_bars.cpp
  void ProcessScrollBarInput(ZControl& bar, const ZSystemEvent& event) override;
  ZStdCursor GetScrollBarCursor(const ZControl& bar, ZPoint point) const override;

  // control_painting.cpp
  void PaintControl(ZControl& control, ZDrawer& drawer) override;
  void DrawCheckBoxIcon(const ZControl& control, ZDrawer& drawer, ZCheckBoxState state, const ZRect& rect) override;
  void DrawListItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, ItemState item) override;
  void DrawTreeExpander(const ZControl& control, ZDrawer& drawer, const ZRect& box, ZPoint cross,
                        bool expanded) override;
  void DrawTreeLine(const ZControl& control, ZDrawer& drawer, ZPoint from, ZPoint to) override;
  void DrawTabItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool selected) override;
  void DrawMenuBarItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool selected,
                       bool enabled) override;
  void DrawSplitter(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool vertical, bool pressed) override;

 protected:
  void LoadTables(const ZStyleDefinition& definition, ZBaseTables& base) override;
  std::optional<bool> GetInversion(const ZControl& control) const override;
  bool IsInverted(const ZControl& control, uint8_t state) const override;

 private:
  /// Beside the bits of ZDrawState: DrawTabItem leaves one in its drawer, and so the tab's content can be read.
  static constexpr uint8_t OnDarkFill = 16, OnLightFill = 32;

  ZStringList FindStyleFiles() const;
  const ZElementCaption* FindCaptionElement(ZControlType type, ZCaptionType caption) const;
  const ZElementButton* FindButtonElement(ZControlType type) const;
  /// The colour on which a child of the control lies.
  ZColor GetGround(const ZControl* control) const;
  /// Whether dark text could not be read on the element, in a state of the control.
  bool IsDark(const ZElementStates& element, const ZControl& control, uint8_t state) const;
  const ZElementScrollBar& GetScrollBarElement(const ZControl& bar) const;
  /// The width of a slider's value box; nothing when it has none, or too little room for one.
  static std::optional<int> GetValueButtonWidth(const ZElementSlider& element, const ZControl& control);

  void DrawFramed(const ZElementFramed& element, const ZControl& control, ZDrawer& drawer, ZRect rect, uint8_t state);
  void DrawCaptionText(const ZElementCaption& caption, const ZControl& control, ZDrawer& drawer, uint8_t state);
  static void DrawSlider(const ZElementSlider& element, const ZControl& control, ZDrawer& drawer, ZRect rect,
                         uint8_t state);
  void DrawCheckBox(const ZControl& control, ZDrawer& drawer, const ZRect& rect, uint8_t state) const;
  void DrawScrollBar(ZControl& control, ZDrawer& drawer, const ZRect& rect, uint8_t state) const;

  ZElements elements;
  ZString styleName;
  ZString loadedStyleName;  // as of the last successful Load
};
