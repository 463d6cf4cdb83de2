#pragma once

#include "core/threads/event.h"

class ZEnvelope;

// The editors of models, as their host parameters know them. An editor attaches itself to the ZViewSlot that the
// model's owner keeps for it and calls the plug-in's ConnectEvents; from then on hosts hear what the user changes. All
// on the event thread. Events are raised after the model has changed, and without the plug-in's locks.

/// The editor of a model that hosts move as well.
class ZParameterEditorSlot {
 public:
  /// Shows the model as it is now.
  virtual void Actualise() = 0;

 protected:
  ~ZParameterEditorSlot() = default;
};

/// Of a ZSignalGenerator.
class ZSignalEditorSlot : public ZParameterEditorSlot {
 public:
  enum class Window { Advanced, StepSequencer, HarmonicsGenerator };
  /// Lays one of the editor's own windows out anew. Nothing while it is closed.
  virtual void UpdateWindowLayout(Window window) = 0;

  ZEvent<ZOnNotifyParams> ShapeParameterChanged;  // shape, custom morph, step sequencer or smoothness
  ZEvent<ZOnNotifyParams> ShapeModifierChanged;   // phase, skew, full skew or halve
  ZEvent<ZOnNotifyParams> PhaseChanged;           // the phase alone
  ZEvent<ZOnItemParams<int>> StepChanged;         // these two with the step's index
  ZEvent<ZOnItemParams<int>> StepTypeChanged;

  ZEvent<ZOnItemParams<int>> AddedHarmonicLevelChanged;  // these two with 0 to 6 for harmonics 2 to 8
  ZEvent<ZOnItemParams<int>> AddedHarmonicPhaseChanged;
  ZEvent<ZOnNotifyParams> Randomized;                   // any setting of the harmonics' synthesis
  ZEvent<ZOnItemParams<int>> HarmonicMagnitudeChanged;  // these two with 0 for the fundamental
  ZEvent<ZOnItemParams<int>> HarmonicPhaseChanged;

 protected:
  ~ZSignalEditorSlot() = default;
};

/// Of a ZADSR.
class ZADSREditorSlot : public ZParameterEditorSlot {
 public:
  ZEvent<ZOnNotifyParams> EnvelopeChanged;

 protected:
  ~ZADSREditorSlot() = default;
};

/// The graph that draws a ZEnvelope within an editor. Unlike the editors it is called on any thread, also the audio
/// thread, under the plug-in's channelCountLock. So its ZViewSlot has that lock, and its envelope changes only under
/// the lock.
class ZEnvelopeGraphSlot {
 public:
  virtual ZEnvelope& GetEnvelope() = 0;
  /// A host has set a point. Allocates nothing.
  virtual void OnPointSet() = 0;

  ZEvent<ZOnNotifyParams> EnvelopeChanged;  // by the user

 protected:
  ~ZEnvelopeGraphSlot() = default;
};
