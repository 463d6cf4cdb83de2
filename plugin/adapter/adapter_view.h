#pragma once

#include "core/base/string.h"

// What the model tells an editor, and what it asks of one. All of these are null while no editor is there.

/// The plug-in's editor. On the event thread only; the plug-in posts its calls.
class ZAdapterView {
 public:
  virtual void ModulatorsChanged() = 0;
  virtual void MultiParameterChanged(int index) = 0;
  virtual void ControllersChanged() = 0;
  /// Everything may have changed.
  virtual void SettingsLoaded() = 0;

  enum class Editor { Modulator, MultiParameter };
  virtual void CloseEditor(Editor kind, int index) = 0;

 protected:
  ~ZAdapterView() = default;
};

/// Level meters. On the audio thread: neither call waits nor allocates.
class ZMeterSink {
 public:
  enum Meter { Input, SideChain, Output };
  /// The largest sample of a block.
  virtual void AddPeak(Meter meter, int channel, double level, int frames) = 0;
  /// After each block of the host.
  virtual void UpdateDisplay() = 0;

 protected:
  ~ZMeterSink() = default;
};

/// What shows the presets of one manager. On the event thread.
class ZPresetView {
 public:
  virtual void UpdateLayout() = 0;
  /// False when the user gave up.
  virtual bool AskPresetName(ZString& name) = 0;

 protected:
  ~ZPresetView() = default;
};
