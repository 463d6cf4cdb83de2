// The panel that edits a ZADSR: its stages beside a picture of the envelope, or its two drawn shapes.
//
//     auto& editor = page.Add<ZADSREditor>("Envelope.ADSR", lfo.MIDIEnvelope, kind);
//     editor.SetCaption(Translate("Shape"), ZCaptionType::Small);
//     editor.AttachTo(lfo.envelopeEditor);    // then plugin.ConnectEvents()
//
// Every edit rebuilds the envelope and fires OnNotify and EnvelopeChanged. The editor shows by itself what others
// change.
#pragma once

#include "core/threads/view_slot.h"
#include "dsp/envelopes/adsr.h"
#include "editor/shapes/envelope_graph.h"
#include "gui/base/setting_watch.h"
#include "gui/widgets/panel.h"
#include "gui/widgets/value_controls.h"
#include "plugin/automation/model_editors.h"

class ZLayoutSwitch;
class ZSelector;

struct ZADSREditorOptions {
  bool graphInLayout = false;        // the graph stands beside the values instead of below them
  bool compact = false;              // one value in a row instead of two
  ZControl* captionOwner = nullptr;  // an ancestor that shows the pencil button in the editor's place
};

class ZADSREditor : public ZPanel, public ZADSREditorSlot {
 public:
  /// The model outlives the editor. Value buttons stand in for knobs.
  ZADSREditor(ZControl* parent, const ZString& name, ZADSR& model, ZValueControlKind kind,
              const ZADSREditorOptions& options = {});
  /// With a model of the editor's own.
  ZADSREditor(ZControl* parent, const ZString& name, std::unique_ptr<ZADSR> model, ZValueControlKind kind,
              const ZADSREditorOptions& options = {});

  ZADSR& Model;

  /// Makes this the editor that the model's host parameters know, for as long as it lives.
  void AttachTo(ZViewSlot<ZADSREditorSlot>& slot) { link = slot.Attach(*this); }

  void Actualise() override;

 private:
  void AddCustomShapeButton(ZControl& captionOwner);
  void BuildNormalPage(const ZADSREditorOptions& options);
  void BuildCustomPage(const ZADSREditorOptions& options);
  ZControlValue& AddValue(ZControl& parent, const char* name, const char* caption, double ZADSRSettings::*setting,
                          ZValueHolder value);
  ZControlValue& AddTime(ZControl& parent, const char* name, double ZADSRSettings::*setting);
  void UpdateGraphs();
  void NotifyChange();

  const ZValueControlKind kind;
  ZADSR::Snapshot stored;  // the model when it was last read
  ZADSRSettings edited;    // the value controls are bound to it
  ZEnvelopeGraph normalGraph, customGraph;
  int customGraphPart = -1;  // the selector's item that customGraph shows

  ZLayoutSwitch* pages = nullptr;
  ZControl* normalPage = nullptr;
  ZControl* customPage = nullptr;
  ZSelector* selector = nullptr;
  ZCaptionButton* customShapeButton = nullptr;
  std::vector<ZControl*> valueControls;
  ZSettingWatch watch{*this};
  ZViewLink link;
};
