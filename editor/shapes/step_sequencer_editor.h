// The window in which a step sequence is drawn as bars.
//
//     steps = std::make_unique<ZStepSequencerEditor>(this, "StepSequencerEditor", generator, this);
//     steps->OnNotify.AddHandler(this, [this](auto&) { ... });    // render the generator and repaint
//     steps->TopLevel.ShowModeless(this);
//
// Edits reach the sequence at once and post OnNotify; Cancel, Escape and the caption's close button take them back. The
// window shows by itself what a host or a preset changes meanwhile, and Cancel leaves that alone.
#pragma once

#include "dsp/generator/step_sequence.h"
#include "gui/base/setting_watch.h"
#include "gui/base/window.h"
#include "gui/graphs/axis_renderer.h"
#include "plugin/presets/preset_manager.h"

class ZGraphEditor;
class ZSignalEditorSlot;

class ZStepSequencerEditor : public ZWindow {
 public:
  /// The values that plain bars can take, and the one from which they grow.
  struct Range {
    double Minimum = -1, Maximum = 1, Base = 0;
  };

  /// Edits the steps of a generator together with their shapes, and requests a render after each change. `editor`,
  /// which may be null, gets StepChanged and StepTypeChanged posted for every step that changes. Both outlive the
  /// window.
  ZStepSequencerEditor(ZControl* owner, const ZString& name, ZSignalGenerator& generator, ZSignalEditorSlot* editor);
  /// Edits plain bars. The sequence outlives the window, and its count is brought into 2 to 32. Without texts for the
  /// range, the values are shown in percents.
  ZStepSequencerEditor(ZControl* owner, const ZString& name, ZStepSequence& sequence, Range range,
                       const ZAxisRenderer* valueTexts = nullptr);
  ~ZStepSequencerEditor() override;

  /// Of the type "ZStepSequence".
  ZPresetManagerBase Presets;

  /// Takes over what others have changed in the model.
  void Actualise() override;

 private:
  class Bars;

  void Build(ZControl* owner);
  void AddShapeButtons();
  void AddRandomButtons();
  ZStepSequence ReadModel() const;
  /// Hands the changes in `edited` to the model, and notifies.
  void Commit();
  void UpdateControls();
  void UpdateStepLabels();
  void UpdateBase();
  void StorePreset(const ZStoreRecord& record);
  void OnRandomValues();
  void OnRandomShapes();
  void OnCancel();
  bool QueryClose() override;

  ZSignalGenerator* const generator = nullptr;  // the model is either this
  ZStepSequence* const sequence = nullptr;      // or this
  ZSignalEditorSlot* const signalEditor = nullptr;

  ZStepSequence stored;  // what the model held when it was last read or written
  ZStepSequence edited;  // the controls are bound to it
  ZStepSequence backup;  // for Cancel
  int currentType = -1;  // the shape that a drawn bar gets; -1 keeps the one that it has

  std::unique_ptr<Bars> bars;
  ZAxisRenderer stepLabels;
  ZAxisRenderer valueLabels;
  ZGraphEditor* graphEditor = nullptr;
  ZControl* countTracker = nullptr;
  ZSettingWatch watch{*this};
};
