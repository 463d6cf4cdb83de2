#pragma once

#include "dsp/generator/shared_generator.h"
#include "gui/base/setting_watch.h"
#include "gui/base/window.h"
#include "gui/graphs/audio_image_graph.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/line_graph.h"
#include "gui/widgets/value_controls.h"

class ZEdit;
class ZSignalEditorSlot;

/// The window "Harmonics generator": the settings from which a signal generator makes its harmonics, by chance or from
/// an audio file. Every edit makes them anew and posts OnNotify, on which the owner renders.
class ZSignalGeneratorEditorHarmonicsGenerator : public ZWindow {
 public:
  /// `editor`, which outlives the window, gets Randomized fired for every edited value.
  ZSignalGeneratorEditorHarmonicsGenerator(ZControl* owner, SharedGenerator generator, ZSignalEditorSlot& editor,
                                           ZValueControlKind kind);

  /// Shows what others have changed in the generator.
  void Actualise() override;

 private:
  struct Setting;

  void BuildGeneratorPanel(ZLayout& layout);
  void BuildPostProcessorPanel(ZLayout& layout);
  void BuildSamplePanel(ZControl& body);
  void AddValue(ZControl& panel, const Setting& setting);
  ZGraphEditor& AddPicture(ZLayout& layout, const char* name, const char* caption, const char* help);
  /// Stored settings name their sample by its path alone. Posts the reading of that file.
  void RequestMissingSample();
  /// Ignores errors.
  void LoadMissingSample(const ZString& path);
  void Regenerate();
  void RegenerateWithNewSeed();
  void OnLoadFile();

  const SharedGenerator generator;
  ZSignalEditorSlot& editor;
  const ZValueControlKind kind;
  GeneratorMirror mirror;
  std::vector<ZControl*> valueControls;
  ZEdit* log = nullptr;

  std::shared_ptr<const ZSignalGenerator::Sound> sample;  // what the two pictures show
  std::shared_ptr<const ZSignalGenerator::Period> period;
  ZString requestedPath;  // of a missing sample that is being read, or could not be read
  ZAudioImageGraph samplePicture, periodPicture;
  ZLineGraphVertical positionLine;
  ZAxisRendererPercents levelAxis;
  ZSettingWatch watch{*this};
};
