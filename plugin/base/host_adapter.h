#pragma once

#include "plugin/midi/midi_events.h"

/// The plug-in's calls to its host, implemented once for each host format. Edits, latency changes and sizes may reach
/// the host later, on another thread: see ZHostCalls.
class ZAudioPluginAdapter {
 public:
  /// A change that the user made here. Never on the audio thread.
  virtual void SendAutomation(int identifier, double value) = 0;
  /// What a modulator has written, for the host to record. Where it has no such parameter, there is nothing to save.
  virtual void SendModulation(int identifier, double value) { SendAutomation(identifier, value); }
  virtual void SendBypassAutomation(bool bypass) = 0;
  /// The user has changed something that the state holds and that is no parameter: the host has it to save.
  virtual void SendStateChange() {}
  /// Whether the user holds a mouse button down in an editor: the host records the edits of a drag as one gesture.
  virtual void SetDragging(bool dragging) {}
  /// On the audio thread, within a block.
  virtual void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) = 0;
  virtual void ReportLatency(int samples) = 0;
  /// While an editor is open, on the GUI thread, before each refresh.
  virtual void BeforeEditorUpdate() {}
  /// The editor has taken this size, and the host is asked to follow. False when no editor is shown.
  virtual bool ChangeEditorSize(int width, int height) = 0;

 protected:
  ~ZAudioPluginAdapter() = default;
};
