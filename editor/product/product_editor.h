// Brenvik's own part of the editor, between the row of knobs and the rows of modulators:
//
//     "Graph"            equalizer and analyzer, with a row of buttons along its top edge
//     "Bands"            the band list
//     "AutoEqualizer"
#pragma once

#include <memory>

#include "core/threads/view_slot.h"
#include "gui/base/control_ref.h"
#include "plugin/effect/effect_views.h"

class ZAnalyzerButtons;
class ZAnalyzerView;
class ZDynamicEqAudioEffectPlugin;
class ZEqualizerView;
class ZAdapterEditor;

/// Builds its controls when the effect is asked for its editor.
class ZProductEditor final : public ZEventTarget, private ZEffectEditor {
 public:
  /// Both outlive this object.
  ZProductEditor(ZAdapterEditor& window, ZDynamicEqAudioEffectPlugin& effect);
  ~ZProductEditor() override;

 private:
  void CreateEditor(const ZEffectEditorArea& area) override;
  void CloseEditor() override;

  void CreateBandsPanel(ZControl& container);
  void OnResetBands();
  void OnInvertBands();

  ZAdapterEditor& window;
  ZDynamicEqAudioEffectPlugin& effect;
  // While the controls exist.
  std::unique_ptr<ZAnalyzerView> analyzerView;
  std::unique_ptr<ZEqualizerView> equalizerView;
  std::unique_ptr<ZAnalyzerButtons> analyzerButtons;
  ZViewLink link;
};
