/*
 * Keeps the graph's copy of an envelope in step with the shared one. Read fetches the shared state
 * into `envelope` and `stored`; a change is made on `envelope`, and Write swaps it in if the
 * shared state still equals `stored`. Edit wraps these steps for callers outside a drag. A change
 * that has not passed through Write is lost at the next Read.
 */
#include "editor/shapes/envelope_graph.h"

#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope_xml.h"
#include "editor/shapes/envelope_geometry.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/graph_editor.h"

namespace {

/// The labels 1 to `units`, for an envelope that has a grid of its own.
std::shared_ptr<const ZAxisRenderer> MakeUnitLabels(int units) {
  // Null takes an earlier override off the axis.
  if (units < 3 || units > 100) return nullptr;
  auto labels = std::make_shared<ZAxisRendererIntegers>();
  labels->BuildLabels(1, units, 1);
  return labels;
}

}  // namespace

void ZEnvelopeGraph::SetEnvelope(SharedEnvelope next) {
  shared = std::move(next);
  ownsEnvelope = false;
  drag.reset();
  Read();
  if (GetEditor()) UpdateTransform(*GetEditor());
  Invalidate();
}

void ZEnvelopeGraph::CreateOwnEnvelope() {
  SetEnvelope(SharedEnvelope());
  // Must follow SetEnvelope, which clears it.
  ownsEnvelope = true;
}

bool ZEnvelopeGraph::SaveState(ZXMLItem& item) const {
  if (!ownsEnvelope) return false;
  ZEnvelope own = GetEnvelope();
  // StoreEnvelope works in both directions: the flag is true for saving and false for loading.
  StoreEnvelope(own, {true, item});
  return true;
}

void ZEnvelopeGraph::LoadState(const ZXMLItem& item) {
  if (!ownsEnvelope) return;
  ZXMLItem state = item;
  Edit([&](ZEnvelope& own) { StoreEnvelope(own, {false, state}); }, false);
}

ZEnvelope ZEnvelopeGraph::GetEnvelope() const {
  ZEnvelope copy;
  shared.CopyTo(copy);
  return copy;
}

bool ZEnvelopeGraph::Read() {
  shared.CopyTo(envelope);
  if (envelope == stored) return false;
  // Compared before `stored` is replaced. A change that leaves the points alone lets a drag go on,
  // since its index still holds.
  if (envelope.Points != stored.Points) drag.reset();
  stored = envelope;
  computer.Build(stored);
  OnReload.Fire(this);
  return true;
}

void ZEnvelopeGraph::Write() {
  // The swap fails when somebody else has changed the envelope since the last Read. Then this
  // change is dropped and theirs is shown.
  if (envelope == stored || shared.ReplaceIf(stored, envelope)) {
    stored = envelope;
    computer.Build(stored);
  } else {
    // Read ends a drag only if the points differ, but a drag whose change was dropped must end in
    // either case.
    drag.reset();
    Read();
  }
  Invalidate();
}

// The drag ends first because `change` may insert or delete points, which would leave its index
// stale. OnChange is posted even if `change` did nothing, and OnEnvelopeChanged relies on that.
void ZEnvelopeGraph::Edit(const std::function<void(ZEnvelope&)>& change, bool notify) {
  drag.reset();
  Read();
  change(envelope);
  Write();
  if (GetEditor()) UpdateTransform(*GetEditor());
  if (notify) OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
}

void ZEnvelopeGraph::OnEnvelopeChanged() {
  Edit([](ZEnvelope&) {});
}

void ZEnvelopeGraph::AddPointAt(ZGraphEditor& editor, ZPoint pixel) {
  // The count is tested on fresh points; Edit reads once more before it inserts.
  Read();
  if (std::ssize(envelope.Points) < MaximumPointCount)
    Edit([&](ZEnvelope& target) { GetGeometry(editor).AddPoint(target, pixel); });
}

void ZEnvelopeGraph::NotifyChange() {
  changePending = true;
  if (ImmediateNotification) PostPendingChange();
}

bool ZEnvelopeGraph::PostPendingChange() {
  // Cleared before posting, so several changes during one press give a single event when
  // notification is not immediate.
  if (!std::exchange(changePending, false)) return false;
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
  return true;
}

// The result refers to the members. The computer belongs to `stored`, so values on the curve lag
// behind edits of `envelope` until Write.
EnvelopeGeometry ZEnvelopeGraph::GetGeometry(const ZGraphEditor& editor) {
  return {envelope, computer, editor};
}

void ZEnvelopeGraph::UpdateTransform(ZGraphEditor& editor) {
  Read();
  editor.AxisX.Override = MakeUnitLabels(envelope.OverrideUnitsX);
  editor.AxisY.Override = MakeUnitLabels(envelope.OverrideUnitsY);
  // The timer's own call below ends here as well.
  if (watch.IsRunning()) return;
  watch.EveryTick([this] {
    // Read comes last, so a hidden graph does not fetch the envelope.
    if (!GetEditor() || !GetEditor()->IsShowing() || !Read()) return;
    UpdateTransform(*GetEditor());
    Invalidate();
  });
}

void ZEnvelopeGraph::GetHelpText(ZXMLItem& help) const {
  // These are fixed texts, so a change to the mouse or key handling must be carried over by hand.
  AddHelpItem(help,
              "<control>Left mouse button</control> can be used to select points. If there is a <i>point</i>, you can "
              "move it (or the entire selection) by dragging it. If there is a <i>curvature circle</i>, you can setup "
              "tension by dragging it. If there is a <i>line</i>, you can drag both edge points of it. If there is a "
              "<i>smoothing controller</i>, you can drag its size. Hold <control>Shift</control> to drag more "
              "accurately. Hold <control>Ctrl</control> to create a new point and remove any points above or below.");
  AddHelpItem(help,
              "<control>Left mouse button double click</control> can be used to create a new point. If there is a "
              "<i>point</i>, it will be removed instead. If there is a <i>curvature circle</i>, zero tension will be "
              "set. If there is a <i>smoothing controller</i>, zero size will be set.");
  AddHelpItem(help,
              "<control>Right mouse button</control> shows a context menu relevant to object under the cursor or the "
              "entire selection. Hold <control>Ctrl</control> to remove any points above or below.");
  AddHelpItem(help,
              "<control>Middle mouse button</control> drag creates a new point and removes any points above or below. "
              "It is equal to holding Ctrl and dragging using left mouse button.");
  AddHelpItem(help,
              "<control>Mouse wheel</control> over a point modifies its smoothing controller. If the point is "
              "selected, the entire selection is modified.");
  AddHelpItem(help,
              "<control>Ctrl+A</control> selects all points. <control>Delete</control> deletes all selected points.");
}
