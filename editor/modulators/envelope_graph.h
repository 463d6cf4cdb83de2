// An envelope as a curve that the user edits with the mouse.
//
//     graph.SetEnvelope(SharedEnvelope(modulator.envelope, &lock, [&] { modulator.Rebuild(); }));
//     editor.AddGraph(graph);
//     graph.OnChange.AddHandler(this, [this](auto&) { PostNotify(); });
//
// The graph works on a copy, which it renews before every paint and event, and swaps each change in as a whole. Points
// are therefore named by index. A drag ends when somebody else changes their number.
#pragma once

#include <array>
#include <climits>

#include "core/base/string.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/envelopes/shared_envelope.h"
#include "gui/graphs/graph.h"

/// What a right click asks a menu for.
struct ZOnEnvelopeMenuParams : ZEventParams {
  ZGraphEditor* editor = nullptr;
  ZPoint position;          // in the editor; for ZEnvelopeGraph::AddPointAt
  std::vector<int> points;  // that the menu works on: ascending indexes, which a load may make stale
  bool offerInsert = false;
};

class ZEnvelopeGraph : public ZGraph {
 public:
  using ControlPoint = ZEnvelope::ControlPoint;

  /// Shows an empty envelope of its own.
  ZEnvelopeGraph() = default;

  /// Posted after every change, and after a mere press of the left button.
  ZEvent<ZOnNotifyParams> OnChange;
  /// Fired at once when the right button is released without Shift or Ctrl. The handler may run a modal menu.
  ZCallback<ZOnEnvelopeMenuParams> OnMenu;

  bool Filled = true;
  double BaseValue = 0;               // the filled area reaches from the curve to this value
  bool ImmediateNotification = true;  // false: changes by the mouse post OnChange when the button is released
  int MinimumPointCount = 0, MaximumPointCount = INT_MAX;
  /// The text beside a dragged point. Null: the editor's text of the point.
  std::function<ZString(const ControlPoint&)> PointText;
  /// What the step sequencer last showed for this graph; the count is -1 before its first use.
  int StepCount = -1;
  std::array<float, 32> StepValues{};

  /// Ends any drag and repaints.
  void SetEnvelope(SharedEnvelope envelope);
  void CreateOwnEnvelope() { SetEnvelope(SharedEnvelope()); }
  const SharedEnvelope& GetSharedEnvelope() const { return shared; }
  /// A copy of the envelope as it is now.
  ZEnvelope GetEnvelope() const;
  /// Changes the envelope: `change` gets a fresh copy, and leaves its points sorted. Repaints, and notifies if asked.
  void Edit(const std::function<void(ZEnvelope&)>& change, bool notify = true);
  /// For whoever changed the envelope in another way, such as a preset: repaints and posts OnChange.
  void OnEnvelopeChanged();
  /// Inserts a point at a pixel of the editor, snapped as the envelope asks. Nothing at the maximum count.
  void AddPointAt(ZGraphEditor& editor, ZPoint pixel);

  ZGraphRanges GetRanges() const override { return {envelope.MinX, envelope.MaxX, envelope.MinY, envelope.MaxY}; }
  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  bool ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) override;
  void CancelPress(ZGraphEditor& editor) override;
  std::optional<ZStdCursor> GetCursor(ZGraphEditor& editor, ZPoint point) override;
  void GetHelpText(ZXMLItem& help) const override;
  void UpdateTransform(ZGraphEditor& editor) override;

 private:
  SharedEnvelope shared;
  ZEnvelope envelope;  // the copy
};

/// Draws an envelope as a plain curve into the whole area of a drawer, inside a margin of one pixel: a preview.
void DrawEnvelopePolyline(const ZEnvelope& envelope, ZDrawer& drawer, ZColor color);
