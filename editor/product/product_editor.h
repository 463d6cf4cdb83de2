// Brenvik's own part of the editor, between the row of knobs and the rows of modulators:
//
//     "Graph"            equalizer and analyzer, with a row of buttons along its top edge
//     "Bands"            the band list
//     "AutoEqualizer"
#pragma once

#include <memory>

#include "core/threads/view_slot.h"
#include "plugin/effect/effect_views.h"

class ZAdapterEditor;
class ZAnalyzerButtons;
class ZAnalyzerView;
class ZAutoEqPanel;
class ZDynamicEqAudioEffectPlugin;
class ZEqualizerView;
struct ZGraphRanges;

/// Builds its controls when the effect is asked for its editor.
class ZProductEditor final : public ZEventTarget, private ZEffectEditor {
 public:
  /// All three outlive this object. `graphView` carries the graph's zoom from one opening to the next.
  ZProductEditor(ZAdapterEditor& window, ZDynamicEqAudioEffectPlugin& effect, ZGraphRanges& graphView);
  ~ZProductEditor() override;

 private:
  void CreateEditor(const ZEffectEditorArea& area) override;
  void CloseEditor() override;

  void CreateBandsPanel(ZControl& container);
  void OnResetBands();
  void OnInvertBands();

  ZAdapterEditor& window;
  ZDynamicEqAudioEffectPlugin& effect;
  ZGraphRanges& graphView;
  // While the controls exist.
  std::unique_ptr<ZAnalyzerView> analyzerView;
  std::unique_ptr<ZEqualizerView> equalizerView;
  std::unique_ptr<ZAnalyzerButtons> analyzerButtons;
  std::unique_ptr<ZAutoEqPanel> autoEqPanel;
  ZViewLink link;
};
