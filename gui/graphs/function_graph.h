#pragma once

#include <vector>

#include "gui/graphs/graph.h"

/// Draws y = f(x) as a curve with a filled area below it, evaluated once for each pixel column.
///
///     class ResponseGraph : public ZFunctionGraph {
///       void Prepare(ZGraphEditor&, ZDrawer&) override { curve.Take(equalizer, 0); }
///       double ValueAt(double x) const override { return curve.GetLevel(x); }
///     };
///
/// Values outside the y range are drawn at its edge; NaN is drawn as the base value.
class ZFunctionGraph : public ZGraphWithRanges {
 public:
  double BaseValue = 0;  // the area reaches from the curve to this value
  bool DrawLine = true;
  bool DrawFill = true;
  uint8_t FillAlpha = 100;  // 256ths of the line's alpha
  bool ThickLine = false;
  bool Dashed = false;

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;

 protected:
  /// Begins every paint: copies what ValueAt needs. May draw under the curve; the drawer is clipped to the graph area.
  virtual void Prepare(ZGraphEditor&, ZDrawer&) {}
  virtual double ValueAt(double x) const = 0;

 private:
  void StrokeDashes(ZDrawer& drawer, int left, double width, ZColor color) const;

  std::vector<ZGraphPoint> points;  // keeps its memory between paints
};
