#pragma once

#include "core/event.h"
#include "plugin/adapter/adapter_view.h"

// The editors of a modulator's models, as their host parameters know them. An editor puts itself into its modulator's
// slot and has ConnectEvents of the plug-in's adapters called; from then on hosts hear what the user changes.
// All on the event thread. Events are raised after the model has changed, and without the plug-in's locks.

/// For ZLFO::signalEditor.
class ZSignalEditorSlot : public ZParameterEditorSlot {
 public:
  enum class Window { Advanced, StepSequencer };
  /// Lays one of the editor's own windows out anew. Nothing while it is closed.
  virtual void UpdateWindowLayout(Window window) = 0;

  ZEvent<ZOnNotifyParams> ShapeParameterChanged;  // shape, custom morph, step sequencer or smoothness
  ZEvent<ZOnNotifyParams> ShapeModifierChanged;   // phase, skew, full skew or halve
  ZEvent<ZOnNotifyParams> PhaseChanged;           // the phase alone
  ZEvent<ZOnItemParams<int>> StepChanged;         // these two with the step's index
  ZEvent<ZOnItemParams<int>> StepTypeChanged;

 protected:
  ~ZSignalEditorSlot() = default;
};

/// For ZLFO::envelopeEditor.
class ZADSREditorSlot : public ZParameterEditorSlot {
 public:
  ZEvent<ZOnNotifyParams> EnvelopeChanged;

 protected:
  ~ZADSREditorSlot() = default;
};
