/*
 * Translates pointer events into the listening settings of the equalizer: a press starts, moves
 * adjust, and a release or a cancelled press ends it. The flag `equalizer.listening` is the only
 * state, and painting, moving and stopping all depend on it.
 */
#include "editor/equalizer/auto_listen_graph.h"

#include <cmath>

#include "core/values/unit_text.h"
#include "editor/equalizer/band_ranges.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/equalizer/equalizer_base.h"

void ZAutoListenGraph::Paint(ZGraphEditor& editor, ZDrawer&) {
  if (!equalizer.listening) return;
  editor.SetMessage(FormatFrequency(equalizer.listenFrequency) + "\n" + FormatPitch(equalizer.listenFrequency));
}

bool ZAutoListenGraph::ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) {
  const ZPoint point = editor.ToControl(event);
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      if (!editor.VisibleRect.Contains(point.x, point.y) || !(equalizer.autoListenEnabled || event.Shift()))
        return false;
      ListenAt(editor, point);
      return true;
    case ZSystemEvent::MouseMove:
      if (equalizer.listening) ListenAt(editor, point);
      // Without a press that began here, moves are reported as not handled.
      return equalizer.listening;
    case ZSystemEvent::LeftUp:
      StopListening();
      return true;
    default:
      return false;
  }
}

void ZAutoListenGraph::ListenAt(const ZGraphEditor& editor, ZPoint point) {
  const ZGraphPoint position = editor.GetViewMapping().ToValue(point);
  // The horizontal scale is logarithmic: BandRanges yields the exponent, so 3 becomes 1000 Hz.
  // Clamping first keeps a drag beyond the edge at the outermost frequency.
  equalizer.listenFrequency = std::pow(10, BandRanges.At({std::clamp(position.x, 0.0, 1.0), 0}).x);
  equalizer.listenWidth = std::clamp(position.y, 0.0, 1.0);
  equalizer.listening = true;
  equalizer.UpdateFilters();
  Invalidate();
}

void ZAutoListenGraph::StopListening() {
  if (!equalizer.listening) return;
  equalizer.listening = false;
  equalizer.UpdateFilters();
  Invalidate();
}
