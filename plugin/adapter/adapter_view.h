#pragma once

// What the model tells an editor, and what it asks of one. Both are attached through a ZViewSlot of the plug-in.

/// The plug-in's editor. On the event thread only; the plug-in posts its calls.
class ZAdapterView {
 public:
  virtual void ModulatorsChanged() = 0;
  virtual void MultiParameterChanged(int index) = 0;
  virtual void ControllersChanged() = 0;
  /// Everything may have changed.
  virtual void SettingsLoaded() = 0;
  /// Processing was reinitialized, for this internal sample rate and channel count.
  virtual void ProcessingInitialized(double rate, int channels) {}

 protected:
  ~ZAdapterView() = default;
};

/// Level meters. On the audio thread: neither call waits nor allocates.
class ZMeterSink {
 public:
  /// GainReduction is fed only by an effect that reports it, with the factor that it applies.
  enum Meter { Input, SideChain, Output, GainReduction };
  /// The largest sample of a block.
  virtual void AddPeak(Meter meter, int channel, double level, int frames) = 0;
  /// After each block of the host.
  virtual void UpdateDisplay() = 0;

 protected:
  ~ZMeterSink() = default;
};
