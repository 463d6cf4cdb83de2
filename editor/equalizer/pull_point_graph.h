// The bands of an equalizer as markers that the user drags: frequency across, gain upwards, a bar for the width and
// handles for the dynamic gain.
#pragma once

#include <functional>

#include "core/base/string.h"
#include "editor/equalizer/band_marker.h"
#include "gui/base/unsteady_hand.h"
#include "gui/graphs/graph.h"

class ZEqualizerBase;
struct BandPoint;

struct ZOnBandClickParams : ZOnItemParams<int> {
  bool ctrl = false;  // held as the button went down
};

/// Edits the bands of the equalizer, and keeps its `currentBand` at the band that is being dragged.
class ZPullPointGraph : public ZGraph {
 public:
  /// The equalizer outlives the graph.
  explicit ZPullPointGraph(ZEqualizerBase& equalizer);
  ~ZPullPointGraph() override;

  /// Posted with the band's index for every change, and once more when its drag ends.
  ZEvent<ZOnItemParams<int>> OnPointChange;
  /// Posted when the right button is pressed and released on the same marker.
  ZEvent<ZOnBandClickParams> OnPointRightClick;

  bool LiveNotification = true;  // false: a drag posts OnPointChange only when it ends
  bool DynamicsHandles;          // at first for a dynamic equalizer
  /// With both, the handle stands on the side to which the gain moves. One alone shows the whole range.
  bool HandleAbove = true, HandleBelow = true;
  /// The text beside a dragged marker. Null: the editor's text of the point.
  std::function<ZString(const BandPoint&)> PointText;

  ZGraphRanges GetRanges() const override;
  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  bool ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) override;
  void CancelPress(ZGraphEditor& editor) override { EndDrag(); }
  std::optional<ZStdCursor> GetCursor(ZGraphEditor& editor, ZPoint point) override;
  void GetHelpText(ZXMLItem& help) const override;

  enum class Part { Marker, Width, Dynamics };
  struct Hit {
    Part part;
    int band;
  };
  /// What a press would take.
  std::optional<Hit> HitTest(const ZGraphEditor& editor, ZPoint point) const;

 private:
  struct Drag : Hit {
    ZPoint anchor;      // where the last step ended: handles and fine drags go from step to step
    int direction;      // of a width drag: -1 for the left bar, 1 for the right one
    ZPoint press;       // a marker follows the pointer from here,
    ZGraphPoint start;  // and from where the user had put the band
  };

  const BandPoint& GetBand(int index) const;
  int GetBandCount() const;
  /// Where the user has put it.
  ZGraphPoint GetPlace(int band) const;
  ZPoint GetCenter(const ZGraphEditor& editor, int band) const;
  bool HasWidthBar(const BandPoint& band) const;
  bool HasDynamicsHandle(const BandPoint& band) const;
  /// The band that is dragged or under the pointer, or -1.
  int FindLitBand(const ZGraphEditor& editor) const;

  void BeginDrag(const ZGraphEditor& editor, Hit hit, ZPoint point);
  void ContinueDrag(ZGraphEditor& editor, const ZSystemEvent& event);
  void EndDrag();
  bool DoubleClick(const ZGraphEditor& editor, const ZSystemEvent& event);
  void RightClick(const ZGraphEditor& editor, const ZSystemEvent& event);
  bool Wheel(const ZGraphEditor& editor, const ZSystemEvent& event);
  void ResetHandle(Hit hit);
  void PostChange(int band);

  void PaintHandles(ZDrawer& drawer, const BandPoint& band, ZPoint center, ZColor color) const;
  ZString GetDragText(const ZGraphEditor& editor) const;

  ZEqualizerBase& equalizer;
  std::optional<Drag> drag;
  BeforeClick<std::pair<int, ZGraphPoint>> beforeClick;  // on a marker: the band and its place
  int rightPressBand = -1;
  int litBand = -1;  // in the last picture
};

/// The graph of an equalizer window, whose owner answers a right click with the band's settings.
class BandGraphType : public ZPullPointGraph {
 public:
  using ZPullPointGraph::ZPullPointGraph;
  void GetHelpText(ZXMLItem& help) const override;
};
