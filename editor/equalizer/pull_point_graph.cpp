/*
 * Turns mouse events on the graph into edits of the equalizer's bands. HitTest decides what lies
 * under the pointer; a press on it fills `drag`, moves write new values through the equalizer's
 * Edit, and the release empties `drag` again. While `drag` is set, the equalizer's `currentBand`
 * names the same band, so both have to be set and cleared together. Markers are found where the
 * bands stand now, but edits start from the unmodulated values, so that a modulator's offset is
 * not written into the setting. PostChange follows the edits, to tell listeners and repaint.
 */
#include "editor/equalizer/pull_point_graph.h"

#include <cmath>

#include "editor/equalizer/band_ranges.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/equalizer/equalizer_base.h"

namespace {

// Parts of the range that one pixel, or one notch of the wheel, moves a value by.
constexpr double DragStep = 0.005, WheelStep = 0.025, FineStep = 0.0005;
// Equals the longest bar that DrawHandle paints, 10 + 40 pixels, so a short bar can also be
// gripped beyond its drawn end.
constexpr int HandleReach = 50;  // pixels from the edge of a marker

}  // namespace

ZPullPointGraph::ZPullPointGraph(ZEqualizerBase& equalizer)
    : DynamicsHandles(equalizer.IsDynamic()), equalizer(equalizer) {}

// EndDrag would not do here: it also posts OnPointChange, with this dying graph as the sender.
ZPullPointGraph::~ZPullPointGraph() {
  // With auto-listen the dragged band is heard alone, which must not outlast the window.
  if (!drag) return;
  equalizer.currentBand = -1;
  equalizer.RequestUpdate();
}

ZGraphRanges ZPullPointGraph::GetRanges() const {
  return BandRanges;
}

const BandPoint& ZPullPointGraph::GetBand(int index) const {
  return equalizer.GetBands()[index];
}

int ZPullPointGraph::GetBandCount() const {
  return static_cast<int>(equalizer.GetBands().size());
}

ZGraphPoint ZPullPointGraph::GetPlace(int band) const {
  return {equalizer.GetUnmodulatedField(band, BandField::Frequency),
          equalizer.GetUnmodulatedField(band, BandField::Gain)};
}

// Takes the band's present values, unlike GetPlace, so that a marker moved by a modulator is
// caught where it is seen.
ZPoint ZPullPointGraph::GetCenter(const ZGraphEditor& editor, int band) const {
  return GetMapping(editor).ToNearestPixel({GetBand(band).Frequency, GetBand(band).Gain});
}

// Painting and hit testing both ask this, so a bar can be gripped only on a band that shows one.
bool ZPullPointGraph::HasWidthBar(const BandPoint& band) const {
  return band.Enabled && equalizer.types.GetInfo(band.Type).hasQ;
}

bool ZPullPointGraph::HasDynamicsHandle(const BandPoint& band) const {
  return DynamicsHandles && band.Enabled && equalizer.types.GetInfo(band.Type).hasGain;
}

// In the order of precedence: the first enabled marker, the last disabled one, a width bar, a dynamics handle. Of a
// band out of view, the handles may still be seen.
std::optional<ZPullPointGraph::Hit> ZPullPointGraph::HitTest(const ZGraphEditor& editor, ZPoint point) const {
  if (!editor.GetInputArea().Contains(point.x, point.y)) return {};
  const int radius = editor.ScaleX(BandMarkerRadius), reach = radius + editor.ScaleX(HandleReach);
  std::optional<Hit> disabled, width, dynamics;
  for (int i = 0; i < GetBandCount(); ++i) {
    const BandPoint& band = GetBand(i);
    const ZPoint center = GetCenter(editor, i), offset = point - center;
    const bool inColumn = std::abs(offset.x) <= radius, inRow = std::abs(offset.y) <= radius;
    // The reach of a marker is a square, not a circle. A marker whose centre has left the graph
    // area cannot be hit.
    if (inColumn && inRow && editor.GetGraphArea().Contains(center.x, center.y)) {
      if (band.Enabled) return Hit{Part::Marker, i};
      disabled = Hit{Part::Marker, i};
    }
    if (!width && inRow && std::abs(offset.x) <= reach && HasWidthBar(band)) width = Hit{Part::Width, i};
    // A negative offset is above the marker. With both flags set, either side takes the press,
    // even when the bar is drawn only on the other.
    if (!dynamics && inColumn && std::abs(offset.y) <= reach && (offset.y < 0 ? HandleAbove : HandleBelow) &&
        HasDynamicsHandle(band))
      dynamics = Hit{Part::Dynamics, i};
  }
  return disabled ? disabled : width ? width : dynamics;
}

int ZPullPointGraph::FindLitBand(const ZGraphEditor& editor) const {
  if (drag) return drag->band;
  const auto hit = editor.GetPointer() ? HitTest(editor, *editor.GetPointer()) : std::nullopt;
  return hit ? hit->band : -1;
}

bool ZPullPointGraph::ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint point = editor.ToControl(event);
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      if (const auto hit = HitTest(editor, point)) {
        BeginDrag(editor, *hit, point);
        // Has to come after BeginDrag, which reads the band's place into `start`. DoubleClick goes
        // back to it if the hand slips between the two clicks.
        if (hit->part == Part::Marker) beforeClick.Store(event, {hit->band, drag->start});
      }
      return drag.has_value();
    case ZSystemEvent::MouseMove:
      if (drag) ContinueDrag(editor, event);
      // Paint stores the band it has lit in `litBand`, so hovering repaints only when the
      // highlight has to change.
      if (FindLitBand(editor) != litBand) Invalidate();
      return drag.has_value();
    case ZSystemEvent::LeftUp:
      EndDrag();
      return true;
    case ZSystemEvent::LeftDoubleClick:
      return DoubleClick(editor, event);
    case ZSystemEvent::RightDown: {
      const auto hit = HitTest(editor, point);
      rightPressBand = hit ? hit->band : -1;
      return hit.has_value();
    }
    case ZSystemEvent::RightUp:
      RightClick(editor, event);
      return true;
    case ZSystemEvent::MouseWheel:
      return Wheel(editor, event);
    default:
      return false;
  }
}

void ZPullPointGraph::BeginDrag(const ZGraphEditor& editor, Hit hit, ZPoint point) {
  drag = Drag{hit, point, point.x < GetCenter(editor, hit.band).x ? -1 : 1, point, GetPlace(hit.band)};
  // Set before GetSoloBand is asked, because with auto-listen the band heard alone is the one
  // being dragged.
  equalizer.currentBand = hit.band;
  if (equalizer.GetSoloBand() >= 0) equalizer.UpdateFilters();
  Invalidate();
}

void ZPullPointGraph::ContinueDrag(ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint point = editor.ToControl(event);
  // This also drops the move that can follow when the cursor is put back on the anchor, which
  // would otherwise count as a step.
  if (point == drag->anchor) return;
  // Division by the scale makes a step independent of the zoom: 20 pixels at scale 2 count as 10.
  // Screen Y grows downwards, hence the swapped order for the gain.
  const ZGraphPoint moved{(point.x - drag->anchor.x) / editor.GetScale(),
                          (drag->anchor.y - point.y) / editor.GetScale()};
  const double step = event.Ctrl() ? FineStep : DragStep;
  const ZGraphPoint span{BandRanges.MaxX - BandRanges.MinX, BandRanges.MaxY - BandRanges.MinY};
  const auto move = [&](BandField field, double distance) {
    return equalizer.GetUnmodulatedField(drag->band, field) + distance;
  };

  if (drag->part == Part::Marker) {
    ZGraphPoint next;
    if (event.Ctrl()) {
      // Fine steps add to the current value: 10 pixels at scale 1 move the frequency by 10 *
      // 0.0005, or 0.5% of its span.
      next = {move(BandField::Frequency, moved.x * step * span.x), move(BandField::Gain, moved.y * step * span.y)};
    } else {
      const ZGraphMapping mapping = GetMapping(editor);
      const ZGraphPoint from = mapping.ToValue(drag->press), to = mapping.ToValue(point);
      // Measured from the press, not from the last step, so rounding does not add up and a marker
      // gripped off its centre does not jump to the pointer.
      next = {drag->start.x + (to.x - from.x), drag->start.y + (to.y - from.y)};
    }
    // Shift sends only the gain and Alt only the frequency. With both held nothing is edited.
    const std::pair x{BandField::Frequency, next.x}, y{BandField::Gain, next.y};
    // What stays is no edit: a modulator may be moving it.
    if (!event.Shift() && !event.Alt())
      equalizer.Edit(drag->band, {x, y});
    else if (event.Shift() != event.Alt())
      equalizer.Edit(drag->band, {event.Shift() ? y : x});
    // What a key has held back or slowed down goes on from there when the key is let go before the button.
    if (event.Ctrl() || event.Shift()) {
      // If Shift is held while the pointer goes 30 pixels right, `press.x` goes along, so
      // releasing the key leaves a distance of 0 and no jump.
      drag->press.x = point.x;
      drag->start.x = move(BandField::Frequency, 0);
    }
    if (event.Ctrl() || event.Alt()) {
      drag->press.y = point.y;
      drag->start.y = move(BandField::Gain, 0);
    }
  } else if (drag->part == Part::Width) {
    // The direction makes an outward pull widen on both sides: the left bar moved 10 pixels left
    // at scale 1 adds -1 * -10 * 0.005 = 0.05.
    equalizer.Edit(drag->band, {{BandField::Q, move(BandField::Q, drag->direction * moved.x * step)}});
  } else {
    equalizer.Edit(drag->band, {{BandField::DynamicsDepth, move(BandField::DynamicsDepth, moved.y * step * span.y)}});
  }
  // The hidden pointer stays on a handle, so the edge of the screen never ends its drag.
  if (drag->part == Part::Marker || !editor.SetCursorPosition(drag->anchor)) drag->anchor = point;
  PostChange(drag->band);
}

void ZPullPointGraph::EndDrag() {
  if (!drag) return;
  // Has to be read before `currentBand` is cleared, or the band would no longer count as heard
  // alone and the filters would not be updated at once.
  const bool wasAlone = equalizer.GetSoloBand() >= 0;
  equalizer.currentBand = -1;
  if (wasAlone) equalizer.UpdateFilters();  // at once: when the editor closes, the change that is posted comes late
  // The exchange empties `drag` before PostChange runs, so the event goes out even with
  // LiveNotification off.
  PostChange(std::exchange(drag, std::nullopt)->band);
}

bool ZPullPointGraph::DoubleClick(const ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint point = editor.ToControl(event);
  if (const auto hit = HitTest(editor, point)) {
    if (hit->part == Part::Marker) {
      const auto* const before = beforeClick.Find(event);
      // The first click began a drag that may have moved the band by a few pixels. Its old place
      // is restored only if that click was on the same band.
      if (before && before->first == hit->band && before->second != GetPlace(hit->band))
        equalizer.Edit(hit->band, {{BandField::Frequency, before->second.x}, {BandField::Gain, before->second.y}});
      equalizer.Edit(hit->band, {{BandField::Enabled, !GetBand(hit->band).Enabled}});
    } else {
      ResetHandle(*hit);
    }
    PostChange(hit->band);
    return true;
  }

  if (event.Shift()) return false;  // each press is for listening

  // On empty space the nearest disabled band appears, as a fresh one, and follows the button that is still down.
  const ZGraphPoint value = GetMapping(editor).ToValue(point);
  int nearest = -1;
  double least = INFINITY;
  for (int i = 0; i < GetBandCount(); ++i) {
    const double distance = std::hypot(GetBand(i).Frequency - value.x, GetBand(i).Gain - value.y);
    // Only disabled bands compete, and at equal distance the lower index wins. With every band
    // enabled `nearest` stays -1 and the click is refused.
    if (GetBand(i).Enabled || !(distance < least)) continue;
    nearest = i;
    least = distance;
  }
  if (nearest < 0) return false;
  // Built complete and handed over in one Edit, so nothing of the disabled band's former settings
  // survives.
  BandPoint fresh;
  fresh.Reset(equalizer.IsDynamic());
  equalizer.GetFieldInfo(BandField::Frequency).Set(fresh, value.x);
  equalizer.GetFieldInfo(BandField::Gain).Set(fresh, value.y);
  fresh.Enabled = true;
  equalizer.Edit(nearest, std::move(fresh));
  // Comes before BeginDrag, as PostChange would hold the event back during a drag when
  // LiveNotification is off. BeginDrag in turn needs the edit done, since it reads the start from
  // the band.
  PostChange(nearest);
  BeginDrag(editor, {Part::Marker, nearest}, point);
  return true;
}

void ZPullPointGraph::RightClick(const ZGraphEditor& editor, const ZSystemEvent& event) {
  const auto hit = HitTest(editor, editor.ToControl(event));
  // Only the band is compared with the press. The part under the release decides between the event
  // and a reset.
  if (!hit || hit->band != rightPressBand) return;
  if (hit->part == Part::Marker) {
    OnPointRightClick.Post(GlobalEventProcessor, {{{nullptr, this}, hit->band}, bool(event.ClickKeys() & ZKeys::Ctrl)});
  } else {
    ResetHandle(*hit);
    PostChange(hit->band);
  }
}

bool ZPullPointGraph::Wheel(const ZGraphEditor& editor, const ZSystemEvent& event) {
  // During a drag it is for the dragged band, whatever lies under the pointer.
  const auto hit = drag ? std::optional<Hit>(*drag) : HitTest(editor, editor.ToControl(event));
  // A disabled band can be adjusted too, although it shows no bar. While a handle is being dragged
  // the wheel does nothing.
  if (!hit || hit->part != Part::Marker || !equalizer.types.GetInfo(GetBand(hit->band).Type).hasQ) return false;
  const double distance = GetWheelSteps(event) * (event.Ctrl() ? FineStep : WheelStep);
  equalizer.Edit(hit->band, {{BandField::Q, equalizer.GetUnmodulatedField(hit->band, BandField::Q) + distance}});
  PostChange(hit->band);
  return true;
}

void ZPullPointGraph::ResetHandle(Hit hit) {
  if (hit.part == Part::Width)
    equalizer.Edit(hit.band, {{BandField::Q, DefaultWidth}});
  else
    equalizer.Edit(hit.band, {{BandField::DynamicsDepth, 0}});
}

void ZPullPointGraph::PostChange(int band) {
  // Without LiveNotification only the band being dragged is kept quiet; its repaint still happens
  // at each step.
  if (LiveNotification || !drag || drag->band != band)
    OnPointChange.Post(GlobalEventProcessor, {{nullptr, this}, band});
  Invalidate();
}

std::optional<ZStdCursor> ZPullPointGraph::GetCursor(ZGraphEditor& editor, ZPoint point) {
  // During a handle drag the pointer is held at its anchor, so it is hidden instead of seeming
  // stuck.
  if (drag) return drag->part == Part::Marker ? ZStdCursor::Move : ZStdCursor::Hollow;
  const auto hit = HitTest(editor, point);
  if (!hit) return {};
  return hit->part == Part::Marker  ? ZStdCursor::Move
         : hit->part == Part::Width ? ZStdCursor::ArrowLR
                                    : ZStdCursor::ArrowUD;
}

void ZPullPointGraph::GetHelpText(ZXMLItem& help) const {
  AddHelpItem(help,
              "<control>Left mouse button</control> can be used to drag a <i>point</i> or <i>point width</i>. Hold "
              "<control>Ctrl</control> for more accuracy. Hold <control>Shift</control> to keep X coordinate and move "
              "just with Y. Press <control>Alt</control> while dragging to keep Y coordinate and move just with X.");
  AddHelpItem(help, "<control>Left mouse button double-click</control> enables or disables the point.");
  AddHelpItem(help,
              "<control>Mouse wheel</control> modifies a <i>point width</i>. Hold <control>Ctrl</control> for more "
              "accuracy.");
}

void BandGraphType::GetHelpText(ZXMLItem& help) const {
  ZPullPointGraph::GetHelpText(help);
  AddHelpItem(help, "<control>Right mouse button</control> can be used to change filter type of a band.");
}
