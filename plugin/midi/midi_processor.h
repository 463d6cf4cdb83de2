#pragma once

#include <vector>

#include "core/base/relaxed.h"
#include "plugin/midi/midi_events.h"

/// Receives decoded MIDI events and forwards them to the attached processors. All on the audio thread. `frame` is the
/// offset in the block, `time` the position in quarter notes.
class ZMIDIProcessorBase {
 public:
  virtual ~ZMIDIProcessorBase() = default;

  virtual void ProcessNote(const ZNoteRecord& note);
  virtual void ProcessAllNotesOff(int frame, double time);
  virtual void ProcessMonoMode(int frame, double time, int channel);
  /// `note` is 255 for the pressure of a whole channel.
  virtual void ProcessAftertouch(int frame, double time, int channel, int note, double value);
  virtual void ProcessProgramChange(int frame, double time, int channel, int program);
  virtual void ProcessVolume(int frame, double time, int channel, double value);
  /// Pan and pitch bend: -1 to 1.
  virtual void ProcessPan(int frame, double time, int channel, double value);
  virtual void ProcessPitchBend(int frame, double time, int channel, double value);
  /// True when somebody used it.
  virtual bool ProcessMIDIController(int frame, double time, int channel, int controller, double value);
  /// A second pass of the same message, after the note-offs that it caused have been delivered.
  virtual void FinishMIDIController(int frame, double time, int channel, int controller, double value);

  /// Not during a block.
  void Attach(ZMIDIProcessorBase& processor) { attached.push_back(&processor); }

  // The values that arrived last, on any channel.

  double lastVolume = 0.5;
  double lastPan = 0;
  double lastPitchBend = 0;

  uint32_t channelMask = 0xFFFFFFFF;           // the channels that this processor takes when it is attached
  const ZRelaxed<bool>* enableFlag = nullptr;  // when set: takes events only while it is true

 protected:
  /// Calls `function` for each attached processor that takes the channel.
  template <class Function>
  void PassOn(int channel, Function&& function) {
    for (ZMIDIProcessorBase* processor : attached)
      if ((!processor->enableFlag || *processor->enableFlag) && (processor->channelMask >> (channel & 31) & 1))
        function(*processor);
  }

  std::vector<ZMIDIProcessorBase*> attached;
};

/// The host's transport state at the start of a block. Written by the host format's adapter before each block.
struct ZHostTime {
  double tempo = 120;   // beats per minute
  double position = 0;  // quarter notes
  double barStart = 0;
  int timeSignatureNumerator = 4;
  int timeSignatureDenominator = 4;
  double loopStart = -1;  // quarter notes, -1 without a loop
  double loopEnd = -1;
  bool valid = true;  // the song runs, and the host tells where: the position counts, and long blocks advance it
  bool playing = false;
  bool positionJumped = false;
  bool transportChanged = false;
};

/// Decodes messages, and turns repeated and pedal-held notes into consistent note-on and note-off calls.
class ZMIDIProcessor : public ZMIDIProcessorBase {
 public:
  void ProcessAllNotesOff(int frame, double time) override;
  bool ProcessMIDIController(int frame, double time, int channel, int controller, double value) override;

  /// System messages are not used. True when the message was used.
  bool ProcessMIDIEvent(int frame, const ZMIDIMessage& message);
  /// Counts the note and calls ProcessNote; the caller has filled `frame` to `on`. Notes outside MIDI's ranges and the
  /// ends of notes that don't sound are dropped.
  void ProcessNotePerform(ZNoteRecord note);
  /// The sustain pedal of one channel. Lifted, it ends the notes that it held.
  void SetPedal(int frame, double time, int channel, bool down);
  /// Whatever held notes and pedals were counted: they are up. Nobody is told, since the sound begins anew.
  void ForgetNotes();
  void GenerateNote(int frame, int channel, int note, double velocity, bool on);
  virtual void GenerateMIDIEvent(int frame, const ZMIDIMessage& message) {}

  static constexpr int Channels = 16, Notes = 128;

  ZHostTime time;
  double sampleRate = 44100;               // the internal rate, up-sampling included
  ZRelaxed<double> hostSampleRate{44100};  // that of events

 private:
  /// What the controller means to notes, volume and pan. False for all others.
  bool ApplyController(int frame, double time, int channel, int controller, double value);
  void EndNote(int frame, double time, int channel, int note);

  bool sustain[Channels] = {};
  int sustainedNotes[Channels][Notes] = {};  // note-offs that the pedal holds back
  int activeNotes[Channels][Notes] = {};
  int activePerChannel[Channels] = {};
};

/// MIDI retrigger: decides which notes restart a modulator. Settings are written by the editor and by state loading,
/// and read on the audio thread.
class ZMIDIResetProcessor : public ZMIDIProcessorBase {
 public:
  void ProcessNote(const ZNoteRecord& note) override;

  ZRelaxed<bool> Enabled{false};
  ZRelaxed<bool> NoteOn{true};
  ZRelaxed<bool> NoteOnOnlyFirst{false};  // only when no other note of the channel is held
  ZRelaxed<bool> NoteOff{false};
  ZRelaxed<bool> NoteOffOnlyLast{false};  // only when it was the last one of the channel
  ZRelaxed<double> MinVelocity{0};
  ZRelaxed<double> MaxVelocity{1};
  ZRelaxed<int> MinNote{0};
  ZRelaxed<int> MaxNote{127};
  ZRelaxed<int> Channel{0};   // 1 to 16; 0: any
  ZRelaxed<double> Phase{0};  // where the modulator starts again

 protected:
  /// `frame` is the note's, in the block or the piece that holds it.
  virtual void TriggerReset(int frame) = 0;
};
