/*
 * Gives a control and a dialog the same envelope graph, percent axes and presets through a shared
 * base class. Edits go through the graph into the shared envelope, and its change event refreshes
 * the axes and posts a notification to the host control. Loaded presets enter as graph edits too.
 * The dialog adds a backup, which it writes back on cancelling.
 */
#include "editor/shapes/envelope_editor.h"

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/module/module.h"
#include "editor/presets/preset_buttons.h"
#include "editor/presets/preset_previews.h"
#include "gui/dialogs/button_rows.h"
#include "gui/widgets/button.h"
#include "plugin/presets/curve_presets.h"

EnvelopeEditorContent::EnvelopeEditorContent(ZControl& control, const ZString& graphEditorName)
    : GraphEditor(control.Add<ZGraphEditor>(graphEditorName)) {
  control.SetClientControl(&GraphEditor);
  GraphEditor.MinClientSize = {300, 200};
  GraphEditor.AxisX.Renderer = &labelsX;
  GraphEditor.AxisY.Renderer = &labelsY;
  GraphEditor.AddGraph(Graph);
  UpdateAxes();
  Graph.OnReload.AddHandler(&Graph, [this](auto&) { UpdateAxes(); });
  Graph.OnChange.AddHandler(&control, [this, &control](auto&) {
    UpdateAxes();  // a preset may bring other ranges
    control.PostNotify();
  });

  Presets.Setup(ZModuleUser()->GetMakerDataPath(), "zenvelope",
                [this](const ZStoreRecord& record) { StorePreset(record); });
  const SharedEnvelope& envelope = Graph.GetSharedEnvelope();
  CreatePresetsButton({Presets, MakeEnvelopePreview(envelope), MakeEnvelopeFilter(envelope)}, control);
}

void EnvelopeEditorContent::UpdateAxes() {
  const ZGraphRanges ranges = GraphEditor.Extent = Graph.GetRanges();
  // Labels count in percent, so a range from 0 to 1.5 is labelled from 0 to 150.
  labelsX.BuildLabels(RoundHalfUp(100 * ranges.MinX), RoundHalfUp(100 * ranges.MaxX), 20);
  labelsY.BuildLabels(RoundHalfUp(100 * ranges.MinY), RoundHalfUp(100 * ranges.MaxY), 20);
}

// Serves both directions on a copy of the envelope. When saving, the copy is dropped afterwards;
// when loading, it replaces the envelope in a single edit.
void EnvelopeEditorContent::StorePreset(const ZStoreRecord& record) {
  ZEnvelope envelope = Graph.GetEnvelope();
  StoreEnvelopePreset(record, envelope, nullptr);
  if (!record.saving) Graph.Edit([&](ZEnvelope& target) { target = std::move(envelope); });
}

ZEnvelopeEditorControl::ZEnvelopeEditorControl(ZControl* parent, const ZString& name,
                                               std::optional<SharedEnvelope> envelope)
    : ZControl(parent, name), EnvelopeEditorContent(*this, "Graph") {
  TabStop = false;
  SetEnvelope(std::move(envelope));
}

void ZEnvelopeEditorControl::SetEnvelope(std::optional<SharedEnvelope> envelope) {
  SetEnabled(envelope.has_value());
  Graph.SetEnvelope(envelope ? std::move(*envelope) : SharedEnvelope());
}

ZEnvelopeEditor::ZEnvelopeEditor(ZControl* owner, const ZString& name, const ZString& title, SharedEnvelope envelope)
    : ZWindow(name), EnvelopeEditorContent(*this, "graph") {
  TopLevel.InitializeWindow(owner, title, false, {}, {620, 460});
  // Must be added before SetEnvelope, whose reload fills the backup for the first time. A later
  // reload replaces it, so cancelling returns to that newer state.
  Graph.OnReload.AddHandler(this, [this](auto&) { backup = Graph.GetEnvelope(); });
  Graph.SetEnvelope(std::move(envelope));
  CreateOkCancelButtons(*this, true).second->OnClicked.AddHandler(this, [this](auto&) { OnCancel(); });
  GraphEditor.SetFocus();
}

void ZEnvelopeEditor::OnCancel() {
  Graph.Edit([this](ZEnvelope& envelope) { envelope = backup; });
}

// Restoring again after Cancel does no harm, as the backup is copied, not moved. The close is
// never refused.
bool ZEnvelopeEditor::QueryClose() {
  OnCancel();
  return true;
}
