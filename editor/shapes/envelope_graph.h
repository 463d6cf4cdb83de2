// An envelope as a curve that the user edits with the mouse.
//
//     graph.SetEnvelope(SharedEnvelope(modulator.envelope, &lock, [&] { modulator.Rebuild(); }));
//     editor.AddGraph(graph);
//     graph.OnChange.AddHandler(this, [this](auto&) { PostNotify(); });
//
// The graph works on a copy, which it renews before every paint and event and at every tick while it is showing, and
// swaps each change in as a whole. Points are therefore named by index. A drag ends when somebody else changes any
// of them, so the owner's rebuild must leave them as they are.
#pragma once

#include <climits>

#include "core/base/string.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/envelopes/shared_envelope.h"
#include "dsp/generator/step_sequence.h"
#include "gui/base/gui_timer.h"
#include "gui/base/unsteady_hand.h"
#include "gui/graphs/graph.h"

class EnvelopeGeometry;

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
  /// Fired when the graph finds that somebody else has changed the envelope. GetEnvelope gives the new one.
  ZCallback<ZOnNotifyParams> OnReload;
  /// Fired when the right button is released without a modifier. Without a handler, ZEnvelopeGraphMenu opens.
  ZCallback<ZOnEnvelopeMenuParams> OnMenu;

  bool Filled = true;
  double BaseValue = 0;               // the filled area reaches from the curve to this value
  bool ImmediateNotification = true;  // false: changes by the mouse post OnChange when the button is released
  int MinimumPointCount = 0, MaximumPointCount = INT_MAX;
  /// The text beside a dragged point. Null: the editor's text of the point.
  std::function<ZString(const ControlPoint&)> PointText;
  /// What the step sequencer last showed for this graph; nothing before its first use.
  std::optional<ZStepSequence> Steps;

  /// Ends any drag and repaints.
  void SetEnvelope(SharedEnvelope envelope);
  /// Only such an envelope is part of the saved window state; one of a model belongs to the model.
  void CreateOwnEnvelope();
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
  bool SaveState(ZXMLItem& item) const override;
  void LoadState(const ZXMLItem& item) override;
  std::optional<ZStdCursor> GetCursor(ZGraphEditor& editor, ZPoint point) override;
  void GetHelpText(ZXMLItem& help) const override;
  void UpdateTransform(ZGraphEditor& editor) override;

 private:
  enum class DragKind { Rectangle, Point, Selection, Curvature, Segment, SmoothingLeft, SmoothingRight };
  struct Drag {
    DragKind kind = DragKind::Rectangle;
    int index = 0;           // of the point, or of the segment's first point
    ZGraphPoint start, end;  // the corners of the rectangle
    ZPoint lag;              // from the pointer to what it holds, after fine steps

    bool Encloses(const ControlPoint& point) const;
  };

  // envelope_graph.cpp
  /// Renews the copy from the model. True when somebody else has changed that.
  bool Read();
  /// Hands the changed copy to the model, unless that has changed meanwhile. Repaints.
  void Write();
  void NotifyChange();
  /// True when a change was waiting.
  bool PostPendingChange();
  EnvelopeGeometry GetGeometry(const ZGraphEditor& editor);

  // envelope_graph_input.cpp
  /// What a press at this pixel would drag.
  Drag FindDrag(const ZGraphEditor& editor, ZPoint pixel);
  bool Press(const ZGraphEditor& editor, const ZSystemEvent& event);
  void DoubleClick(const ZGraphEditor& editor, const ZSystemEvent& event);
  void Move(const ZGraphEditor& editor, const ZSystemEvent& event);
  void DragPoints(const ZGraphEditor& editor, const ZSystemEvent& event);
  void DragCurvature(const ZGraphEditor& editor, ZPoint pixel);
  void DragSegment(const ZGraphEditor& editor, const ZSystemEvent& event);
  void DragSmoothing(const ZGraphEditor& editor, ZPoint pixel);
  bool Release();
  void Draw(const ZGraphEditor& editor, ZPoint pixel, int previousColumn);
  void Erase(const ZGraphEditor& editor, int column, int previousColumn);
  bool Wheel(const ZGraphEditor& editor, const ZSystemEvent& event);
  bool ProcessKey(const ZSystemEvent& event);
  void RequestMenu(ZGraphEditor& editor, ZPoint pixel);
  std::vector<int> GetSelectedPoints() const;

  // envelope_graph_paint.cpp
  void PaintCurve(const ZGraphEditor& editor, ZDrawer& drawer, ZColor color);
  void PaintPoints(const ZGraphEditor& editor, ZDrawer& drawer, ZColor color);
  ZString GetDragText(const ZGraphEditor& editor) const;

  bool ownsEnvelope = true;
  SharedEnvelope shared;
  ZEnvelope stored;            // what the model held when it was last read or written
  ZEnvelope envelope;          // the copy that is shown and edited
  ZEnvelopeComputer computer;  // of `stored`
  std::optional<Drag> drag;
  BeforeClick<ZEnvelope> beforeClick;  // not of the pencil's marks
  ZEnvelope afterClick;
  ZPoint lastPointer;
  bool changePending = false;
  ZGuiTimer watch;
};

/// Draws an envelope as a plain curve into the whole area of a drawer, inside a margin of one pixel: a preview.
void DrawEnvelopePolyline(const ZEnvelope& envelope, ZDrawer& drawer, ZColor color);
