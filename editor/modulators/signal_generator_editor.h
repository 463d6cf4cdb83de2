// The control that edits the wave of a ZSignalGenerator: as a mix of shapes, or as the levels and phases of harmonics.
//
//     auto& shape = page.Add<ZSignalGeneratorEditor>("SignalGenerator", lfo.Signal, &presets, kind);
//     shape.SetControlType(ZControlType::Panel);
//     shape.SetCaption(Translate("Modulator shape"));    // the presets buttons need a caption bar
//     shape.AttachTo(lfo.signalEditor);                  // then plugin.ConnectEvents()
//
// Every edit renders the wave and posts OnNotify. The editor shows by itself what a host or a load changes.
#pragma once

#include "core/threads/view_slot.h"
#include "gui/widgets/value_controls.h"
#include "plugin/automation/model_editors.h"

class ZPresetManagerBase;
class ZSignalGenerator;

class ZSignalGeneratorEditor : public ZControl, public ZSignalEditorSlot {
 public:
  /// The generator and its presets outlive the editor; without a manager the editor sets one up. Trackers stand in for
  /// knobs. The four main values stand in two rows when `layoutWidth` is above 0, or is 0 with value buttons.
  ZSignalGeneratorEditor(ZControl* parent, const ZString& name, ZSignalGenerator& generator,
                         ZPresetManagerBase* presets, ZValueControlKind kind, int layoutWidth = 0);

  /// Makes this the editor that the generator's host parameters know, for as long as it lives.
  void AttachTo(ZViewSlot<ZSignalEditorSlot>& slot) { link = slot.Attach(*this); }

  void Actualise() override;
  void UpdateWindowLayout(ZSignalEditorSlot::Window window) override;

 private:
  ZViewLink link;
};
