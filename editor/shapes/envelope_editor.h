// Ready-made editors of an envelope, with percent axes, the context menu and presets: a control and a dialog.
//
//     auto& shape = panel.Add<ZEnvelopeEditorControl>("Shape", SharedEnvelope(model.curve, &lock, [&] { ... }));
//     shape.SetControlType(ZControlType::Panel);
//     shape.SetCaption(Translate("Shape"));    // the presets buttons need a caption bar
//     shape.OnNotify.AddHandler(this, [this](auto&) { ... });
//
// Both post OnNotify after every edit, and show by themselves what others change in the envelope.
#pragma once

#include "editor/shapes/envelope_graph.h"
#include "gui/base/window.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/graph_editor.h"
#include "plugin/presets/preset_manager.h"

/// What the control and the window have in common: a graph editor that fills the client area, and the presets.
class EnvelopeEditorContent {
 public:
  ZEnvelopeGraph Graph;
  ZGraphEditor& GraphEditor;
  /// Of the type "zenvelope".
  ZPresetManagerBase Presets;

 protected:
  EnvelopeEditorContent(ZControl& control, const ZString& graphEditorName);

 private:
  void UpdateAxes();
  void StorePreset(const ZStoreRecord& record);

  ZAxisRendererPercents labelsX, labelsY;
};

class ZEnvelopeEditorControl : public ZControl, public EnvelopeEditorContent {
 public:
  ZEnvelopeEditorControl(ZControl* parent, const ZString& name, std::optional<SharedEnvelope> envelope = {});

  /// Without an envelope the control is disabled and shows an empty graph. Does not notify.
  void SetEnvelope(std::optional<SharedEnvelope> envelope);

  void Actualise() override { GraphEditor.Actualise(); }
};

/// Edits reach the envelope at once; Cancel, Escape and the caption's close button take them back.
///
///     auto window = std::make_unique<ZEnvelopeEditor>(this, "shape", Translate("Edit signal shape"), envelope);
///     window->OnNotify.AddHandler(this, [this](auto&) { ... });
///     ShowDialog(*this, std::move(window));
class ZEnvelopeEditor : public ZWindow, public EnvelopeEditorContent {
 public:
  ZEnvelopeEditor(ZControl* owner, const ZString& name, const ZString& title, SharedEnvelope envelope);

 private:
  void OnCancel();
  bool QueryClose() override;

  ZEnvelope backup;  // as at the opening, or as somebody else loaded it since
};
