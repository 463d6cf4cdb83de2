// The elements of a textured style, one record for each kind of control. Their constructors read an item of the
// definition, and throw when something required is missing.
#pragma once

#include "gui/styles/base_tables.h"
#include "gui/styles/element_states.h"

struct ZElementCaption : ZElementStates {
  ZElementCaption() = default;
  ZElementCaption(const ZXMLItem& item, const ZStyleDefinition& definition);

  ZColor CaptionTextColor;
  ZColorOp CaptionTextOp = ZColorOp::Alphablend;
  ZStdFont CaptionFont = ZStdFont::Normal;
  int CaptionHeight = 0;
  int TopBorder = 0;           // added to CaptionHeight, except in controls with a window's frame
  int CaptionImageHeight = 0;  // of the painted bar
  int ContentTopBorder = 0, ContentBottomBorder = 0, ContentLeftBorder = 0, ContentRightBorder = 0;
  int CaptionTextOffset = 0;
  bool BackgroundUnderCaption = false;  // the control's background starts below the bar
  bool CenterText = true;
  bool Invert = false;  // the bar is dark: its buttons are drawn inverted
  int FitText = 0;      // if not 0, the control is wide enough for its buttons and this many pixels of its text
};

/// Windows, panels, plain controls, edits and menus.
struct ZElementFramed {
  ZElementFramed() = default;
  ZElementFramed(const ZXMLItem& item, const ZStyleDefinition& definition);
  /// Null for no caption.
  const ZElementCaption* FindCaption(ZCaptionType type) const;

  ZElementStates Image;
  ZElementCaption SmallCaption, NormalCaption, LargeCaption;
};

/// Stands in for an element on controls that are high enough: there, a strong colour would cover too much.
struct ZElementLarge : ZElementStates {
  ZElementLarge(const ZXMLItem& item, const ZStyleDefinition& definition);

  int FromHeight = 0;
};

struct ZElementButton {
  ZElementButton() = default;
  ZElementButton(const ZXMLItem& item, const ZStyleDefinition& definition);

  const ZElementStates& GetImage(bool onDarkGround, int height) const {
    if (onDarkGround && InvertedImage) return *InvertedImage;
    return LargeImage && height >= LargeImage->FromHeight ? *LargeImage : Image;
  }

  ZElementStates Image;
  /// On dark grounds. While such a button is pressed, its content has the normal colours, if they can be read.
  std::optional<ZElementStates> InvertedImage;
  std::optional<ZElementLarge> LargeImage;
  ZPoint ContentMove;  // while pressed
};

struct ZElementCheckBox {
  ZElementCheckBox() = default;
  ZElementCheckBox(const ZXMLItem& item, const ZStyleDefinition& definition);

  ZElementStates Image, On, Off, Grayed;
};

/// Trackers and progress bars.
struct ZElementSlider {
  ZElementSlider() = default;
  ZElementSlider(const ZXMLItem& item, const ZStyleDefinition& definition);

  ZElementStates Background;  // under the track and the value box
  ZElementStates Image, Selector, ValueButton;
  bool SelectorOverlay = false;  // the track is drawn under the filled range too
  bool FillFromZero = false;     // of a range that has both signs; else from its beginning
  int BorderSize = 0;
  int TrackHeight = 0;  // of a line below the number; 0 for a track as high as the control
  bool EnableValueButton = false;
};

/// A ring around a knob, from the pointer's lowest to its highest place. Sizes are in pixels.
struct ZElementArc {
  double Radius = 0, Width = 0;
  ZColor Color, DisabledColor;
  ZColor ValueColor;  // of its part from the neutral place to the value
};

/// Rotators and knobs.
struct ZElementRotary {
  /// Never throws: what was read before a failure stays.
  void Read(const ZXMLItem& root, const char* name, const ZStyleDefinition& definition);

  ZElementStates Background;  // under the whole control
  ZElementStates Image, Selector, ValueButton;
  std::optional<ZElementArc> Arc;
  double BaseAngle = 0.785398;  // half the gap in the pointer's sweep, in radians
  double SelectorRatio = 0.5;   // the pointer's distance from the centre, as a share of the radius
  bool KeepRound = false;       // a knob's picture is centred in its height, not stretched over it
};

struct ZElementScrollBar {
  ZElementScrollBar() = default;
  ZElementScrollBar(const ZXMLItem& item, const ZStyleDefinition& definition);

  ZElementStates Image, Locator;
  int ArrowSize = 0;
  int LocatorLength = 0;  // at least
};

/// Tab sets and menu bars.
struct ZElementItems {
  ZElementItems() = default;
  ZElementItems(const ZXMLItem& item, const ZStyleDefinition& definition);

  const ZElementStates& GetSelectedItem(int height) const {
    return LargeSelectedItem && height >= LargeSelectedItem->FromHeight ? *LargeSelectedItem : SelectedItem;
  }

  ZElementStates Image, Item, SelectedItem;
  std::optional<ZElementLarge> LargeSelectedItem;
};

/// The rows of lists, trees and menus.
struct ZElementRows {
  ZElementRows() = default;
  ZElementRows(const ZXMLItem& item, const ZStyleDefinition& definition);

  ZElementStates Selector, SelectedItem;
};

/// All elements of a style.
struct ZElements {
  ZElements() = default;
  explicit ZElements(const ZStyleDefinition& definition);

  /// Null for the types that have no frame with captions.
  const ZElementFramed* FindFramed(ZControlType type) const;
  /// The element whose Border and ContentOffset are those of a control type; null for types without a frame.
  const ZElementStates* FindFrame(ZControlType type) const;
  /// Raises the default and minimal sizes to the natural sizes of the elements.
  void GrowControlSizes(ZBaseTables& tables) const;

  ZElementFramed Window, Panel, Control, Edit, Menu;
  std::optional<ZElementFramed> List;  // of lists and trees, which else look like Control
  ZElementButton Button, CaptionButton;
  ZElementCheckBox CheckBox, RadioButton;
  ZElementSlider Tracker, ProgressBar;
  ZElementRotary Rotator, Knob;
  ZElementScrollBar HScrollBar, VScrollBar;
  ZElementItems TabSet, MenuBar;
  ZBitmap CheckIconOn, CheckIconOff, CheckIconGrayed;
  uint8_t CheckIconAlpha = 255;
  ZElementRows ListRows, MenuRows;
  ZColor TreeLineColor, TreeFillColor;
  int TreeParentCrossOffset = 3;
  std::optional<ZElementStates> TreeCollapsed, TreeExpanded;  // in place of the drawn circle with its cross
  ZElementStates SplitterVImage, SplitterHImage;
};
