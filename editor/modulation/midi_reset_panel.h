#pragma once

#include "gui/widgets/panel.h"
#include "gui/widgets/value_controls.h"

class ZMIDIResetProcessor;

/// The panel "MIDI reset": which notes restart an oscillator. It edits the processor in place.
class ZMIDIResetProcessorEditor : public ZPanel {
 public:
  /// The processor outlives the panel.
  ZMIDIResetProcessorEditor(ZControl* parent, ZMIDIResetProcessor& processor, ZValueControlKind kind);

  void Actualise() override;

 private:
  ZMIDIResetProcessor& processor;
  std::vector<ZControl*> boundControls;
};
