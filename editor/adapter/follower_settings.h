// "Advanced settings" of a modulator's level follower: how it measures, how it rises and falls, and its side-chain
// equalizer.
//
//     advanced.reset();    // the equalizer has one view at a time
//     advanced = std::make_unique<ZDynamicsProcessorAdvancedSettings>(this, lfo);
//     advanced->ShowModeless(this);
//
// Every edit takes effect in the follower at once and posts OnNotify. The window shows by itself what a load changes.
#pragma once

#include "editor/modulators/envelope_graph.h"
#include "gui/base/gui_timer.h"
#include "gui/base/window.h"
#include "plugin/modulators/detector_options.h"

class ZLFO;

class ZDynamicsProcessorAdvancedSettings : public ZWindow {
 public:
  /// The modulator outlives the window.
  ZDynamicsProcessorAdvancedSettings(ZControl* owner, ZLFO& modulator);
  ~ZDynamicsProcessorAdvancedSettings() override;

  void Actualise() override;

 private:
  void AddLevelDetector(ZControl& parent);
  void AddEnvelopeDetector(ZControl& parent);
  void AddSideChainEq(ZLayout& layout);
  /// A control has changed this field of `options`.
  template <class T>
  void Commit(T ZDetectorOptions::*field);

  ZLFO& modulator;
  ZDetectorOptions options;  // the controls are bound to this copy
  ZEnvelopeGraph attackGraph, releaseGraph;
  ZControl* sideChainPanel = nullptr;
  std::vector<ZControl*> boundControls;
  ZGuiTimer watch;
};
