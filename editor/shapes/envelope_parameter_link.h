// Connects an envelope graph with the host parameters of its envelope's first points, for effects that have them.
//
//     ZEnvelopeParameterLink link{control.Graph, effect.curve, plugin.channelCountLock};
//     ZViewLink graphLink = effect.curveGraph.Attach(link), editorLink = effect.curveEditor.Attach(link);
#pragma once

#include "editor/shapes/envelope_graph.h"
#include "plugin/automation/model_editors.h"

class ZEnvelopeParameterLink final : public ZEventTarget, public ZEnvelopeGraphSlot, public ZParameterEditorSlot {
 public:
  /// Has the graph show the envelope. All three outlive the link. `rebuild` runs under the lock after every change by
  /// the user or the host; the host's come on the audio thread too.
  ZEnvelopeParameterLink(ZEnvelopeGraph& graph, ZEnvelope& envelope, ZSynchronizer& lock,
                         SharedEnvelope::Rebuild rebuild = {})
      : graph(graph), envelope(envelope), rebuild(std::move(rebuild)) {
    graph.SetEnvelope(SharedEnvelope(envelope, &lock, this->rebuild));
    graph.OnChange.AddHandler(this, [this](auto&) { EnvelopeChanged.Fire(this); });
  }

  ZEnvelope& GetEnvelope() override { return envelope; }
  void OnPointSet() override {
    if (rebuild) rebuild();
  }
  void Actualise() override { graph.Invalidate(); }

 private:
  ZEnvelopeGraph& graph;
  ZEnvelope& envelope;
  const SharedEnvelope::Rebuild rebuild;
};
