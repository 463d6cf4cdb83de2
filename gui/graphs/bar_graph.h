#pragma once

#include <functional>
#include <span>

#include "gui/graphs/graph.h"

/// Values as adjacent bars that the user draws with the left button and resets with the right one. Bars narrower than
/// two pixels are neither shown nor edited.
///
///     bars.GetValues = [this] { return std::span(levels).first(count); };
///     bars.SetValue = [this](int index, double value) { levels[index] = value; };
class ZBarGraph : public ZGraph {
 public:
  /// Asked at every paint and mouse event. The span must stay valid until the next call.
  std::function<std::span<const float>()> GetValues;
  std::function<void(int index, double value)> SetValue;
  double Minimum = 0, Maximum = 1;
  double Base = 0;  // bars grow from this value, and the right button sets it
  /// Posted with the index of a bar that was set.
  ZEvent<ZOnItemParams<int>> OnChange;

  /// The most bars that are wide enough when they share a graph area.
  static int CountFittingBars(const ZRect& area);

  ZGraphRanges GetRanges() const override { return {0, 1, Minimum, Maximum}; }
  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  bool ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) override;
  void GetHelpText(ZXMLItem& help) const override;

 private:
  ZPoint lastPointer;
};
