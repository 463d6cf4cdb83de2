#pragma once

#include "dsp/generator/shared_generator.h"
#include "gui/base/setting_watch.h"
#include "gui/base/window.h"
#include "gui/widgets/value_holder.h"

class ZSignalEditorSlot;

/// The window "Advanced settings" of a signal generator: its custom sample, phase and skews, added harmonics and the
/// two transformation curves. Edits reach the generator at once and post OnNotify, on which the owner renders.
class ZSignalGeneratorEditorAdvanced : public ZWindow {
 public:
  /// The events of `editor`, which outlives the window, report the edits.
  ZSignalGeneratorEditorAdvanced(ZControl* owner, SharedGenerator generator, ZSignalEditorSlot& editor);

  /// Shows what others have changed in the generator.
  void Actualise() override;

 private:
  void BuildSamplePanel(ZControl& container);
  void BuildShapePanel(ZControl& container, ZSignalEditorSlot& editor);
  void BuildHarmonicsPanel(ZControl& container, ZSignalEditorSlot& editor);
  /// Without a label the tracker takes the next cell of the panel's grid. `report` runs after each edit.
  void AddTracker(ZControl& panel, const ZString& label, const ZString& name, ZValueHolder value,
                  std::function<void()> report = {});
  void AddTransform(ZLayout& layout, const char* name, const char* caption, const char* help, ZEnvelope& curve,
                    bool& enabled);
  void UpdateTransformEnabled();
  void OnLoadSample();

  struct Transform {
    ZControl* control;
    const bool* enabled;  // the mirror's copy
  };

  const SharedGenerator generator;
  GeneratorMirror mirror;
  const std::shared_ptr<const ZSignalGenerator::Period>& sample;  // the mirror's copy
  ZControl* samplePanel = nullptr;
  std::vector<ZControl*> trackers;
  std::vector<Transform> transforms;
  ZSettingWatch watch{*this};
};
