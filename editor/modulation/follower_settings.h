// "Advanced settings" of a modulator's level follower: how it measures, how it rises and falls, and its side-chain
// equalizer.
//
//     advanced.reset();    // the equalizer has one view at a time
//     advanced = std::make_unique<ZDynamicsProcessorAdvancedSettings>(this, lfo);
//     advanced->TopLevel.ShowModeless(this);
//
// Every edit takes effect in the follower at once and posts OnNotify. The window shows by itself what a load changes.
#pragma once

#include "editor/shapes/envelope_graph.h"
#include "gui/base/setting_watch.h"
#include "gui/base/window.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/widgets/value_controls.h"
#include "plugin/modulators/detector_options.h"

class ZEqualizerView;
class ZLFO;

class ZDynamicsProcessorAdvancedSettings : public ZWindow {
 public:
  /// The modulator outlives the window. `kind` is that of the controls in the equalizer's band windows.
  ZDynamicsProcessorAdvancedSettings(ZControl* owner, ZLFO& modulator,
                                     ZValueControlKind kind = ZValueControlKind::Tracker);
  ~ZDynamicsProcessorAdvancedSettings() override;

  void Actualise() override;

 private:
  void AddLevelDetector(ZControl& parent);
  void AddEnvelopeDetector(ZControl& parent);
  void AddSideChainEq(ZLayout& layout, ZValueControlKind kind);
  void Bind(ZControl& control);
  /// Hands `edited` to the follower, and notifies.
  void Commit();

  ZLFO& modulator;
  ZDetectorOptions stored;  // what the follower held when it was last read
  ZDetectorOptions edited;  // the controls are bound to it
  ZEnvelopeGraph attackGraph, releaseGraph;
  ZAxisRendererPercents distanceLabels, speedLabels;
  ZControl* sideChainPanel = nullptr;
  std::vector<ZControl*> boundControls;
  std::unique_ptr<ZEqualizerView> equalizerView;
  ZSettingWatch watch{*this};
};
