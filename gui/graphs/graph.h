// The base of everything that a ZGraphEditor shows: curves, bars, points, images.
//
// Positions come in three kinds: the graph's own units; normalized ones, 0 to 1 over its ranges, which all graphs of an
// editor share; and pixels of the editor. ZGraphMapping converts between the first and the last.
#pragma once

#include <optional>
#include <vector>

#include "core/base/geometry.h"
#include "core/threads/event.h"
#include "core/values/color.h"
#include "gfx/style_enums.h"

class ZDrawer;
class ZGraphEditor;
class ZXMLItem;
struct ZSystemEvent;

using ZGraphPoint = ZVector2DT<double>;

struct ZGraphRanges {
  double MinX = 0, MaxX = 1, MinY = 0, MaxY = 1;

  /// The value at a normalized position.
  ZGraphPoint At(ZGraphPoint normalized) const {
    return {MinX + (MaxX - MinX) * normalized.x, MinY + (MaxY - MinY) * normalized.y};
  }
  bool operator==(const ZGraphRanges&) const = default;
};

/// Between a graph's units and pixels. The ends of the visible range fall on the centres of the outermost pixels of the
/// area, and y grows upwards. Pixels are always finite and fit an int, whatever the value.
class ZGraphMapping {
 public:
  /// `view` is the visible part of `ranges`, normalized.
  ZGraphMapping(const ZGraphRanges& ranges, const ZGraphRanges& view, const ZRect& area);

  double ToPixelX(double value) const { return x.ToPixel(value); }
  double ToPixelY(double value) const { return y.ToPixel(value); }
  double ToValueX(double pixel) const { return x.ToValue(pixel); }
  double ToValueY(double pixel) const { return y.ToValue(pixel); }
  ZGraphPoint ToPixel(ZGraphPoint value) const { return {ToPixelX(value.x), ToPixelY(value.y)}; }
  ZGraphPoint ToValue(ZPoint pixel) const { return {ToValueX(pixel.x), ToValueY(pixel.y)}; }
  ZPoint ToNearestPixel(ZGraphPoint value) const;

 private:
  struct Axis {
    Axis(double from, double to, int firstPixel, int lastPixel);
    double ToPixel(double value) const;
    double ToValue(double pixel) const { return from + (pixel - origin) * unit; }
    double from, origin, scale, unit;
  };
  Axis x, y;
};

/// A graph belongs to whoever made it, and is shown by one editor at a time. Either may be destroyed first. GUI thread.
class ZGraph : public ZEventTarget {
 public:
  /// Graphs are painted layer by layer, and inside a layer from the last of the editor's list to the first.
  enum class ZLayer {
    Normal,
    Top,
    Overlay,  // also above the editor's label box and zoom rectangle
  };

  ZGraph() = default;
  ~ZGraph() override;
  ZGraph(const ZGraph&) = delete;
  ZGraph& operator=(const ZGraph&) = delete;

  // Call Invalidate after changing these.

  bool Active = true;  // receives input
  bool Visible = true;
  ZLayer Layer = ZLayer::Normal;
  ZStdColor ColorIndex = ZStdColor::Shape;
  ZColor OwnColor;  // takes the place of the style's colour unless its alpha is 0
  float Opacity = 1;

  /// Null while no editor shows the graph.
  ZGraphEditor* GetEditor() const { return editor; }
  /// Repaints the editor, if there is one.
  void Invalidate() const;
  /// Sets `Visible`. What disappears is no longer dragged.
  void Show(bool show);
  /// Own or style colour with the opacity applied; its alpha is at least 1.
  virtual ZColor GetColor(const ZDrawer& drawer) const;
  /// What fills the editor's area when it is not zoomed.
  virtual ZGraphRanges GetRanges() const { return {}; }
  ZGraphMapping GetMapping(const ZGraphEditor& editor) const;

  // Called by the editor. Pixels are the editor's; use ZControl::ToControl on events.

  /// What lies below all graphs.
  virtual void PaintGround(ZGraphEditor&, ZDrawer&) {}
  /// May run several times for one picture, each time with another clip rectangle.
  virtual void Paint(ZGraphEditor&, ZDrawer&) {}
  /// Where it paints texts that stand still. Labels that come and go keep clear of them.
  virtual std::vector<ZRect> GetTextBoxes(const ZGraphEditor&, const ZDrawer&) const { return {}; }
  /// True when the event was used; later graphs then don't see it. A press that was used belongs to the graph: moves,
  /// the wheel and releases go to it alone until no button is down.
  virtual bool ProcessInput(ZGraphEditor&, const ZSystemEvent&) { return false; }
  /// No release will follow the last press: end any drag.
  virtual void CancelPress(ZGraphEditor&) {}
  virtual std::optional<ZStdCursor> GetCursor(ZGraphEditor&, ZPoint) { return {}; }
  /// Appends lines of usage with AddHelpItem.
  virtual void GetHelpText(ZXMLItem&) const {}
  /// The view or the graph area has changed, the graph was added, or the editor was actualised.
  virtual void UpdateTransform(ZGraphEditor&) {}
  /// For what belongs to the window alone. A graph never stores a model here: the window's state would overwrite it.
  virtual bool SaveState(ZXMLItem&) const { return false; }
  virtual void LoadState(const ZXMLItem&) {}

  /// Appends the translation of `markup` to a help record.
  static void AddHelpItem(ZXMLItem& help, const char* markup);

 private:
  friend class ZGraphEditor;
  ZGraphEditor* editor = nullptr;
};

/// A graph whose owner sets the ranges.
class ZGraphWithRanges : public ZGraph {
 public:
  ZGraphRanges Ranges;
  ZGraphRanges GetRanges() const override { return Ranges; }
};
