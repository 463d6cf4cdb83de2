// Layouts place the children of a control. They run in the order of their creation: each takes the part of the client
// area that it needs and hands the rest to the next.
//
//     auto& row = panel.AddLayout<ZLayoutBottom>();
//     auto& ok = row.Add<ZButton>("ok", "Ok");    // a child of the panel, placed by the row
#pragma once

#include <utility>
#include <vector>

#include "gui/base/control.h"

/// What the layouts of one control need, added up layout by layout. The control needs `sum + rest`.
struct ZLayoutSizes {
  ZPoint sum;    // the thickness of all strips, with their spacing
  ZPoint rest;   // what is needed beyond the strips
  ZPoint spare;  // the spacing in `sum` that is not needed when nothing follows the layouts
};

class ZLayout {
 public:
  /// Use ZControl::AddLayout, which makes the owner run and delete the layout.
  explicit ZLayout(ZControl& owner) : Owner(owner) {}
  ZLayout(const ZLayout&) = delete;
  ZLayout& operator=(const ZLayout&) = delete;
  /// The controls stay children of the owner, no longer placed.
  virtual ~ZLayout();

  ZControl& Owner;
  int Space = 0;                 // added to the style's spacing
  ZPoint DefaultBorder{-1, -1};  // the LayoutBorder given to each control added; -1 leaves it alone

  /// Creates a child of the owner and places it in this layout.
  template <class T, class... Arguments>
  T& Add(Arguments&&... arguments) {
    T& control = Owner.Add<T>(std::forward<Arguments>(arguments)...);
    PrepareControl(control);
    return control;
  }
  /// Gives an existing child of the owner the next place. It leaves the layout that held it before.
  virtual void PrepareControl(ZControl& control);
  /// Throws "Index out of range." for a control that the layout does not hold.
  virtual void RemoveControl(ZControl& control);
  void OnControlDestroyed(ZControl& control) { RemoveControl(control); }
  const std::vector<ZControl*>& GetControls() const { return Controls; }

  virtual void LoadFromXml(const ZXMLItem& item);
  /// Reads what the element of a child says about its place. Follows PrepareControl.
  virtual void LoadControlAttributes(ZControl&, const ZXMLItem&) {}

  /// Places the controls and returns the part of `rect` that is left over.
  virtual ZRect Arrange(ZRect rect) { return rect; }
  virtual void ComputeMinimalSize(ZLayoutSizes& sizes) { ComputeSize(sizes, GetMinimalSize); }
  void ComputeCurrentSize(ZLayoutSizes& sizes) { ComputeSize(sizes, GetCurrentSize); }
  /// ZExpand bits.
  virtual uint8_t GetExpandFlags() const { return 0; }

 protected:
  /// The room that a control takes in a layout, its layout border included.
  using SizeComputer = ZPoint (*)(const ZControl&);
  static ZPoint GetCurrentSize(const ZControl& control);
  static ZPoint GetMinimalSize(const ZControl& control);

  virtual void ComputeSize(ZLayoutSizes&, SizeComputer) {}
  void AddControl(ZControl& control);
  /// The gap between controls: the style's plus Space, and 0 while there is no control.
  int GetSpacing() const;
  /// Adds a strip at one side of the remaining area. A `column` stands left or right; `thickness` excludes the spacing.
  void AddStrip(ZLayoutSizes& sizes, bool column, int thickness, int length) const;
  /// The control's expand flags in the directions in which it has a ratio.
  static uint8_t GetWeightedExpandFlags(ZControl& control);
  /// An integer attribute, clamped to a range in which sums of lengths cannot overflow.
  static int ReadLength(const ZXMLItem& item, const char* name, int missing);

  std::vector<ZControl*> Controls;
};
