#pragma once

#include "plugin/midi/midi_events.h"

/// What a plug-in asks of the host that it runs in; each host interface answers it in its own way.
class ZAudioPluginAdapter {
 public:
  /// A change that the user made here. Never on the audio thread.
  virtual void SendAutomation(int identifier, double value) = 0;
  virtual void SendBypassAutomation(bool bypass) = 0;
  /// On the audio thread, within a block.
  virtual void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) = 0;
  virtual void ReportLatency(int samples) = 0;
  /// False when the host refuses.
  virtual bool ChangeEditorSize(int width, int height) = 0;

 protected:
  ~ZAudioPluginAdapter() = default;
};
