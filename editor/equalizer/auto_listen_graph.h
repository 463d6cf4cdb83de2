#pragma once

#include "gui/graphs/graph.h"

class ZEqualizerBase;

/// While the left button is held on empty space, with auto-listen on or with Shift, only a band-pass at the pointer is
/// heard: frequency across, width upwards.
class ZAutoListenGraph : public ZGraph {
 public:
  /// The equalizer outlives the graph.
  explicit ZAutoListenGraph(ZEqualizerBase& equalizer) : equalizer(equalizer) {}

  void Paint(ZGraphEditor& editor, ZDrawer& drawer) override;
  bool ProcessInput(ZGraphEditor& editor, const ZSystemEvent& event) override;
  void CancelPress(ZGraphEditor&) override { StopListening(); }

 private:
  void ListenAt(const ZGraphEditor& editor, ZPoint point);
  void StopListening();

  ZEqualizerBase& equalizer;
};
